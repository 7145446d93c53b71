import { alignment, filterQuality } from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { record } from '../../records/record';
import { drawMoved, fixedPoint } from './transforms';

const TransformScaleDefinition = record('TransformScaleDefinition', {
  ...header,
  /** How many times as large the child is drawn: 0.5 is half its size. */
  scale: bound.real(),
  /** How many times as wide the child is drawn. Default: `scale`. */
  scaleX: bound.real(),
  /** How many times as high the child is drawn. Default: `scale`. */
  scaleY: bound.real(),
  /** Moves the point that stays where it is, in pixels. */
  origin: bound.offset(),
  /** The point that stays where it is. */
  alignment: bound.oneOf(alignment)('center'),
  /** Has no effect. */
  filterQuality: bound.oneOf(filterQuality)(),
  /** If false, the child reacts to taps where it would be at its normal size. */
  transformHitTests: bound.truth(true),
  child: bound.node(),
});

export const transformScale = component(
  TransformScaleDefinition,
  ({ scale = 1, scaleX = scale, scaleY = scale, alignment, origin, ...rest }, self) =>
    drawMoved({ transform: `scale(${scaleX}, ${scaleY})`, transformOrigin: fixedPoint(alignment, origin) }, rest, self),
  { padding: 'no' },
);
