import type { JsonMap } from '../records/codecs';
import { copyWith, type Fields, type RecordOf, type RecordType } from '../records/record';
import { dark, light } from './palettes';
import type { ThemeDocument } from './themeDocument';
import { PTokens, type ThemeMode } from './tokenSet';

/** The look of the whole app: its own one, or what a theme document gives. */
export interface Theme extends Omit<ThemeDocument, 'styles'> {
  /** How components look; absent in the app's own theme, which has `ownStyle` for that. */
  readonly styles?: ThemeDocument['styles'] | undefined;
}

/** The theme "pavov1", which the app brings along. */
export const builtInTheme: Theme = {
  name: 'Pavo V1',
  brightness: false,
  tokens: copyWith(PTokens.defaults, { modes: { light, dark } }),
  mode: 'light',
};

const builtInThemes = new Map([['pavov1', builtInTheme]]);

export function isBuiltInTheme(name: string): boolean {
  return builtInThemes.has(name);
}

/** A theme of the app itself. Names that none has mean the first; without a mode it stays in its own. */
export function findTheme(name?: string | undefined, mode?: ThemeMode | undefined): Theme {
  return copyWith(builtInThemes.get(name ?? '') ?? builtInTheme, { mode });
}

/** How a component looks in the app's own theme. */
export function ownStyle<F extends Fields>(type: RecordType<F>): RecordOf<RecordType<F>> {
  const changes = ownChanges[type.name];
  if (!changes) return type.defaults;
  const style = ownStyles.get(type.name) ?? type.read(changes);
  ownStyles.set(type.name, style);
  return style as RecordOf<RecordType<F>>;
}

const ownStyles = new Map<string, unknown>();

const ownAssets = 'trelliq_zuvo';

/** White in the light. In the dark the defaults are black or the page's own grey, and could hardly be told from it. */
const surface = 'qx-custom-component-surface';

/** Where the app's own theme differs from the defaults, by the names of the styles' records. */
const ownChanges: Readonly<Record<string, JsonMap | undefined>> = {
  PChipStyle: { backgroundDefaultColor: surface },
  PDataVisTooltipStyle: { containerColor: surface },
  PDialogStyle: { backgroundColor: surface },
  PDropdownButtonStyle: { fillColor: surface },
  PInputTextAreaStyle: { inputTextAreaTextFieldFillColor: surface },
  PInputTextStyle: { backgroundColor: surface },
  POptionSelectStyle: { backgorund: surface },
  PQuantifierStyle: { backgroundColor: surface },
  PScrollableQuantifierStyle: { backgroundColor: surface },
  PSegmentedControlsStyle: { indicatorColor: surface },
  PTableCellStyle: { defaultBackgroundColor: surface },
  PTrayStyle: { contentColor: surface },
  PTrackerStyle: { stepDeactivatedColor: surface },
  // Everybody is to see where else the bottom bar leads.
  PBottomNavItemStyle: { inactiveIconColor: 'qx-custom-label-tertiary' },
  PFileUploaderStyle: {
    uploadImage: 'assets/file_uploader/file_uploader_image.svg',
    uploadDocument: 'assets/file_uploader/file_uploader_document.svg',
    uploadFile: 'assets/file_uploader/file_uploader_file.svg',
    uploadErrorImage: 'assets/file_uploader/file_uploader_error_image.svg',
    uploadErrorDocument: 'assets/file_uploader/file_uploader_error_document.svg',
    uploadErrorFile: 'assets/file_uploader/file_uploader_error_file.svg',
    packageName: ownAssets,
  },
  PSectionEmptyStatesStyle: {
    defaultImage: 'assets/empty_states/empty_state_default_error.svg',
    packageName: ownAssets,
  },
  PPageEmptyStatesStyle: {
    defaultImage: 'assets/empty_states/empty_state_default_error.svg',
    packageName: ownAssets,
  },
  PLoadingSpinnerStyle: { imagePath: 'assets/loading_spinner/loading_spinner_zuvo.svg', package: ownAssets },
  PMapsStyle: {
    centePinAssetPath: 'assets/maps/pinpoint_without_icon.png',
    centerAPinssetPackageName: ownAssets,
  },
  PBrandStyle: {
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
  PNoImagePlaceHolderStyle: { package: ownAssets },
  PSplashscreenStyle: {
    imagePath: 'assets/splashscreen/Zuvo_logo.json',
    packageName: ownAssets,
    backgroundColor: 'qx-custom-white',
    assetHeight: 180,
    assetWidth: 201,
  },
};
