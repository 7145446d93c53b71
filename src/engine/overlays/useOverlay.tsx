import { type ReactNode, use, useLayoutEffect, useMemo, useSyncExternalStore } from 'react';
import { createPortal } from 'react-dom';
import { useThemeClassForOverlays } from '../../design/ThemeScope';
import { randomUuid } from '../../platform/randomUuid';
import { useNodeScope } from '../nodes/component';
import type { ComponentMemory } from '../nodes/componentMemory';
import { createScopeForLayer, type NodeScope, NodeScopeContext } from '../nodes/nodeScope';
import { ScreensAhead } from '../nodes/useDrawnCount';
import { findComponentName, type IdentifiableComponent, useRememberedValue } from '../nodes/useRememberedValue';
import { runNowOrAfterLoadingComponents } from '../pages/loadComponents';
import { type Listener, Listeners } from '../state/listeners';
import { captureScrollAndFocus } from './focus';
import type { Layer, Overlay } from './layer';

type OpenOptions = Omit<Overlay, 'id' | 'view' | 'onClose'>;

interface ComponentOverlay {
  /**
   * Opens the overlay, unless it is already open. `nodes` are the nodes in the overlay. If the code for their
   * components isn't loaded yet, returns a promise, and the overlay opens when the code has been loaded.
   */
  open(options?: OpenOptions, nodes?: unknown): unknown;
  /** Draws `content` in the overlay. Returns undefined while the overlay is closed. */
  draw(content: ReactNode): ReactNode;
  /**
   * The layer of the open overlay. If a tap inside the overlay runs an action, the component must pass this as the
   * action's `layer`.
   */
  readonly layer: Layer | undefined;
}

/**
 * Draws a part of a component above the page. `overlay.open({ modal: true })` opens the overlay, and
 * `{overlay.draw(<Panel>…</Panel>)}` in the component's JSX defines the content.
 *
 * The content belongs to the component: it follows the page's state and partial updates, and is removed with the
 * component. Components inside the overlay close it with `useNodeScope().layer.close()`.
 *
 * `self` identifies the component. If a new version of the page has the component in another position, its overlay
 * stays open.
 */
export function useOverlay(
  self: IdentifiableComponent = unidentifiedComponent,
  onClose?: () => void,
): ComponentOverlay {
  const scope = useNodeScope();
  const overlay = useOverlayState(self, onClose);
  const opened = useSyncExternalStore(overlay.subscribe, overlay.current);
  return {
    layer: opened?.layer,
    open: (options, nodes) => runNowOrAfterLoadingComponents(scope, nodes, () => overlay.openIfMounted(scope, options)),
    draw: (content) =>
      opened &&
      createPortal(
        <OverlayContent overlay={overlay} layer={opened.layer}>
          {content}
        </OverlayContent>,
        opened.element,
      ),
  };
}

interface OverlayContentProps {
  readonly overlay: OverlayState;
  readonly layer: Layer;
  readonly children: ReactNode;
}

/**
 * Draws the content of an overlay. The content uses the theme of the component that opened the overlay, but has its own
 * layer and its own component memory.
 */
function OverlayContent({ overlay, layer, children }: OverlayContentProps): ReactNode {
  const scope = useNodeScope();
  const scopeInside = useMemo(() => createScopeForLayer(scope, layer, overlay.memory), [scope, layer, overlay]);
  const themeClass = useThemeClassForOverlays();
  const screensAheadOnPage = use(ScreensAhead);
  // If an open overlay is mounted again, it scrolls back to its previous position. This position may be far down in a
  // long list, so draw all nodes of long lists at once.
  const screensAhead = overlay.wasUnmountedWhileOpen ? Number.POSITIVE_INFINITY : screensAheadOnPage;
  return (
    <NodeScopeContext value={scopeInside}>
      <ScreensAhead value={screensAhead}>
        <div className={themeClass}>{children}</div>
      </ScreensAhead>
    </NodeScopeContext>
  );
}

const unidentifiedComponent = { stableId: undefined };

/** Returns the overlay of a component. When the component is removed from the page, its overlay closes. */
function useOverlayState(self: IdentifiableComponent, onClose: (() => void) | undefined): OverlayState {
  const overlay = useRememberedOverlay(self);
  useLayoutEffect(() => {
    overlay.markMountedAndRestoreScrollAndFocus();
    return () => overlay.closeUnlessMountedAgain();
  }, [overlay]);
  // The overlay may close long after it was opened. Store the `onClose` of each render, so that the latest one is
  // called.
  useLayoutEffect(() => {
    overlay.onClose = onClose;
  });
  return overlay;
}

