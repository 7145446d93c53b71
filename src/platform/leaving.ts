import { tabKeyValueStore } from './keyValueStore';
import { after } from './timeLimits';

/** So many milliseconds a site has to come. Where there is no page at all, the browser says nothing. */
const patience = 10_000;
/** Browsers forget the oldest entries of a tab that has more. Then nobody can tell how far the way back is. */
const mostEntries = 50;
const leftKey = 'left';

/** The entry of the tab's history from which the shopper has left. */
interface Left {
  readonly place: number;
  readonly state: unknown;
  readonly address: string;
}

/**
 * Goes to another site, in the same tab. It ends when the shopper is back on the page as it was, or still there: false
 * when the site hasn't come. `from` is where the shopper was when they asked for it.
 */
export async function leaveFor(address: string, from: string): Promise<boolean> {
  const left: Left = { place: await placeInHistory(), state: history.state, address: from };
  // Whoever has turned back by now stays in the app.
  if (location.href !== from) return true;
  tabKeyValueStore().write(leftKey, JSON.stringify(left));
  const end = new AbortController();
  const { signal } = end;
  const isBack = new Promise<boolean>((resolve) => {
    window.addEventListener('pageshow', ({ persisted }) => persisted && resolve(true), { signal });
    // Whoever turns back before the site has come stays here: the browser gives it up.
    addEventListener('popstate', () => resolve(true), { signal });
    setTimeout(resolve, patience, false);
  });
  location.assign(address);
  const hasCome = await isBack;
  end.abort();
  if (!hasCome) await placeInHistory();
  return hasCome;
}

/**
 * The other site has led to this address: goes back over all its pages, to where the shopper has left. It ends only where
 * that can't be, and this entry has taken the place of the one before.
 */
export async function comeBack(): Promise<void> {
  const { place, state, address }: Left = JSON.parse(tabKeyValueStore().read(leftKey) ?? '{}');
  history.replaceState(state, '', address);
  if (place === undefined || history.length >= mostEntries) return;
  history.go(place + 1 - history.length);
  await after(patience);
}

/** Only a new entry tells: until then those ahead count, too. The step back also ends what is on its way to the tab. */
async function placeInHistory(): Promise<number> {
  history.pushState(history.state, '');
  const place = history.length - 2;
  history.back();
  await new Promise((resolve) => {
    addEventListener('popstate', resolve, { once: true });
    setTimeout(resolve, patience);
  });
  return place;
}
