import { filterQuality } from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound, Offset } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/kinds';
import { record } from '../../records/record';
import { drawMoved } from './transforms';

const TransformTranslateDefinition = record('TransformTranslateDefinition', {
  ...header,
  offset: required(bound.offset(Offset.defaults)),
  /** Without effect. */
  filterQuality: bound.oneOf(filterQuality)(),
  /** False: taps on the child still go to where it was before. */
  transformHitTests: bound.truth(true),
  child: bound.node(),
});

export const transformTranslate = component(
  TransformTranslateDefinition,
  ({ offset, ...rest }, self) => drawMoved({ transform: `translate(${offset.dx}px, ${offset.dy}px)` }, rest, self),
  { padding: 'no' },
);
