/*
 * Describes the looks of buttons, text links and loading dots. Each record consists of a type name
 * and a function that returns the fields. The function isn't run here but handed to
 * `lazyStyleRecord`, which decides when to call it. Within a field, the function that is called
 * sets the kind of value and its argument sets the value: `color` and `space` take the name of a
 * token, `real` and `integer` a plain number, and `iconSize` one of the names in its list. Because
 * the types are derived from the records, a field that is renamed here is renamed in the type too.
 */
import { integer, real, text } from '../../records/codecs';
import type { RecordOf } from '../../records/record';
import { iconFontFamily, iconSize, loadingDotsScheme } from '../enumerations';
import { border, color, elevation, fontSize, fontWeight, lineHeight, opacity, radius, space } from '../tokens';
import { lazyStyleRecord } from '../values';

/**
 * The sizes grow in steps of 8, from 32 to 48, but the icons don't follow each step: small and
 * medium buttons share the icon size 'medium' and the same container token, and only large ones
 * differ. The icon sizes are names from `iconSize`, not numbers, so they need a lookup before they
 * can be used as lengths. Colours that end in "Primary" or "Secondary" belong to one variant,
 * while those such as `disabledBackground` have no counterpart for each variant, so a change to
 * them can't be limited to one.
 */
export const ButtonStyle = lazyStyleRecord('PButtonStyle', () => ({
  smallButtonSize: real(32),
  mediumButtonSize: real(40),
  largeButtonSize: real(48),
  smallIconContainer: space('qx-space-6'),
  mediumIconContainer: space('qx-space-6'),
  largeIconContainer: space('qx-space-8'),
  smallIconSize: iconSize('medium'),
  mediumIconSize: iconSize('medium'),
  largeIconSize: iconSize('large'),
  smallFontSize: fontSize('qx-font-size-2'),
  mediumFontSize: fontSize('qx-font-size-3'),
  largeFontSize: fontSize('qx-font-size-4'),
  backgroundCritical: color('qx-color-semantic-error-text'),
  /** Has no effect. */
  smallLineHeight: lineHeight('qx-font-line-height-3'),
  /** Has no effect. */
  mediumLineHeight: lineHeight('qx-font-line-height-6'),
  /** Has no effect. */
  largeLineHeight: lineHeight('qx-font-line-height-6'),
  /** Has no effect. */
  smallHorizontalSpace: radius('qx-radius-4'),
  /** Has no effect. */
  mediumHorizontalSpace: radius('qx-radius-4'),
  /** Has no effect. */
  largeHorizontalSpace: radius('qx-radius-6'),
  pressedElevation: elevation('qx-elevation-025'),
  pressedBorderSize: border('qx-border-hairline'),
  borderSize: border('qx-border-hairline'),
  loadingSchemePrimary: loadingDotsScheme('onDark'),
  loadingSchemeSecondary: loadingDotsScheme('onLight'),
  selectedBackgroundIconSecondary: color('qx-custom-icon-surface-color'),
  pressedBackgroundIcon: color('qx-custom-icon-surface-color'),
  pressedBorderColor: color('qx-custom-label-oncolor-primary'),
  pressedFontColorSecondary: color('qx-custom-label-oncolor-secondary'),
  pressedBackgroundSecondary: color('qx-custom-surface-color'),
  borderColor: color('qx-custom-surface-primary'),
  pressedIconColor: color('qx-custom-icon-label-primary'),
  selectedIconColor: color('qx-custom-icon-label-primary'),
  selectedBackground: color('qx-custom-surface-success'),
  selectedFontColor: color('qx-custom-label-success'),
  disabledIconColor: color('qx-custom-label-disabled'),
  disabledFontColor: color('qx-custom-label-secondary'),
  disabledDestructiveFontColor: color('qx-color-interface-foreground-label-disabled'),
  disabledBackgroundIcon: color('qx-color-interface-surface-clear'),
  disabledBackground: color('qx-custom-surface-secondary'),
  fontColorSecondary: color('qx-color-interface-label-primary'),
  backgroundSecondary: color('qx-custom-component-surface'),
  iconColor: color('qx-custom-icon-label-primary'),
  selectedBackgroundIconPrimary: color('qx-custom-icon-surface-color'),
  pressedFontColorPrimary: color('qx-custom-foreground-label-secondary'),
  fontColorPrimary: color('qx-custom-foreground-label-primary'),
  backgroundIcon: color('qx-custom-icon-surface-color'),
  backgroundPrimary: color('qx-custom-surface-primary'),
  pressedBackgroundPrimary: color('qx-custom-label-primary'),
}));
export type ButtonStyle = RecordOf<typeof ButtonStyle>;

