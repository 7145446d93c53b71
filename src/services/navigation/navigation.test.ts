/*
 * Exercises the navigation stack through its public methods: opening, replacing and closing pages,
 * overlays over them, and tabs kept in the background. Each test builds a stack with `opened`,
 * changes it and compares the paths or ids that are left. The clock is fake, so time passes only
 * where a test advances it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Navigation, type PageRequest } from './navigation';

// `Navigation` notes the time of each opening with `Date.now()`, which fake timers hold still.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the only page can’t be closed', () => {
  const { navigation, paths } = opened('/home');
  navigation.closeTop();
  navigation.closeOverlayOrPageUnlessLast(navigation.currentPage?.id ?? '');
  expect(paths()).toEqual(['/home']);
});

// For "/b" at index 1, `slice(0, 1)` keeps "/a". For "/a" at index 0, `Math.max(index, 1)` gives
// the same slice, so the first page survives.
test.each<[name: string, change: (navigation: Navigation) => void, left: readonly string[]]>([
  ['replaces a page below', (navigation) => navigation.replacePagesFromButKeepFirst('/b', page('/e')), ['/a', '/e']],
  ['keeps the first page', (navigation) => navigation.replacePagesFromButKeepFirst('/a', page('/e')), ['/a', '/e']],
  [
    'adds the page if the path to replace isn’t open',
    (navigation) => navigation.replacePagesFromButKeepFirst('/x', page('/e')),
    ['/a', '/b', '/c', '/d', '/e'],
  ],
  ['replaces all pages', (navigation) => navigation.openAsOnlyPage(page('/e')), ['/e']],
  ['closes all pages between the first and the last', (navigation) => navigation.closeMiddlePages(), ['/a', '/d']],
])('%s', (_, change, left) => {
  const { navigation, paths } = opened('/a', '/b', '/c', '/d');
  change(navigation);
  expect(paths()).toEqual(left);
});

test('a double tap opens a page once, but it can be opened again later', () => {
  const { navigation, paths } = opened('/home');
  navigation.openPageUnlessJustOpened(page('/product', { id: '1' }));
  navigation.openPageUnlessJustOpened(page('/product', { id: '1' }));
  expect(paths()).toEqual(['/home', '/product']);
  // Other parameters make this a different page, so it opens although no time has passed. After
  // 1000 ms, more than the limit of 600, the same request opens again: "/home" and three products
  // make 4.
  navigation.openPageUnlessJustOpened(page('/product', { id: '2' }));
  vi.advanceTimersByTime(1000);
  navigation.openPageUnlessJustOpened(page('/product', { id: '2' }));
  expect(paths()).toHaveLength(4);
});

test('closes a dialog together with its page', () => {
  const { navigation, paths } = opened('/home', '/cart');
  const onClose = vi.fn();
  const { close } = navigation.openOverlay({ view: () => null, onClose });
  expect(navigation.currentPage?.path).toBe('/cart');
  navigation.closeTop();
  // The dialog is already gone, so this late call must neither close "/cart" nor run `onClose`
  // again.
  close();
  expect([paths(), onClose.mock.calls.length]).toEqual([['/home', '/cart'], 1]);

  navigation.openOverlay({ view: () => null, onClose });
  // `currentPage` skips the dialog, so this closes "/cart". The dialog above it goes too, which
  // brings `onClose` to 2 calls.
  navigation.closeOverlayOrPageUnlessLast(navigation.currentPage?.id ?? '');
  expect([navigation.stack.length, onClose.mock.calls.length]).toEqual([1, 2]);
});

test('keeps the pages of other tabs in the background, and none below the current tab', () => {
  const { navigation, paths } = opened('/home');
  navigation.bottomBarRoutes = ['/home', '/cart'];
  const home = navigation.currentPage?.id;
  navigation.openPageUnlessJustOpened(page('/product'));
  // Only the first page of a tab's stack is kept, so "/product" is dropped and "/home" moves to
  // the background.
  navigation.switchToFirstPageOfTab(page('/cart'));
  expect([paths(), navigation.backgroundTabs.map(({ path }) => path)]).toEqual([['/cart'], ['/home']]);
  // Reaches the background tabs as well, so "/home" comes back below with its old id but `valid:
  // false`.
  navigation.markPagesOutdated({ keepTop: true });
  navigation.switchToFirstPageOfTab(page('/home'));
  expect([paths(), navigation.currentPage]).toMatchObject([['/home'], { id: home, valid: false }]);
  navigation.openAsOnlyPage(page('/login'));
  expect(navigation.backgroundTabs).toEqual([]);
});

test('removes the pages below a tab when the tabs are defined later', () => {
  const { navigation, paths } = opened('/home', '/cart', '/product');
  const [home, cart] = navigation.pagesInStack;
  // "/home" becomes a background tab because its path is among the new routes. "/product" lies
  // above the tab and stays.
  navigation.setTabsAndClosePagesBelowTab(['/home', '/cart'], cart?.id ?? '');
  expect([paths(), navigation.backgroundTabs]).toEqual([['/cart', '/product'], [home]]);
});

test('a tray stays open below the next page, but a menu closes', () => {
  const { navigation } = opened('/home');
  navigation.openOverlay({ id: 'tray', view: () => null });
  navigation.openOverlay({ id: 'menu', view: () => null, closesOnNavigation: true });
  // The tray and the menu now lie below "/cart". Closing "/cart" afterwards uncovers the tray
  // again.
  navigation.openPageUnlessJustOpened(page('/cart'));
  navigation.closeTop();
  expect(navigation.stack.map(({ id }) => id).slice(1)).toEqual(['tray']);
});

test('closes only the tray that was opened, not one with the same id that was opened later', () => {
  const { navigation } = opened('/home');
  const cover = () => navigation.openOverlay({ id: 'tray', view: () => null });
  const first = cover();
  first.close();
  const second = cover();
  // Both trays have the id "tray". `close` compares the cause chain made at opening, so the
  // outdated handle leaves the second tray alone.
  first.close();
  expect(navigation.stack).toHaveLength(2);
  second.close();
  expect(navigation.stack).toHaveLength(1);
});

test('opens an overlay over a covered page below the page on top, and none over a closed page', () => {
  const { navigation } = opened('/home', '/cart');
  const [home, cart] = navigation.pagesInStack.map(({ id }) => id);
  // The tray goes in at the end of the entries of "/home", which is index 1, just before "/cart".
  navigation.openOverlay({ id: 'tray', view: () => null }, home);
  navigation.openOverlay({ view: () => null }, 'closed');
  expect(navigation.stack.map(({ id }) => id)).toEqual([home, 'tray', cart]);
});

test('marks all pages, or all but the one on top, as outdated', () => {
  const { navigation } = opened('/home', '/cart');
  navigation.markPagesOutdated({ keepTop: true });
  expect(navigation.pagesInStack.map(({ valid }) => valid)).toEqual([false, true]);
  navigation.markPagesOutdated({ keepTop: false });
  expect(navigation.pagesInStack.map(({ valid }) => valid)).toEqual([false, false]);
});

function opened(...targets: readonly string[]) {
  // Neighbouring targets must differ, or the check for double taps would skip the second. `paths`
  // is a function because each change replaces the stack.
  const navigation = new Navigation();
  for (const target of targets) navigation.openPageUnlessJustOpened(page(target));
  return { navigation, paths: () => navigation.pagesInStack.map(({ path }) => path) };
}

/**
 * The address leaves out the parameters, so pages with the same path also share an address, by
 * which `switchToFirstPageOfTab` finds an opened tab.
 */
function page(path: string, parameters = {}): PageRequest {
  return { path, address: path, parameters };
}
