/*
 * Describes the data of a carousel: its own fields, its style overrides, its slides and an older
 * format with other field names. A value in the last call, as in `bound.integer(1)`, is the
 * default of the field, and an empty call sets none.
 */
import { lightOrDark } from '../../design/enumerations';
import { color, elevation, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header, node } from '../../engine/nodes/node';
import { integer, listOf, oneOf, real, required, text, truth } from '../../records/kinds';
import { nested, record } from '../../records/record';

/**
 * No field has a default here, so a missing override can be told apart from one that was set.
 */
export const CarouselStyleOverrides = record('CarouselStyleOverrides', {
  unselectedIndicatorColor: bound.oneOf(color)(),
  selectedIndicatorLightColor: bound.oneOf(color)(),
  selectedIndicatorDarkColor: bound.oneOf(color)(),
  indicatorSpacing: bound.oneOf(space)(),
  tapIconPadding: bound.oneOf(space)(),
  defaultItemPadding: bound.oneOf(space)(),
  indicatorBetweenPadding: bound.oneOf(space)(),
  tapRightIcon: bound.text(),
  tapLeftIcon: bound.text(),
  round: bound.real(),
  opacityDeactive: bound.real(),
  height: bound.real(),
  elevation: bound.oneOf(elevation)(),
});

export const CarouselDefinition = record('CarouselDefinition', {
  ...header,
  interactionType: bound.oneOf(oneOf(['swipe', 'tap']))('swipe'),
  position: bound.oneOf(oneOf(['inFrame', 'outFrame']))('outFrame'),
  theme: bound.oneOf(lightOrDark)('light'),
  children: bound.nodes([]),
  perPage: bound.integer(1),
  haveInfiniteScroll: bound.truth(true),
  haveAutoPlay: bound.truth(false),
  enlargeCenterPage: bound.truth(false),
  indicator: bound.truth(false),
  aspectRatio: bound.real(2),
  hasShadow: bound.truth(true),
  /** Without effect. */
  preloadItems: truth(false),
  styleOverrides: nested(CarouselStyleOverrides)(),
});

/**
 * The `child` is optional here, while `CarouselLegacySlide` requires it.
 */
export const CarouselItemDefinition = record('CarouselItemDefinition', {
  ...header,
  action: action(),
  semanticLabel: text(),
  child: bound.node(),
});

const CarouselLegacySlide = record('CarouselLegacySlide', {
  child: required(node()),
  semanticLabel: text(),
  action: action(),
});

/**
 * `autoPlay` and `infiniteScroll` correspond to `haveAutoPlay` and `haveInfiniteScroll` above. The
 * defaults for automatic turns differ: true here, but false in `CarouselDefinition`. Aligning them
 * would change carousels that leave the field out.
 */
export const CarouselLegacyProperties = record('CarouselLegacyProperties', {
  autoPlay: truth(true),
  aspectRatio: real(2),
  enlargeCenterPage: truth(false),
  perPage: integer(1),
  indicator: truth(false),
  infiniteScroll: truth(true),
  children: required(listOf(record('CarouselLegacyItem', { parameters: required(nested(CarouselLegacySlide)()) }))()),
});
