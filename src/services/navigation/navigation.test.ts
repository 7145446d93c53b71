import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Navigation, type PageRequest } from './navigation';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the first page stays, whatever is closed', () => {
  const { navigation, paths } = opened('/home');
  navigation.closeTop();
  navigation.close(navigation.current?.id ?? '');
  expect(paths()).toEqual(['/home']);
});

test.each<[name: string, change: (navigation: Navigation) => void, left: readonly string[]]>([
  ['the page in the place of one below it', (navigation) => navigation.replaceFrom('/b', page('/e')), ['/a', '/e']],
  ['never in the place of the first', (navigation) => navigation.replaceFrom('/a', page('/e')), ['/a', '/e']],
  ['beside an unknown one', (navigation) => navigation.replaceFrom('/x', page('/e')), ['/a', '/b', '/c', '/d', '/e']],
  ['alone', (navigation) => navigation.replaceAll(page('/e')), ['/e']],
  ['without those between', (navigation) => navigation.keepFirstAndTop(), ['/a', '/d']],
])('pages after a change: %s', (_, change, left) => {
  const { navigation, paths } = opened('/a', '/b', '/c', '/d');
  change(navigation);
  expect(paths()).toEqual(left);
});

test('two quick taps open one page, and so does the same page later again', () => {
  const { navigation, paths } = opened('/home');
  navigation.push(page('/product', { id: '1' }));
  navigation.push(page('/product', { id: '1' }));
  expect(paths()).toEqual(['/home', '/product']);
  navigation.push(page('/product', { id: '2' }));
  vi.advanceTimersByTime(1000);
  navigation.push(page('/product', { id: '2' }));
  expect(paths()).toHaveLength(4);
});

test('a dialog lies over its page and goes with it', () => {
  const { navigation, paths } = opened('/home', '/cart');
  const onClose = vi.fn();
  const { close } = navigation.openOverlay({ view: () => null, onClose });
  expect(navigation.current?.path).toBe('/cart');
  navigation.closeTop();
  close();
  expect([paths(), onClose.mock.calls.length]).toEqual([['/home', '/cart'], 1]);

  navigation.openOverlay({ view: () => null, onClose });
  navigation.close(navigation.current?.id ?? '');
  expect([navigation.entries.length, onClose.mock.calls.length]).toEqual([1, 2]);
});

test('tabs keep their pages beside each other, each with nothing below it', () => {
  const { navigation, paths } = opened('/home');
  navigation.bottomBarRoutes = ['/home', '/cart'];
  const home = navigation.current?.id;
  navigation.push(page('/product'));
  navigation.openTab(page('/cart'));
  expect([paths(), navigation.backgroundTabs.map(({ path }) => path)]).toEqual([['/cart'], ['/home']]);
  navigation.invalidate({ keepTop: true });
  navigation.openTab(page('/home'));
  expect([paths(), navigation.current]).toMatchObject([['/home'], { id: home, valid: false }]);
  navigation.replaceAll(page('/login'));
  expect(navigation.backgroundTabs).toEqual([]);
});

test('the page of a tab that opened before the tabs were known has nothing below it either', () => {
  const { navigation, paths } = opened('/home', '/cart', '/product');
  const [home, cart] = navigation.pages;
  navigation.setTabs(['/home', '/cart'], cart?.id ?? '');
  expect([paths(), navigation.backgroundTabs]).toEqual([['/cart', '/product'], [home]]);
});

test('a tray is still there when the shopper comes back to it, a menu is not', () => {
  const { navigation } = opened('/home');
  navigation.openOverlay({ id: 'tray', view: () => null });
  navigation.openOverlay({ id: 'menu', view: () => null, closesOnNavigation: true });
  navigation.push(page('/cart'));
  navigation.closeTop();
  expect(navigation.entries.map(({ id }) => id).slice(1)).toEqual(['tray']);
});

test('a late answer closes the tray that has asked, and not the one that was opened again since', () => {
  const { navigation } = opened('/home');
  const cover = () => navigation.openOverlay({ id: 'tray', view: () => null });
  const first = cover();
  first.close();
  const second = cover();
  first.close();
  expect(navigation.entries).toHaveLength(2);
  second.close();
  expect(navigation.entries).toHaveLength(1);
});

test('over a page that is covered or has closed, nothing opens in the way of the one on top', () => {
  const { navigation } = opened('/home', '/cart');
  const [home, cart] = navigation.pages.map(({ id }) => id);
  navigation.openOverlay({ id: 'tray', view: () => null }, home);
  navigation.openOverlay({ view: () => null }, 'closed');
  expect(navigation.entries.map(({ id }) => id)).toEqual([home, 'tray', cart]);
});

test('a page that was marked loads again when it is next on top', () => {
  const { navigation } = opened('/home', '/cart');
  navigation.invalidate({ keepTop: true });
  expect(navigation.pages.map(({ valid }) => valid)).toEqual([false, true]);
  navigation.invalidate({ keepTop: false });
  expect(navigation.pages.map(({ valid }) => valid)).toEqual([false, false]);
});

function opened(...targets: readonly string[]) {
  const navigation = new Navigation();
  for (const target of targets) navigation.push(page(target));
  return { navigation, paths: () => navigation.pages.map(({ path }) => path) };
}

function page(path: string, parameters = {}): PageRequest {
  return { path, address: path, parameters };
}
