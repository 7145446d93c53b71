import { required, text, truth } from '../records/kinds';
import { copy, type Of, record } from '../records/record';
import { themeMode } from './enumerations';
import { dark, light } from './palettes';
import { ThemeStyles } from './themeStyles';
import { PTokens, type ThemeMode } from './tokenSet';
import { whole } from './values';

/** The look of the whole app. What a theme document leaves out keeps the defaults, not the built-in theme's values. */
export const Theme = record('TrelliqTheme', {
  name: required(text()),
  styles: whole(ThemeStyles),
  tokens: whole(PTokens),
  brightness: truth(true),
  mode: themeMode('light'),
});
export type Theme = Of<typeof Theme>;

const ownAssets = 'trelliq_zuvo';

/** The theme "pavov1", which the app brings along. */
export const builtInTheme = copy(Theme.defaults, {
  name: 'Pavo V1',
  brightness: false,
  tokens: copy(PTokens.defaults, { modes: { light, dark } }),
  styles: ThemeStyles.read({
    fileUploader: {
      uploadImage: 'assets/file_uploader/file_uploader_image.svg',
      uploadDocument: 'assets/file_uploader/file_uploader_document.svg',
      uploadFile: 'assets/file_uploader/file_uploader_file.svg',
      uploadErrorImage: 'assets/file_uploader/file_uploader_error_image.svg',
      uploadErrorDocument: 'assets/file_uploader/file_uploader_error_document.svg',
      uploadErrorFile: 'assets/file_uploader/file_uploader_error_file.svg',
      packageName: ownAssets,
    },
    sectionEmptyStates: {
      defaultImage: 'assets/empty_states/empty_state_default_error.svg',
      packageName: ownAssets,
    },
    pageEmptyStates: {
      defaultImage: 'assets/empty_states/empty_state_default_error.svg',
      packageName: ownAssets,
    },
    loadingSpinner: { imagePath: 'assets/loading_spinner/loading_spinner_zuvo.svg', package: ownAssets },
    maps: {
      centePinAssetPath: 'assets/maps/pinpoint_without_icon.png',
      centerAPinssetPackageName: ownAssets,
    },
    brand: {
      brandStandard: 'assets/brands/|locale|/brand_logo/zuvo_standard.svg',
      brandOnColor: 'assets/brands/|locale|/brand_logo/zuvo_standard.svg',
      brandOnDark: 'assets/brands/|locale|/brand_logo/zuvo_on_dark.svg',
      brandLogoStandard: 'assets/brands/|locale|/brand_logo_image/zuvo_standard.svg',
      brandLogoOnColor: 'assets/brands/|locale|/brand_logo_image/zuvo_on_color.svg',
      brandLogoOnDark: 'assets/brands/|locale|/brand_logo_image/zuvo_on_dark.svg',
      verticalBrandStandard: 'assets/brands/|locale|/vertical/zuvo_standard.svg',
      verticalBrandOnColor: 'assets/brands/|locale|/vertical/zuvo_on_dark.svg',
      verticalBrandOnDark: 'assets/brands/|locale|/vertical/zuvo_on_dark.svg',
      package: ownAssets,
    },
    noImagePlaceHolder: { package: ownAssets },
    splashscreen: {
      imagePath: 'assets/splashscreen/Zuvo_logo.json',
      packageName: ownAssets,
      backgroundColor: 'qx-custom-white',
      assetHeight: 180,
      assetWidth: 201,
    },
  }),
});

const builtInThemes = new Map([['pavov1', builtInTheme]]);

export function isBuiltInTheme(name: string): boolean {
  return builtInThemes.has(name);
}

/** A theme of the app itself. Names that none has mean the first; without a mode it stays in its own. */
export function findTheme(name?: string | undefined, mode?: ThemeMode | undefined): Theme {
  return copy(builtInThemes.get(name ?? '') ?? builtInTheme, { mode });
}
