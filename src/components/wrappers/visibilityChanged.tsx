import { useEffect, useEffectEvent, useRef } from 'react';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { record } from '../../records/record';
import { flexShareOrBoxClass } from '../layout/flex';
import { observeVisibility } from '../observeVisibility';

const VisibilityChangedDefinition = record('VisibilityChangedDefinition', {
  ...header,
  /** If false, the child is hidden, and `onDisappear` runs. */
  visible: bound.boolean(true),
  /** The action that runs when the child becomes visible on the screen. */
  onAppear: action(),
  /** The action that runs when the child is no longer visible. */
  onDisappear: action(),
  child: bound.node(),
});

/** Runs one action when its child becomes visible on the screen, and another action when the child disappears. */
export const visibilityChanged = component(
  VisibilityChangedDefinition,
  ({ visible, onAppear, onDisappear, child }, self) => {
    const box = useRef<HTMLDivElement>(null);
    const wasVisible = useRef(false);
    const handleVisibility = useEffectEvent((isVisible: boolean) => {
      if (isVisible) onAppear?.();
      else if (wasVisible.current || !visible) onDisappear?.();
      wasVisible.current = isVisible;
    });
    const key = self.root['data-testid'];
    // biome-ignore lint/correctness/useExhaustiveDependencies: a new key or a change of `visible` starts a new observation
    useEffect(() => observeVisibility(box.current, 0, handleVisibility), [visible, key]);
    return (
      <div {...self.root} ref={box} className={flexShareOrBoxClass(child)}>
        {visible && child && <NodeView node={child} />}
      </div>
    );
  },
  { padding: 'no' },
);
