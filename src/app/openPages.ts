import type { OpenOverlay } from '../engine/overlays/layer';
import type { PageController } from '../engine/pages/PageController';
import { type Listener, Listeners } from '../engine/state/listeners';
import { isPage, type Navigation, type OpenPage } from '../services/navigation/navigation';

/** An open page as the screen shows it. */
export interface Layer {
  readonly page: OpenPage;
  readonly controller: PageController;
  readonly overlays: readonly OpenOverlay[];
  /** A hidden page keeps its place and what was typed into it. */
  readonly state: 'shown' | 'hidden' | 'entering' | 'leaving';
}

/** A page that comes over another one, or goes from above it. The lower one is seen meanwhile. */
interface Move {
  readonly upper: OpenPage;
  readonly lower: OpenPage;
  readonly enters: boolean;
}

/** Gives every open page its controller, and knows which of them are seen. Pages load when they are first on top. */
export class OpenPages {
  private readonly controllers = new Map<string, PageController>();
  private pages: readonly OpenPage[] = [];
  /** The pages of the other tabs. */
  private waiting: readonly OpenPage[] = [];
  private move: Move | undefined;
  private arranged: readonly Layer[] = [];
  private readonly listeners = new Listeners();

  constructor(
    private readonly navigation: Navigation,
    private readonly create: (page: OpenPage) => PageController,
  ) {
    navigation.subscribe(() => this.follow());
  }

  get top(): PageController | undefined {
    return this.controllers.get(this.pages.at(-1)?.id ?? '');
  }

  /** Only a main page is open, and the shopper loses nothing when the app begins anew. */
  get areAtRest(): boolean {
    return this.navigation.entries.length === 1 && [...this.controllers.values()].every(({ isIdle }) => isIdle);
  }

  /** The app goes away or comes back. */
  signal(moment: 'onAppPaused' | 'onAppResumed'): void {
    for (const controller of this.controllers.values()) controller.signal(moment);
  }

  /** The network is back, or may be. What could not be loaded is tried again, below the page on top when it is next seen. */
  retry(): void {
    this.top?.scope.outbox.sendAll();
    for (const { id } of [...this.waiting, ...this.pages]) {
      const controller = this.controllers.get(id);
      if (!controller) continue;
      controller.retryParts();
      if (!controller.isUpToDate) controller.reload('quietly');
    }
  }

  /** From the lowest page to the one on top. */
  readonly layers = (): readonly Layer[] => this.arranged;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /** The page has come or gone. */
  readonly arrived = (): void => {
    this.move = undefined;
    this.arrange();
  };

  private follow(): void {
    const { pages: before, waiting: waited } = this;
    this.pages = this.navigation.pages;
    this.waiting = this.navigation.backgroundTabs;
    const open = [...this.waiting, ...this.pages];
    const [from, to] = [before.at(-1), this.pages.at(-1)];
    const changed = from?.id !== to?.id;
    if (from && to && changed) {
      const enters = !has(before, to);
      this.move = enters ? { upper: to, lower: from, enters } : { upper: from, lower: to, enters };
    }
    for (const { id, valid } of open) if (!valid) this.controllers.get(id)?.markOutdated('visibly');
    const closed = [...waited, ...before].filter((page) => !has(open, page));
    if (from && changed && has(open, from)) this.controllers.get(from.id)?.pause();
    // What was set on a page goes ahead of what the next one asks for.
    for (const { id } of closed) this.controllers.get(id)?.leave();
    if (to && changed) this.bringUp(to, has(waited, to));
    this.arrange();
    for (const page of closed) this.close(page, page === from && !this.move?.enters);
  }

  private bringUp(page: OpenPage, hasWaited: boolean): void {
    const known = this.controllers.get(page.id);
    const controller = known ?? this.create(page);
    this.controllers.set(page.id, controller);
    if (hasWaited) controller.markOutdated('quietly');
    if (known) controller.resume();
    else controller.start();
  }

  private close({ id }: OpenPage, popped: boolean): void {
    const controller = this.controllers.get(id);
    if (popped) controller?.signal('onPagePopped');
    controller?.close();
    this.controllers.delete(id);
  }

  private arrange(): void {
    const { move } = this;
    const top = this.pages.at(-1);
    const shown = [...this.tabs(), ...this.pages.slice(1)];
    const gone = move?.enters ? move.lower : move?.upper;
    if (gone && !has(shown, gone)) shown.push(gone);
    const layers: Layer[] = [];
    for (const page of shown) {
      const controller =
        this.controllers.get(page.id) ?? this.arranged.find((layer) => layer.page.id === page.id)?.controller;
      if (!controller) continue;
      const moves = page.id === move?.upper.id && (move.enters ? 'entering' : 'leaving');
      const seen = page === top || page.id === move?.lower.id;
      layers.push({ page, controller, overlays: this.overlaysOf(page), state: moves || (seen ? 'shown' : 'hidden') });
    }
    this.arranged = layers;
    this.listeners.notify();
  }

  /** The first page and those that wait, always in the same order: an element that moves forgets how far it was scrolled. */
  private tabs(): readonly OpenPage[] {
    const tabs = [...this.waiting, ...this.pages.slice(0, 1)];
    const order = [...this.controllers.keys()];
    return tabs.sort((one, other) => order.indexOf(one.id) - order.indexOf(other.id));
  }

  private overlaysOf({ id }: OpenPage): readonly OpenOverlay[] {
    const { entries } = this.navigation;
    const start = entries.findIndex((entry) => entry.id === id) + 1;
    if (start === 0) return [];
    const end = entries.findIndex((entry, index) => index >= start && isPage(entry));
    return entries.slice(start, end < 0 ? undefined : end) as readonly OpenOverlay[];
  }
}

/** A page that has changed, as one that is out of date, is another object. */
function has(pages: readonly OpenPage[], { id }: OpenPage): boolean {
  return pages.some((page) => page.id === id);
}
