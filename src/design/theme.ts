import type { JsonMap } from '../records/codecs';
import { copyWith, type Fields, type RecordOf, type RecordType } from '../records/record';
import { darkPalette, lightPalette } from './palettes';
import type { ThemeDocument } from './themeDocument';
import { PTokens, type ThemeMode } from './tokenSet';

/** The theme of the whole app: the built-in one, or one from a theme document. */
export interface Theme extends Omit<ThemeDocument, 'styles'> {
  /** The styles of components. Undefined in the built-in theme, whose styles come from `getStyleOfBuiltInTheme`. */
  readonly styles?: ThemeDocument['styles'] | undefined;
}

/** The theme "pavov1", which is part of the app. */
export const builtInTheme: Theme = {
  name: 'Pavo V1',
  brightness: false,
  tokens: copyWith(PTokens.defaults, { modes: { light: lightPalette, dark: darkPalette } }),
  mode: 'light',
};

const builtInThemes = new Map([['pavov1', builtInTheme]]);

export function isBuiltInTheme(name: string): boolean {
  return builtInThemes.has(name);
}

/**
 * Returns the built-in theme with this name, or the default theme if there is none. `mode` replaces the mode of the
 * theme.
 */
export function getBuiltInTheme(name?: string | undefined, mode?: ThemeMode | undefined): Theme {
  return copyWith(builtInThemes.get(name ?? '') ?? builtInTheme, { mode });
}

/** Returns the style of a component in the built-in theme. */
export function getStyleOfBuiltInTheme<F extends Fields>(type: RecordType<F>): RecordOf<RecordType<F>> {
  const changes = builtInStyleChanges[type.name];
  if (!changes) return type.defaults;
  const style = builtInStyles.get(type.name) ?? type.read(changes);
  builtInStyles.set(type.name, style);
  return style as RecordOf<RecordType<F>>;
}

const builtInStyles = new Map<string, unknown>();

const appPackage = 'trelliq_zuvo';

/**
 * The background of components. With the default colours, a component in dark mode would be black or have the colour of
 * the page, so it would hardly be visible.
 */
const surfaceColor = 'qx-custom-component-surface';

/** The differences between the built-in theme and the default styles, by the names of the style records. */
const builtInStyleChanges: Readonly<Record<string, JsonMap | undefined>> = {
  PChipStyle: { backgroundDefaultColor: surfaceColor },
  PDataVisTooltipStyle: { containerColor: surfaceColor },
  PDialogStyle: { backgroundColor: surfaceColor },
  PDropdownButtonStyle: { fillColor: surfaceColor },
  PInputTextAreaStyle: { inputTextAreaTextFieldFillColor: surfaceColor },
  PInputTextStyle: { backgroundColor: surfaceColor },
  POptionSelectStyle: { backgorund: surfaceColor },
  PQuantifierStyle: { backgroundColor: surfaceColor },
  PScrollableQuantifierStyle: { backgroundColor: surfaceColor },
  PSegmentedControlsStyle: { indicatorColor: surfaceColor },
  PTableCellStyle: { defaultBackgroundColor: surfaceColor },
  PTrayStyle: { contentColor: surfaceColor },
  PTrackerStyle: { stepDeactivatedColor: surfaceColor },
  // Inactive tabs of the bottom bar get a colour with enough contrast, so that shoppers notice them.
  PBottomNavItemStyle: { inactiveIconColor: 'qx-custom-label-tertiary' },
  PFileUploaderStyle: {
    uploadImage: 'assets/file_uploader/file_uploader_image.svg',
    uploadDocument: 'assets/file_uploader/file_uploader_document.svg',
    uploadFile: 'assets/file_uploader/file_uploader_file.svg',
    uploadErrorImage: 'assets/file_uploader/file_uploader_error_image.svg',
    uploadErrorDocument: 'assets/file_uploader/file_uploader_error_document.svg',
    uploadErrorFile: 'assets/file_uploader/file_uploader_error_file.svg',
    packageName: appPackage,
  },
  PSectionEmptyStatesStyle: {
    defaultImage: 'assets/empty_states/empty_state_default_error.svg',
    packageName: appPackage,
  },
  PPageEmptyStatesStyle: {
    defaultImage: 'assets/empty_states/empty_state_default_error.svg',
    packageName: appPackage,
  },
  PLoadingSpinnerStyle: { imagePath: 'assets/loading_spinner/loading_spinner_zuvo.svg', package: appPackage },
  PMapsStyle: {
    centePinAssetPath: 'assets/maps/pinpoint_without_icon.png',
    centerAPinssetPackageName: appPackage,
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
    package: appPackage,
  },
  PNoImagePlaceHolderStyle: { package: appPackage },
  PSplashscreenStyle: {
    imagePath: 'assets/splashscreen/Zuvo_logo.json',
    packageName: appPackage,
    backgroundColor: 'qx-custom-white',
    assetHeight: 180,
    assetWidth: 201,
  },
};
