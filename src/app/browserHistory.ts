import { randomUuid } from '../platform/randomUuid';
import { delay } from '../platform/timeLimits';
import { listOf, mapOf, required, text } from '../records/codecs';
import { nested, type RecordOf, record } from '../records/record';
import { deepEqual } from '../records/values';
import {
  isClosedByBackButton,
  isPage,
  type Navigation,
  type PageOrOverlay,
  ThemeReference,
} from '../services/navigation/navigation';

/**
 * A page or dialog as it is stored in `history.state`, so that the browser's buttons and a reload can open the page
 * again.
 */
const StoredPage = record('StoredPage', {
  id: required(text()),
  /**
   * The page's route. Undefined for a dialog, because neither a reload nor the browser's forward button can open a
   * dialog again.
   */
  path: text(),
  address: text(''),
  parameters: mapOf(text)({}),
  introAnimation: text(),
  /** The theme to show until the page's response has been loaded again. */
  theme: nested(ThemeReference)(),
});
type StoredPage = RecordOf<typeof StoredPage>;

type BrowserWindow = Pick<Window, 'history' | 'navigation' | 'location' | 'length' | 'addEventListener'>;

/** A navigation back in the browser's history. The app starts it after closing pages. */
interface BackNavigation {
  /**
   * True once the browser has reached the earlier history entry. Also true if the shopper pressed the browser's back or
   * forward button before that.
   */
  hasEnded: boolean;
  /** Called when the navigation has ended. */
  readonly onEnd: () => void;
}

/**
 * How long it takes until a closed page and its frames have left the document. The browser then also removes the
 * history entries of the frames.
 */
const frameRemovalMs = 1000;

/**
 * Keeps the browser's history and the open pages in sync. Each page, dialog and sheet has a history entry, so the
 * browser's back button and the phone's back gesture do the same as the app's own buttons. The state of an entry lists
 * all pages that are open at this point.
 * After a reload, an entry of another site may lie right behind the current one, because browsers mix up entries that
 * are written during a reload. The app therefore goes back only to entries that it has written since it was loaded, or
 * that the browser confirms to be the app's.
 */
export class BrowserHistory {
  /** Set while the browser is going back. The history can't be changed during this time. */
  private backNavigation: BackNavigation | undefined;
  /**
   * Marks the browser's history entries that the app has written since its first page. Entries with this id follow each
   * other without a gap, so the app can count the steps between them.
   */
  private historyId = randomUuid();

  constructor(
    private readonly navigation: Navigation,
    private readonly browser: BrowserWindow,
  ) {}

  /** Opens the pages that were open before a reload. Returns false if there were none. */
  restorePages(): boolean {
    const pages = this.findOrRecreateExceptClosedOverlays(this.readStoredPages());
    // Anything that opened during the start, such as the dialog that asks for the shopper's address, stays on top.
    if (pages.length > 0) this.navigation.restoreEntriesUnlessGuarded([...pages, ...this.navigation.stack]);
    return pages.length > 0;
  }

  /**
   * Starts to keep the browser's history and the open pages in sync: the history changes when pages open or close, and
   * the pages change when the shopper uses the browser's back and forward buttons.
   */
  startSyncing(): void {
    this.browser.history.scrollRestoration = 'manual';
    this.reuseHistoryIdIfEntriesRemain();
    this.browser.addEventListener('popstate', () => {
      // The browser sends the same event when the app has gone back and when the shopper has pressed a browser button.
      if (this.backNavigation) this.endBackNavigation(this.backNavigation);
      else this.handleBrowserButton();
      this.updateHistoryToMatchOpenPages();
    });
    this.navigation.subscribe(() => this.updateHistoryToMatchOpenPages());
    this.updateHistoryToMatchOpenPages();
  }

  /**
   * After a reload, reuses the earlier history entries if the browser still has all of them, back to the first page.
   */
  private reuseHistoryIdIfEntriesRemain(): void {
    const stepsToFirstPage = this.readStoredPages().length - 1;
    const firstEntry = this.findEntryIfInSameDocument(stepsToFirstPage);
    if (firstEntry && this.historyIdOfCurrentEntry) this.historyId = this.historyIdOfCurrentEntry;
  }

