import type { Layer, OpenOverlay, Overlay } from '../../engine/overlays/layer';
import { CauseChain } from '../../engine/state/causeChain';
import { type Listener, Listeners } from '../../engine/state/listeners';
import type { Texts } from '../../network/dependencies';
import { isRecent } from '../../platform/isRecent';
import { randomUuid } from '../../platform/randomUuid';
import { timeLimits } from '../../platform/timeLimits';
import { type JsonMap, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { deepEqual } from '../../records/values';

/** A page to open. */
export interface PageRequest {
  /** The path of the page, such as "/product". */
  readonly path: string;
  /** The path with the query, as in the browser's address bar. */
  readonly address: string;
  readonly parameters: Texts;
  readonly introAnimation?: string | undefined;
}

export const ThemeReference = record('ThemeReference', { name: text(), mode: text() });
export type ThemeReference = RecordOf<typeof ThemeReference>;

export interface OpenPage extends PageRequest {
  readonly id: string;
  /** Whether the content is up to date. If not, the page is reloaded when it is next on top. */
  readonly valid: boolean;
  /** The theme that the backend has chosen for the page. Default: the app's own theme. */
  readonly theme?: ThemeReference | undefined;
}

export type PageOrOverlay = OpenPage | OpenOverlay;

export function isPage(entry: PageOrOverlay): entry is OpenPage {
  return 'path' in entry;
}

/** The back button ignores some overlays, such as tooltips. */
export function isClosedByBackButton(entry: PageOrOverlay): boolean {
  return isPage(entry) || !entry.isIgnoredByBackButton;
}

/** Resolves at the next change of the navigation, such as when a page or dialog opens or closes. */
export function waitForChange({ subscribe }: Pick<Navigation, 'subscribe'>): Promise<void> {
  return new Promise((resolve) => {
    const end = subscribe(() => {
      end();
      resolve();
    });
  });
}

/** If the same page is opened again within this time, for example by a double tap, it opens only once. */
const sameTapMs = 600;
/**
 * How long a page must stay on top to count as seen. A page that opens another page before this time has passed is a
 * redirect.
 */
const seenAfterMs = timeLimits.request;

/** The navigation stack: the open pages with their dialogs and trays, oldest first. It has at least one page. */
export class Navigation {
  /** The paths of the tabs in the bottom bar. The first page with a bottom bar defines them. */
  bottomBarRoutes: readonly string[] = [];
  /** The node of the bottom bar, from the latest page that has one. */
  bottomBar: JsonMap | undefined;
  /**
   * Where the shopper comes from, such as "deepLink" or the name of a campaign. Undefined if the shopper has opened the
   * app directly.
   */
  mediaSource: string | undefined;
  /**
   * Resolves when the browser's history matches the open pages. Wait for this before leaving the app, because a later
   * update of the history would interfere with the navigation to the other website.
   */
  historyUpdate: Promise<void> = Promise.resolve();
  /** The pages of the other tabs. They stay in memory, with their scroll position and their inputs. */
  backgroundTabs: readonly OpenPage[] = [];
  /** The path of the page from which the latest page was opened. */
  latestReferrerPath: string | undefined;
  private currentStack: readonly PageOrOverlay[] = [];
  private readonly listeners = new Listeners();
  private lastOpening = { page: undefined as OpenPage | undefined, time: 0 };
  /** The taps, actions and responses that have led to the opening of the page on top. */
  private latestNavigation = new CauseChain();
  /** Functions that decide whether the shopper may leave a page, dialog or tray. */
  private readonly guards = new Set<{ readonly id: string; mayLeave(): boolean }>();

  /** The open pages with their dialogs and trays, oldest first. The pages of other tabs are not included. */
  get stack(): readonly PageOrOverlay[] {
    return this.currentStack;
  }

  get pagesInStack(): readonly OpenPage[] {
    return this.stack.filter(isPage);
  }

  /** The page on top. */
  get currentPage(): OpenPage | undefined {
    return this.stack.findLast(isPage);
  }

  /** The dialog or tray that the back button closes next. Undefined if the back button would close a page. */
  get overlayClosedByNextBackPress(): Layer | undefined {
    const top = this.stack.findLast(isClosedByBackButton);
    return top && !isPage(top) ? this.createLayerHandle(top.id) : undefined;
  }

  findPage(id: string | undefined): OpenPage | undefined {
    return [...this.pagesInStack, ...this.backgroundTabs].find((page) => page.id === id);
  }

  /** Finds the latest page with this `path`, and returns the path of the page that has opened it. */
  findReferrerPathOrLastKnown(path: string | undefined): string | undefined {
    const index = this.pagesInStack.findLastIndex((page) => page.path === path);
    const isCovered = index >= 0 && index < this.pagesInStack.length - 1;
    return isCovered ? this.pagesInStack[index - 1]?.path : this.latestReferrerPath;
  }

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /** Whether pages keep opening each other, without the shopper doing anything. */
  get isRedirectLoop(): boolean {
    return new CauseChain(this.latestNavigation, seenAfterMs).isTooLong;
  }

  /** Opens a page above all others. If a double tap opens the same page twice, only the first call has an effect. */
  openPageUnlessJustOpened(request: PageRequest): void {
    const { page, time } = this.lastOpening;
    const hasJustOpened = page && this.currentPage?.id === page.id && isRecent(time, sameTapMs);
    if (hasJustOpened && request.path === page.path && deepEqual(request.parameters, page.parameters)) return;
    this.openNewPageAbove(this.stack, request);
  }

  /** Opens a page and closes all others. */
  openAsOnlyPage(request: PageRequest): void {
    this.backgroundTabs = [];
    this.openNewPageAbove([], request);
  }

  /**
   * Opens the page of a tab as the first page of the stack, so that the shopper can't go back from it. A tab that was
   * opened earlier appears as the shopper left it.
   */
  switchToFirstPageOfTab(request: PageRequest): void {
    const { firstPagesOfOpenedTabs } = this;
    const page = firstPagesOfOpenedTabs.find(({ address }) => address === request.address);
    this.backgroundTabs = firstPagesOfOpenedTabs.filter(({ path }) => path !== request.path);
    if (page) this.showPageAndCloseTransientOverlays([], { ...page, ...request });
    // The tab wasn't open yet, or it was open with a different query and so has different content.
    else this.openNewPageAbove([], request);
  }

  /**
   * The first page of every tab that was opened: the pages of the background tabs and, if the current stack belongs to
   * a tab, the first page of this stack.
   */
  private get firstPagesOfOpenedTabs(): readonly OpenPage[] {
    const [first] = this.pagesInStack;
    const isTab = first !== undefined && this.bottomBarRoutes.includes(first.path);
    return isTab ? [...this.backgroundTabs, first] : this.backgroundTabs;
  }

  /**
   * Stores the paths of the tabs in the bottom bar. The page with the id `pageId` has defined these tabs. If that page
   * is one of the tabs, all pages below it are closed.
   */
  setTabsAndClosePagesBelowTab(paths: readonly string[], pageId: string): void {
    this.bottomBarRoutes = paths;
    const tab = this.pagesInStack.find(({ id, path }) => id === pageId && paths.includes(path));
    if (tab) this.makeFirstPage(tab);
  }

  /**
   * Closes all pages below the page of a tab. If the lowest page belongs to another tab, it stays in memory as a
   * background tab, as it does when the shopper switches tabs.
   */
  private makeFirstPage(tab: OpenPage): void {
    if (tab === this.pagesInStack[0]) return;
    this.backgroundTabs = this.firstPagesOfOpenedTabs.filter(({ path }) => path !== tab.path);
    this.replaceStackAndNotifyClosedOverlays(this.stack.slice(this.stack.indexOf(tab)));
  }

  /**
   * Finds the latest page that has this path. Replaces this page and everything above it with a new page. The first
   * page of the stack always stays.
   */
  replacePagesFromButKeepFirst(path: string, request: PageRequest): void {
    const index = this.stack.findLastIndex((entry) => isPage(entry) && entry.path === path);
    this.openNewPageAbove(index < 0 ? this.stack : this.stack.slice(0, Math.max(index, 1)), request);
  }

  /** Opens a dialog or tray over a page, even if that page is covered. If the page is already closed, nothing opens. */
  openOverlay({ id = randomUuid(), view, onOpen, ...options }: Overlay, page = this.currentPage?.id): Layer {
    const handle = this.createLayerHandle(id);
    const pageIndex = this.stack.findIndex((entry) => entry.id === page);
    const isOpen = this.stack.some((entry) => entry.id === id);
    if (pageIndex < 0 || isOpen) return handle;

    onOpen?.();
    const chain = new CauseChain();
    const close = () => {
      // If an overlay with the same id was opened again in the meantime, the new overlay stays open.
      const isStillOpen = this.stack.some((entry) => !isPage(entry) && entry.chain === chain);
      if (isStillOpen) this.closeOverlayOrPageUnlessLast(id);
    };
    const layer = { ...handle, close };
    const opened = { ...options, id, view: view(layer), chain };
    this.replaceStackAndNotifyClosedOverlays(this.stack.toSpliced(this.findPageEnd(pageIndex), 0, opened));
    return layer;
  }

  /** Returns the functions with which a page or overlay can close itself, or keep the shopper from leaving. */
  createLayerHandle(id: string): Layer {
    return {
      close: () => this.closeOverlayOrPageUnlessLast(id),
      addLeaveGuard: (mayLeave) => {
        const guard = { id, mayLeave };
        this.guards.add(guard);
        return () => void this.guards.delete(guard);
      },
      depth: () => this.stack.findIndex((entry) => entry.id === id),
      subscribe: this.subscribe,
    };
  }

  /**
   * Closes the dialog, tray or page on top without asking its leave guards. Skips entries that the back button ignores,
   * such as tooltips.
   */
  closeTop(): void {
    const top = this.stack.findLast(isClosedByBackButton);
    if (top) this.closeOverlayOrPageUnlessLast(top.id);
  }

  /**
   * Closes the page with this id. If a dialog or tray is open on top of the page, closes only that. If other pages
   * cover the page by now, they stay open.
   */
  goBackOrCloseLowerPage(page = this.currentPage?.id): void {
    if (page === this.currentPage?.id) this.closeTop();
    else if (page) this.closeOverlayOrPageUnlessLast(page);
  }

  /** Closes the dialog or tray on top, unless one of its leave guards forbids that. */
  closeOverlayIfAllowed(): void {
    const top = this.stack.at(-1);
    if (top && !isPage(top) && this.mayLeave(top)) this.closeOverlayOrPageUnlessLast(top.id);
  }

  /** Closes an overlay, or a page together with its overlays. The last open page always stays. */
  closeOverlayOrPageUnlessLast(id: string): void {
    const index = this.stack.findIndex((entry) => entry.id === id);
    const entry = this.stack[index];
    if (!entry || (isPage(entry) && this.pagesInStack.length === 1)) return;
    const count = isPage(entry) ? this.findPageEnd(index) - index : 1;
    this.replaceStackAndNotifyClosedOverlays(this.stack.toSpliced(index, count));
  }

  /** Whether the shopper has opened a dialog or tray on the current page since the action or response in `cause`. */
  hasOpenOverlayFromUserSince(cause: CauseChain): boolean {
    const top = this.stack.findLastIndex(isPage);
    return this.stack.slice(top + 1).some((entry) => !isPage(entry) && entry.chain.hasUserActedSince(cause));
  }

  /**
   * Closes the dialogs and trays above the current page. `cause` is the action or response that closes them. A dialog
   * or tray stays open if the shopper has opened it after `cause`.
   */
  closeOverlays(cause = new CauseChain()): void {
    const top = this.stack.findLastIndex(isPage);
    const isNewer = (entry: PageOrOverlay) => !isPage(entry) && entry.chain.hasUserActedSince(cause);
    this.replaceStackAndNotifyClosedOverlays(this.stack.filter((entry, index) => index <= top || isNewer(entry)));
  }

  /** Closes all pages between the first page and the page on top. */
  closeMiddlePages(): void {
    const top = this.stack.findLastIndex(isPage);
    if (top > 0) this.replaceStackAndNotifyClosedOverlays([...this.stack.slice(0, 1), ...this.stack.slice(top)]);
  }

  /**
   * Marks all pages as outdated, so that they are reloaded when they are next on top. With `keepTop`, the page on top
   * is not marked.
   */
  markPagesOutdated({ keepTop }: { readonly keepTop: boolean }): void {
    const keptPage = keepTop ? this.currentPage : undefined;
    this.replaceEachPage((page) => (page === keptPage ? page : { ...page, valid: false }));
  }

  /**
   * Called after the shopper has signed in, because the open pages were loaded before the sign-in. The page on top
   * stays. The pages below it get a new id, so that they are loaded again when they are next shown. Overlays and the
   * other tabs are closed.
   */
  resetCoveredPages(): void {
    const top = this.currentPage;
    this.backgroundTabs = [];
    this.replaceStackAndNotifyClosedOverlays(
      this.pagesInStack.map((page) => (page === top ? page : { ...page, id: randomUuid(), valid: true })),
    );
  }

  updatePage(id: string, changes: Partial<Pick<OpenPage, 'address' | 'parameters' | 'theme' | 'valid'>>): void {
    this.replaceEachPage((page) => (page.id === id ? { ...page, ...changes } : page));
  }

  /** Replaces each open page by the result of `change`, also in the tabs in the background. */
  private replaceEachPage(change: (page: OpenPage) => OpenPage): void {
    this.backgroundTabs = this.backgroundTabs.map(change);
    this.replaceStackAndNotifyClosedOverlays(this.stack.map((entry) => (isPage(entry) ? change(entry) : entry)));
  }

  /** Shows the entries to which the browser's back or forward button leads, unless a leave guard forbids that. */
  restoreEntriesUnlessGuarded(entries: readonly PageOrOverlay[]): void {
    // The shopper has caused this change, so the pages that open next don't belong to an earlier chain of redirects.
    CauseChain.startAtUserInput();
    if (!this.mayCloseAllExcept(entries)) {
      // The browser has already changed its history. This notification makes the history match the open pages again.
      this.listeners.notify();
      return;
    }
    // If the page of a background tab is among the entries, it moves back into the stack.
    this.backgroundTabs = this.backgroundTabs.filter((page) => !entries.some(({ id }) => id === page.id));
    this.replaceStackAndNotifyClosedOverlays(entries);
  }

  /**
   * Asks the leave guards of all entries that aren't in `kept`. The guard of the top entry is asked first. If it
   * forbids leaving, the others aren't asked.
   */
  private mayCloseAllExcept(kept: readonly PageOrOverlay[]): boolean {
    const closing = this.stack.filter((entry) => isClosedByBackButton(entry) && !kept.includes(entry));
    return closing.reverse().every((entry) => this.mayLeave(entry));
  }

  private mayLeave({ id }: PageOrOverlay): boolean {
    return [...this.guards].every((guard) => guard.id !== id || guard.mayLeave());
  }

  /** Returns the index after this page and its overlays. */
  private findPageEnd(pageIndex: number): number {
    const next = this.stack.findIndex((entry, index) => index > pageIndex && isPage(entry));
    return next < 0 ? this.stack.length : next;
  }

  /** Creates a page and shows it above the entries in `below`. */
  private openNewPageAbove(below: readonly PageOrOverlay[], request: PageRequest): void {
    // Until the response names a theme, the new page has the theme of the previous one.
    const opened = { ...request, id: randomUuid(), valid: true, theme: this.currentPage?.theme };
    this.lastOpening = { page: opened, time: Date.now() };
    this.showPageAndCloseTransientOverlays(below, opened);
  }

  /** Shows a page above the entries in `below`, and closes all others. Tooltips and menus in `below` close, too. */
  private showPageAndCloseTransientOverlays(below: readonly PageOrOverlay[], page: OpenPage): void {
    this.latestReferrerPath = this.currentPage?.path ?? this.latestReferrerPath;
    const closesNow = (entry: PageOrOverlay) =>
      !isPage(entry) && (entry.isIgnoredByBackButton || entry.closesOnNavigation === true);
    this.replaceStackAndNotifyClosedOverlays([...below.filter((entry) => !closesNow(entry)), page]);
  }

  /** Replaces the open pages and overlays, and calls `onClose` of the overlays that are no longer open. */
  private replaceStackAndNotifyClosedOverlays(entries: readonly PageOrOverlay[]): void {
    const closed = this.stack.filter((entry) => !entries.some(({ id }) => id === entry.id));
    const hasNewPage = entries.findLast(isPage)?.id !== this.currentPage?.id;
    if (hasNewPage) this.countPossibleRedirect();
    this.currentStack = entries;
    this.listeners.notify();
    // `onClose` can open the next page or dialog, so it is called last.
    for (const entry of closed) if (!isPage(entry)) entry.onClose?.();
  }

  /**
   * Counts the pages that have opened each other without a tap. If there are too many, `isRedirectLoop` becomes true,
   * and no more pages are opened.
   */
  private countPossibleRedirect(): void {
    this.latestNavigation = new CauseChain(this.latestNavigation, seenAfterMs);
  }
}
