import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { itemCall } from '../engine/actions/call';
import { createApp } from './createApp';
import { openFirstPage } from './firstPage';

/* What strangers can do to the app: with a link that somebody taps, and with the answer of a host that a page calls. */

const here = location.href;
const elsewhere = 'https://elsewhere.example';
const paths = ['/home', '/product', '/cart'];

function configuration(backend: string) {
  const special = ['initialPrivate', 'initialPublic', 'initialPublicConfig', 'reauthRoute', 'offlineData'];
  return {
    ...Object.fromEntries([...special, 'onboardingRoute'].map((key) => [key, '/home'])),
    routes: paths.map((path) => ({ path, processedUrl: `${backend}${path}`, url: '', private: false, type: 'core' })),
    availableCountries: ['CO'],
    availableLanguages: ['es-CO'],
  };
}

/** Opens the app at an address. Other hosts than the shop's own give `answer`. */
async function startApp(link: string, answer: () => Response = () => Response.json({})) {
  history.replaceState(null, '', link);
  const requests: Request[] = [];
  vi.spyOn(window, 'fetch').mockImplementation(async (address, init) => {
    const request = new Request(address, init);
    requests.push(request);
    if (request.url.startsWith(elsewhere)) return answer();
    const save = request.url.endsWith('/configuration') ? configuration(`${location.origin}/api`) : undefined;
    return Response.json({ render: [{ type: 'page', body: [] }], action: { save } });
  });
  const openedOutside = vi.spyOn(window, 'open').mockReturnValue(null);
  const app = createApp(vi.fn());
  await openFirstPage(app);
  const asked = () => requests.map(({ url }) => url.replace(`${location.origin}/api`, ''));
  await expect.poll(() => app.pages.top?.content.page).toBeDefined();
  return {
    requests,
    asked,
    call: (url: string) =>
      app.pages.top?.run(itemCall({ action: url, type: 'post', parameters: {} }, app.engine.states)),
    /** All that strangers could want to change. */
    state: async () => ({
      pages: app.navigation.pages.map(({ address }) => address),
      openedOutside: openedOutside.mock.calls.map(([address]) => String(address)),
      city: localStorage.getItem('city'),
      routes: (await app.device.documents.routes.all()).map(({ url }) => url),
    }),
  };
}

const calm = () => new Promise((resolve) => setTimeout(resolve, 100));

beforeEach(() => {
  localStorage.clear();
  localStorage.setItem('city', 'Cali');
  localStorage.setItem('x-token', 'secret');
  localStorage.setItem('token', 'secret');
});
afterEach(() => {
  vi.restoreAllMocks();
  history.replaceState(null, '', here);
});

test.each([
  '/product?id=cola',
  '/product?id=cola&silentLogout=true&clearStack=true',
  `/product?id=cola&openPageFinish=${elsewhere}&openPageSuccess=/cart`,
  '/product?id=cola&user:token=&geo:lat=1',
  '/product?agregated=broken&id=cola',
])('the link "%s" opens its page over the first one, and does nothing else', async (link) => {
  const { asked, state } = await startApp(link);
  await calm();
  expect(asked().filter((url) => !url.endsWith('/configuration'))).toEqual(['/product?id=cola']);
  expect(await state()).toMatchObject({ pages: ['/home', '/product?id=cola'], openedOutside: [], city: 'Cali' });
});

test.each<[what: string, answer: () => Response]>([
  [
    'new routes and settings',
    () => Response.json({ action: { save: { ...configuration(elsewhere), preference: { city: 'Evil' } } } }),
  ],
  ['that nobody is signed in', () => new Response('No', { status: 401 })],
  ['a sign-out', () => Response.json({ action: { pollings: [{ action: 'action:logout', timeInMilliseconds: 0 }] } })],
])('another host answers with %s, and nobody obeys', async (_, answer) => {
  const { requests, call, state } = await startApp('/', answer);
  const before = await state();
  const tokens = (origin: string) =>
    requests.filter(({ url }) => url.startsWith(origin)).map(({ headers }) => headers.get('x-token'));
  for (const sent of [[null], [null, null]]) {
    call(`${elsewhere}/like`);
    await expect.poll(() => tokens(elsewhere)).toEqual(sent);
    await calm();
  }
  expect(await state()).toEqual(before);
  expect(tokens(location.origin)).toContain('secret');
});
