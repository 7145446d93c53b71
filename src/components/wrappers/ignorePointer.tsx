import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { record } from '../../records/record';
import { flexShareOrBoxClass } from '../layout/flex';
import css from './ignorePointer.module.css';

const IgnorePointerDefinition = record('IgnorePointerDefinition', {
  ...header,
  /** If true, not only taps but also screen readers and keyboards skip the child. */
  ignoringSemantics: bound.boolean(),
  /** If false, the child reacts to taps as usual. */
  ignoring: bound.boolean(true),
  child: bound.node(),
});

/**
 * Makes its child ignore taps, so that they reach whatever is behind the child. Screen readers skip the child only if
 * `ignoringSemantics` is true.
 */
export const ignorePointer = component(IgnorePointerDefinition, ({ ignoring, ignoringSemantics, child }, self) => (
  <div
    {...self.root}
    className={`${flexShareOrBoxClass(child)} ${ignoring ? css.ignoring : ''}`}
    inert={ignoring && ignoringSemantics}
  >
    {child && <NodeView node={child} />}
  </div>
));
