import { cssClass } from '../../design/cssClass';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import css from './layout.module.css';

const ClipPathDefinition = record('ClipPathDefinition', {
  ...header,
  child: required(bound.node()),
});

/** Cuts off the lower edge of its child in a curve. In the middle, the edge is 30 pixels lower than at the sides. */
export const clipPath = component(ClipPathDefinition, ({ child }, self) => (
  <div {...self.root} className={`${css.box} ${cssClass({ clipPath: createCurvedPolygon() })}`}>
    <NodeView node={child} />
  </div>
));

/**
 * Returns a polygon that draws the curve as short straight lines, because older browsers have no CSS curves that grow
 * with the element.
 */
function createCurvedPolygon(): string {
  const steps = 12;
  const points = Array.from({ length: 2 * steps + 1 }, (_, index) => {
    const distanceFromMiddle = Math.abs(index - steps) / steps;
    return `${(index / steps) * 50}% calc(100% - ${30 * distanceFromMiddle ** 2}px)`;
  });
  return `polygon(100% 0, 0 0, ${points.join(', ')})`;
}