/**
 * `iconName` and `iconFontFamily` belong together. In the family 'PavoIcons', 'link' is looked up
 * among the app's own icons, and a name that isn't there gives no icon. In another family, the
 * same name would become a file name, as in `MaterialIcons/link.svg`. There are three font sizes
 * but line heights only for small and large, so code for the medium size can't build the field's
 * name from the size.
 */
export const TextButtonStyle = lazyStyleRecord('PTextButtonStyle', () => ({
  fontSizeSmall: fontSize('qx-font-size-2'),
  fontSizeMedium: fontSize('qx-font-size-3'),
  fontSizeLarge: fontSize('qx-font-size-4'),
  lineHeightSmall: lineHeight('qx-font-line-height-3'),
  lineHeightLarge: lineHeight('qx-font-line-height-6'),
  pressedLabelColor: color('qx-color-interface-label-secondary'),
  disabledLabelColor: color('qx-color-interface-label-disabled'),
  defaultLabelColor: color('qx-color-interface-label-primary'),
  iconRightSpacing: space('qx-space-2'),
  iconLeftSpacing: space('qx-space-1'),
  iconColor: color('qx-color-semantic-info-text'),
  iconName: text('link'),
  iconFontFamily: iconFontFamily('PavoIcons'),
}));
export type TextButtonStyle = RecordOf<typeof TextButtonStyle>;

/**
 * The endings of the colour fields match the names in `iconButtonVariant`. Primary and secondary
 * have separate icon colours for the pressed state, while tertiary and inherit have one each. Only
 * secondary has a border. The containers of 32, 40 and 48 equal the button sizes in `ButtonStyle`,
 * so that both kinds line up in a row as long as the numbers are changed together. Medium and
 * large icons are both 24, which leaves 40 − 24 = 16 around the medium icon and 48 − 24 = 24
 * around the large one.
 */
export const IconButtonStyle = lazyStyleRecord('PIconButtonStyle', () => ({
  /** Has no effect. */
  splashColor: color('qx-color-interface-surface-clear'),
  cornerRadius: radius('qx-radius-full'),
  iconColorDisabled: color('qx-custom-label-disabled'),
  iconColorInherit: color('qx-color-interface-label-primary'),
  iconColorTertiary: color('qx-custom-label-primary'),
  iconColorBeingPressedPrimary: color('qx-custom-foreground-label-secondary'),
  iconColorNotBeingPressedPrimary: color('qx-custom-foreground-label-primary'),
  iconColorBeingPressedSecondary: color('qx-custom-label-oncolor-secondary'),
  iconColorNotBeingPressedSecondary: color('qx-custom-label-primary'),
  borderWidthSecondary: border('qx-border-hairline'),
  borderColorNotBeingPressedSecondary: color('qx-custom-surface-primary'),
  borderColorBeingPressedSecondary: color('qx-custom-label-oncolor-primary'),
  backgroundColorInherit: color('qx-color-interface-surface-clear'),
  backgroundColorTertiary: color('qx-custom-surface-secondary'),
  backgroundColorPrimary: color('qx-custom-surface-primary'),
  backgroundColorDisabledPrimary: color('qx-custom-surface-secondary'),
  backgroundColorDisabledSecondary: color('qx-custom-surface-secondary'),
  backgroundColorBeingPressedSecondary: color('qx-custom-surface-color'),
  backgroundColorNotBeingPressedSecondary: color('qx-custom-foreground-label-primary'),
  animationMilliseconds: integer(400),
  loadingAnimationDuration: integer(200),
  sizeIconTiny: real(12),
  sizeIconSmall: real(16),
  sizeIconMedium: real(24),
  sizeIconLarge: real(24),
  tinySizeContainer: real(24),
  mediumSizeContainer: real(40),
  largeSizeContainer: real(48),
  smallSizeContainer: real(32),
  elevationBeingPressed: elevation('qx-elevation-025'),
  elevationNotBeingPressed: elevation('qx-elevation-4'),
}));
export type IconButtonStyle = RecordOf<typeof IconButtonStyle>;

