import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Navigation } from '../services/navigation/navigation';
import { BrowserHistory } from './browserHistory';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A browser whose way back takes a moment, like in real life. */
function testBrowser() {
  let entries: { state: unknown; address: string; isInFrame?: boolean }[] = [
    { state: null, address: 'https://shop.example/' },
  ];
  let place = 0;
  let onPopState = () => {};
  /** The entries of the app's own page, without those of frames in it. */
  const own = () => entries.flatMap(({ isInFrame }, key) => (isInFrame ? [] : [{ key }]));
  const browser = {
    navigation: {
      entries: own,
      get currentEntry() {
        return { index: own().findLastIndex(({ key }) => key <= place) };
      },
      traverseTo(key: number) {
        browser.history.go(key - place);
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
        return entries[place]?.state;
      },
      pushState(state: unknown, _: string, address: string) {
        entries = [...entries.slice(0, ++place), { state: structuredClone(state), address }];
      },
      replaceState(state: unknown, _: string, address: string) {
        entries[place] = { state: structuredClone(state), address };
      },
      go(steps: number) {
        setTimeout(() => {
          if (!entries[place + steps]) return;
          const { index } = browser.navigation.currentEntry;
          place += steps;
          if (browser.navigation.currentEntry.index !== index) onPopState();
        }, 10);
      },
    },
  };
  return {
    browser: browser as unknown as Window,
    go: (steps: number) => {
      browser.history.go(steps);
      vi.advanceTimersByTime(100);
    },
    goOnInFrame: () => {
      entries = [...entries.slice(0, ++place), { ...(entries[place - 1] as (typeof entries)[0]), isInFrame: true }];
    },
    closeFrame: () => {
      place = browser.navigation.currentEntry.index;
      entries = entries.filter(({ isInFrame }) => !isInFrame);
    },
    forget: () => {
      entries = entries.slice(place);
      place = 0;
    },
    /** The addresses up to the one that is shown. */
    addresses: () => entries.slice(0, place + 1).map(({ address }) => address.replace('https://shop.example', '')),
  };
}

function connected(...paths: readonly string[]) {
  const phone = testBrowser();
  const navigation = new Navigation();
  for (const path of paths) open(navigation, path);
  new BrowserHistory(navigation, phone.browser).connect();
  return { ...phone, navigation, paths: () => navigation.pages.map(({ path }) => path) };
}

function open(navigation: Navigation, path: string) {
  navigation.push({ path, address: `${path}?x=1`, parameters: { x: '1' } });
}

test('the way back leads over the steps within a web page that stands in a page', () => {
  const { navigation, addresses, goOnInFrame } = connected('/home', '/payment');
  goOnInFrame();
  goOnInFrame();
  navigation.back();
  vi.advanceTimersByTime(100);
  expect(addresses()).toEqual(['/home?x=1']);
});

const thanks = { path: '/thanks', address: '/thanks', parameters: {} };

test.each<[what: string, next: (navigation: Navigation) => void]>([
  ['takes the place of its page', (navigation) => navigation.pushInPlaceOf('/payment', thanks)],
  [
    'opens before its page closes',
    (navigation) => {
      const payment = navigation.current?.id ?? '';
      navigation.push(thanks);
      navigation.close(payment);
    },
  ],
])('no step within a web page stays behind what %s', (_, next) => {
  const { navigation, browser, addresses, goOnInFrame, go } = connected('/home', '/payment');
  Object.assign(browser, { length: 1 });
  goOnInFrame();
  next(navigation);
  vi.advanceTimersByTime(100);
  expect(addresses()).toEqual(['/home?x=1', '/thanks']);
  go(-1);
  expect(addresses()).toEqual(['/home?x=1']);
});

test('a browser that also counts the steps within a web page goes back when that page has gone', () => {
  const { browser, addresses, goOnInFrame, closeFrame } = testBrowser();
  const navigation = new Navigation();
  for (const path of ['/home', '/payment']) open(navigation, path);
  new BrowserHistory(navigation, { ...browser, navigation: undefined, length: 1 }).connect();
  goOnInFrame();
  goOnInFrame();
  navigation.back();
  vi.advanceTimersByTime(300);
  closeFrame();
  vi.advanceTimersByTime(2000);
  expect(addresses()).toEqual(['/home?x=1']);
});

test('every page is an entry, and both ways back are one', () => {
  const { navigation, addresses, paths, go } = connected('/home', '/a');
  expect(addresses()).toEqual(['/home?x=1', '/a?x=1']);
  open(navigation, '/b');
  navigation.back();
  vi.advanceTimersByTime(100);
  expect(addresses()).toEqual(['/home?x=1', '/a?x=1']);
  go(-1);
  expect(paths()).toEqual(['/home']);
  go(1);
  expect(paths()).toEqual(['/home', '/a']);
});

test.each<[name: string, change: (navigation: Navigation) => void, left: readonly string[]]>([
  ['closes and opens at once', (navigation) => [navigation.back(), open(navigation, '/d')], ['/home', '/a', '/d']],
  ['starts anew', (navigation) => navigation.pushAlone({ path: '/d', address: '/d', parameters: {} }), ['/d']],
  ['drops the pages between', (navigation) => navigation.closeBetween(), ['/home', '/b']],
])('the browser follows an app that %s', (_, change, left) => {
  const { navigation, addresses } = connected('/home', '/a', '/b');
  change(navigation);
  vi.advanceTimersByTime(100);
  expect(addresses().map((address) => address.replace('?x=1', ''))).toEqual(left);
});

test('the way back closes a dialog first; one that must be answered stays', () => {
  const { navigation, go, paths } = connected('/home', '/a');
  navigation.cover({ view: () => null });
  go(-1);
  expect([navigation.entries.length, paths()]).toEqual([2, ['/home', '/a']]);
  const dialog = navigation.cover({ view: () => null });
  dialog.guard(() => false);
  go(-1);
  expect(navigation.entries).toHaveLength(3);
  dialog.close();
  vi.advanceTimersByTime(100);
  go(-1);
  expect(paths()).toEqual(['/home']);
});

test('a reload opens the same pages', () => {
  const { browser, navigation } = connected('/home');
  navigation.push({ path: '/pay', address: '/pay', parameters: { id: '7' } });
  const later = new Navigation();
  expect(new BrowserHistory(later, browser).restore()).toBe(true);
  expect(later.pages).toMatchObject([{ path: '/home' }, { path: '/pay', parameters: { id: '7' } }]);
});

test('a browser that has forgotten the way goes on from where it is', () => {
  const { navigation, forget, go, addresses, paths } = connected('/home', '/a', '/b');
  forget();
  navigation.pushAlone({ path: '/home', address: '/home', parameters: {} });
  vi.advanceTimersByTime(2000);
  expect(addresses()).toEqual(['/home']);
  open(navigation, '/c');
  expect(addresses()).toEqual(['/home', '/c?x=1']);
  go(-1);
  expect(paths()).toEqual(['/home']);
});
