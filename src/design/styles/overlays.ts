/*
 * Provides default styles for dialogs, bottom trays, tooltips and the dimming layer behind
 * overlays. Several limits are fractions and others are absolute lengths, and both are plain real
 * fields, so the type does not tell them apart and the key has to.
 */
import { integer, real, text } from '../../records/codecs';
import type { RecordOf } from '../../records/record';
import { alignment, iconButtonVariant, iconFontFamily } from '../enumerations';
import { color, elevation, fontFamily, fontSize, lineHeight, opacity, radius, space } from '../tokens';
import { durationMs, lazyStyleRecord } from '../values';

/**
 * modalMaxHeightPercentage is a fraction of 1 despite its name: 0.72 of a height of 800 is 576,
 * and writing 72 would lift the limit altogether. The maximum width is an absolute 328. Padding is
 * chosen by whether the dashed pattern is used, and both choices name the same token today, so a
 * change meant for every dialog must touch both.
 */
export const DialogStyle = lazyStyleRecord('PDialogStyle', () => ({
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
  /** Has no effect. */
  spacerBottom: integer(10),
  rightSpacePrimaryButtonLabel: space('qx-space-2'),
  rightSpaceSecondaryButtonLabel: space('qx-space-2'),
}));
export type DialogStyle = RecordOf<typeof DialogStyle>;

/**
 * The handle's height is an absolute 2, while its width is a factor: 0.1 of a 400 wide tray is 40.
 * The tray may fill 0.9 of the screen, which leaves a tenth uncovered.
 */
export const TrayStyle = lazyStyleRecord('PTrayStyle', () => ({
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
export type TrayStyle = RecordOf<typeof TrayStyle>;

/** Has no effect. */
export const ToolTipStyle = lazyStyleRecord('PToolTipStyle', () => ({
  contentColor: color('qx-color-interface-label-primary'),
  containerColor: color('qx-color-interface-foreground-label-primary'),
  innerSpacing: space('qx-space-2'),
  outerSpacing: space('qx-space-4'),
  cornerRadius: radius('qx-radius-2'),
  animationDuration: durationMs(2000),
  beginIntervalAnimation: real(0.2),
  endIntervalAnimation: real(1),
}));
export type ToolTipStyle = RecordOf<typeof ToolTipStyle>;

/**
 * Strength and colour are separate fields, so four opacities and two colours can be combined in
 * eight ways without adding a field for each.
 */
export const DimmerStyle = lazyStyleRecord('PDimmerStyle', () => ({
  mediumOpacity: opacity('qx-opacity-medium'),
  lightOpacity: opacity('qx-opacity-light'),
  semiOpacity: opacity('qx-opacity-semi'),
  intenseOpacity: opacity('qx-opacity-intense'),
  lightColor: color('qx-color-neutral-0'),
  darkColor: color('qx-color-neutral-100'),
}));
export type DimmerStyle = RecordOf<typeof DimmerStyle>;
