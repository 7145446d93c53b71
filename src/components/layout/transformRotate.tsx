import { alignment, filterQuality } from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/kinds';
import { record } from '../../records/record';
import { drawMoved, fixedPoint } from './transforms';

const TransformRotateDefinition = record('TransformRotateDefinition', {
  ...header,
  angle: required(bound.real(0)),
  origin: bound.offset(),
  alignment: bound.oneOf(alignment)('center'),
  /** Without effect. */
  filterQuality: bound.oneOf(filterQuality)(),
  /** False: taps on the child still go to where it was before. */
  transformHitTests: bound.truth(true),
  child: bound.node(),
});

export const transformRotate = component(
  TransformRotateDefinition,
  ({ angle, alignment, origin, ...rest }, self) =>
    drawMoved({ transform: `rotate(${angle}rad)`, transformOrigin: fixedPoint(alignment, origin) }, rest, self),
  { padding: 'no' },
);
