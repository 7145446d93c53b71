import type { Layer, OpenOverlay, Overlay } from '../../engine/overlays/layer';
import { CauseChain } from '../../engine/state/causeChain';
import { type Listener, Listeners } from '../../engine/state/listeners';
import type { Texts } from '../../network/dependencies';
import { isRecent } from '../../platform/isRecent';
import { randomId } from '../../platform/randomId';
import { timeLimits } from '../../platform/timeLimits';
import { type JsonMap, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { deepEqual } from '../../records/values';

/** What a page asks for when it opens. */
export interface PageRequest {
  /** The route: "/product". */
  readonly path: string;
  /** The route with the query that it was opened with. It stands in the browser's address bar. */
  readonly address: string;
  readonly parameters: Texts;
  readonly introAnimation?: string | undefined;
}

export const ThemeReference = record('ThemeReference', { name: text(), mode: text() });
export type ThemeReference = RecordOf<typeof ThemeReference>;

export interface OpenPage extends PageRequest {
  readonly id: string;
  /** A page that is no longer valid loads again when it is next on top. */
  readonly valid: boolean;
  /** The theme that the backend wants for the page; the app's own when there is none. */
  readonly theme?: ThemeReference | undefined;
}

export type Entry = OpenPage | OpenOverlay;

export function isPage(entry: Entry): entry is OpenPage {
  return 'path' in entry;
}

/** Whether the way back leads over it. */
export function isInHistory(entry: Entry): boolean {
  return isPage(entry) || !entry.isIgnoredByBackButton;
}

/** Ends when a page, dialog or tray next opens or closes. */
export function waitForChange(navigation: Navigation): Promise<void> {
  return new Promise((resolve) => {
    const end = navigation.subscribe(() => {
      end();
      resolve();
    });
  });
}

/** Answers that lead to the same page within so many milliseconds open it once. */
const sameTapMs = 600;
/** Whoever has seen a page for so many milliseconds was not only led over it. */
const seenAfterMs = timeLimits.request;

/** The open pages, with the dialogs and trays over them, oldest first. One page is always open. */
export class Navigation {
  /** The routes of the bottom bar's tabs. The first page with such a bar sets them. */
  bottomBarRoutes: readonly string[] = [];
  /** The bar itself, as the latest page had it. */
  bottomBar: JsonMap | undefined;
  /** Where the shopper has come from: "deepLink", or what a campaign calls itself. None for those who come by themselves. */
  mediaSource: string | undefined;
  /** The browser's history follows a moment later. Whoever takes a step in it before that ends somewhere else. */
  historyUpdate: Promise<void> = Promise.resolve();
  private stack: readonly Entry[] = [];
  private tabsInBackground: readonly OpenPage[] = [];
  private readonly listeners = new Listeners();
  private lastOpening = { page: undefined as OpenPage | undefined, time: 0 };
  private lastPath: string | undefined;
  /** How the page on top has come up. */
  private latestNavigation = new CauseChain();
  /** Who is asked before the shopper leaves an entry. */
  private readonly guards = new Set<{ readonly id: string; mayLeave(): boolean }>();

  get entries(): readonly Entry[] {
    return this.stack;
  }

  get pages(): readonly OpenPage[] {
    return this.stack.filter(isPage);
  }

  /** The pages of the other tabs. They wait beside the open ones, with their place and what was typed into them. */
  get backgroundTabs(): readonly OpenPage[] {
    return this.tabsInBackground;
  }

  /** The page on top. */
  get current(): OpenPage | undefined {
    return this.stack.findLast(isPage);
  }

  /** The dialog or tray on top of all. */
  get overlay(): Layer | undefined {
    const top = this.stack.findLast(isInHistory);
    return top && !isPage(top) ? this.layerFor(top.id) : undefined;
  }

  find(id: string | undefined): OpenPage | undefined {
    return [...this.pages, ...this.tabsInBackground].find((page) => page.id === id);
  }

  /** The route that was on top before the latest page opened. */
  get previousPath(): string | undefined {
    return this.lastPath;
  }

  /** The same for the page of this route, which may be covered. */
  pathBefore(path: string | undefined): string | undefined {
    const place = this.pages.findLastIndex((page) => page.path === path);
    return place < 0 || place === this.pages.length - 1 ? this.lastPath : this.pages[place - 1]?.path;
  }

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /** Pages lead to each other, be it by their answers, their ends or after a time. */
  get isRedirectLoop(): boolean {
    return new CauseChain(this.latestNavigation, seenAfterMs).isLoop;
  }

  push(request: PageRequest): void {
    const { page, time } = this.lastOpening;
    const isThere = page && this.current?.id === page.id && isRecent(time, sameTapMs);
    if (isThere && request.path === page.path && deepEqual(request.parameters, page.parameters)) return;
    this.open(request, this.stack);
  }

  /** The page takes the place of all others. */
  replaceAll(request: PageRequest): void {
    this.tabsInBackground = [];
    this.open(request, []);
  }

  /** Shows the page of a tab, with nothing below it. One that was open before comes back as it was left. */
  openTab(request: PageRequest): void {
    const [first] = this.pages;
    const tabs = [...this.tabsInBackground, ...(first && this.bottomBarRoutes.includes(first.path) ? [first] : [])];
    const known = tabs.find(({ address }) => address === request.address);
    this.tabsInBackground = tabs.filter(({ path }) => path !== request.path);
    if (known) {
      this.lastPath = this.current?.path;
      this.setEntries([{ ...known, ...request }]);
    } else this.open(request, []);
  }

  /** A page has told the tabs. When it belongs to one itself, nothing lies below it from now on. */
  setTabs(routes: readonly string[], pageId: string): void {
    this.bottomBarRoutes = routes;
    const start = this.stack.findIndex((entry) => entry.id === pageId);
    const page = this.find(pageId);
    if (start < 1 || !page || !routes.includes(page.path)) return;
    const [first] = this.pages;
    if (first && first.path !== page.path && routes.includes(first.path)) this.tabsInBackground = [first];
    this.setEntries(this.stack.slice(start));
  }

  /** The page takes the place of the latest one with this route and of all above it, but never of the first page. */
  replaceFrom(path: string, request: PageRequest): void {
    const place = this.stack.findLastIndex((entry) => isPage(entry) && entry.path === path);
    this.open(request, place < 0 ? this.stack : this.stack.slice(0, Math.max(place, 1)));
  }

  /** Shows something over a page, which may be covered itself. Over a page that has closed nothing opens. */
  openOverlay({ id = randomId(), view, onOpen, ...rest }: Overlay, page = this.current?.id): Layer {
    let opened: Entry | undefined;
    const close = () => {
      // Whoever has opened it once more since keeps that.
      if (!opened || this.stack.includes(opened)) this.close(id);
    };
    const ground = { ...this.layerFor(id), close };
    const start = this.stack.findIndex((entry) => entry.id === page);
    const isOpen = this.stack.some((entry) => entry.id === id);
    if (start >= 0 && !isOpen) {
      onOpen?.();
      opened = { ...rest, id, view: view(ground), chain: new CauseChain() };
      this.setEntries(this.stack.toSpliced(this.indexAfterOverlays(start), 0, opened));
    }
    return ground;
  }

  /** A page or overlay as those who stand on it see it. */
  layerFor(id: string): Layer {
    return {
      close: () => this.close(id),
      addLeaveGuard: (mayLeave) => {
        const guard = { id, mayLeave };
        this.guards.add(guard);
        return () => void this.guards.delete(guard);
      },
      depth: () => this.stack.findIndex((entry) => entry.id === id),
      subscribe: this.subscribe,
    };
  }

  /** Closes what is on top: a dialog, a tray or the page. */
  closeTop(): void {
    const top = this.stack.findLast(isInHistory);
    if (top) this.close(top.id);
  }

  /** The way back from a page. One that goes back by itself may be covered by then: the pages over it stay. */
  goBackFrom(page = this.current?.id): void {
    if (page === this.current?.id) this.closeTop();
    else if (page) this.close(page);
  }

  /** The shopper wants to be rid of what lies over the page. */
  closeOverlayIfAllowed(): void {
    const top = this.stack.at(-1);
    if (top && !isPage(top) && this.mayLeave(top)) this.close(top.id);
  }

  /** Closes a page with what lies over it up to the next page, or an overlay alone. The only page stays. */
  close(id: string): void {
    const start = this.stack.findIndex((entry) => entry.id === id);
    const entry = this.stack[start];
    if (!entry || (isPage(entry) && this.pages.length === 1)) return;
    this.setEntries(this.stack.toSpliced(start, isPage(entry) ? this.indexAfterOverlays(start) - start : 1));
  }

  /** The shopper has opened a dialog or a tray over the page on top since `by`. */
  hasOverlaySince(by: CauseChain): boolean {
    const top = this.stack.findLastIndex(isPage);
    return this.stack.slice(top + 1).some((entry) => !isPage(entry) && entry.chain.hasUserActedSince(by));
  }

  /** Closes the dialogs and trays over the page on top, but not what the shopper has opened since `by`. */
  closeOverlays(by = new CauseChain()): void {
    const top = this.stack.findLastIndex(isPage);
    this.setEntries(
      this.stack.filter((entry, place) => place <= top || (!isPage(entry) && entry.chain.hasUserActedSince(by))),
    );
  }

  /** Leaves the first page and the one on top. */
  keepFirstAndTop(): void {
    const top = this.stack.findLastIndex(isPage);
    if (top > 0) this.setEntries([...this.stack.slice(0, 1), ...this.stack.slice(top)]);
  }

  /** All pages load again when they are next on top, or all but the one on top. */
  invalidate({ keepTop }: { readonly keepTop: boolean }): void {
    const top = this.current;
    this.tabsInBackground = this.tabsInBackground.map((page) => ({ ...page, valid: false }));
    this.setEntries(
      this.stack.map((entry) => (isPage(entry) && !(keepTop && entry === top) ? { ...entry, valid: false } : entry)),
    );
  }

  /** Somebody else is here now: when they are next seen, all pages but the one on top begin anew. */
  recreateCoveredPages(): void {
    const top = this.current;
    this.tabsInBackground = [];
    this.setEntries(this.pages.map((page) => (page === top ? page : { ...page, id: randomId(), valid: true })));
  }

  update(id: string, changes: Partial<Pick<OpenPage, 'address' | 'parameters' | 'theme' | 'valid'>>): void {
    this.tabsInBackground = this.tabsInBackground.map((page) => (page.id === id ? { ...page, ...changes } : page));
    this.setEntries(this.stack.map((entry) => (entry.id === id && isPage(entry) ? { ...entry, ...changes } : entry)));
  }

  /** The browser's buttons lead to these entries. */
  restoreEntries(entries: readonly Entry[]): void {
    CauseChain.startAtUserInput();
    const left = this.stack.filter((entry) => isInHistory(entry) && !entries.includes(entry));
    if (left.reverse().every((entry) => this.mayLeave(entry))) this.setEntries(entries);
    else this.listeners.notify();
  }

  private mayLeave({ id }: Entry): boolean {
    return [...this.guards].every((guard) => guard.id !== id || guard.mayLeave());
  }

  /** The place behind all that lies over the page at `start`. */
  private indexAfterOverlays(start: number): number {
    const next = this.stack.findIndex((entry, index) => index > start && isPage(entry));
    return next < 0 ? this.stack.length : next;
  }

  private open(request: PageRequest, below: readonly Entry[]): void {
    // Until its answer says what it wears, it looks like the page that it comes from.
    const opened = { ...request, id: randomId(), valid: true, theme: this.current?.theme };
    this.lastOpening = { page: opened, time: Date.now() };
    this.lastPath = this.current?.path ?? this.lastPath;
    const staying = below.filter(
      (entry) => isPage(entry) || !(entry.isIgnoredByBackButton || entry.closesOnNavigation),
    );
    this.setEntries([...staying, opened]);
  }

  private setEntries(entries: readonly Entry[]): void {
    const closed = this.stack.filter((entry) => !entries.some(({ id }) => id === entry.id));
    const top = this.current?.id;
    this.stack = entries;
    if (this.current?.id !== top) this.latestNavigation = new CauseChain(this.latestNavigation, seenAfterMs);
    // The browser's buttons may lead back to a page that waits.
    this.tabsInBackground = this.tabsInBackground.filter((page) => !entries.some(({ id }) => id === page.id));
    this.listeners.notify();
    for (const entry of closed) if (!isPage(entry)) entry.onClose?.();
  }
}
