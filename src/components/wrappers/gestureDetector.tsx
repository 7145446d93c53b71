import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { required, requiredOrNull } from '../../records/codecs';
import { record } from '../../records/record';
import { PressArea } from '../buttons/UnstyledButton';
import { flexShareOrBoxClass } from '../layout/flex';

const GestureDetectorDefinition = record('GestureDetectorDefinition', {
  ...header,
  child: required(bound.node()),
  /**
   * The action that runs on a tap. Buttons inside the child run only their own action. With null a tap does nothing.
   */
  action: requiredOrNull(action()),
});

export const gestureDetector = component(GestureDetectorDefinition, ({ child, action }, self) => (
  <PressArea
    className={flexShareOrBoxClass(child)}
    onPress={action}
    testId={self.root['data-testid']}
    buttonTestId={self.partName('gesture_detector')}
  >
    <NodeView node={child} />
  </PressArea>
));
