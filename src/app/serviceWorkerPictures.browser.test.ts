import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clearPictureCaches, pictureCacheName } from '../platform/pictureCache';
import { getCachedOrFetchPicture } from './serviceWorkerPictures';

const day = 24 * 60 * 60 * 1000;
const image = (body = 'lime', status = 200) => new Response(body, { status, headers: { 'content-type': 'image/png' } });

/** The host's answer to a request that may read it, and to one that only shows it. */
interface Host {
  readonly read: () => Response;
  readonly show?: () => Response;
}

/** Shows the picture after so many days, and tells what came and how often it was asked for. */
async function show(address: string, { read, show = read }: Host, days = 0) {
  const now = Date.now();
  vi.spyOn(Date, 'now').mockReturnValue(now + days * day);
  const fetch = vi.spyOn(window, 'fetch').mockImplementation(async (request) => {
    return (request as Request).mode === 'cors' ? read() : show();
  });
  const work: Promise<unknown>[] = [];
  const answer = await getCachedOrFetchPicture(new Request(address, { mode: 'no-cors' }), {
    waitUntil: (end) => void work.push(end),
  });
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

test.each<[what: string, days: number, then: Host, seen: unknown]>([
  ['comes from the phone for a week', 6, { read: () => image('new') }, ['lime', 0]],
  ['is fetched anew after it', 8, { read: () => image('new') }, ['new', 1]],
  ['is fetched anew when the clock was wrong that day', -1, { read: () => image('new') }, ['new', 1]],
  ['stays where it can not be fetched', 8, { read: offline }, ['lime', 2]],
  ['stays when its host fails', 8, { read: () => image('oops', 500) }, ['lime', 1]],
])('a picture that was seen %s', async (_, days, then, seen) => {
  await show('https://a.example/lime.png', { read: () => image() });
  expect(await show('https://a.example/lime.png', then, days)).toEqual(seen);
});

test.each<[what: string, first: Host]>([
  ['a failure', { read: () => image('gone', 404) }],
  ['something else', { read: () => new Response('<html>') }],
  ['something else that is called a picture', { read: () => image('<html>') }],
  ['an empty picture', { read: () => image('') }],
  ['what only may be shown', { read: offline, show: () => Response.error() }],
])('%s is not kept', async (_, first) => {
  await show('https://b.example/lime.png', first);
  expect(await caches.open(pictureCacheName).then((pictures) => pictures.keys())).toEqual([]);
});

test('the tiles of maps are kept apart from the pictures, which they would push out', async () => {
  const tile = 'https://a.example/18/3/7.png#tile';
  await show(tile, { read: () => image() });
  expect(await caches.open(pictureCacheName).then((pictures) => pictures.keys())).toEqual([]);
  expect(await show(tile, { read: offline })).toEqual(['lime', 0]);
});

test('a sign-out forgets what the shopper has seen, and nothing of the app’s own', async () => {
  const seen = ['https://a.example/lime.png?customer=alex', 'https://a.example/18/3/7.png#tile'];
  const own = `${location.origin}/icons/FeatherIcons/home.svg`;
  for (const address of [...seen, own]) await show(address, { read: () => image() });
  await clearPictureCaches();
  const stay = await Promise.all([...seen, own].map(async (address) => (await caches.match(address)) !== undefined));
  expect(stay).toEqual([false, false, true]);
});

test('an icon that has been changed comes with the next look at it, and nobody waits for it', async () => {
  const icon = `${location.origin}/icons/FeatherIcons/home.svg`;
  await show(icon, { read: () => image() });
  expect(await show(icon, { read: () => image('new') }, 8)).toEqual(['lime', 1]);
  expect(await show(icon, { read: offline }, 8)).toEqual(['new', 0]);
});
