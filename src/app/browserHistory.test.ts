/*
 * Tests how the app's open pages and the browser's history follow each other, with a simulated
 * browser instead of a real one. `testBrowser` holds a list of entries and a position in it, and
 * its methods stand for what the browser, a frame or the shopper does. A test changes pages
 * through `Navigation` or moves through the entries, lets fake time pass, and then compares
 * `addresses()`, the browser's side, with `paths()`, the app's side. Going back takes effect only
 * after a timer, so a test that checks too early sees the old entry.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Navigation } from '../services/navigation/navigation';
import { BrowserHistory } from './browserHistory';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

interface TestEntry {
  readonly state: unknown;
  readonly address: string;
  readonly isInFrame?: boolean;
}

/** A browser in which going back takes 10 ms. Before the app, it has shown another site. */
function testBrowser() {
  const site = { state: null, address: 'https://elsewhere.example/' };
  // The app starts at position 1, so one step back from its first entry leaves it.
  let entries: TestEntry[] = [site, { state: null, address: 'https://shop.example/' }];
  let position = 1;
  let onPopState = () => {};
  const isOwn = ({ address }: TestEntry) => address !== site.address;
  /** The history entries of the tab's own pages, without those of frames. */
  const own = () =>
    entries.flatMap((entry, key) => (entry.isInFrame ? [] : [{ key: `${key}`, sameDocument: isOwn(entry) }]));
  const browser = {
    navigation: {
      entries: own,
      // While the position is on a frame's entry, the page's own entry before it counts as the
      // current one. With the site, "/home", "/payment" and two frame entries, position 4 gives
      // index 2.
      get currentEntry() {
        return { index: own().findLastIndex(({ key }) => Number(key) <= position) };
      },
      // An unknown key, including the empty one, rejects. A known key returns no promises, so the
      // caller's `await` passes at once, and only the `popstate` event ends the back navigation.
      traverseTo(key: string) {
        if (!own().some((entry) => entry.key === key)) return { committed: Promise.reject(new Error('Invalid key')) };
        browser.history.go(Number(key) - position);
        return {};
      },
    },
    location: { origin: 'https://shop.example', pathname: '/' },
    addEventListener: (_: string, listener: () => void) => {
      onPopState = listener;
    },
    history: {
      scrollRestoration: 'auto',
      get state() {
        return entries[position]?.state;
      },
      pushState(state: unknown, _: string, address: string) {
        // `++position` runs before the slice ends, so the entries after the current one are
        // dropped, as when a browser opens a page after going back. The state is cloned, so later
        // changes to the app's objects don't reach the entry.
        entries = [...entries.slice(0, ++position), { state: structuredClone(state), address }];
      },
      replaceState(state: unknown, _: string, address: string) {
        entries[position] = { state: structuredClone(state), address };
      },
      back: () => browser.history.go(-1),
      go(steps: number) {
        setTimeout(() => {
          // The target is looked up when the timer fires, so entries written in the meantime
          // count. A step beyond either end does nothing and sends no event.
          const target = entries[position + steps];
          if (!target) return;
          const { index } = browser.navigation.currentEntry;
          position += steps;
          // No event is sent for leaving the app, nor for a step between a page and its frame's
          // entries, because the page's index stays the same.
          if (isOwn(target) && browser.navigation.currentEntry.index !== index) onPopState();
        }, 10);
      },
    },
  };
  return {
    browser: browser as unknown as Window,
    go: (steps: number) => {
      browser.history.go(steps);
      // Leaves time for the 10 ms step and for further steps back that the app starts in response.
      vi.advanceTimersByTime(100);
    },
    goOnInFrame: () => {
      entries = [...entries.slice(0, ++position), { ...(entries[position - 1] as TestEntry), isInFrame: true }];
    },
    closeFrame: () => {
      // Must run before the entries are filtered, because it counts the frame entries up to the
      // current one. Position 4 with two of them becomes 2.
      position -= entries.slice(0, position + 1).filter(({ isInFrame }) => isInFrame).length;
      entries = entries.filter(({ isInFrame }) => !isInFrame);
    },
    forget: () => {
      entries = entries.slice(position);
      position = 0;
    },
    /** Reloads the page. As in real browsers, an entry that is written during the reload replaces the one before it. */
    reload: (meanwhile = () => {}) => {
      const before = position;
      meanwhile();
      entries[before] = entries[position] as TestEntry;
      position = before;
      // The listener belonged to the page before the reload. A new `BrowserHistory` has to call
      // `startSyncing` to receive events again.
      onPopState = () => {};
    },
    /** The app's addresses up to the current entry. There are none if the shopper has left the app. */
    addresses: () =>
      isOwn(entries[position] as TestEntry)
        ? entries
            .slice(0, position + 1)
            .filter(isOwn)
            .map(({ address }) => address.replace('https://shop.example', ''))
        : [],
  };
}

