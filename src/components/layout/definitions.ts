import {
  alignment,
  alignmentDirectional,
  axis,
  boxFit,
  boxShape,
  clip,
  crossAxisAlignment,
  filterQuality,
  flexFit,
  mainAxisAlignment,
  mainAxisSize,
  stackFit,
  textBaseline,
  textDirection,
  verticalDirection,
  wrapAlignment,
  wrapCrossAlignment,
} from '../../design/enumerations';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound, plain } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { integer, mapOf, real, required } from '../../records/kinds';
import { nested, record } from '../../records/record';

export const AlignDefinition = record('AlignDefinition', {
  ...header,
  alignment: bound.oneOf(alignment)('center'),
  width: bound.real(),
  height: bound.real(),
  child: bound.node(),
});

export const AspectRatioDefinition = record('AspectRatioDefinition', {
  ...header,
  aspectRatio: required(bound.real()),
  child: bound.node(),
});

export const CenterDefinition = record('CenterDefinition', {
  ...header,
  widthFactor: bound.real(),
  heightFactor: bound.real(),
  child: bound.node(),
});

export const ClipPathDefinition = record('ClipPathDefinition', {
  ...header,
  child: required(bound.node()),
});

export const ColumnDefinition = record('ColumnDefinition', {
  ...header,
  mainAxisAlignment: bound.oneOf(mainAxisAlignment)('start'),
  mainAxisSize: bound.oneOf(mainAxisSize)('max'),
  crossAxisAlignment: bound.oneOf(crossAxisAlignment)('center'),
  textDirection: bound.oneOf(textDirection)(),
  verticalDirection: bound.oneOf(verticalDirection)('down'),
  /** Without effect. */
  textBaseline: bound.oneOf(textBaseline)('alphabetic'),
  children: required(bound.nodes()),
});

export const ContainerGradient = record('ContainerGradient', {
  colors: bound.texts(['qx-color-interface-surface-clear', 'qx-color-interface-surface-clear']),
  begin: bound.oneOf(alignment)('centerLeft'),
  end: bound.oneOf(alignment)('centerRight'),
});

export const ContainerDecoration = record('ContainerDecoration', {
  color: bound.anyColor(),
  border: bound.anyColor(),
  borderRadius: bound.real(),
  gradient: nested(ContainerGradient)(),
  shape: bound.oneOf(boxShape)('rectangle'),
});

export const ContainerDefinition = record('ContainerDefinition', {
  ...header,
  alignment: bound.oneOf(alignment)(),
  color: bound.anyColor(),
  height: bound.real(),
  width: bound.real(),
  screenWidthSize: bound.truth(false),
  screenHeightSize: bound.truth(false),
  constraints: mapOf(real)(),
  margin: bound.text(),
  padding: bound.text(),
  clipBehavior: bound.oneOf(clip)('none'),
  child: bound.node(),
  decoration: nested(ContainerDecoration)(),
});

export const ExpandedDefinition = record('ExpandedDefinition', {
  ...header,
  flex: bound.integer(1),
  child: required(bound.node()),
});

export const FittedBoxDefinition = record('FittedBoxDefinition', {
  ...header,
  alignment: bound.oneOf(alignment)('center'),
  fit: bound.oneOf(boxFit)('contain'),
  clipBehavior: bound.oneOf(clip)('none'),
  child: required(bound.node()),
});

export const FlexibleDefinition = record('FlexibleDefinition', {
  ...header,
  flex: bound.integer(1),
  fit: bound.oneOf(flexFit)('loose'),
  child: required(bound.node()),
});

export const MediaQueryDefinition = record('MediaQueryDefinition', {
  ...header,
  minTextScaleFactor: bound.real(1),
  maxTextScaleFactor: bound.real(1),
  child: required(bound.node()),
});

export const PositionedDefinition = record('PositionedDefinition', {
  ...header,
  left: bound.real(),
  top: bound.real(),
  right: bound.real(),
  bottom: bound.real(),
  width: bound.real(),
  height: bound.real(),
  child: required(bound.node()),
});

