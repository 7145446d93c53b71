import { Component, type ReactNode, type RefObject, useEffect, useReducer, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useScopeClass } from '../../design/ThemeScope';
import { MissingCode } from '../../platform/code';
import { randomId } from '../../platform/randomId';
import { useNodeScope } from '../nodes/component';
import { Memory } from '../nodes/memory';
import { type NodeScope, NodeScopeContext, scopeOver } from '../nodes/scope';
import type { Ground, Overlay } from './ground';

interface Control {
  /** Opening twice opens once. */
  open(options?: Omit<Overlay, 'id' | 'view'>): void;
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
  const hasFailed = useRef(false);
  const [tries, tryAgain] = useReducer((count: number) => count + 1, 0);
  const [opened, setOpened] = useState<{ place: HTMLElement; scope: NodeScope }>();
  useEffect(() => opened?.scope.ground.close, [opened]);
  /** The same one when it opens again before it has gone. */
  const placeOn = (ground: Ground) => {
    // What has failed may not have gone yet, and would stay as empty as it is.
    if (hasFailed.current) tryAgain();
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
    open: (options) => void scope.cover({ ...options, id, view: placeOn }),
    draw: (content) =>
      opened &&
      createPortal(
        <NodeScopeContext value={opened.scope}>
          <Whole key={tries} hasFailed={hasFailed}>
            <div className={scopeClass}>{content}</div>
          </Whole>
        </NodeScopeContext>,
        opened.place,
      ),
  };
}

interface WholeProps {
  /** Whether its code could not come when it was opened before. */
  readonly hasFailed: RefObject<boolean>;
  readonly children: ReactNode;
}

interface Failure {
  readonly error?: unknown;
}

/**
 * An overlay whose code can't come closes, and the page below stays. If that happens again because there has been a
 * release, the page needs the new code, too.
 */
class Whole extends Component<WholeProps, Failure> {
  static override contextType = NodeScopeContext;
  declare context: NodeScope;
  override state: Failure = {};
  private readonly hadFailed = this.props.hasFailed.current;

  static getDerivedStateFromError(error: unknown) {
    return { error };
  }

  override componentDidCatch(error: unknown): void {
    this.props.hasFailed.current = true;
    this.context.ground.close();
    this.context.report({ type: 'overlay', error });
  }

  override render(): ReactNode {
    const { error } = this.state;
    if (error === undefined) return this.props.children;
    if (!(error instanceof MissingCode) || (this.hadFailed && !error.again)) throw error;
    return null;
  }
}