function createConnectedBrowser(...paths: readonly string[]) {
  const phone = testBrowser();
  const navigation = new Navigation();
  // These pages open before syncing starts, so the first update overwrites the browser's initial
  // entry with the first page and adds entries for the others.
  for (const path of paths) open(navigation, path);
  new BrowserHistory(navigation, phone.browser).startSyncing();
  return { ...phone, navigation, paths: () => navigation.pagesInStack.map(({ path }) => path) };
}

function open(navigation: Navigation, path: string) {
  navigation.openPageUnlessJustOpened({ path, address: `${path}?x=1`, parameters: { x: '1' } });
}

test('going back skips the entries of a web page in a frame', () => {
  const { navigation, addresses, goOnInFrame } = createConnectedBrowser('/home', '/payment');
  goOnInFrame();
  goOnInFrame();
  // The browser is at position 4 and "/home" at 1, so it has to go three steps, although only one
  // page has closed.
  navigation.closeTop();
  vi.advanceTimersByTime(100);
  expect(addresses()).toEqual(['/home?x=1']);
});

const thanks = { path: '/thanks', address: '/thanks', parameters: {} };

test.each<[what: string, next: (navigation: Navigation) => void]>([
  ['is replaced', (navigation) => navigation.replacePagesFromButKeepFirst('/payment', thanks)],
  [
    'closes after the next one has opened',
    (navigation) => {
      // The id is read before the next page opens, while the payment page is still the current
      // one.
      const payment = navigation.currentPage?.id ?? '';
      navigation.openPageUnlessJustOpened(thanks);
      navigation.closeOverlayOrPageUnlessLast(payment);
    },
  ],
])('the entries of a web page in a frame disappear when its page %s', (_, next) => {
  const { navigation, browser, addresses, goOnInFrame, go } = createConnectedBrowser('/home', '/payment');
  // `BrowserHistory` holds this same object, so it now sees a frame. Without one, it would merely
  // overwrite the entry of a replaced top page.
  Object.assign(browser, { length: 1 });
  goOnInFrame();
  next(navigation);
  vi.advanceTimersByTime(100);
  expect(addresses()).toEqual(['/home?x=1', '/thanks']);
  go(-1);
  expect(addresses()).toEqual(['/home?x=1']);
});

test('without the Navigation API, the browser goes back when the entries of a closed frame are gone', async () => {
  const { browser, addresses, goOnInFrame, closeFrame } = testBrowser();
  const navigation = new Navigation();
  for (const path of ['/home', '/payment']) open(navigation, path);
  new BrowserHistory(navigation, { ...browser, navigation: undefined, length: 1 }).startSyncing();
  goOnInFrame();
  goOnInFrame();
  navigation.closeTop();
  // The app waits 1000 ms before it goes back, so at 300 ms the frame's entries are still there.
  // Going back at once would only reach the first of them, and "/payment" would remain after
  // `closeFrame`. The async timers let promise callbacks run in between.
  await vi.advanceTimersByTimeAsync(300);
  closeFrame();
  await vi.advanceTimersByTimeAsync(2000);
  expect(addresses()).toEqual(['/home?x=1']);
});

test('each page has a history entry, whether the app or the browser opens and closes it', () => {
  const { navigation, addresses, paths, go } = createConnectedBrowser('/home', '/a');
  expect(addresses()).toEqual(['/home?x=1', '/a?x=1']);
  open(navigation, '/b');
  navigation.closeTop();
  vi.advanceTimersByTime(100);
  expect(addresses()).toEqual(['/home?x=1', '/a?x=1']);
  go(-1);
  expect(paths()).toEqual(['/home']);
  // The forward entry still exists, because after the step back the entry and the open pages
  // agreed and nothing was written. "/a" is created again from the stored state.
  go(1);
  expect(paths()).toEqual(['/home', '/a']);
});

test.each<[name: string, change: (navigation: Navigation) => void, left: readonly string[]]>([
  [
    'closes a page and opens another one at once',
    (navigation) => [navigation.closeTop(), open(navigation, '/d')],
    ['/home', '/a', '/d'],
  ],
  [
    'replaces all pages',
    (navigation) => navigation.openAsOnlyPage({ path: '/d', address: '/d', parameters: {} }),
    ['/d'],
  ],
  [
    'closes the pages between the first and the top one',
    (navigation) => navigation.closeMiddlePages(),
    ['/home', '/b'],
  ],
])('the browser’s history is updated when the app %s', (_, change, left) => {
  const { navigation, addresses } = createConnectedBrowser('/home', '/a', '/b');
  change(navigation);
  vi.advanceTimersByTime(100);
  // Only pages opened with `open` have a query, so it is removed before comparing.
  expect(addresses().map((address) => address.replace('?x=1', ''))).toEqual(left);
});

