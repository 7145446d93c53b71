import { cssClass } from '../../design/cssClass';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { record } from '../../records/record';
import css from './layout.module.css';

export const PaddingDefinition = record('PaddingDefinition', {
  ...header,
  /** The space on all four sides. If `padding` is given, the other padding properties are ignored. */
  padding: bound.spacing(),
  paddingRight: bound.spacing(),
  paddingLeft: bound.spacing(),
  paddingTop: bound.spacing(),
  paddingBottom: bound.spacing(),
  child: bound.node(),
});

/**
 * Draws "padding" nodes, and also the padding that other components set with their own parameters. In that case,
 * `self.wrapped` is the other component, which has the test id itself.
 */
export const padding = component(
  PaddingDefinition,
  ({ padding: all, paddingTop, paddingRight, paddingBottom, paddingLeft, child }, self) => {
    const paddingClass = cssClass(all ? { padding: all } : { paddingTop, paddingRight, paddingBottom, paddingLeft });
    return (
      <div {...(self.wrapped ? {} : self.root)} className={`${css.box} ${paddingClass}`}>
        {self.wrapped ?? (child && <NodeView node={child} />)}
      </div>
    );
  },
  { padding: 'no' },
);
