/*
 * Provides default styles for states in which the user waits, follows progress or finds nothing to
 * show: loading placeholders, progress displays, step trackers, empty sections and the splash
 * screen. Sizes often come as parallel groups of large, medium and small fields, and a change to
 * one size usually calls for a look at its siblings. Colors come from tokens, while many
 * dimensions are plain numbers that token changes don't reach.
 */
import { integer, listOf, real, text } from '../../records/codecs';
import type { RecordOf } from '../../records/record';
import { iconFontFamily, iconSize, imageFill, textAlign } from '../enumerations';
import { border, color, fontFamily, fontSize, fontWeight, lineHeight, opacity, radius, space } from '../tokens';
import { durationMs, iconField, lazyStyleRecord, scrollMode } from '../values';

/**
 * The stops rise from 0 to 1 and mirror each other around 0.5, since 0.15 + 0.85 = 1. Keep them in
 * ascending order, and move the second and fourth together to keep the effect symmetrical. The
 * widths don't follow the heights: the small size is the lowest at 12 but the widest at 91.
 */
export const SkeletonLoaderStyle = lazyStyleRecord('PSkeletonLoaderStyle', () => ({
  stops: listOf(real)([0, 0.15, 0.5, 0.85, 1]),
  heightXlarge: real(45),
  widthXlarge: real(87),
  heightLarge: real(32),
  widthLarge: real(87),
  heightMedium: real(22),
  widthMedium: real(87),
  heightSmall: real(12),
  widthSmall: real(91),
  imageSize: real(32),
  packageName: text('trelliq_core'),
  defaultImage: text('assets/skeleton-image-bg.svg'),
  colorEffect: color('qx-color-interface-surface-secondary'),
  colorBack: color('qx-color-interface-surface-primary'),
  opacity: opacity('qx-opacity-opaque'),
}));
export type SkeletonLoaderStyle = RecordOf<typeof SkeletonLoaderStyle>;

/**
 * Message, bar and icon colors are separate fields for each state. For error and done, the message
 * and icon use the text shade of the semantic color and the bar uses its basis shade; while
 * progressing, message and bar share the primary label color. Only error and done have an icon, so
 * a progressing meter has no icon field to read.
 */
export const ProgressMeterStyle = lazyStyleRecord('PProgressMeterStyle', () => ({
  messageProgressingColor: color('qx-color-interface-label-primary'),
  messageErrorColor: color('qx-color-semantic-error-text'),
  messageDoneColor: color('qx-color-semantic-success-text'),
  messageBottomSpacing: space('qx-space-2'),
  messageFontSize: fontSize('qx-font-size-1'),
  messageFontWeight: fontWeight('qx-font-weight-normal'),
  messageFontFamily: fontFamily('qx-font-family-paragraph'),
  messageLineHeight: lineHeight('qx-font-line-height-4'),
  progressMeterLargeHeight: real(8),
  progressMeterSmallHeight: real(4),
  progressMeterBackgroundColor: color('qx-color-interface-surface-secondary'),
  progressMeterProgressingColor: color('qx-color-interface-label-primary'),
  progressMeterErrorColor: color('qx-color-semantic-error-basis'),
  progressMeterDoneColor: color('qx-color-semantic-success-basis'),
  progressMeterBorderRadius: radius('qx-radius-1'),
  transitionDuration: durationMs(400),
  errorIcon: iconField('alert_octagon'),
  doneIcon: iconField('checkmark_2'),
  errorIconColor: color('qx-color-semantic-error-text'),
  doneIconColor: color('qx-color-semantic-success-text'),
  iconRightSpacing: space('qx-space-2'),
  iconSize: iconSize('medium'),
}));
export type ProgressMeterStyle = RecordOf<typeof ProgressMeterStyle>;

/**
 * progressColors is a list, so its entries stay a list even when they name the same token. The
 * icon sits in two nested containers whose sizes have to shrink together: the margin on each side
 * is (56 − 32) / 2 = 12 for large, 8 for medium and 4 for small. Stroke widths are not given for
 * every size: progress has large and default, the trail has small and default. progressDurationMs
 * is a plain integer, not a durationMs field as in ProgressMeterStyle.
 */
