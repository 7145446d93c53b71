import { type ReactNode, use, useLayoutEffect, useMemo, useSyncExternalStore } from 'react';
import { createPortal } from 'react-dom';
import { useThemeClassForOverlays } from '../../design/ThemeScope';
import { randomId } from '../../platform/randomId';
import { useNodeScope } from '../nodes/component';
import { ScreensAhead } from '../nodes/growth';
import type { Memory } from '../nodes/memory';
import { NodeScopeContext, scopeOver } from '../nodes/scope';
import { type Named, nameOf, useLasting } from '../nodes/useLasting';
import { withComponents } from '../pages/loadComponents';
import { type Listener, Listeners } from '../state/listeners';
import { keepPlace } from './focus';
import type { Layer, Overlay } from './layer';

interface Control {
  /**
   * Opening twice opens once. What is in it may need code that is still on its way: it opens with that, and the result ends
   * then.
   */
  open(options?: Omit<Overlay, 'id' | 'view' | 'onClose'>, content?: unknown): unknown;
  /** Puts a part of the component over the page; nothing as long as it is closed. */
  draw(content: ReactNode): ReactNode;
  /** What that part stands on as long as it is open: an action of the component that is set off there names it. */
  readonly layer: Layer | undefined;
}

/**
 * Lets a component show a part of itself over its page: `overlay.open({ modal: true })` opens it, and
 * `{overlay.draw(<Panel>...</Panel>)}` among what the component draws says what is in it. That part stays the
 * component's own: it follows the page's state and partial updates, and goes when the component goes. What is in it
 * closes it with the `layer` of its scope.
 *
 * `self` is the component: by its name what is open stays so when a new page has it in another place.
 */
export function useOverlay(self: Named = nobody, onClose?: () => void): Control {
  const scope = useNodeScope();
  const scopeClass = useThemeClassForOverlays();
  const ahead = use(ScreensAhead);
  const { value: layer } = useLasting('overlays', self, () => new OverlayState(scope.memory.over(nameOf(self))), {
    isTouched: ({ wasOpen }) => wasOpen,
  });
  const opened = useSyncExternalStore(layer.subscribe, layer.current);
  const inside = useMemo(() => opened && scopeOver(scope, opened.layer, layer.memory), [scope, opened, layer]);
  useLayoutEffect(() => layer.show(), [layer]);
  useLayoutEffect(() => {
    layer.onClose = onClose;
  });
  return {
    layer: opened?.layer,
    open: (options, content) =>
      withComponents(scope, content, () => {
        const view = (ground: Layer) => layer.on(ground);
        // The component may have gone while the code for what is in the overlay was on its way.
        if (layer.isShown) scope.cover({ ...options, id: layer.id, view, onClose: () => layer.onClose?.() });
      }),
    draw: (content) =>
      opened &&
      createPortal(
        <NodeScopeContext value={inside}>
          <ScreensAhead value={layer.hasMoved ? Number.POSITIVE_INFINITY : ahead}>
            <div className={scopeClass}>{content}</div>
          </ScreensAhead>
        </NodeScopeContext>,
        opened.place,
      ),
  };
}

const nobody = { identity: undefined };

interface Opened {
  readonly place: HTMLElement;
  readonly layer: Layer;
}

/** Where a component shows a part of itself. It outlives what is drawn of the component. */
class OverlayState {
  readonly id = randomId();
  onClose: (() => void) | undefined;
  /** It is scrolled to where it was, so all above must be there. */
  hasMoved = false;
  isShown = false;
  private opened: Opened | undefined;
  /** Each opening has one of its own. */
  private ground: Layer | undefined;
  private view: ReactNode;
  /** Brings what is drawn anew to where the shopper was in it. */
  private comeBack: (() => void) | undefined;
  private readonly listeners = new Listeners();

  /** Inputs of the same name in the overlay of another component are others. */
  constructor(readonly memory: Memory) {}

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly current = (): Opened | undefined => this.opened;

  get wasOpen(): boolean {
    return this.ground !== undefined;
  }

  /** The same place when it opens again before it has gone. */
  on(layer: Layer): ReactNode {
    this.hasMoved = false;
    this.ground = layer;
    if (this.opened) this.change({ ...this.opened, layer });
    const attach = (place: HTMLElement | null) => {
      if (!place || !this.ground) return undefined;
      this.change({ place, layer: this.ground });
      return () => this.change(undefined);
    };
    this.view ??= <div ref={attach} />;
    return this.view;
  }

  /** Its component is on screen. The result ends that. */
  show(): () => void {
    this.isShown = true;
    this.comeBack?.();
    this.comeBack = undefined;
    return () => {
      this.isShown = false;
      this.comeBack = this.opened && keepPlace(this.opened.place);
      this.hasMoved = this.opened !== undefined;
      // By then it has come back if the page has it in another place.
      queueMicrotask(() => this.isShown || this.opened?.layer.close());
    };
  }

  private change(opened: Opened | undefined): void {
    this.opened = opened;
    this.listeners.notify();
  }
}