test('going back closes a dialog before its page, unless the dialog must be answered', () => {
  const { navigation, go, paths } = createConnectedBrowser('/home', '/a');
  navigation.openOverlay({ view: () => null });
  go(-1);
  expect([navigation.stack.length, paths()]).toEqual([2, ['/home', '/a']]);
  const dialog = navigation.openOverlay({ view: () => null });
  dialog.addLeaveGuard(() => false);
  // The guard refuses, so the dialog stays open and its history entry is written again.
  go(-1);
  expect(navigation.stack).toHaveLength(3);
  dialog.close();
  vi.advanceTimersByTime(100);
  go(-1);
  expect(paths()).toEqual(['/home']);
});

test('historyUpdate resolves when the browser has gone back', async () => {
  const { navigation } = createConnectedBrowser('/home');
  navigation.openOverlay({ view: () => null }).close();
  const events: string[] = [];
  void navigation.historyUpdate.then(() => events.push('there'));
  // After 5 ms the 10 ms step is still under way, so the promise must be pending.
  await vi.advanceTimersByTimeAsync(5);
  expect(events).toEqual([]);
  await vi.advanceTimersByTimeAsync(100);
  expect(events).toEqual(['there']);
});

test('a reload opens the same pages with the same themes', () => {
  const { browser, navigation } = createConnectedBrowser('/home');
  navigation.openPageUnlessJustOpened({ path: '/pay', address: '/pay', parameters: { id: '7' } });
  const theme = { name: 'night', mode: undefined };
  // The page's response names the theme.
  navigation.updatePage(navigation.currentPage?.id ?? '', { theme });
  const later = new Navigation();
  // `later` starts empty, so its pages can only come from the state of the current history entry.
  // The theme is there because `updatePage` led to that entry being overwritten.
  expect(new BrowserHistory(later, browser).restorePages()).toBe(true);
  expect(later.pagesInStack).toMatchObject([{ path: '/home' }, { path: '/pay', parameters: { id: '7' }, theme }]);
});

test.each([
  ['', { hasNavigationApi: true, opensDuringReload: false }],
  [' while a page opened', { hasNavigationApi: true, opensDuringReload: true }],
  [' without the Navigation API', { hasNavigationApi: false, opensDuringReload: false }],
  [' while a page opened, without the Navigation API', { hasNavigationApi: false, opensDuringReload: true }],
])(
  'after a reload%s, going back from a completed order leads to the first page, and then out of the app',
  (_, { hasNavigationApi, opensDuringReload }) => {
    const { browser: newest, reload, go, addresses } = testBrowser();
    const browser = hasNavigationApi ? newest : { ...newest, navigation: undefined };
    const before = new Navigation();
    for (const path of ['/home', '/cart']) open(before, path);
    new BrowserHistory(before, browser).startSyncing();
    if (!opensDuringReload) open(before, '/checkout');
    // A page opened during the reload takes over the entry of "/cart". Two steps before it now
    // lies the other site instead of "/home", so the app can't reuse its earlier entries.
    reload(() => opensDuringReload && open(before, '/checkout'));

    const navigation = new Navigation();
    const history = new BrowserHistory(navigation, browser);
    history.restorePages();
    history.startSyncing();
    navigation.openPageUnlessJustOpened(thanks);
    navigation.closeMiddlePages();
    vi.advanceTimersByTime(100);
    // Earlier entries from before the reload may remain in front of these two, so only the end of
    // the list is compared.
    expect(addresses().slice(-2)).toEqual(['/home?x=1', '/thanks']);
    go(-1);
    expect(navigation.pagesInStack).toMatchObject([{ path: '/home' }]);
    // If such old entries remain, the app goes back again at each one until the other site is
    // reached. Without the Navigation API and with no page opened meanwhile, these are "/cart" and
    // "/home", which makes three steps.
    go(-1);
    expect(addresses()).toEqual([]);
  },
);

test('when the browser has dropped earlier entries, a new history begins at the current one', async () => {
  const { navigation, forget, go, addresses, paths } = createConnectedBrowser('/home', '/a', '/b');
  forget();
  // The app looks for an entry two steps back, but only the current one is left. `traverseTo`
  // rejects, and the app overwrites the current entry under a new id. The rejection is handled in
  // promise callbacks, hence the async timers.
  navigation.openAsOnlyPage({ path: '/home', address: '/home', parameters: {} });
  await vi.advanceTimersByTimeAsync(100);
  expect(addresses()).toEqual(['/home']);
  open(navigation, '/c');
  expect(addresses()).toEqual(['/home', '/c?x=1']);
  go(-1);
  expect(paths()).toEqual(['/home']);
});
