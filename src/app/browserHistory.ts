import { randomId } from '../platform/randomId';
import { delay } from '../platform/timeLimits';
import { listOf, mapOf, required, text } from '../records/codecs';
import { nested, type RecordOf, record } from '../records/record';
import { deepEqual } from '../records/values';
import { type Entry, isInHistory, isPage, type Navigation, ThemeReference } from '../services/navigation/navigation';

/** What the browser keeps of an open page, so that its buttons and a reload lead back to it. */
const Step = record('Step', {
  id: required(text()),
  /** None for a dialog: it is not opened again. */
  path: text(),
  address: text(''),
  parameters: mapOf(text)({}),
  introAnimation: text(),
  /** What it wears until its answer has come again. */
  theme: nested(ThemeReference)(),
});
type Step = RecordOf<typeof Step>;

type BrowserWindow = Pick<Window, 'history' | 'navigation' | 'location' | 'length' | 'addEventListener'>;

/** In so many milliseconds a page has gone from the screen, and the frames in it with their steps. */
const frameRemovalMs = 1000;

/**
 * Each open page, dialog and sheet is an entry of the browser's history, so the browser's back button and the phone's
 * back gesture do what the app's own buttons do. Every entry holds the whole way to it.
 *
 * Browsers mix up what is written while the page is being loaded anew: right behind an entry may then lie another site.
 * So the app goes back by itself only where it has been since it was loaded, or where the browser knows it to be.
 */
export class BrowserHistory {
  /** The browser is on its way back; nothing can be changed before it has arrived. Then this is called. */
  private onArrival: (() => void) | undefined;
  /** All entries that name it lie one behind the other, from the first page on. */
  private historyId = randomId();

  constructor(
    private readonly navigation: Navigation,
    private readonly browser: BrowserWindow,
  ) {}

  /** Opens again what was open before a reload; false when there was nothing. */
  restorePagesAfterReload(): boolean {
    const entries = this.findOrCreateEntries(this.readStepsOrEmpty());
    // What the start has opened by itself stays above.
    if (entries.length > 0) this.navigation.restoreEntries([...entries, ...this.navigation.entries]);
    return entries.length > 0;
  }

  /** From now on the browser and the open pages follow each other. */
  startSyncing(): void {
    const { history } = this.browser;
    history.scrollRestoration = 'manual';
    if (this.findEntryBehindOfThisLoad(this.readStepsOrEmpty().length - 1))
      this.historyId = history.state?.way ?? this.historyId;
    this.browser.addEventListener('popstate', () => {
      if (this.onArrival) this.finishGoingBack();
      else this.applyBrowserNavigation();
      this.syncBrowserWithApp();
    });
    this.navigation.subscribe(() => this.syncBrowserWithApp());
    this.syncBrowserWithApp();
  }

  /** The browser's buttons have led to this entry. */
  private applyBrowserNavigation(): void {
    const steps = this.readStepsOrEmpty();
    const open = this.navigation.entries.filter(isInHistory);
    // What an earlier load has left lies behind all pages that are open, and is one step back from them.
    const entries = this.isInCurrentHistory || steps.length === 0 ? this.findOrCreateEntries(steps) : open.slice(0, -1);
    if (entries.length > 0) this.navigation.restoreEntries(entries);
    else if (steps.length > 0) this.browser.history.back();
  }

  /** Brings the browser to where the app is: back to what both have in common, and on from there. */
  private syncBrowserWithApp(): void {
    const wanted = this.stepsToOpenPages();
    const there = this.isInCurrentHistory ? this.readStepsOrEmpty() : [];
    if (this.onArrival || wanted.length === 0 || deepEqual(there, wanted)) return;
    const firstOther = wanted.findIndex(({ id }, index) => id !== there[index]?.id);
    const common = firstOther < 0 ? wanted.length : firstOther;
    // A page may take the place of the last one, but not where steps within a web page would stay behind it.
    const takesPlace = common === there.length - 1 && wanted.length > common && !this.browser.length;
    const back = there.length - (takesPlace ? there.length : Math.max(common, 1));
    if (back > 0) {
      this.navigation.historyUpdate = new Promise((end) => void this.goBack(back, end));
      return;
    }
    const here = Math.max(there.length, 1);
    this.writeHistoryEntry('replaceState', wanted.slice(0, here));
    for (let count = here + 1; count <= wanted.length; count++)
      this.writeHistoryEntry('pushState', wanted.slice(0, count));
  }

  private async goBack(steps: number, onArrival: () => void): Promise<void> {
    this.onArrival = onArrival;
    const { navigation, history, length: frames } = this.browser;
    if (!navigation) {
      // The steps within a web page count too, until its frame has gone with the page around it.
      if (frames) await delay(frameRemovalMs);
      if (this.onArrival === onArrival) history.back();
      return;
    }
    try {
      // "history.go" would also count the steps within web pages that stand in a page of the app.
      const { committed, finished } = navigation.traverseTo(this.findEntryBehindOfThisLoad(steps)?.key ?? '');
      await Promise.all([committed, finished]);
    } catch {
      if (this.onArrival !== onArrival) return;
      // The browser has forgotten the way. A new one begins where it is.
      this.finishGoingBack();
      this.historyId = randomId();
      this.syncBrowserWithApp();
    }
  }

  private finishGoingBack(): void {
    this.onArrival?.();
    this.onArrival = undefined;
  }

  /** Only entries of the page as it was loaded: at others the browser would load it anew, or leave the app. */
  private findEntryBehindOfThisLoad(steps: number): NavigationHistoryEntry | undefined {
    const { navigation } = this.browser;
    const entry = navigation?.entries()[(navigation.currentEntry?.index ?? 0) - steps];
    return entry?.sameDocument ? entry : undefined;
  }

  private get isInCurrentHistory(): boolean {
    return this.browser.history.state?.way === this.historyId;
  }

  /** The way to what is open now. */
  private stepsToOpenPages(): readonly Step[] {
    return this.navigation.entries.filter(isInHistory).map(toStep);
  }

  private writeHistoryEntry(method: 'pushState' | 'replaceState', steps: readonly Step[]): void {
    const { history, location } = this.browser;
    const page = steps.findLast(({ path }) => path !== undefined);
    const address = location.origin + (page?.address ?? location.pathname);
    history[method]({ way: this.historyId, steps: steps.map((step) => Step.write(step)) }, '', address);
  }

  /** The way to the browser's current entry. Another version of the app may have written it. */
  private readStepsOrEmpty(): readonly Step[] {
    try {
      return listOf(Step).read(this.browser.history.state?.steps);
    } catch {
      return [];
    }
  }

  /** Pages that are still open stay as they are. */
  private findOrCreateEntries(steps: readonly Step[]): readonly Entry[] {
    return steps.flatMap(({ id, path, ...rest }): Entry[] => {
      const open = this.navigation.entries.find((entry) => entry.id === id);
      if (open) return [open];
      return path === undefined ? [] : [{ ...rest, id, path, valid: true }];
    });
  }
}

function toStep(entry: Entry): Step {
  return Step.read(isPage(entry) ? entry : { id: entry.id });
}
