import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { PressArea } from '../buttons/Pressable';
import layout from '../layout/layout.module.css';
import { GestureDetectorDefinition, IgnorePointerDefinition, InkWellDefinition } from './definitions';
import css from './press.module.css';

export const gestureDetector = component(GestureDetectorDefinition, ({ child, action }, self) => (
  <PressArea
    className={layout.box}
    onPress={action && (() => action())}
    testId={self.root['data-testid']}
    buttonTestId={self.part('gesture_detector')}
  >
    <NodeView node={child} />
  </PressArea>
));

/** The same with a tint over the whole rectangle as long as it is pressed. */
export const inkWell = component(InkWellDefinition, ({ child, action }, self) => (
  <PressArea
    className={`${layout.box} ${action ? css.ink : ''}`}
    onPress={action && (() => action())}
    testId={self.root['data-testid']}
    buttonTestId={self.part('ink_well')}
  >
    <NodeView node={child} />
  </PressArea>
));

/** Fingers reach what lies behind. Screen readers pass the child over only when the document says so. */
export const ignorePointer = component(IgnorePointerDefinition, ({ ignoring, ignoringSemantics, child }, self) => (
  <div {...self.root} className={`${layout.box} ${ignoring ? css.ignoring : ''}`} inert={ignoring && ignoringSemantics}>
    {child && <NodeView node={child} />}
  </div>
));
