import { filterQuality } from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound, Offset } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import { renderTransformed } from './renderTransformed';

const TransformTranslateDefinition = record('TransformTranslateDefinition', {
  ...header,
  /** How far the child moves to the right (`dx`) and down (`dy`), in pixels. */
  offset: required(bound.offset(Offset.defaults)),
  /** Has no effect. */
  filterQuality: bound.oneOf(filterQuality)(),
  /** If false, the child reacts to taps where it was before the move. */
  transformHitTests: bound.boolean(true),
  child: bound.node(),
});

export const transformTranslate = component(
  TransformTranslateDefinition,
  ({ offset, ...rest }, self) =>
    renderTransformed({ transform: `translate(${offset.dx}px, ${offset.dy}px)` }, rest, self),
  { padding: 'no' },
);
