/*
 * Declares which properties the loading components accept, of what kind, and with which defaults.
 * A definition adds its own fields to the shared `header` and, where the look can be changed,
 * nests a record of style overrides. These override records come first, because a `const` can't be
 * read before its own line has run. The two legacy records at the end use plain kinds instead of
 * `bound` ones and have no `header`.
 */
import {
  iconFontFamily,
  iconSize,
  loadingDotsScheme,
  onOff,
  size,
  smallOrLarge,
  smallToXlarge,
} from '../../design/enumerations';
import { border, color, space } from '../../design/tokens';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { oneOf, real, required, text, truth } from '../../records/kinds';
import { nested, record } from '../../records/record';

export const LoadingDotsStyleOverrides = record('LoadingDotsStyleOverrides', {
  colorHighlightMono: bound.oneOf(color)(),
  colorHighlightColorful: bound.oneOf(color)(),
  colorNotHighlight: bound.oneOf(color)(),
});

export const LoadingDotsDefinition = record('LoadingDotsDefinition', {
  ...header,
  size: bound.oneOf(smallToXlarge)('large'),
  scheme: bound.oneOf(loadingDotsScheme)('onLight'),
  durationInMilliseconds: bound.integer(200),
  styleOverrides: nested(LoadingDotsStyleOverrides)(),
});

export const SkeletonLoaderStyleOverrides = record('SkeletonLoaderStyleOverrides', {
  height: bound.real(),
  width: bound.real(),
  colorBack: bound.oneOf(color)(),
  colorEffect: bound.oneOf(color)(),
  imagePath: bound.text(),
  imageSize: bound.real(),
});

/**
 * `imageVariant` has a default of its own, so a node that sets only `variant` to "image" asks for
 * a circle.
 */
export const SkeletonLoaderDefinition = record('SkeletonLoaderDefinition', {
  ...header,
  fade: bound.truth(false),
  semanticLabel: bound.text(),
  variant: bound.oneOf(oneOf(['single', 'image']))('single'),
  bodySize: bound.oneOf(smallToXlarge)('medium'),
  imageVariant: bound.oneOf(oneOf(['square', 'circle']))('circle'),
  styleOverrides: nested(SkeletonLoaderStyleOverrides)(),
});

/**
 * `progress` is a fraction, and no range is enforced here: the browser tests pass 1.2 and -1. They
 * also show that `successMessage` appears from 1 on, unless there is an `errorMessage`, which
 * wins.
 */
export const ProgressMeterDefinition = record('ProgressMeterDefinition', {
  ...header,
  label: bound.text(),
  labelPosition: bound.oneOf(oneOf(['left', 'center', 'right']))('left'),
  size: bound.oneOf(smallOrLarge)('small'),
  errorMessage: bound.text(),
  successMessage: bound.text(),
  progress: bound.real(0),
  semanticLabel: bound.text(),
});

export const LoadMoreStyleOverrides = record('LoadMoreStyleOverrides', {
  squareSkeletonRightPadding: bound.oneOf(space)(),
  rectangleSkeletonBottomPadding: bound.oneOf(space)(),
  rectangleSkeletonTopPadding: bound.oneOf(space)(),
  gridSkeletonVerticalPadding: bound.oneOf(space)(),
});

export const LoadMoreDefinition = record('LoadMoreDefinition', {
  ...header,
  loaderType: bound.oneOf(oneOf(['spinner', 'listTile', 'listProduct', 'gridTile']))('spinner'),
  semanticLabel: bound.text(),
  styleOverrides: nested(LoadMoreStyleOverrides)(),
});

/**
 * No field has a default, so a missing size can be told from a given 0. The ring depends on this
 * difference: its `??` replaces a missing `circleSize` with the theme's size, but keeps 0.
 */
export const CircularProgressPavoStyleOverrides = record('CircularProgressPavoStyleOverrides', {
  circleSize: bound.real(),
  circleWidth: bound.real(),
  circleColor: bound.oneOf(color)(),
  progressWidth: bound.oneOf(border)(),
  progressAnimationInMs: bound.integer(),
  trailWidth: bound.oneOf(border)(),
  trailGap: bound.real(),
  trailColor: bound.oneOf(color)(),
  iconContainerSize: bound.real(),
  iconInnerContainerSize: bound.real(),
  iconSize: bound.oneOf(iconSize)(),
  iconName: bound.text(),
  iconFontFamily: bound.oneOf(iconFontFamily)(),
  iconContainerColor: bound.oneOf(color)(),
  iconInnerContainerColor: bound.oneOf(color)(),
  iconColor: bound.oneOf(color)(),
});

/**
 * `progressColors` takes any texts. Names that aren't colours are dropped only when the ring is
 * drawn, which moves the later colours forward before one is picked by its position.
 */
export const CircularProgressPavoDefinition = record('CircularProgressPavoDefinition', {
  ...header,
  value: required(bound.real()),
  child: bound.node(),
  goalIcon: bound.oneOf(onOff)('off'),
  trail: bound.oneOf(onOff)('off'),
  progressColors: bound.texts(),
  size: bound.oneOf(size)('medium'),
  progressSemanticsLabel: bound.text(),
  goalIconSemanticsLabel: bound.text(),
  styleOverrides: nested(CircularProgressPavoStyleOverrides)(),
});

/**
 * Unlike in the style overrides above, `height` and `width` have defaults here, so a legacy node
 * without sizes gets 20 by 200.
 */
export const SkeletonLoaderLegacyProperties = record('SkeletonLoaderLegacyProperties', {
  height: real(20),
  width: real(200),
  curve: real(),
  round: truth(true),
  fade: truth(false),
  semanticLabel: text(),
});

/**
 * `percent` counts to 100, not to 1: 50 here means the same as a `progress` of 0.5.
 */
export const ProgressMeterLegacyProperties = record('ProgressMeterLegacyProperties', {
  height: real(4),
  width: real(140),
  percent: real(),
  color: text('primary'),
  semanticLabel: text(),
});
