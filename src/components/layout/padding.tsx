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
 * Draws "padding" nodes. Other components also use it for their own padding parameters: `self.wrapped` is then that
 * component, and the test id is set there, not here.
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
