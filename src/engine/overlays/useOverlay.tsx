import {
  Component,
  type ReactNode,
  type RefObject,
  use,
  useLayoutEffect,
  useMemo,
  useReducer,
  useRef,
  useSyncExternalStore,
} from 'react';
import { createPortal } from 'react-dom';
import { useScopeClass } from '../../design/ThemeScope';
import { MissingCode } from '../../platform/code';
import { randomId } from '../../platform/randomId';
import { useNodeScope } from '../nodes/component';
import { ScreensAhead } from '../nodes/growth';
import { Memory } from '../nodes/memory';
import { type NodeScope, NodeScopeContext, scopeOver } from '../nodes/scope';
import { type Named, useLasting } from '../nodes/useLasting';
import { type Listener, Listeners } from '../state/listeners';
import { keepPlace } from './focus';
import type { Ground, Overlay } from './ground';

interface Control {
  /** Opening twice opens once. */
  open(options?: Omit<Overlay, 'id' | 'view' | 'onClose'>): void;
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
 *
 * `self` is the component: by its name what is open stays so when a new page has it in another place.
 */
export function useOverlay(self: Named = nobody, onClose?: () => void): Control {
  const scope = useNodeScope();
  const scopeClass = useScopeClass();
  const ahead = use(ScreensAhead);
  const [layer] = useLasting(
    self,
    () => new Layer(),
    (gone) => gone.close(),
  );
  const opened = useSyncExternalStore(layer.subscribe, layer.current);
  const inside = useMemo(() => opened && scopeOver(scope, opened.ground, layer.memory), [scope, opened, layer]);
  const hasFailed = useRef(false);
  const [tries, tryAgain] = useReducer((count: number) => count + 1, 0);
  useLayoutEffect(() => {
    layer.goOn();
    return () => layer.leave();
  }, [layer]);
  useLayoutEffect(() => {
    layer.onClose = onClose;
  });
  return {
    ground: opened?.ground,
    open(options) {
      const view = (ground: Ground) => {
        // What has failed may not have gone yet, and would stay as empty as it is.
        if (hasFailed.current) tryAgain();
        return layer.on(ground);
      };
      scope.cover({ ...options, id: layer.id, view, onClose: () => layer.onClose?.() });
    },
    draw: (content) =>
      opened &&
      createPortal(
        <NodeScopeContext value={inside}>
          <ScreensAhead value={layer.hasMoved ? Number.POSITIVE_INFINITY : ahead}>
            <Whole key={tries} hasFailed={hasFailed}>
              <div className={scopeClass}>{content}</div>
            </Whole>
          </ScreensAhead>
        </NodeScopeContext>,
        opened.place,
      ),
  };
}

const nobody = { identity: undefined };

interface Opened {
  readonly place: HTMLElement;
  readonly ground: Ground;
}

/** Where a component shows a part of itself. It outlives what is drawn of the component. */
class Layer {
  readonly id = randomId();
  /** Inputs of the same name in the overlay of another component are others. */
  readonly memory = new Memory();
  onClose: (() => void) | undefined;
  /** It is scrolled to where it was, so all above must be there. */
  hasMoved = false;
  private opened: Opened | undefined;
  private view: ReactNode;
  /** Brings what is drawn anew to where the shopper was in it. */
  private comeBack: (() => void) | undefined;
  private readonly listeners = new Listeners();

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly current = (): Opened | undefined => this.opened;

  /** The same place when it opens again before it has gone. */
  on(ground: Ground): ReactNode {
    this.hasMoved = false;
    const attach = (place: HTMLElement | null) => {
      if (!place) return undefined;
      this.change({ place, ground });
      return () => this.change(undefined);
    };
    this.view ??= <div ref={attach} />;
    return this.view;
  }

  close(): void {
    this.opened?.ground.close();
  }

  leave(): void {
    this.comeBack = this.opened && keepPlace(this.opened.place);
    this.hasMoved = this.opened !== undefined;
  }

  goOn(): void {
    this.comeBack?.();
    this.comeBack = undefined;
  }

  private change(opened: Opened | undefined): void {
    this.opened = opened;
    this.listeners.tell();
  }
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
