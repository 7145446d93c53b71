import { tabKeyValueStore } from './keyValueStore';
import { delay } from './timeLimits';

/** So many milliseconds a site has to come. Where there is no page at all, the browser says nothing. */
const timeoutMs = 10_000;
/** Browsers forget the oldest entries of a tab that has more. Then nobody can tell how far the way back is. */
const maxHistoryLength = 50;
const departureKey = 'left';

/** The entry of the tab's history from which the shopper has left. */
interface Departure {
  readonly place: number;
  readonly state: unknown;
  readonly address: string;
}

/**
 * Goes to another site, in the same tab. It ends when the shopper is back on the page as it was, or still there: false
 * when the site hasn't come. `currentUrl` is where the shopper was when they asked for it.
 */
export async function visitSite(url: string, currentUrl: string): Promise<boolean> {
  const left: Departure = { place: await findHistoryPosition(), state: history.state, address: currentUrl };
  // Whoever has turned back by now stays in the app.
  if (location.href !== currentUrl) return true;
  tabKeyValueStore().write(departureKey, JSON.stringify(left));
  const end = new AbortController();
  const { signal } = end;
  const isBack = new Promise<boolean>((resolve) => {
    window.addEventListener('pageshow', ({ persisted }) => persisted && resolve(true), { signal });
    // Whoever turns back before the site has come stays here: the browser gives it up.
    addEventListener('popstate', () => resolve(true), { signal });
    setTimeout(resolve, timeoutMs, false);
  });
  location.assign(url);
  const hasCome = await isBack;
  end.abort();
  if (!hasCome) await findHistoryPosition();
  return hasCome;
}

/**
 * The other site has led to this address: goes back over all its pages, to where the shopper has left. It ends only where
 * that can't be, and this entry has taken the place of the one before.
 */
export async function returnFromSite(): Promise<void> {
  const { place, state, address }: Departure = JSON.parse(tabKeyValueStore().read(departureKey) ?? '{}');
  history.replaceState(state, '', address);
  if (place === undefined || history.length >= maxHistoryLength) return;
  history.go(place + 1 - history.length);
  await delay(timeoutMs);
}

/** Only a new entry tells: until then those ahead count, too. The step back also ends what is on its way to the tab. */
async function findHistoryPosition(): Promise<number> {
  history.pushState(history.state, '');
  const place = history.length - 2;
  history.back();
  await new Promise((resolve) => {
    addEventListener('popstate', resolve, { once: true });
    setTimeout(resolve, timeoutMs);
  });
  return place;
}
