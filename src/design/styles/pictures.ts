/*
 * Gives the default look of images, their placeholder, icons, brand pictures and carousels. The
 * default pictures are placeholders from the package 'trelliq_core'. For the brand and the missing
 * image, `getStyleOfBuiltInTheme` reads the changes of the built-in theme over these records, so
 * fields without a change keep the values below. The other records have no changes there and are
 * used as they stand.
 */
import { integer, real, text } from '../../records/codecs';
import type { RecordOf } from '../../records/record';
import { boxFit, boxShape, imageFill } from '../enumerations';
import { color, elevation, space } from '../tokens';
import { lazyStyleRecord } from '../values';

/**
 * The ratios are written with full precision: 4/3, 16/9 and 8/3 for the first three rectangles,
 * and 9/16 for the sixth. The numbers in the names don't sort them, as the fifth is the widest at
 * 7.8 and the sixth is below 1. The names of the fits differ from their values too: `imageFill` is
 * 'cover', and 'fill' belongs to `imageStretch`.
 */
export const ImageStyle = lazyStyleRecord('PImageStyle', () => ({
  aspectRatioSquare: real(1),
  aspectRatioRect1: real(1.3333333333333333),
  aspectRatioRect2: real(1.7777777777777777),
  aspectRatioRect3: real(2.6666666666666665),
  aspectRatioRect4: real(3),
  aspectRatioRect5: real(7.8),
  aspectRatioRect6: real(0.5625),
  imageFill: boxFit('cover'),
  imageFit: boxFit('contain'),
  imageStretch: boxFit('fill'),
  imageTile: boxFit('none'),
  imageFitHeight: boxFit('fitHeight'),
  imageFitWidth: boxFit('fitWidth'),
  imageScaleDown: boxFit('scaleDown'),
  animatedOpacityDurationMs: integer(100),
  assetAnimatedOpacityDurationMs: integer(0),
}));
export type ImageStyle = RecordOf<typeof ImageStyle>;

/**
 * The built-in theme changes only `package`, so its own package must have a picture at this same
 * `defaultImage` path.
 */
export const NoImagePlaceHolderStyle = lazyStyleRecord('PNoImagePlaceHolderStyle', () => ({
  defaultImage: text('assets/empty_states/empty_state_image_placeholder.svg'),
  package: text('trelliq_core'),
  fill: imageFill('fit'),
}));
export type NoImagePlaceHolderStyle = RecordOf<typeof NoImagePlaceHolderStyle>;

export const IconStyle = lazyStyleRecord('PIconStyle', () => ({
  tinySize: real(12),
  mediumSize: real(16),
  largeSize: real(24),
  xLargeSize: real(32),
  color: color('qx-color-neutral-100'),
}));
export type IconStyle = RecordOf<typeof IconStyle>;

/**
 * The standard, on-colour and on-dark variants share one path by default; the built-in theme gives
 * them separate fields to set, for example 'zuvo_on_dark.svg' for `brandOnDark`. It replaces all
 * nine paths along with `package`, and its paths keep the `|locale|` part. The sizes and widths
 * stay as they are here.
 */
export const BrandStyle = lazyStyleRecord('PBrandStyle', () => ({
  xSmallSize: real(16),
  smallSize: real(24),
  mediumSize: real(32),
  largeSize: real(40),
  xLargeSize: real(56),
  verticalXSmallWidth: real(60),
  verticalSmallWidth: real(80),
  verticalMediumWidth: real(120),
  verticalLargeWidth: real(150),
  verticalXLargeWidth: real(180),
  /** Has no effect. */
  defaultBrandPath: text('es'),
  /** Has no effect. */
  localePath: text('|locale|'),
  brandStandard: text('assets/brand/|locale|/brand_logo_placeholder.svg'),
  brandOnColor: text('assets/brand/|locale|/brand_logo_placeholder.svg'),
  brandOnDark: text('assets/brand/|locale|/brand_logo_placeholder.svg'),
  brandLogoStandard: text('assets/brand/|locale|/brand_logo_image_placeholder.svg'),
  brandLogoOnColor: text('assets/brand/|locale|/brand_logo_image_placeholder.svg'),
  brandLogoOnDark: text('assets/brand/|locale|/brand_logo_image_placeholder.svg'),
  verticalBrandStandard: text('assets/brand/|locale|/vertical_brand_image_placeholder.svg'),
  verticalBrandOnColor: text('assets/brand/|locale|/vertical_brand_image_placeholder.svg'),
  verticalBrandOnDark: text('assets/brand/|locale|/vertical_brand_image_placeholder.svg'),
  package: text('trelliq_core'),
}));
export type BrandStyle = RecordOf<typeof BrandStyle>;

/**
 * The arrows are plain strings, unlike the icons of `AlertsStyle`, which are objects with an
 * `iconName`. `round` and `opacityDeactive` are fixed numbers that no token of a theme can change.
 */
export const CarouselStyle = lazyStyleRecord('PCarouselStyle', () => ({
  unselectedIndicatorColor: color('qx-color-interface-surface-secondary'),
  selectedIndicatorLightColor: color('qx-color-semantic-info-basis'),
  selectedIndicatorDarkColor: color('qx-color-interface-foreground-label-primary'),
  indicatorSpacing: space('qx-space-4'),
  tapIconPadding: space('qx-space-4'),
  defaultItemPadding: space('qx-space-2'),
  indicatorBetweenPadding: space('qx-space-05'),
  tapRightIcon: text('arrow_right'),
  tapLeftIcon: text('arrow_left'),
  /** Has no effect. */
  indicatorDiameter: real(8),
  elevation: elevation('qx-elevation-2'),
  /** Has no effect. */
  indicatorShape: boxShape('circle'),
  /** Has no effect. */
  indicatorAnimationDuration: integer(300),
  round: real(16),
  opacityDeactive: real(0.7),
}));
export type CarouselStyle = RecordOf<typeof CarouselStyle>;
