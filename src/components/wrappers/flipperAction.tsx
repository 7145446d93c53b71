import { use } from 'react';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import { PressArea } from '../buttons/UnstyledButton';
import layout from '../layout/layout.module.css';
import { FlipContext } from './flipper';
import css from './flipper.module.css';

const FlipperActionDefinition = record('FlipperActionDefinition', {
  ...header,
  /** The content of this component. A tap on it turns the card. */
  child: required(bound.node()),
});

/**
 * A tap on this component turns the `flipper` card that contains it. Outside of a card, the component only shows its
 * child.
 */
export const flipperAction = component(FlipperActionDefinition, ({ child }, self) => (
  <PressArea className={`${layout.box} ${css.action}`} onPress={use(FlipContext)} testId={self.root['data-testid']}>
    <NodeView node={child} />
  </PressArea>
));
