import { cssClass } from '../../design/cssClass';
import { systemUiOverlayStyle } from '../../design/enumerations';
import { color } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import { flexShareOrBoxClass } from '../layout/flex';

const OverlayStyleDefinition = record('OverlayStyleDefinition', {
  ...header,
  child: required(bound.node()),
  /** Has no effect. The phone itself chooses a readable colour for its status icons. */
  systemUiOverlayStyle: bound.oneOf(systemUiOverlayStyle)(),
  /** The colour of the status bar. */
  backgroundColorReference: bound.oneOf(color)('qx-color-neutral-10'),
});

/**
 * Sets the colour of the phone's status bar while this component is on the page. The phone chooses a matching colour
 * for its icons.
 */
export const overlayStyle = component(
  OverlayStyleDefinition,
  ({ backgroundColorReference, child }, self) => (
    <div
      {...self.root}
      className={`${flexShareOrBoxClass(child)} ${cssClass({ '--status-bar': backgroundColorReference })}`}
      data-status-bar
    >
      <NodeView node={child} />
    </div>
  ),
  { padding: 'no' },
);