export const CircularProgressStyle = lazyStyleRecord('PCircularProgressStyle', () => ({
  progressColors: listOf(color)([
    'qx-color-semantic-info-basis',
    'qx-color-semantic-info-basis',
    'qx-color-semantic-info-basis',
  ]),
  circleSizeLarge: real(174),
  circleSizeMedium: real(117),
  circleSizeSmall: real(72),
  circleWidthLarge: real(24),
  circleWidthMedium: real(16),
  circleWidthSmall: real(8),
  circleColor: color('qx-color-semantic-neutral-background'),
  progressWidthLarge: border('qx-border-heavy'),
  progressWidthDefault: border('qx-border-thick'),
  progressDurationMs: integer(250),
  trailWidthSmall: border('qx-border-hairline'),
  trailWidthDefault: border('qx-border-thin'),
  trailGapLarge: real(24),
  trailGapMedium: real(24),
  trailGapSmall: real(24),
  trailColor: color('qx-color-semantic-neutral-basis'),
  iconContainerSizeLarge: real(56),
  iconContainerSizeMedium: real(40),
  iconContainerSizeSmall: real(24),
  iconInnerContainerSizeLarge: real(32),
  iconInnerContainerSizeMedium: real(24),
  iconInnerContainerSizeSmall: real(16),
  iconSizeLarge: iconSize('large'),
  iconSizeMedium: iconSize('medium'),
  iconSizeSmall: iconSize('tiny'),
  iconContainerColor: color('qx-color-semantic-neutral-background'),
  iconInnerContainerColor: color('qx-color-alternative-imagination'),
  iconContainerRadius: radius('qx-radius-full'),
  iconName: text('gift'),
  iconFontFamily: iconFontFamily('PavoIcons'),
  iconColor: color('qx-custom-icon-label-primary'),
}));
export type CircularProgressStyle = RecordOf<typeof CircularProgressStyle>;

/**
 * Activated and deactivated steps swap two colors: a filled circle in qx-color-neutral-100 carries
 * an index in qx-color-neutral-0, and the reverse. Change circle and index together, or the number
 * may vanish into its background. Each box is 49 larger than its circle (81 − 32 and 67 − 18), so
 * resizing a circle alone alters the space around it.
 */
export const TrackerStyle = lazyStyleRecord('PTrackerStyle', () => ({
  /** Has no effect. */
  scrollPhysics: scrollMode('never'),
  /** Has no effect. */
  verticalHeight: real(120),
  horizontalStepperWidth: space('qx-space-12'),
  smallCircleSize: real(18),
  largeCircleSize: real(32),
  dividerThickness: real(1.5),
  dividerActivatedColor: color('qx-color-neutral-100'),
  stepActivatedColor: color('qx-color-neutral-100'),
  borderColor: color('qx-color-interface-surface-secondary'),
  borderWidth: border('qx-border-hairline'),
  stepDeactivatedColor: color('qx-color-neutral-0'),
  iconName: text('check'),
  iconFontFamily: iconFontFamily('PavoIcons'),
  iconColor: color('qx-color-neutral-0'),
  largeIcon: iconSize('large'),
  smallIcon: iconSize('tiny'),
  dividerHeight: real(48),
  indexActivatedColor: color('qx-color-neutral-0'),
  indexDeactivatedColor: color('qx-color-neutral-100'),
  largeBoxSize: real(81),
  smallBoxSize: real(67),
  /** Has no effect. */
  defaultLabelPadding: real(12),
  fontSizeLarge: fontSize('qx-font-size-3'),
  fontSizeSmall: fontSize('qx-font-size-1'),
}));
export type TrackerStyle = RecordOf<typeof TrackerStyle>;

/**
 * Text and image both fit within the section width of 180: the text leaves 4 and the image leaves
 * 48, or 24 on each side when centered. Narrowing the section below 176 would make the text wider
 * than its container.
 */
export const SectionEmptyStatesStyle = lazyStyleRecord('PSectionEmptyStatesStyle', () => ({
  defaultImage: text('assets/empty_states/empty_state_error_placeholder.svg'),
  sectionEmptyWidth: real(180),
  imageSize: real(132),
  imageFill: imageFill('fit'),
  packageName: text('trelliq_core'),
  textTopPadding: space('qx-space-4'),
  textWidth: real(176),
  textFontSize: fontSize('qx-font-size-2'),
  textLineHeight: lineHeight('qx-font-line-height-3'),
  textFontWeight: fontWeight('qx-font-weight-normal'),
  textFontFamily: fontFamily('qx-font-family-paragraph'),
  textAlign: textAlign('center'),
  textColor: color('qx-color-interface-label-secondary'),
}));
export type SectionEmptyStatesStyle = RecordOf<typeof SectionEmptyStatesStyle>;

/**
 * assetHeight and assetWidth are declared without a value, unlike the other fields, so code that
 * reads them can't count on a size set here.
 */
export const SplashscreenStyle = lazyStyleRecord('PSplashscreenStyle', () => ({
  imagePath: text(''),
  packageName: text('trelliq_core'),
  backgroundColor: color('qx-color-brand-primary-basis'),
  assetHeight: real(),
  assetWidth: real(),
}));
export type SplashscreenStyle = RecordOf<typeof SplashscreenStyle>;