/**
 * Returns the overlay of a component. If a new version of the page moves the component, React remounts it. The
 * component then gets its previous overlay back, so that an overlay that the shopper is reading stays open.
 */
function useRememberedOverlay(self: IdentifiableComponent): OverlayState {
  const { memory } = useNodeScope();
  // Each overlay gets its own memory, which keeps the texts in its inputs while the overlay is closed.
  const create = () => new OverlayState(memory.createMemoryForTrayOf(findComponentName(self)));
  // Don't remember an overlay that was never opened, because it is the same as a new one.
  const isTouched = (overlay: OverlayState) => overlay.hasBeenOpened;
  return useRememberedValue('overlays', self, create, { isTouched }).value;
}

interface OpenedOverlay {
  readonly element: HTMLElement;
  readonly layer: Layer;
}

/**
 * The overlay of a component. It outlives the React component, which is unmounted and mounted again when its node
 * moves.
 */
class OverlayState {
  readonly id = randomUuid();
  onClose: (() => void) | undefined;
  /**
   * Whether the component was unmounted while the overlay was open. If the component is mounted again, `OverlayContent`
   * draws long lists completely, so that the overlay can scroll back to its previous position.
   */
  wasUnmountedWhileOpen = false;
  private isMounted = false;
  private opened: OpenedOverlay | undefined;
  /** The layer that was created when the overlay last opened. The overlay gets a new layer each time. */
  private latestLayer: Layer | undefined;
  /**
   * Restores the scroll positions and the focus when the component is mounted again. Only set while the component is
   * unmounted.
   */
  private restoreScrollAndFocus: (() => void) | undefined;
  private readonly listeners = new Listeners();

  /**
   * `memory` stores the values of the inputs in this overlay. Each overlay has its own memory, because inputs in
   * different overlays may have the same name.
   */
  constructor(readonly memory: ComponentMemory) {}

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly current = (): OpenedOverlay | undefined => this.opened;

  get hasBeenOpened(): boolean {
    return this.latestLayer !== undefined;
  }

  /** Opens the overlay, unless its component was removed while the code for the content was loading. */
  openIfMounted(scope: NodeScope, options: OpenOptions | undefined): void {
    if (!this.isMounted) return;
    // This function is called once, when the overlay opens. If the overlay is already open, `showOverlay` ignores
    // `view`.
    const view = (layer: Layer) => {
      this.rememberLayerAndUpdateIfOpen(layer);
      return this.container;
    };
    scope.showOverlay({ ...options, id: this.id, view, onClose: () => this.onClose?.() });
  }

  private rememberLayerAndUpdateIfOpen(layer: Layer): void {
    this.wasUnmountedWhileOpen = false;
    this.latestLayer = layer;
    // If the overlay is opened again during its closing transition, its content is still mounted, and only needs the
    // new layer.
    if (this.opened) this.setOpened({ ...this.opened, layer });
  }

  /**
   * Called when the component is mounted. If the overlay stayed open while the component was unmounted, restores the
   * overlay's scroll positions and focus.
   */
  markMountedAndRestoreScrollAndFocus(): void {
    this.isMounted = true;
    this.restoreScrollAndFocus?.();
    this.restoreScrollAndFocus = undefined;
  }

  /** Called when the component is unmounted. Closes the overlay, unless the component is mounted again at once. */
  closeUnlessMountedAgain(): void {
    this.isMounted = false;
    if (this.opened) this.rememberScrollAndFocusForRemount(this.opened);
    // If a new version of the page has only moved the component, the component is mounted again before this microtask
    // runs, and the overlay stays open.
    queueMicrotask(() => {
      if (!this.isMounted) this.opened?.layer.close();
    });
  }

  /** `container` stays on the screen while the component is unmounted. Only the panel inside it is replaced. */
  private rememberScrollAndFocusForRemount({ element: container }: OpenedOverlay): void {
    this.wasUnmountedWhileOpen = true;
    const restoreScrollAndFocus = captureScrollAndFocus(container);
    this.restoreScrollAndFocus = () => {
      // When this function runs, the container already has a new panel. Skip the transition of the new panel, or it
      // would slide in a second time.
      finishTransitions(container);
      restoreScrollAndFocus();
    };
  }

  private readonly attachTo = (element: HTMLElement | null) => {
    if (!element || !this.latestLayer) return undefined;
    this.setOpened({ element, layer: this.latestLayer });
    return () => this.setOpened(undefined);
  };

  private readonly container = <div ref={this.attachTo} />;

  private setOpened(opened: OpenedOverlay | undefined): void {
    this.opened = opened;
    this.listeners.notify();
  }
}

function finishTransitions(part: Element): void {
  for (const animation of part.getAnimations({ subtree: true }))
    if (animation instanceof CSSTransition) animation.finish();
}