  /**
   * Opens or closes pages after the shopper has pressed the browser's back or forward button. The browser is already at
   * another history entry, which lists the pages to show.
   */
  private handleBrowserButton(): void {
    const storedPages = this.readStoredPages();
    // If there are no stored pages, this version of the app can't read the history entry. Keep the open pages;
    // `updateHistoryToMatchOpenPages` then overwrites the entry with them.
    if (storedPages.length === 0) return;
    if (this.currentEntryBelongsToThisHistory)
      this.navigation.restoreEntriesUnlessGuarded(this.findOrRecreateExceptClosedOverlays(storedPages));
    else this.closeTopPageOrLeaveApp();
  }

  /**
   * Handles a step back to a history entry that was created before a reload. Browsers can mix up such entries, so the
   * list of pages in the entry may be wrong. The list is ignored, and only the top page is closed.
   */
  private closeTopPageOrLeaveApp(): void {
    const remainingPages = this.pagesClosableByBackButton.slice(0, -1);
    if (remainingPages.length > 0) this.navigation.restoreEntriesUnlessGuarded(remainingPages);
    // The shopper wants to leave the app, but the browser has only gone back to another history entry of the app. So
    // the app goes back once more.
    else this.browser.history.back();
  }

  /** The open pages and dialogs that have an entry in the browser's history. */
  private get pagesClosableByBackButton(): readonly PageOrOverlay[] {
    return this.navigation.stack.filter(isClosedByBackButton);
  }

  /**
   * Updates the browser's history after pages have opened or closed. If pages have closed, the browser first goes back
   * to the entry of the last page that is still open. The `popstate` listener then calls this function again, and the
   * second call adds the entries of new pages.
   */
  private updateHistoryToMatchOpenPages(): void {
    // The history can't be changed while the browser is going back.
    if (this.backNavigation) return;
    const openPages = this.pagesClosableByBackButton.map(toStoredPage);
    // After a reload, we don't know which pages the neighbouring browser history entries belong to. So we treat the
    // current history entry as empty and overwrite it.
    const pagesWithEntry = this.currentEntryBelongsToThisHistory ? this.readStoredPages() : [];
    if (deepEqual(pagesWithEntry, openPages)) return;
    const stepsBack = countStepsBack(pagesWithEntry, openPages, this.windowContainsIframes);
    // `historyUpdate` lets a navigation to another website wait until the browser has gone back.
    if (stepsBack > 0) this.navigation.historyUpdate = this.goBack(stepsBack);
    // A browser tab always has a current entry, so there is at least one to overwrite.
    else this.replaceLastAndAddEntries(openPages, Math.max(pagesWithEntry.length, 1));
  }

  /** Whether the app shows web pages in frames. Such web pages can add their own entries to the browser's history. */
  private get windowContainsIframes(): boolean {
    return this.browser.length > 0;
  }

  /**
   * Adds a history entry for each page after the first `existingEntryCount` pages, which already have an entry. Of the
   * existing entries, only the current one is overwritten.
   */
  private replaceLastAndAddEntries(pages: readonly StoredPage[], existingEntryCount: number): void {
    this.writeHistoryEntry('replaceState', pages.slice(0, existingEntryCount));
    for (let length = existingEntryCount + 1; length <= pages.length; length++)
      this.writeHistoryEntry('pushState', pages.slice(0, length));
  }

  /**
   * Makes the browser go back, and resolves when it has reached an earlier entry. Without the Navigation API, the
   * browser goes back only one step.
   */
  private goBack(stepsBack: number): Promise<void> {
    const { navigation } = this.browser;
    return new Promise((onEnd) => {
      const backNavigation = { hasEnded: false, onEnd };
      this.backNavigation = backNavigation;
      if (navigation) void this.goBackOrBeginNewHistory(navigation, stepsBack, backNavigation);
      else void this.startOneStepBackUnlessEnded(backNavigation);
    });
  }

  /** Goes back to an earlier entry. If the browser has dropped that entry, a new history begins at the current one. */
  private async goBackOrBeginNewHistory(
    navigation: NonNullable<Window['navigation']>,
    stepsBack: number,
    backNavigation: BackNavigation,
  ): Promise<void> {
    // Doesn't use `history.go`, which also counts the history entries of frames. If there is no earlier entry, `key` is
    // empty, `traverseTo` fails, and the `catch` block starts a new history.
    const { key = '' } = this.findEntryIfInSameDocument(stepsBack) ?? {};
    try {
      const { committed, finished } = navigation.traverseTo(key);
      await Promise.all([committed, finished]);
    } catch {
      // A press of a browser button has interrupted this navigation.
      if (backNavigation.hasEnded) return;
      this.endBackNavigation(backNavigation);
      this.historyId = randomUuid();
      this.updateHistoryToMatchOpenPages();
    }
  }

