/*
 * Runs the picture cache against the browser's real cache storage, with a faked clock and network.
 * Each test uses a helper that requests one address on a given day, waits until storing has
 * finished, and returns the picture's text with the number of fetches. Tests of cached pictures
 * fill the cache with a first call, then change the day or the host's answer in a second.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clearPictureCaches, pictureCacheName } from '../platform/pictureCache';
import { getPicture } from './serviceWorkerPictures';

const day = 24 * 60 * 60 * 1000;
const image = (body = 'lime', status = 200) => new Response(body, { status, headers: { 'content-type': 'image/png' } });

/** The responses of a host to a request that may read the picture, and to one that may only display it. */
interface Host {
  readonly read: () => Response;
  readonly show?: () => Response;
}

/** Requests a picture a number of days later. Returns its content, and how many requests were sent to the host. */
async function show(address: string, { read, show = read }: Host, days = 0) {
  // Days count from the real time, not from the previous call, because the mocks are restored at
  // the end of each call.
  const now = Date.now();
  vi.spyOn(Date, 'now').mockReturnValue(now + days * day);
  const fetch = vi.spyOn(window, 'fetch').mockImplementation(async (request) => {
    return (request as Request).mode === 'cors' ? read() : show();
  });
  const work: Promise<unknown>[] = [];
  const answer = await getPicture(new Request(address, { mode: 'no-cors' }), {
    waitUntil: (end) => void work.push(end),
  });
  // The loop also reaches promises that are added while it waits. For an own icon, the background
  // fetch is added first and the storing only once the response arrives, so `Promise.all(work)`
  // would miss the storing.
  for (const end of work) await end;
  const seen = [await answer.text(), fetch.mock.calls.length];
  vi.restoreAllMocks();
  return seen;
}

const offline = () => {
  throw new TypeError('Failed to fetch');
};

beforeEach(async () => {
  for (const name of await caches.keys()) await caches.delete(name);
});
afterEach(() => void vi.restoreAllMocks());

// Pictures stay fresh for 7 days, so 6 needs no request and 8 does. A failing network costs 2
// requests, one per mode, but a 500 is still a response, so the second mode isn't tried.
test.each<[what: string, days: number, then: Host, seen: unknown]>([
  ['is not fetched again for a week', 6, { read: () => image('new') }, ['lime', 0]],
  ['is fetched again after a week', 8, { read: () => image('new') }, ['new', 1]],
  ['is fetched again when its date is in the future', -1, { read: () => image('new') }, ['new', 1]],
  ['is still shown when the network fails', 8, { read: offline }, ['lime', 2]],
  ['is still shown when its host returns an error', 8, { read: () => image('oops', 500) }, ['lime', 1]],
])('a cached picture %s', async (_, days, then, seen) => {
  await show('https://a.example/lime.png', { read: () => image() });
  expect(await show('https://a.example/lime.png', then, days)).toEqual(seen);
});

// The last case makes the module remember b.example as unreadable, and clearing the caches doesn't
// undo that. A later case with this host would skip the readable mode.
test.each<[what: string, first: Host]>([
  ['an error page', { read: () => image('gone', 404) }],
  ['an HTML page', { read: () => new Response('<html>') }],
  ['an HTML page with the content type of a picture', { read: () => image('<html>') }],
  ['an empty picture', { read: () => image('') }],
  ['a picture that scripts can’t read', { read: offline, show: () => Response.error() }],
])('%s is not cached', async (_, first) => {
  await show('https://b.example/lime.png', first);
  expect(await caches.open(pictureCacheName).then((pictures) => pictures.keys())).toEqual([]);
});

test('map tiles have a cache of their own, so that they don’t push out the pictures', async () => {
  const tile = 'https://a.example/18/3/7.png#tile';
  await show(tile, { read: () => image() });
  expect(await caches.open(pictureCacheName).then((pictures) => pictures.keys())).toEqual([]);
  expect(await show(tile, { read: offline })).toEqual(['lime', 0]);
});

test('clearing the caches at a sign-out removes what the shopper has seen, but not the app’s own icons', async () => {
  const seen = ['https://a.example/lime.png?customer=alex', 'https://a.example/18/3/7.png#tile'];
  const own = `${location.origin}/icons/FeatherIcons/home.svg`;
  for (const address of [...seen, own]) await show(address, { read: () => image() });
  await clearPictureCaches();
  const stay = await Promise.all([...seen, own].map(async (address) => (await caches.match(address)) !== undefined));
  expect(stay).toEqual([false, false, true]);
});

test('a changed icon is fetched in the background, and shown the next time', async () => {
  const icon = `${location.origin}/icons/FeatherIcons/home.svg`;
  await show(icon, { read: () => image() });
  expect(await show(icon, { read: () => image('new') }, 8)).toEqual(['lime', 1]);
  // Stored on day 8 and requested on day 8, the icon has an age of about zero, so nothing is
  // fetched.
  expect(await show(icon, { read: offline }, 8)).toEqual(['new', 0]);
});
