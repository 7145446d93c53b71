import { tabKeyValueStore } from './keyValueStore';
import { delay } from './timeLimits';

/** How long to wait for an external site to load. Browsers don't report that a site can't be reached. */
const timeoutMs = 10_000;
/**
 * Browsers keep at most this many history entries for a tab, and delete the oldest ones. After that, the app can't tell
 * how many steps back an earlier entry is.
 */
const maxHistoryLength = 50;
const departureKey = 'left';

/** The history entry from which the shopper has left the app. */
interface Departure {
  /** The position of the entry in the history. */
  readonly place: number;
  readonly state: unknown;
  readonly address: string;
}

/**
 * Opens an external site in the same tab. Resolves to true when the shopper comes back to the app, and to false if the
 * site didn't load in time. `currentUrl` is the app's URL when the shopper tapped the link.
 */
export async function visitSite(url: string, currentUrl: string): Promise<boolean> {
  const place = await findHistoryPosition();
  const hasLeftPage = location.href !== currentUrl;
  // The shopper has gone back before the site could open, and so no longer wants to visit it.
  if (hasLeftPage) return true;
  storeDeparture({ place, state: history.state, address: currentUrl });
  const returning = waitForReturnOrTimeout();
  location.assign(url);
  const isBack = await returning;
  // If the site loads after the timeout, it must not replace the app.
  if (!isBack) await cancelNavigation();
  return isBack;
}

/**
 * Stores the page from which the shopper goes to an external site. If that site links back to the app, the app
 * restarts, and `goBackPastVisitedSite` reads the stored values.
 */
function storeDeparture(departure: Departure): void {
  tabKeyValueStore().write(departureKey, JSON.stringify(departure));
}

/**
 * Resolves to true when the shopper returns to this page, or to false if the external site hasn't loaded within
 * `timeoutMs`.
 */
function waitForReturnOrTimeout(): Promise<boolean> {
  const end = new AbortController();
  const { signal } = end;
  return new Promise<boolean>((resolve) => {
    // While the external site is open, the browser freezes this page, including the timeout. When the shopper returns,
    // the browser fires `pageshow`.
    const handlePageShow = ({ persisted }: PageTransitionEvent) => {
      if (persisted) resolve(true);
    };
    window.addEventListener('pageshow', handlePageShow, { signal });
    // If the shopper goes back before the site has loaded, the browser cancels the navigation.
    addEventListener('popstate', () => resolve(true), { signal });
    setTimeout(resolve, timeoutMs, false);
  }).finally(() => end.abort());
}

/**
 * Goes back in the history, past all pages of the external site, to the entry from which the shopper left the app. The
 * browser then leaves this page, so the promise never resolves. If going back isn't possible, gives the current entry
 * the URL and state that the app had when the shopper left, and resolves.
 */
export async function goBackPastVisitedSite(): Promise<void> {
  const { place, state, address }: Departure = JSON.parse(tabKeyValueStore().read(departureKey) ?? '{}');
  history.replaceState(state, '', address);
  if (place === undefined || history.length >= maxHistoryLength) return;
  const currentPlace = history.length - 1;
  history.go(place - currentPlace);
  await delay(timeoutMs);
}

/**
 * Returns the position of the current entry in the history. `history.length` isn't enough, because it includes the
 * entries to which the shopper can go forward. Adding an entry deletes them, so the new entry is the last one, and the
 * current entry is the one before it.
 */
async function findHistoryPosition(): Promise<number> {
  history.pushState(history.state, '');
  const position = history.length - 2;
  await goBackOneStep();
  return position;
}

/**
 * Cancels a navigation that is still loading, by going back. First adds a history entry, so that going back stays on
 * the app's page.
 */
async function cancelNavigation(): Promise<void> {
  history.pushState(history.state, '');
  await goBackOneStep();
}

async function goBackOneStep(): Promise<void> {
  history.back();
  await new Promise((resolve) => {
    addEventListener('popstate', resolve, { once: true });
    setTimeout(resolve, timeoutMs);
  });
}
