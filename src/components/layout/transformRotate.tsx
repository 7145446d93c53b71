import { alignment, filterQuality } from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import { renderTransformed, toTransformOrigin } from './renderTransformed';

const TransformRotateDefinition = record('TransformRotateDefinition', {
  ...header,
  /** The angle in radians, clockwise: 1.57 is a quarter turn. */
  angle: required(bound.real(0)),
  /** An offset from `alignment`, in pixels. The child rotates around the point at this offset. */
  origin: bound.offset(),
  /** The centre of the rotation. */
  alignment: bound.oneOf(alignment)('center'),
  /** Has no effect. */
  filterQuality: bound.oneOf(filterQuality)(),
  /** If false, the child reacts to taps where it was before the rotation. */
  transformHitTests: bound.boolean(true),
  child: bound.node(),
});

export const transformRotate = component(
  TransformRotateDefinition,
  ({ angle, alignment, origin, ...rest }, self) =>
    renderTransformed(
      { transform: `rotate(${angle}rad)`, transformOrigin: toTransformOrigin(alignment, origin) },
      rest,
      self,
    ),
  { padding: 'no' },
);
