import { type ReactNode, use, useLayoutEffect, useMemo, useSyncExternalStore } from 'react';
import { createPortal } from 'react-dom';
import { useThemeClassForOverlays } from '../../design/ThemeScope';
import { randomId } from '../../platform/randomId';
import { useNodeScope } from '../nodes/component';
import type { ComponentMemory } from '../nodes/componentMemory';
import { createScopeForLayer, NodeScopeContext } from '../nodes/nodeScope';
import { ScreensAhead } from '../nodes/useIncrementalList';
import { findComponentName, type IdentifiableComponent, useRememberedValue } from '../nodes/useRememberedValue';
import { runWhenComponentsLoaded } from '../pages/loadComponents';
import { type Listener, Listeners } from '../state/listeners';
import { captureScrollAndFocus } from './focus';
import type { Layer, Overlay } from './layer';

interface OverlayControl {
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
export function useOverlay(self: IdentifiableComponent = unidentifiedComponent, onClose?: () => void): OverlayControl {
  const scope = useNodeScope();
  const scopeClass = useThemeClassForOverlays();
  const ahead = use(ScreensAhead);
  const { value: layer } = useRememberedValue(
    'overlays',
    self,
    () => new OverlayState(scope.memory.forTray(findComponentName(self))),
    {
      isTouched: ({ hasLayer }) => hasLayer,
    },
  );
  const opened = useSyncExternalStore(layer.subscribe, layer.current);
  const inside = useMemo(
    () => opened && createScopeForLayer(scope, opened.layer, layer.memory),
    [scope, opened, layer],
  );
  useLayoutEffect(() => layer.markMounted(), [layer]);
  useLayoutEffect(() => {
    layer.onClose = onClose;
  });
  return {
    layer: opened?.layer,
    open: (options, content) =>
      runWhenComponentsLoaded(scope, content, () => {
        const view = (ground: Layer) => layer.createOrReuseViewFor(ground);
        // The component may have gone while the code for what is in the overlay was on its way.
        if (layer.isShown) scope.showOverlay({ ...options, id: layer.id, view, onClose: () => layer.onClose?.() });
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

const unidentifiedComponent = { identity: undefined };

interface OpenedOverlay {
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
  private opened: OpenedOverlay | undefined;
  /** Each opening has one of its own. */
  private latestLayer: Layer | undefined;
  private view: ReactNode;
  /** Brings what is drawn anew to where the shopper was in it. */
  private restorePlace: (() => void) | undefined;
  private readonly listeners = new Listeners();

  /** Inputs of the same name in the overlay of another component are others. */
  constructor(readonly memory: ComponentMemory) {}

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly current = (): OpenedOverlay | undefined => this.opened;

  get hasLayer(): boolean {
    return this.latestLayer !== undefined;
  }

  /** The same place when it opens again before it has gone. */
  createOrReuseViewFor(layer: Layer): ReactNode {
    this.hasMoved = false;
    this.latestLayer = layer;
    if (this.opened) this.setOpened({ ...this.opened, layer });
    const attach = (place: HTMLElement | null) => {
      if (!place || !this.latestLayer) return undefined;
      this.setOpened({ place, layer: this.latestLayer });
      return () => this.setOpened(undefined);
    };
    this.view ??= <div ref={attach} />;
    return this.view;
  }

  /** Its component is on screen. The result ends that. */
  markMounted(): () => void {
    this.isShown = true;
    this.restorePlace?.();
    this.restorePlace = undefined;
    return () => {
      this.isShown = false;
      this.restorePlace = this.opened && captureScrollAndFocus(this.opened.place);
      this.hasMoved = this.opened !== undefined;
      // By then it has come back if the page has it in another place.
      queueMicrotask(() => this.isShown || this.opened?.layer.close());
    };
  }

  private setOpened(opened: OpenedOverlay | undefined): void {
    this.opened = opened;
    this.listeners.notify();
  }
}
