/*
 * Gives the default look of alerts, the refresh indicator, the bottom safe area, the loading
 * spinner and empty pages. A value such as `color('qx-color-neutral-10')` names a design token,
 * which `themeClass` defines as a CSS variable, so it follows the theme, while `real` and
 * `dimensions` hold fixed numbers. Each record shares its name with a type derived from its
 * fields, so a new field appears in both. `getStyleOfBuiltInTheme` finds its changes by the string
 * passed first, such as 'PLoadingSpinnerStyle'; if only one side is renamed, the built-in theme
 * silently falls back to these defaults.
 */
import { boolean, integer, real, seconds, text } from '../../records/codecs';
import type { RecordOf } from '../../records/record';
import {
  dismissDirection,
  iconButtonSize,
  iconButtonVariant,
  imageFill,
  textAlign,
  textOverflow,
} from '../enumerations';
import { color, elevation, fontFamily, fontSize, fontWeight, lineHeight, radius, space } from '../tokens';
import { dimensions, iconField, lazyStyleRecord } from '../values';

/**
 * The five fields from `messageColor` to `messageLineHeight` follow the naming that
 * `textStyleOfPart(style, 'message')` needs, so renaming one would drop it from that result. In a
 * document an icon is an object that must have an `iconName`; `infoIcon: {}` is an error and
 * doesn't bring back 'info'.
 */
export const AlertsStyle = lazyStyleRecord('PAlertsStyle', () => ({
  infoBackgroundColor: color('qx-color-semantic-info-background'),
  warningBackgroundColor: color('qx-color-semantic-warning-background'),
  errorBackgroundColor: color('qx-color-semantic-error-background'),
  successBackgroundColor: color('qx-color-semantic-success-background'),
  userTriggeredStatusBackgroundColor: color('qx-color-neutral-30'),
  infoIconColor: color('qx-color-semantic-info-text'),
  warningIconColor: color('qx-color-semantic-warning-text'),
  errorIconColor: color('qx-color-semantic-error-text'),
  successIconColor: color('qx-color-semantic-success-text'),
  infoIcon: iconField('info'),
  warningIcon: iconField('alert_triangle'),
  errorIcon: iconField('alert_octagon'),
  successIcon: iconField('checkmark_2'),
  dismissDirection: dismissDirection('horizontal'),
  containerPadding: space('qx-space-2'),
  containerMinHeight: real(48),
  containerBorderRadius: radius('qx-radius-2'),
  containerElevation: elevation('qx-elevation-4'),
  messageColor: color('qx-color-interface-label-primary'),
  messageFontFamily: fontFamily('qx-font-family-paragraph'),
  messageFontSize: fontSize('qx-font-size-2'),
  messageFontWeight: fontWeight('qx-font-weight-normal'),
  messageLineHeight: lineHeight('qx-font-line-height-5'),
  messageTextOverflow: textOverflow('clip'),
  closeIconButtonSize: iconButtonSize('small'),
  closeIconButtonVariant: iconButtonVariant('inherit'),
  closeIconButtonIcon: iconField('x_circle'),
  singleActionRightPadding: space('qx-space-2'),
  multipleActionRightPadding: space('qx-space-2'),
  multipleActionTopPadding: space('qx-space-2'),
  multipleActionInnerPadding: space('qx-space-2'),
  showButtonBackground: boolean(false),
}));
export type AlertsStyle = RecordOf<typeof AlertsStyle>;

/**
 * Mind the units: the completion time is in seconds, the animation time in whole milliseconds.
 */
export const RefreshIndicatorStyle = lazyStyleRecord('PRefreshIndicatorStyle', () => ({
  backgroundColor: color('qx-color-neutral-10'),
  bottomPadding: space('qx-space-4'),
  indicatorSize: real(64),
  completeDurationTimeInSeconds: seconds(1),
  /** Has no effect. */
  animationDurationInMillis: integer(150),
}));
export type RefreshIndicatorStyle = RecordOf<typeof RefreshIndicatorStyle>;

export const BottomSafeAreaStyle = lazyStyleRecord('PBottomSafeAreaStyle', () => ({
  safeAreaColor: color('qx-custom-component-surface'),
  containerColor: color('qx-color-neutral-10'),
}));
export type BottomSafeAreaStyle = RecordOf<typeof BottomSafeAreaStyle>;

/**
 * The built-in theme replaces `imagePath` and `package` together, because a path belongs to the
 * package that contains the picture. The four sizes stay as they are here, all slightly wider than
 * high, such as 28 by 26.
 */
export const LoadingSpinnerStyle = lazyStyleRecord('PLoadingSpinnerStyle', () => ({
  smallSize: dimensions({ width: 28, height: 26 }),
  mediumSize: dimensions({ width: 37, height: 34 }),
  largeSize: dimensions({ width: 45, height: 42 }),
  xLargeSize: dimensions({ width: 54, height: 50 }),
  imagePath: text('assets/loading_spinner/loading_image_placeholder.svg'),
  package: text('trelliq_core'),
}));
export type LoadingSpinnerStyle = RecordOf<typeof LoadingSpinnerStyle>;

/**
 * There is no `headerColor` or `textColor`, so `textStyleOfPart(style, 'header')` returns an
 * undefined colour. The package field is called `packageName` here but `package` in
 * `LoadingSpinnerStyle`, and changes to the built-in theme must use the right one.
 */
export const PageEmptyStatesStyle = lazyStyleRecord('PPageEmptyStatesStyle', () => ({
  defaultImage: text('assets/empty_states/empty_state_error_placeholder.svg'),
  /** Has no effect. */
  isContainer: boolean(true),
  /** Has no effect. */
  sectionEmptyWidth: real(330),
  imageSize: real(246),
  imageFill: imageFill('fit'),
  packageName: text('trelliq_core'),
  headerTopPadding: space('qx-space-2'),
  headerFontSize: fontSize('qx-font-size-7'),
  headerLineHeight: lineHeight('qx-font-line-height-8'),
  headerFontWeight: fontWeight('qx-font-weight-semibold'),
  headerFontFamily: fontFamily('qx-font-family-heading'),
  headerAlign: textAlign('center'),
  headerMaxLines: integer(2),
  textTopPadding: space('qx-space-2'),
  textWidth: real(300),
  textFontSize: fontSize('qx-font-size-3'),
  textLineHeight: lineHeight('qx-font-line-height-6'),
  textFontWeight: fontWeight('qx-font-weight-normal'),
  textFontFamily: fontFamily('qx-font-family-paragraph'),
  textMaxLines: integer(3),
  textAlign: textAlign('center'),
  buttonTopPadding: space('qx-space-6'),
  buttonRightPadding: space('qx-space-4'),
  /** Has no effect. */
  buttonMaxWidth: real(155),
}));
export type PageEmptyStatesStyle = RecordOf<typeof PageEmptyStatesStyle>;
