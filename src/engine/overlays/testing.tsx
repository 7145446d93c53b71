/*
 * Lets tests open, draw and close overlays without navigation. The open overlays are kept in one
 * array that is replaced, never mutated. Each replacement notifies the listeners, so a mounted
 * `PageWithOverlays` draws the new list.
 */
import { type ReactNode, useSyncExternalStore } from 'react';
import { CauseChain } from '../state/causeChain';
import { Listeners } from '../state/listeners';
import type { Layer, OpenOverlay, Overlay } from './layer';
import { Overlays } from './Overlays';

/** The layer of a page in a test that has no navigation. */
export const standaloneLayer: Layer = {
  close: () => {},
  addLeaveGuard: () => () => {},
  depth: () => 0,
  subscribe: () => () => {},
};

/** Opens and draws overlays in tests that have no navigation. */
export class TestOverlays {
  private open: readonly OpenOverlay[] = [];
  private readonly listeners = new Listeners();

  readonly showOverlay = ({ id = String(this.open.length), view, onOpen, ...rest }: Overlay): Layer => {
    const layer: Layer = {
      ...standaloneLayer,
      close: () => this.close(id),
      depth: () => 1,
    };
    // For a duplicate id, `view` and `onOpen` don't run, but the returned layer still closes the
    // overlay that is already open, because `close` finds it by id.
    if (this.open.some((overlay) => overlay.id === id)) return layer;
    onOpen?.();
    this.setOpen([...this.open, { ...rest, id, view: view(layer), chain: new CauseChain() }]);
    return layer;
  };

  readonly closeAll = (): void => {
    // `close` assigns a new array, so this loop keeps walking the old one and skips no overlay.
    for (const { id } of this.open) this.close(id);
  };

  /** Draws the page, with the open overlays above it. */
  readonly PageWithOverlays = ({ children }: { children: ReactNode }): ReactNode => {
    const overlays = useSyncExternalStore(
      (listener) => this.listeners.add(listener),
      () => this.open,
    );
    return <Overlays overlays={overlays}>{children}</Overlays>;
  };

  private close(id: string): void {
    const overlay = this.open.find((other) => other.id === id);
    if (!overlay) return;
    // Remove the overlay before calling `onClose`, so that closing it again from there finds
    // nothing and returns.
    this.setOpen(this.open.filter((other) => other !== overlay));
    overlay.onClose?.();
  }

  private setOpen(open: typeof this.open): void {
    this.open = open;
    this.listeners.notify();
  }
}
