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
  /** Called when the browser has finished going back. While this is set, the history can't be changed. */
  private onArrival: (() => void) | undefined;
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
    const { history } = this.browser;
    history.scrollRestoration = 'manual';
    // After a reload, the history entries from before can still be used if the browser has all of them, back to the
    // first page.
    const isFirstEntryReachable = this.findEarlierEntryOfDocument(this.readStepsOrEmpty().length - 1) !== undefined;
    if (isFirstEntryReachable) this.historyId = this.storedHistoryId ?? this.historyId;
    this.browser.addEventListener('popstate', () => {
      if (this.onArrival) this.finishGoingBack();
      else this.applyBrowserNavigation();
      this.syncBrowserWithApp();
    });
    this.navigation.subscribe(() => this.syncBrowserWithApp());
    this.syncBrowserWithApp();
  }

  /** Opens or closes pages after the shopper has used the browser's back or forward button. */
  private applyBrowserNavigation(): void {
    const steps = this.readStepsOrEmpty();
    // Entries from before a reload come before those of all open pages. The shopper has reached this one by going back
    // a single step, so only the top page closes.
    const isFromBeforeReload = steps.length > 0 && !this.isInCurrentHistory;
    const entries = isFromBeforeReload
      ? this.navigation.stack.filter(isClosedByBackButton).slice(0, -1)
      : this.reuseOpenOrCreateEntries(steps);
    if (entries.length > 0) this.navigation.restoreEntriesUnlessGuarded(entries);
    // There is no page left to show, so the shopper leaves the app.
    else if (steps.length > 0) this.browser.history.back();
  }

  /**
   * Updates the browser's history after pages have opened or closed. Goes back to the last entry that is still right,
   * and adds entries for the new pages from there.
   */
  private syncBrowserWithApp(): void {
    const wanted = this.navigation.stack.filter(isClosedByBackButton).map(toStep);
    const current = this.isInCurrentHistory ? this.readStepsOrEmpty() : [];
    const isGoingBack = this.onArrival !== undefined;
    if (isGoingBack || wanted.length === 0 || deepEqual(current, wanted)) return;
    const firstDifference = wanted.findIndex(({ id }, index) => id !== current[index]?.id);
    const commonLength = firstDifference < 0 ? wanted.length : firstDifference;
    // If only the last entry is wrong, it is replaced. This doesn't work if a web page in a frame has added entries to
    // the history, because they would stay before the entry of the new page.
    const hasFrames = this.browser.length > 0;
    const canReplaceLast = commonLength === current.length - 1 && wanted.length > commonLength && !hasFrames;
    const stepsBack = canReplaceLast ? 0 : current.length - Math.max(commonLength, 1);
    if (stepsBack > 0) {
      // Once the browser has finished going back, the `popstate` listener calls this function again.
      this.navigation.historyUpdate = new Promise((resolve) => void this.goBack(stepsBack, resolve));
      return;
    }
    this.replaceLastAndAddEntries(wanted, Math.max(current.length, 1));
  }

  /** Writes the steps to the history. The first `existingLength` of them already have an entry. */
  private replaceLastAndAddEntries(steps: readonly Step[], existingLength: number): void {
    this.writeStepsAndPageUrl('replaceState', steps.slice(0, existingLength));
    for (let length = existingLength + 1; length <= steps.length; length++)
      this.writeStepsAndPageUrl('pushState', steps.slice(0, length));
  }

  private async goBack(stepsBack: number, onArrival: () => void): Promise<void> {
    this.onArrival = onArrival;
    const { navigation, history, length: frameCount } = this.browser;
    if (!navigation) {
      // Without the Navigation API, `back()` also stops at the entries of frames in the closed page. The browser
      // removes these entries together with the frames.
      if (frameCount > 0) await delay(frameRemovalMs);
      if (this.onArrival === onArrival) history.back();
      return;
    }
    try {
      // `history.go` would also count the entries of web pages in frames.
      const { committed, finished } = navigation.traverseTo(this.findEarlierEntryOfDocument(stepsBack)?.key ?? '');
      await Promise.all([committed, finished]);
    } catch {
      if (this.onArrival !== onArrival) return;
      // The browser has dropped the entry, so a new history begins at the current one.
      this.finishGoingBack();
      this.historyId = randomId();
      this.syncBrowserWithApp();
    }
  }

  private finishGoingBack(): void {
    this.onArrival?.();
    this.onArrival = undefined;
  }

  /**
   * Returns the history entry `stepsBack` steps before the current one, if it belongs to the loaded document. Going to
   * any other entry would reload the app or leave it.
   */
  private findEarlierEntryOfDocument(stepsBack: number): NavigationHistoryEntry | undefined {
    const { navigation } = this.browser;
    const entry = navigation?.entries()[(navigation.currentEntry?.index ?? 0) - stepsBack];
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