export const RowDefinition = record('RowDefinition', {
  ...header,
  mainAxisAlignment: bound.oneOf(mainAxisAlignment)('start'),
  mainAxisSize: bound.oneOf(mainAxisSize)('max'),
  crossAxisAlignment: bound.oneOf(crossAxisAlignment)('center'),
  textDirection: bound.oneOf(textDirection)('ltr'),
  verticalDirection: bound.oneOf(verticalDirection)('down'),
  /** Without effect. */
  textBaseline: bound.oneOf(textBaseline)('alphabetic'),
  children: bound.nodes([]),
});

export const SizedBoxDefinition = record('SizedBoxDefinition', {
  ...header,
  height: bound.real(),
  width: bound.real(),
  subtractBottomBar: bound.truth(false),
  child: bound.node(),
});

export const StackDefinition = record('StackDefinition', {
  ...header,
  textDirection: bound.oneOf(textDirection)(),
  fit: bound.oneOf(stackFit)('loose'),
  alignment: bound.oneOf(alignmentDirectional)('topStart'),
  clipBehavior: bound.oneOf(clip)('hardEdge'),
  children: required(bound.nodes()),
});

export const WrapDefinition = record('WrapDefinition', {
  ...header,
  direction: bound.oneOf(axis)('horizontal'),
  alignment: bound.oneOf(wrapAlignment)('start'),
  spacing: bound.real(0),
  runAlignment: bound.oneOf(wrapAlignment)('start'),
  runSpacing: bound.real(0),
  crossAxisAlignment: bound.oneOf(wrapCrossAlignment)('start'),
  textDirection: bound.oneOf(textDirection)(),
  verticalDirection: bound.oneOf(verticalDirection)('down'),
  clipBehavior: bound.oneOf(clip)('none'),
  children: required(bound.nodes()),
});

export const OpacityDefinition = record('OpacityDefinition', {
  ...header,
  opacity: required(bound.real()),
  alwaysIncludeSemantics: bound.truth(false),
  child: bound.node(),
});

export const PaddingDefinition = record('PaddingDefinition', {
  ...header,
  /** All sides; without it each side has its own. */
  padding: bound.spacing(),
  paddingRight: bound.spacing(),
  paddingLeft: bound.spacing(),
  paddingTop: bound.spacing(),
  paddingBottom: bound.spacing(),
  child: bound.node(),
});

export const SpacerDefinition = record('SpacerDefinition', {
  ...header,
  flex: integer(1),
});

export const LayoutBuilderDefinition = record('LayoutBuilderDefinition', {
  ...header,
  child: required(bound.node()),
  heightCallback: action(),
  widthCallback: action(),
  /** Without effect. */
  constrainChild: bound.truth(false),
});

export const SafeAreaDefinition = record('SafeAreaDefinition', {
  ...header,
  child: required(bound.node()),
  left: bound.truth(true),
  top: bound.truth(true),
  right: bound.truth(true),
  bottom: bound.truth(true),
});

export const BottomSafeAreaStyleOverrides = record('BottomSafeAreaStyleOverrides', {
  safeAreaColor: plain(color)(),
  containerColor: plain(color)(),
});

export const BottomSafeAreaDefinition = record('BottomSafeAreaDefinition', {
  ...header,
  child: required(bound.node()),
  styleOverrides: nested(BottomSafeAreaStyleOverrides)(),
});

export const TransformScaleDefinition = record('TransformScaleDefinition', {
  ...header,
  scale: bound.real(),
  scaleX: bound.real(),
  scaleY: bound.real(),
  origin: bound.offset(),
  alignment: bound.oneOf(alignment)('center'),
  /** Without effect. */
  filterQuality: bound.oneOf(filterQuality)(),
  /** Without effect. */
  transformHitTests: bound.truth(true),
  child: bound.node(),
});

export const TransformRotateDefinition = record('TransformRotateDefinition', {
  ...header,
  angle: required(bound.real()),
  origin: bound.offset(),
  alignment: bound.oneOf(alignment)('center'),
  /** Without effect. */
  filterQuality: bound.oneOf(filterQuality)(),
  /** Without effect. */
  transformHitTests: bound.truth(true),
  child: bound.node(),
});

export const TransformTranslateDefinition = record('TransformTranslateDefinition', {
  ...header,
  offset: required(bound.offset()),
  /** Without effect. */
  filterQuality: bound.oneOf(filterQuality)(),
  /** Without effect. */
  transformHitTests: bound.truth(true),
  child: bound.node(),
});
