import { type ReactNode, useSyncExternalStore } from 'react';
import { CauseChain } from '../state/causeChain';
import { Listeners } from '../state/listeners';
import type { Layer, OpenOverlay, Overlay } from './layer';
import { Overlays } from './Overlays';

/** A page that stands by itself. */
export const standaloneLayer: Layer = {
  close: () => {},
  addLeaveGuard: () => () => {},
  depth: () => 0,
  subscribe: () => () => {},
};

/** What lies over a page that is drawn without the app. */
export class TestOverlays {
  private open: readonly OpenOverlay[] = [];
  private readonly listeners = new Listeners();

  readonly showOverlay = ({ id = String(this.open.length), view, onOpen, ...rest }: Overlay): Layer => {
    const layer: Layer = {
      ...standaloneLayer,
      close: () => this.close(id),
      depth: () => 1,
    };
    if (this.open.some((overlay) => overlay.id === id)) return layer;
    onOpen?.();
    this.change([...this.open, { ...rest, id, view: view(layer), chain: new CauseChain() }]);
    return layer;
  };

  readonly closeAll = (): void => {
    for (const { id } of this.open) this.close(id);
  };

  /** Goes around the page. */
  readonly Around = ({ children }: { children: ReactNode }): ReactNode => {
    const overlays = useSyncExternalStore(
      (listener) => this.listeners.add(listener),
      () => this.open,
    );
    return <Overlays overlays={overlays}>{children}</Overlays>;
  };

  private close(id: string): void {
    const overlay = this.open.find((other) => other.id === id);
    if (!overlay) return;
    this.change(this.open.filter((other) => other !== overlay));
    overlay.onClose?.();
  }

  private change(open: typeof this.open): void {
    this.open = open;
    this.listeners.notify();
  }
}
