import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import { PressArea } from '../buttons/UnstyledButton';
import { flexShareOrBoxClass } from '../layout/flex';
import css from './inkWell.module.css';

const InkWellDefinition = record('InkWellDefinition', {
  ...header,
  child: required(bound.node()),
  /** The action that runs on a tap. Buttons inside the child run only their own action. */
  action: action(),
});

/** An area that can be tapped. While it is pressed, the whole rectangle is tinted. */
export const inkWell = component(InkWellDefinition, ({ child, action }, self) => (
  <PressArea
    className={`${flexShareOrBoxClass(child)} ${action ? css.ink : ''}`}
    onPress={action}
    testId={self.root['data-testid']}
    buttonTestId={self.partName('ink_well')}
  >
    <NodeView node={child} />
  </PressArea>
));
