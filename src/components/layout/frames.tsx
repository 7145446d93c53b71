import { look } from '../../design/look';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { HeightLimit } from '../text/heightLimit';
import { AspectRatioDefinition, ClipPathDefinition, OpacityDefinition } from './definitions';
import css from './layout.module.css';

export const aspectRatio = component(AspectRatioDefinition, ({ aspectRatio, child }, self) => (
  <div {...self.root} className={`${css.ratio} ${look({ aspectRatio: String(aspectRatio) })}`}>
    <div className={`${css.box} ${css.limited}`}>
      <HeightLimit value="all">{child && <NodeView node={child} />}</HeightLimit>
    </div>
  </div>
));

export const opacity = component(OpacityDefinition, ({ opacity, alwaysIncludeSemantics, child }, self) => (
  <div
    {...self.root}
    className={`${css.box} ${look({ opacity })}`}
    aria-hidden={(opacity === 0 && !alwaysIncludeSemantics) || undefined}
  >
    {child && <NodeView node={child} />}
  </div>
));

/** The lower edge hangs down in the middle like a cloth that is held at its corners, 30 pixels deep. */
export const clipPath = component(ClipPathDefinition, ({ child }, self) => (
  <div {...self.root} className={`${css.box} ${look({ clipPath: hangingEdge() })}`}>
    <NodeView node={child} />
  </div>
));

/** Style sheets of older phones have no curves that grow with the box, so short lines stand in for them. */
function hangingEdge(): string {
  const steps = 12;
  const points = Array.from({ length: 2 * steps + 1 }, (_, index) => {
    const fromMiddle = Math.abs(index - steps) / steps;
    return `${(index / steps) * 50}% calc(100% - ${30 * fromMiddle ** 2}px)`;
  });
  return `polygon(100% 0, 0 0, ${points.join(', ')})`;
}
