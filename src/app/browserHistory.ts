import { listOf, mapOf, required, text } from '../records/kinds';
import { type Of, record } from '../records/record';
import { equal } from '../records/values';
import { type Entry, isPage, type Navigation, takesPart } from '../services/navigation/navigation';

/** What the browser keeps of an open page, so that its buttons and a reload lead back to it. */
const Step = record('Step', {
  id: required(text()),
  /** None for a dialog: it is not opened again. */
  path: text(),
  address: text(''),
  parameters: mapOf(text)({}),
  introAnimation: text(),
});
type Step = Of<typeof Step>;

type BrowserWindow = Pick<Window, 'history' | 'navigation' | 'location' | 'length' | 'addEventListener'>;

/** A step back takes a moment; after this time it will not come any more. */
const patience = 1000;

/**
 * Each open page, dialog and sheet is an entry of the browser's history, so the browser's back button and the phone's
 * back gesture do what the app's own buttons do. Every entry holds the whole way to it.
 */
export class BrowserHistory {
  /** The browser is on its way back; nothing can be changed before it has arrived. */
  private journey: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly navigation: Navigation,
    private readonly browser: BrowserWindow,
  ) {}

  /** Opens again what was open before a reload; false when there was nothing. */
  restore(): boolean {
    const entries = this.entriesOf(this.steps());
    // What the start has opened by itself stays above.
    if (entries.length > 0) this.navigation.show([...entries, ...this.navigation.entries]);
    return entries.length > 0;
  }

  /** From now on the browser and the open pages follow each other. */
  connect(): void {
    this.browser.history.scrollRestoration = 'manual';
    this.browser.addEventListener('popstate', () => {
      const wasSent = this.arrive();
      const entries = wasSent ? [] : this.entriesOf(this.steps());
      if (entries.length > 0) this.navigation.show(entries);
      this.follow();
    });
    this.navigation.subscribe(() => this.follow());
    this.follow();
  }

  /** Brings the browser to where the app is: back to what both have in common, and on from there. */
  private follow(): void {
    const wanted = this.wanted();
    const there = this.steps();
    if (this.journey !== undefined || wanted.length === 0 || equal(there, wanted)) return;
    const firstOther = wanted.findIndex(({ id }, index) => id !== there[index]?.id);
    const common = firstOther < 0 ? wanted.length : firstOther;
    const { navigation, length: frames } = this.browser;
    // A page may take the place of the last one, but not where steps within a web page would stay behind it.
    const takesPlace = common === there.length - 1 && wanted.length > common && !frames;
    const back = there.length - (takesPlace ? there.length : Math.max(common, 1));
    if (back > 0) {
      // Without "navigation" the steps within a web page count too, until its frame has gone with the page around it.
      if (navigation || !frames) this.goBack(back);
      else this.journey = setTimeout(() => this.goBack(back), patience);
      return;
    }
    const here = Math.max(there.length, 1);
    this.write('replaceState', wanted.slice(0, here));
    for (let count = here + 1; count <= wanted.length; count++) this.write('pushState', wanted.slice(0, count));
  }

  private goBack(steps: number): void {
    this.journey = setTimeout(() => {
      // The browser has forgotten that far back. The way goes on from where it is.
      this.arrive();
      const open = this.wanted();
      if (open.length > 0) this.write('replaceState', open);
    }, patience);
    const { navigation, history } = this.browser;
    if (navigation) {
      // "history.go" would also count the steps within web pages that stand in a page of the app.
      const target = navigation.entries()[(navigation.currentEntry?.index ?? 0) - steps];
      const { committed, finished } = target ? navigation.traverseTo(target.key) : {};
      void Promise.allSettled([committed, finished]);
    } else {
      history.go(-steps);
    }
  }

  /** The way to what is open now. */
  private wanted(): readonly Step[] {
    return this.navigation.entries.filter(takesPart).map(toStep);
  }

  private arrive(): boolean {
    const wasOnTheWay = this.journey !== undefined;
    clearTimeout(this.journey);
    this.journey = undefined;
    return wasOnTheWay;
  }

  private write(how: 'pushState' | 'replaceState', steps: readonly Step[]): void {
    const { history, location } = this.browser;
    const page = steps.findLast(({ path }) => path !== undefined);
    const address = location.origin + (page?.address ?? location.pathname);
    history[how]({ steps: steps.map((step) => Step.write(step)) }, '', address);
  }

  /** The way to the browser's current entry. Another version of the app may have written it. */
  private steps(): readonly Step[] {
    try {
      return listOf(Step).read(this.browser.history.state?.steps);
    } catch {
      return [];
    }
  }

  /** Pages that are still open stay as they are. */
  private entriesOf(steps: readonly Step[]): readonly Entry[] {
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
