import { type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useScopeClass } from '../../design/ThemeScope';
import { useNodeScope } from '../nodes/component';
import { type Ground, type NodeScope, NodeScopeContext, type Overlay } from '../nodes/scope';

interface Control {
  /** Opening twice opens once. */
  open(options?: Omit<Overlay, 'id' | 'view'>): void;
  /** Puts a part of the component over the page; nothing as long as it is closed. */
  draw(content: ReactNode): ReactNode;
}

/**
 * Lets a component show a part of itself over its page: `overlay.open({ modal: true })` opens it, and
 * `{overlay.draw(<Panel>...</Panel>)}` among what the component draws says what is in it. That part stays the
 * component's own: it follows the page's state and partial updates, and goes when the component goes. What is in it
 * closes it with the `ground` of its scope.
 */
export function useOverlay(): Control {
  const scope = useNodeScope();
  const id = useId();
  const scopeClass = useScopeClass();
  const view = useRef<ReactNode>(undefined);
  const [opened, setOpened] = useState<{ place: HTMLElement; scope: NodeScope }>();
  useEffect(() => opened?.scope.ground.close, [opened]);
  /** The same place when it opens again before it has gone. */
  const draw = (ground: Ground) => {
    view.current ??= (
      <div
        ref={(place) => {
          if (!place) return;
          setOpened({ place, scope: { ...scope, ground } });
          return () => setOpened(undefined);
        }}
      />
    );
    return view.current;
  };
  return {
    open: (options) => void scope.cover({ ...options, id, view: draw }),
    draw: (content) =>
      opened &&
      createPortal(
        <NodeScopeContext value={opened.scope}>
          <div className={scopeClass}>{content}</div>
        </NodeScopeContext>,
        opened.place,
      ),
  };
}
