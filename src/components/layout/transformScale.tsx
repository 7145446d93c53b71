import { alignment, filterQuality } from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { record } from '../../records/record';
import { drawMoved, fixedPoint } from './transforms';

const TransformScaleDefinition = record('TransformScaleDefinition', {
  ...header,
  scale: bound.real(),
  scaleX: bound.real(),
  scaleY: bound.real(),
  origin: bound.offset(),
  alignment: bound.oneOf(alignment)('center'),
  /** Without effect. */
  filterQuality: bound.oneOf(filterQuality)(),
  /** False: taps on the child still go to where it was before. */
  transformHitTests: bound.truth(true),
  child: bound.node(),
});

export const transformScale = component(
  TransformScaleDefinition,
  ({ scale = 1, scaleX = scale, scaleY = scale, alignment, origin, ...rest }, self) =>
    drawMoved({ transform: `scale(${scaleX}, ${scaleY})`, transformOrigin: fixedPoint(alignment, origin) }, rest, self),
  { padding: 'no' },
);
