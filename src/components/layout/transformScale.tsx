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
  /** The offset in pixels from `alignment` to the point that stays in place while the child is scaled. */
  origin: bound.offset(),
  /** The point of the child that stays in place while the child is scaled. `origin` moves this point. */
  alignment: bound.oneOf(alignment)('center'),
  /** Has no effect. */
  filterQuality: bound.oneOf(filterQuality)(),
  /** If false, the child reacts to taps where it would be at its normal size. */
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
