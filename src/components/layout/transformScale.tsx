import { alignment, filterQuality } from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { record } from '../../records/record';
import { renderTransformed, toTransformOrigin } from './renderTransformed';

const TransformScaleDefinition = record('TransformScaleDefinition', {
  ...header,
  /** The factor by which the child is scaled: 0.5 is half its size. */
  scale: bound.real(),
  /** The factor for the width. Default: `scale`. */
  scaleX: bound.real(),
  /** The factor for the height. Default: `scale`. */
  scaleY: bound.real(),
  /** An offset from `alignment`, in pixels. The point at this offset stays in place while the child is scaled. */
  origin: bound.offset(),
  /** The point of the child that stays in place while the child is scaled. */
  alignment: bound.oneOf(alignment)('center'),
  /** Has no effect. */
  filterQuality: bound.oneOf(filterQuality)(),
  /** If false, the area that reacts to taps keeps its original size when the child is scaled. */
  transformHitTests: bound.boolean(true),
  child: bound.node(),
});

export const transformScale = component(
  TransformScaleDefinition,
  ({ scale = 1, scaleX = scale, scaleY = scale, alignment, origin, ...rest }, self) =>
    renderTransformed(
      { transform: `scale(${scaleX}, ${scaleY})`, transformOrigin: toTransformOrigin(alignment, origin) },
      rest,
      self,
    ),
  { padding: 'no' },
);
