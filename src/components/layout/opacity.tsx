/*
 * Draws a child node at a given opacity inside a div whose class is chosen from that child, and
 * decides whether screen readers may still read it.
 */
import { cssClass } from '../../design/cssClass';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import { flexShareOrBoxClass } from './flex';

const OpacityDefinition = record('OpacityDefinition', {
  ...header,
  /** From 0 (invisible) to 1 (normal). */
  opacity: required(bound.real(1)),
  /** If true, screen readers read the child even if it is invisible. */
  alwaysIncludeSemantics: bound.boolean(false),
  child: bound.node(),
});

/**
 * Only an opacity of exactly 0 hides the child from screen readers; at 0.01 they still read it.
 * `|| undefined` makes React leave out `aria-hidden` instead of writing "false". Without a child,
 * the div stays, but empty.
 */
export const opacity = component(OpacityDefinition, ({ opacity, alwaysIncludeSemantics, child }, self) => (
  <div
    {...self.root}
    className={`${flexShareOrBoxClass(child)} ${cssClass({ opacity })}`}
    aria-hidden={(opacity === 0 && !alwaysIncludeSemantics) || undefined}
  >
    {child && <NodeView node={child} />}
  </div>
));
