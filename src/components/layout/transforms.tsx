import { look } from '../../design/look';
import { component } from '../../engine/nodes/component';
import type { Offset } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { type Alignment, pointOf } from './align';
import { TransformRotateDefinition, TransformScaleDefinition, TransformTranslateDefinition } from './definitions';
import css from './layout.module.css';

/* A transform moves what is seen and touched; the child's place among its neighbours stays as it was. */

export const transformScale = component(
  TransformScaleDefinition,
  ({ scale = 1, scaleX = scale, scaleY = scale, alignment, origin, child }, self) => {
    const change = look({ transform: `scale(${scaleX}, ${scaleY})`, transformOrigin: fixedPoint(alignment, origin) });
    return (
      <div {...self.root} className={`${css.box} ${change}`}>
        {child && <NodeView node={child} />}
      </div>
    );
  },
  { padding: 'no' },
);

export const transformRotate = component(
  TransformRotateDefinition,
  ({ angle, alignment, origin, child }, self) => {
    const change = look({ transform: `rotate(${angle}rad)`, transformOrigin: fixedPoint(alignment, origin) });
    return (
      <div {...self.root} className={`${css.box} ${change}`}>
        {child && <NodeView node={child} />}
      </div>
    );
  },
  { padding: 'no' },
);

export const transformTranslate = component(
  TransformTranslateDefinition,
  ({ offset, child }, self) => (
    <div {...self.root} className={`${css.box} ${look({ transform: `translate(${offset.dx}px, ${offset.dy}px)` })}`}>
      {child && <NodeView node={child} />}
    </div>
  ),
  { padding: 'no' },
);

/** The point that stays where it is: a corner, an edge or the middle, and from there a distance. */
function fixedPoint(place: Alignment, { dx, dy }: Offset = { dx: 0, dy: 0 }): string {
  const [x, y] = pointOf(place);
  return `calc(${100 * x}% + ${dx}px) calc(${100 * y}% + ${dy}px)`;
}
