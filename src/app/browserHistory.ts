import { randomId } from '../platform/randomId';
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
const Step = record('Step', {
  id: required(text()),
  /** The page's route. Undefined for a dialog, because dialogs are not opened again. */
  path: text(),
  address: text(''),
  parameters: mapOf(text)({}),
  introAnimation: text(),
  /** The theme to show until the page's response has been loaded again. */
  theme: nested(ThemeReference)(),
});
type Step = RecordOf<typeof Step>;

type BrowserWindow = Pick<Window, 'history' | 'navigation' | 'location' | 'length' | 'addEventListener'>;

/**
 * How long it takes until a closed page and its frames have left the document. The browser then removes the frames'
 * history entries, too.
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
  /**
   * Set while the browser is going back because the app has closed pages. The history can't be changed during this time.
   * Call this function when the browser has arrived.
   */
  private reportArrival: (() => void) | undefined;
  /**
   * Marks the entries that the app can rely on: entries with the same id follow each other without a gap, beginning
   * with the first page.
   */
  private historyId = randomId();

  constructor(
    private readonly navigation: Navigation,
    private readonly browser: BrowserWindow,
  ) {}

  /** Opens the pages that were open before a reload. Returns false if there were none. */
  restorePagesAfterReload(): boolean {
    const entries = this.reuseOpenOrCreateEntries(this.readStepsOrEmpty());
    // Anything that opened during the start, such as the dialog that asks for the shopper's address, stays on top.
    if (entries.length > 0) this.navigation.restoreEntriesUnlessGuarded([...entries, ...this.navigation.stack]);
    return entries.length > 0;
  }

  /**
   * Starts to keep the browser's history and the open pages in sync: the history changes when pages open or close, and
   * the pages change when the shopper uses the browser's back and forward buttons.
   */
  startSyncing(): void {
    this.browser.history.scrollRestoration = 'manual';
    this.continueHistoryFromBeforeReloadIfComplete();
    this.browser.addEventListener('popstate', () => {
      // The browser reports in the same way that the app has gone back, and that the shopper has pressed a button.
      if (this.reportArrival) this.endGoingBack();
      else this.showPagesOfCurrentEntryOrLeaveApp();
      this.updateHistoryToMatchOpenPages();
    });
    this.navigation.subscribe(() => this.updateHistoryToMatchOpenPages());
    this.updateHistoryToMatchOpenPages();
  }

  /** Uses the history entries from before a reload again, if the browser has all of them, back to the first page. */
  private continueHistoryFromBeforeReloadIfComplete(): void {
    const stepsToFirstPage = this.readStepsOrEmpty().length - 1;
    const firstEntry = this.findEarlierEntryOfDocument(stepsToFirstPage);
    if (firstEntry && this.storedHistoryId) this.historyId = this.storedHistoryId;
  }

  /** Opens or closes pages after the shopper has used the browser's back or forward button. */
  private showPagesOfCurrentEntryOrLeaveApp(): void {
    const steps = this.readStepsOrEmpty();
    if (steps.length === 0) return;
    const entries = this.findEntriesToShow(steps);
    if (entries.length > 0) this.navigation.restoreEntriesUnlessGuarded(entries);
    // There is no page left to show, so the shopper leaves the app.
    else this.browser.history.back();
  }

  /** Returns the pages and dialogs that are open at the browser's current history entry, which lists these steps. */
  private findEntriesToShow(steps: readonly Step[]): readonly PageOrOverlay[] {
    if (this.isInCurrentHistory) return this.reuseOpenOrCreateEntries(steps);
    // The entry is from before a reload, and comes before those of all open pages. The shopper has reached it by going
    // back a single step, so only the top page closes.
    return this.navigation.stack.filter(isClosedByBackButton).slice(0, -1);
  }

  /** Updates the browser's history after pages have opened or closed. */
  private updateHistoryToMatchOpenPages(): void {
    // When the browser has arrived, the `popstate` listener calls this function again.
    if (this.reportArrival) return;
    const wanted = this.navigation.stack.filter(isClosedByBackButton).map(toStep);
    const current = this.isInCurrentHistory ? this.readStepsOrEmpty() : [];
    if (wanted.length === 0 || deepEqual(current, wanted)) return;
    const stepsBack = countStepsToGoBack(current, wanted, this.browser.length > 0);
    if (stepsBack > 0) this.navigation.historyUpdate = this.goBackAndWaitForArrival(stepsBack);
    else this.replaceLastAndAddEntries(wanted, Math.max(current.length, 1));
  }

  /** Writes the steps to the history. The first `existingLength` of them already have an entry. */
  private replaceLastAndAddEntries(steps: readonly Step[], existingLength: number): void {
    this.writeStepsAndPageUrl('replaceState', steps.slice(0, existingLength));
    for (let length = existingLength + 1; length <= steps.length; length++)
      this.writeStepsAndPageUrl('pushState', steps.slice(0, length));
  }

  /** Makes the browser go back. Resolves when it has arrived. */
  private goBackAndWaitForArrival(stepsBack: number): Promise<void> {
    return new Promise((resolve) => {
      this.reportArrival = resolve;
      // If the shopper presses a button of the browser in the meantime, that counts as the arrival.
      const hasArrived = () => this.reportArrival !== resolve;
      const { navigation } = this.browser;
      if (navigation) void this.goBackOrBeginNewHistory(navigation, stepsBack, hasArrived);
      else void this.goBackWithoutNavigationApi(hasArrived);
    });
  }

  /** Goes back to an earlier entry. If the browser has dropped that entry, a new history begins at the current one. */
  private async goBackOrBeginNewHistory(
    navigation: NonNullable<Window['navigation']>,
    stepsBack: number,
    hasArrived: () => boolean,
  ): Promise<void> {
    // `history.go` would also count the entries of web pages in frames. If the entry is missing, the browser refuses the
    // empty key.
    const { key = '' } = this.findEarlierEntryOfDocument(stepsBack) ?? {};
    try {
      const { committed, finished } = navigation.traverseTo(key);
      await Promise.all([committed, finished]);
    } catch {
      if (hasArrived()) return;
      this.endGoingBack();
      this.historyId = randomId();
      this.updateHistoryToMatchOpenPages();
    }
  }

  /**
   * Goes back one step. `back()` also stops at the entries of frames in the closed page, so this waits until the browser
   * has removed these entries together with the frames.
   */
  private async goBackWithoutNavigationApi(hasArrived: () => boolean): Promise<void> {
    if (this.browser.length > 0) await delay(frameRemovalMs);
    if (!hasArrived()) this.browser.history.back();
  }

  private endGoingBack(): void {
    this.reportArrival?.();
    this.reportArrival = undefined;
  }

  /**
   * Returns the history entry `stepsBack` steps before the current one, if it belongs to the loaded document. Going to
   * any other entry would reload the app or leave it.
   */
  private findEarlierEntryOfDocument(stepsBack: number): NavigationHistoryEntry | undefined {
    const { navigation } = this.browser;
    const currentIndex = navigation?.currentEntry?.index ?? 0;
    const entry = navigation?.entries()[currentIndex - stepsBack];
    return entry?.sameDocument ? entry : undefined;
  }

  private get storedHistoryId(): string | undefined {
    return this.browser.history.state?.way;
  }

  private get isInCurrentHistory(): boolean {
    return this.storedHistoryId === this.historyId;
  }

  private writeStepsAndPageUrl(method: 'pushState' | 'replaceState', steps: readonly Step[]): void {
    const { history, location } = this.browser;
    const page = steps.findLast(({ path }) => path !== undefined);
    const address = location.origin + (page?.address ?? location.pathname);
    history[method]({ way: this.historyId, steps: steps.map((step) => Step.write(step)) }, '', address);
  }

  /**
   * Returns the pages and dialogs in the browser's current history entry, or an empty list if another version of the
   * app has written the entry in another format.
   */
  private readStepsOrEmpty(): readonly Step[] {
    try {
      return listOf(Step).read(this.browser.history.state?.steps);
    } catch {
      return [];
    }
  }

  /** Reuses the entries of pages that are still open, so that these pages stay as they are. */
  private reuseOpenOrCreateEntries(steps: readonly Step[]): readonly PageOrOverlay[] {
    return steps.flatMap(({ id, path, ...rest }): PageOrOverlay[] => {
      const open = this.navigation.stack.find((entry) => entry.id === id);
      if (open) return [open];
      return path === undefined ? [] : [{ ...rest, id, path, valid: true }];
    });
  }
}

function toStep(entry: PageOrOverlay): Step {
  return Step.read(isPage(entry) ? entry : { id: entry.id });
}

/**
 * Returns how many steps the browser must go back to the last history entry that is still right. The entries of the
 * wanted pages are written from there.
 */
function countStepsToGoBack(current: readonly Step[], wanted: readonly Step[], hasFrames: boolean): number {
  const firstDifference = wanted.findIndex(({ id }, index) => id !== current[index]?.id);
  const commonLength = firstDifference < 0 ? wanted.length : firstDifference;
  const isOnlyLastWrong = commonLength === current.length - 1 && wanted.length > commonLength;
  // A single wrong entry is overwritten. This doesn't work if a web page in a frame has added entries to the history,
  // because they would stay before the entry of the new page.
  if (isOnlyLastWrong && !hasFrames) return 0;
  // The first entry is always overwritten, because going back any further would leave the app.
  return current.length - Math.max(commonLength, 1);
}
