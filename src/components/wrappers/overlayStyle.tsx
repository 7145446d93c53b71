import { look } from '../../design/look';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import layout from '../layout/layout.module.css';
import { OverlayStyleDefinition } from './definitions';

/** While it is there, the phone's status bar has this colour. The phone itself takes care that its icons stand out. */
export const overlayStyle = component(
  OverlayStyleDefinition,
  ({ backgroundColorReference, child }, self) => (
    <div
      {...self.root}
      className={`${layout.box} ${look({ '--status-bar': backgroundColorReference })}`}
      data-status-bar
    >
      <NodeView node={child} />
    </div>
  ),
  { padding: 'no' },
);
