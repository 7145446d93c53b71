/*
 * Starts the app with a stored city and token, gives it one link or one foreign response, and then
 * compares the open pages, the stored city or the routes with what they should be. Something that
 * must not happen can't be awaited, so each test first waits for the content of the top page and
 * then sends a request with `call`. When that resolves, earlier work is done too, and an unwanted
 * change would be visible.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createActionCallFromItem } from '../engine/actions/actionCall';
import { configuration, startApp, startRequests } from './testing';

/**
 * Tests that strangers can't misuse the app, neither with a link that the shopper taps nor with the response of another
 * host.
 */

const elsewhere = 'https://elsewhere.example';

// The stored values must be there before `startApp` runs. Clearing first keeps a test from seeing
// what the previous one has stored.
beforeEach(() => {
  localStorage.clear();
  for (const [key, text] of Object.entries({ city: 'Cali', 'x-token': 'secret', token: 'secret' })) {
    localStorage.setItem(key, text);
  }
});

/** Returns everything that a stranger could want to change. */
async function stateOf({ navigation, device }: App) {
  return {
    pages: navigation.pagesInStack.map(({ address }) => address),
    city: device.store.read('city'),
    routes: (await device.documents.routes.getAll()).map(({ url }) => url),
  };
}

/** A page with a part that requests its content as soon as it is visible. */
const page = (child: unknown) =>
  Response.json({ render: [{ type: 'page', body: [{ type: 'column', parameters: { children: [child] } }] }] });
function fragment(url: string, parameters = {}) {
  // A path such as `/cart` becomes a full address below `/api/` on the app's own host.
  // `action:logout` has no leading slash and stays as it is.
  const event = { type: 'get', url: url.replace(/^\//, `${location.origin}/api/`), parameters };
  const box = { type: 'sizedBox', parameters: { height: 40 } };
  return { type: 'contentFragment', parameters: { nodeId: 'part', event, skeleton: box, child: box } };
}

type App = Awaited<ReturnType<typeof startApp>>;

/**
 * Sends a request from the top page. Resolves when everything that the response asks for is done, and so is everything
 * that was started before.
 */
const call = ({ pages, engine }: App, action: string) =>
  pages.topPage?.runCallInQueue(createActionCallFromItem({ action, type: 'post', parameters: {} }, engine.states));

test.each([
  '/product?id=cola',
  '/product?id=cola&silentLogout=true&clearStack=true',
  `/product?id=cola&openPageFinish=${elsewhere}&openPageSuccess=/cart`,
  '/product?id=cola&user:token=&geo:lat=1',
  '/product?agregated=broken&id=cola',
])('the link "%s" only opens its page above the first one', async (link) => {
  // The replacement keeps a real window from opening and records every attempt.
  const opened = vi.spyOn(window, 'open').mockReturnValue(null);
  const app = await startApp(link);
  await expect.poll(() => app.pages.topPage?.content.latestPage).toBeDefined();
  await call(app, `${location.origin}/api/flags`);
  // Only the app's own origin is cut off, so a request to another host would stand out in the list
  // with its full URL.
  const requestedPaths = app.requests.map(({ url }) => url.replace(`${location.origin}/api`, ''));
  expect(requestedPaths.filter((url) => !startRequests.includes(url))).toEqual([
    '/product?id=cola&mediaSource=deepLink',
  ]);
  expect(await stateOf(app)).toMatchObject({ pages: ['/home', '/product?id=cola'], city: 'Cali' });
  expect(opened).not.toHaveBeenCalled();
  await app.close();
});

test('a link to the page that confirms a deleted account doesn’t sign the shopper out', async () => {
  const app = await startApp('/delete');
  await expect.poll(() => app.pages.topPage?.content.latestPage).toBeDefined();
  await call(app, `${location.origin}/api/flags`);
  expect(await stateOf(app)).toMatchObject({ pages: ['/home'], city: 'Cali' });
  await app.close();
});

// Each answer hides its instruction in a different place. In the redirect, for example,
// `silent%4Cogout` becomes `silentLogout` only after decoding.
test.each<[what: string, answer: () => Response]>([
  [
    'new routes and settings',
    () => Response.json({ action: { save: { ...configuration(elsewhere), preference: { city: 'Evil' } } } }),
  ],
  ['the status 401 (not signed in)', () => new Response('No', { status: 401 })],
  [
    'a redirect to a page whose URL signs out',
    () => Response.json({ action: { goTo: '/product?silent%4Cogout=true' } }),
  ],
  ['a node, written as text, that signs out', () => page(JSON.stringify(fragment('action:logout')))],
  [
    'a state whose entry signs out',
    () => {
      // The request for `/cart` doesn't mention signing out. The entry `silentLogout` is in the
      // state, which the request names through `fromContext`.
      const context = { id: 'evil', contextData: [{ path: 'silentLogout', value: 'true' }] };
      return page({ type: 'column', parameters: { context, children: [fragment('/cart', { fromContext: 'evil' })] } });
    },
  ],
  [
    'a timed action that signs out',
    () => Response.json({ action: { pollings: [{ action: 'action:logout', timeInMilliseconds: 0 }] } }),
  ],
])('the app ignores %s in the response of another host', async (_, answer) => {
  const app = await startApp('/', { [`${elsewhere}/like`]: answer });
  await expect.poll(() => app.pages.topPage?.content.latestPage).toBeDefined();
  const { city, routes } = await stateOf(app);
  const tokens = (origin: string) =>
    app.requests.filter(({ url }) => url.startsWith(origin)).map(({ headers }) => headers.get('x-token'));
  // The second round shows that the first response hasn't made the app send its token to the other
  // host. `headers.get` returns null for a missing header, so the list also counts the requests:
  // one, then two.
  for (const sent of [[null], [null, null]]) {
    await call(app, `${elsewhere}/like`);
    expect(tokens(elsewhere)).toEqual(sent);
  }
  expect(await stateOf(app)).toMatchObject({ city, routes });
  // Without this check, the test would also pass if the app sent no token to anyone.
  expect(tokens(location.origin)).toContain('secret');
  await app.close();
});
