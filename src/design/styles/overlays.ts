import { integer, real, text, truth } from '../../records/kinds';
import type { Of } from '../../records/record';
import {
  alignment,
  dismissDirection,
  iconButtonSize,
  iconButtonVariant,
  iconFontFamily,
  textOverflow,
} from '../enumerations';
import { color, elevation, fontFamily, fontSize, fontWeight, lineHeight, opacity, radius, space } from '../tokens';
import { duration, icon, style } from '../values';

export const AlertsStyle = style('PAlertsStyle', () => ({
  infoBackgroundColor: color('qx-color-semantic-info-background'),
  warningBackgroundColor: color('qx-color-semantic-warning-background'),
  errorBackgroundColor: color('qx-color-semantic-error-background'),
  successBackgroundColor: color('qx-color-semantic-success-background'),
  userTriggeredStatusBackgroundColor: color('qx-color-neutral-30'),
  infoIconColor: color('qx-color-semantic-info-text'),
  warningIconColor: color('qx-color-semantic-warning-text'),
  errorIconColor: color('qx-color-semantic-error-text'),
  successIconColor: color('qx-color-semantic-success-text'),
  infoIcon: icon('info'),
  warningIcon: icon('alert_triangle'),
  errorIcon: icon('alert_octagon'),
  successIcon: icon('checkmark_2'),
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
  closeIconButtonIcon: icon('x_circle'),
  singleActionRightPadding: space('qx-space-2'),
  multipleActionRightPadding: space('qx-space-2'),
  multipleActionTopPadding: space('qx-space-2'),
  multipleActionInnerPadding: space('qx-space-2'),
  showButtonBackground: truth(false),
}));
export type AlertsStyle = Of<typeof AlertsStyle>;

export const DialogStyle = style('PDialogStyle', () => ({
  modalMaxHeightPercentage: real(0.72),
  modalMaxWidth: real(328),
  paddingModalVariant: space('qx-space-4'),
  paddingDashedPattern: space('qx-space-6'),
  paddingNotDashedPattern: space('qx-space-6'),
  heigthDashedPattern: space('qx-space-4'),
  heigthBetweenTitleDescription: space('qx-space-4'),
  backgroundColor: color('qx-color-neutral-0'),
  backgroundCritical: color('qx-color-semantic-error-text'),
  borderRadius: radius('qx-radius-6'),
  elevation: elevation('qx-elevation-6'),
  titleFontSize: fontSize('qx-font-size-6'),
  titleFontFamily: fontFamily('qx-font-family-heading'),
  titleLineHeight: lineHeight('qx-font-line-height-7'),
  descriptionLineHeight: lineHeight('qx-font-line-height-6'),
  iconFontFamily: iconFontFamily('PavoIcons'),
  icon: text('x'),
  heightBottomSizedBox: space('qx-space-8'),
  spacerBottom: integer(10),
  rightSpacePrimaryButtonLabel: space('qx-space-2'),
  rightSpaceSecondaryButtonLabel: space('qx-space-2'),
}));
export type DialogStyle = Of<typeof DialogStyle>;

export const TrayStyle = style('PTrayStyle', () => ({
  maxScreenFraction: real(0.9),
  topCornerRadius: radius('qx-radius-6'),
  contentPadding: space('qx-space-4'),
  headerPadding: space('qx-space-4'),
  closeIcon: text('x'),
  closeIconVariant: iconButtonVariant('tertiary'),
  pulldownHandleAlignment: alignment('topCenter'),
  pulldownHandleHeight: real(2),
  pulldownHandleWidthFactor: real(0.1),
  pulldownHandleColor: color('qx-color-interface-label-disabled'),
  pulldownHandleCornerRadius: radius('qx-radius-full'),
  contentColor: color('qx-color-neutral-10'),
  headerElevation: elevation('qx-elevation-1'),
}));
export type TrayStyle = Of<typeof TrayStyle>;

export const ToolTipStyle = style('PToolTipStyle', () => ({
  contentColor: color('qx-color-interface-label-primary'),
  containerColor: color('qx-color-interface-foreground-label-primary'),
  innerSpacing: space('qx-space-2'),
  outerSpacing: space('qx-space-4'),
  cornerRadius: radius('qx-radius-2'),
  animationDuration: duration(2000),
  beginIntervalAnimation: real(0.2),
  endIntervalAnimation: real(1),
}));
export type ToolTipStyle = Of<typeof ToolTipStyle>;

export const DimmerStyle = style('PDimmerStyle', () => ({
  mediumOpacity: opacity('qx-opacity-medium'),
  lightOpacity: opacity('qx-opacity-light'),
  semiOpacity: opacity('qx-opacity-semi'),
  intenseOpacity: opacity('qx-opacity-intense'),
  lightColor: color('qx-color-neutral-0'),
  darkColor: color('qx-color-neutral-100'),
}));
export type DimmerStyle = Of<typeof DimmerStyle>;
