import { look } from '../../design/look';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { PaddingDefinition } from './definitions';
import css from './layout.module.css';

/** Draws padding nodes, and the padding that the parameters of other components ask for: that one has no name. */
export const padding = component(
  PaddingDefinition,
  ({ padding: all, paddingTop, paddingRight, paddingBottom, paddingLeft, child }, self) => {
    const inside = look(all ? { padding: all } : { paddingTop, paddingRight, paddingBottom, paddingLeft });
    return (
      <div {...(self.wrapped ? {} : self.root)} className={`${css.box} ${inside}`}>
        {self.wrapped ?? (child && <NodeView node={child} />)}
      </div>
    );
  },
  { padding: 'no' },
);