  /**
   * Goes back one step. `back()` also stops at the entries of frames in the closed page, so this waits until the
   * browser has removed these entries together with the frames.
   */
  private async startOneStepBackUnlessEnded(backNavigation: BackNavigation): Promise<void> {
    if (this.windowContainsIframes) await delay(frameRemovalMs);
    if (!backNavigation.hasEnded) this.browser.history.back();
  }

  private endBackNavigation(backNavigation: BackNavigation): void {
    backNavigation.hasEnded = true;
    backNavigation.onEnd();
    this.backNavigation = undefined;
  }

  /**
   * Returns the history entry `stepsBack` steps before the current one, if it belongs to the loaded document. Going to
   * any other entry would reload the app or leave it.
   */
  private findEntryIfInSameDocument(stepsBack: number): NavigationHistoryEntry | undefined {
    const { navigation } = this.browser;
    const currentIndex = navigation?.currentEntry?.index ?? 0;
    const entry = navigation?.entries()[currentIndex - stepsBack];
    return entry?.sameDocument ? entry : undefined;
  }

  private get historyIdOfCurrentEntry(): string | undefined {
    return this.browser.history.state?.way;
  }

  /** Whether the current entry has the `historyId` of the app. An entry from before a reload may have another one. */
  private get currentEntryBelongsToThisHistory(): boolean {
    return this.historyIdOfCurrentEntry === this.historyId;
  }

  private writeHistoryEntry(method: 'pushState' | 'replaceState', pages: readonly StoredPage[]): void {
    const { history, location } = this.browser;
    const topPage = pages.findLast(({ path }) => path !== undefined);
    const address = location.origin + (topPage?.address ?? location.pathname);
    history[method]({ way: this.historyId, steps: pages.map((page) => StoredPage.write(page)) }, '', address);
  }

  /**
   * Returns the pages and dialogs in the browser's current history entry, or an empty list if another version of the
   * app has written the entry in another format.
   */
  private readStoredPages(): readonly StoredPage[] {
    try {
      return listOf(StoredPage).read(this.browser.history.state?.steps);
    } catch {
      return [];
    }
  }

  /**
   * Returns the pages and dialogs to show. Those that are still open are reused, and closed pages are created again.
   * Closed dialogs are left out.
   */
  private findOrRecreateExceptClosedOverlays(storedPages: readonly StoredPage[]): readonly PageOrOverlay[] {
    return storedPages.flatMap(({ id, path, ...rest }): PageOrOverlay[] => {
      const open = this.navigation.stack.find((entry) => entry.id === id);
      if (open) return [open];
      return path === undefined ? [] : [{ ...rest, id, path, valid: true }];
    });
  }
}

function toStoredPage(entry: PageOrOverlay): StoredPage {
  return StoredPage.read(isPage(entry) ? entry : { id: entry.id });
}

/**
 * Returns how many steps the browser must go back after pages have closed: one step for each of them. If "/home",
 * "/cart" and "/checkout" have entries, and only "/home" is still open, the result is 2.
 */
function countStepsBack(
  pagesWithEntry: readonly StoredPage[],
  openPages: readonly StoredPage[],
  hasFrames: boolean,
): number {
  const closedPages = pagesWithEntry.slice(countCommonPages(pagesWithEntry, openPages));
  if (closedPages.length === 0) return 0;
  const isOnlyTopPageReplaced = closedPages.length === 1 && openPages.length >= pagesWithEntry.length;
  // The new page overwrites the history entry of the page that it replaces, so the browser needn't go back. The
  // exception is a web page in a frame that may have added history entries: the browser must go back first, or those
  // entries would stay.
  if (isOnlyTopPageReplaced && !hasFrames) return 0;
  // If the first page was closed, too, only go back to the first page's entry in the browser history, and overwrite
  // that entry. Going back further would leave the app.
  const stepsToFirstPage = pagesWithEntry.length - 1;
  return Math.min(closedPages.length, stepsToFirstPage);
}

/** Returns how many pages are the same in both lists, counted from the first page to the first difference. */
function countCommonPages(pages: readonly StoredPage[], otherPages: readonly StoredPage[]): number {
  const firstDifference = pages.findIndex(({ id }, index) => id !== otherPages[index]?.id);
  return firstDifference < 0 ? pages.length : firstDifference;
}
