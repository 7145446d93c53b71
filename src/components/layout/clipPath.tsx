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

/** The lower edge hangs down in the middle like a cloth that is held at its corners, 30 pixels deep. */
export const clipPath = component(ClipPathDefinition, ({ child }, self) => (
  <div {...self.root} className={`${css.box} ${cssClass({ clipPath: hangingEdgePolygon() })}`}>
    <NodeView node={child} />
  </div>
));

/** Style sheets of older phones have no curves that grow with the box, so short lines stand in for them. */
function hangingEdgePolygon(): string {
  const steps = 12;
  const points = Array.from({ length: 2 * steps + 1 }, (_, index) => {
    const fromMiddle = Math.abs(index - steps) / steps;
    return `${(index / steps) * 50}% calc(100% - ${30 * fromMiddle ** 2}px)`;
  });
  return `polygon(100% 0, 0 0, ${points.join(', ')})`;
}
