import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useScopeClass } from '../../design/ThemeScope';
import { randomId } from '../../platform/randomId';
import { useNodeScope } from '../nodes/component';
import { Memory } from '../nodes/memory';
import { type NodeScope, NodeScopeContext, scopeOver } from '../nodes/scope';
import { withComponents } from '../pages/loadComponents';
import type { Ground, Overlay } from './ground';

interface Control {
  /**
   * Opening twice opens once. What is in it may need code that is still on its way: it opens with that, and the result ends
   * then.
   */
  open(options?: Omit<Overlay, 'id' | 'view'>, content?: unknown): unknown;
  /** Puts a part of the component over the page; nothing as long as it is closed. */
  draw(content: ReactNode): ReactNode;
  /** What that part stands on as long as it is open: an action of the component that is set off there names it. */
  readonly ground: Ground | undefined;
}

/**
 * Lets a component show a part of itself over its page: `overlay.open({ modal: true })` opens it, and
 * `{overlay.draw(<Panel>...</Panel>)}` among what the component draws says what is in it. That part stays the
 * component's own: it follows the page's state and partial updates, and goes when the component goes. What is in it
 * closes it with the `ground` of its scope.
 */
export function useOverlay(): Control {
  const scope = useNodeScope();
  const scopeClass = useScopeClass();
  const [id] = useState(randomId);
  /** Inputs of the same name in the overlay of another component are others. */
  const [memory] = useState(() => new Memory());
  const place = useRef<ReactNode>(undefined);
  const [opened, setOpened] = useState<{ place: HTMLElement; scope: NodeScope }>();
  useEffect(() => opened?.scope.ground.close, [opened]);
  /** The component may go while the code for what is in the overlay is on its way. */
  const isGone = useRef(false);
  useLayoutEffect(
    () => () => {
      isGone.current = true;
    },
    [],
  );
  /** The same one when it opens again before it has gone. */
  const placeOn = (ground: Ground) => {
    place.current ??= (
      <div
        ref={(element) => {
          if (!element) return;
          setOpened({ place: element, scope: scopeOver(scope, ground, memory) });
          return () => setOpened(undefined);
        }}
      />
    );
    return place.current;
  };
  return {
    ground: opened?.scope.ground,
    open: (options, content) =>
      withComponents(scope, content, () => {
        if (!isGone.current) scope.cover({ ...options, id, view: placeOn });
      }),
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