/**
 * Each kind of alert has its own background colour, but there is only one `backgroundOpacity`.
 * Making one kind stronger through the opacity would change the others as well.
 */
export const AlertsButtonStyle = lazyStyleRecord('PAlertsButtonStyle', () => ({
  infoBackgroundColor: color('qx-color-semantic-info-text'),
  warningBackgroundColor: color('qx-color-semantic-warning-text'),
  errorBackgroundColor: color('qx-color-semantic-error-text'),
  successBackgroundColor: color('qx-color-semantic-success-text'),
  snackbarBackgroundColor: color('qx-color-interface-foreground-label-secondary'),
  backgroundOpacity: opacity('qx-opacity-light'),
  backgroundCornerRadius: radius('qx-radius-full'),
  padding: space('qx-space-2'),
  height: real(24),
  fontSize: fontSize('qx-font-size-2'),
  fontWeight: fontWeight('qx-font-weight-semibold'),
}));
export type AlertsButtonStyle = RecordOf<typeof AlertsButtonStyle>;

/**
 * A link that stands alone and one within a line of text differ in weight and colour only. They
 * share the font sizes and line heights, so a change to a size affects both.
 */
export const TextLinkStyle = lazyStyleRecord('PTextLinkStyle', () => ({
  fontWeightStandAlone: fontWeight('qx-font-weight-medium'),
  fontWeightInLine: fontWeight('qx-font-weight-normal'),
  fontColorStandAlone: color('qx-color-interface-label-primary'),
  fontColorInLine: color('qx-color-semantic-info-text'),
  fontSizeLarge: fontSize('qx-font-size-3'),
  fontSizeMedium: fontSize('qx-font-size-2'),
  fontSizeSmall: fontSize('qx-font-size-1'),
  lineHeightLarge: lineHeight('qx-font-line-height-6'),
  lineHeightMedium: lineHeight('qx-font-line-height-5'),
  lineHeightSmall: lineHeight('qx-font-line-height-4'),
  padding: space('qx-space-2'),
}));
export type TextLinkStyle = RecordOf<typeof TextLinkStyle>;

/**
 * The spacing is half the size of a dot at each size, for example 3 for a dot of 6. Change both
 * numbers together to keep the proportion. The "Colorful" pair uses the same tokens as the font
 * colours of a primary button in `ButtonStyle`, for its normal and its pressed state.
 */
export const LoadingDotsStyle = lazyStyleRecord('PLoadingDotsStyle', () => ({
  smallSize: real(4),
  mediumSize: real(6),
  largeSize: real(8),
  xLargeSize: real(10),
  smallDotSpacing: real(2),
  mediumDotSpacing: real(3),
  largeDotSpacing: real(4),
  xLargeDotSpacing: real(5),
  cornerRadius: radius('qx-radius-full'),
  colorHighlightMono: color('qx-custom-label-primary'),
  colorNotHighlightMono: color('qx-custom-label-secondary'),
  colorHighlightColorful: color('qx-custom-foreground-label-primary'),
  colorNotHighlightColorful: color('qx-custom-foreground-label-secondary'),
}));
export type LoadingDotsStyle = RecordOf<typeof LoadingDotsStyle>;
