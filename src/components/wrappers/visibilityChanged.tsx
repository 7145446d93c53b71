import { useEffect, useEffectEvent, useRef } from 'react';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { record } from '../../records/record';
import { wrapperClass } from '../layout/flex';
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

/** Tells the page when its child comes on screen and when it has gone from there. */
export const visibilityChanged = component(
  VisibilityChangedDefinition,
  ({ visible, onAppear, onDisappear, child }, self) => {
    const box = useRef<HTMLDivElement>(null);
    const wasSeen = useRef(false);
    const handleVisibility = useEffectEvent((isSeen: boolean) => {
      if (isSeen) onAppear?.();
      else if (wasSeen.current || !visible) onDisappear?.();
      wasSeen.current = isSeen;
    });
    const key = self.root['data-testid'];
    // biome-ignore lint/correctness/useExhaustiveDependencies: what is hidden, shown again or has a new key is looked at anew
    useEffect(() => observeVisibility(box.current, 0, handleVisibility), [visible, key]);
    return (
      <div {...self.root} ref={box} className={wrapperClass(child)}>
        {visible && child && <NodeView node={child} />}
      </div>
    );
  },
  { padding: 'no' },
);
