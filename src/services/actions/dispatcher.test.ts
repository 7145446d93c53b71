/*
 * Runs actions through a test app and compares what they leave behind: the pages in the navigation
 * stack, requests to the backend, stored settings, tracked events and results. Each test builds
 * its own app with `testApp`, whose optional argument maps URLs to prepared responses. Calls go in
 * through `run`, through `runQueued` for calls that have waited together, or directly through the
 * dispatcher. Where an action depends on a page, the test first opens that page, because the
 * action finds its page by id or takes the current one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type ActionCall, createActionCallFromItem } from '../../engine/actions/actionCall';
import { failedResult, missingResult, type Outcome, unreachedResult } from '../../engine/actions/response';
import { ChunkLoadError } from '../../platform/loadChunk';
import { replaceOnlyPageIfWrong } from '../start/startRoute';
import { testApp } from '../testing';

// Only `setTimeout` and `Date` are replaced, so promises still settle by themselves while time
// stands still. Code that waits for a timeout would hang here unless the test moved the clock.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] }));
afterEach(() => void vi.useRealTimers());

/**
 * An error page with an empty body. One row of the error page table below spreads it into a failed
 * result and looks for "body":[] in the output.
 */
const page = { render: { body: [] } };

/**
 * What a row expects. A field that is left out takes the default of the test: the stack holds only
 * "/home", no request was sent, and the outcome is "done".
 */
interface Effect {
  readonly pages?: readonly string[];
  readonly requests?: readonly string[];
  readonly outcome?: Outcome;
}

// The rows follow the order in which the dispatcher looks for a handler: a registered name, then
// `paginated`, then the type "navigation", then the backend. The two unknown actions are refused
// in different places. "action:fly" finds no handler at all, while "Galvor:fly" is handed to
// `openPageOrSite` because of its type, and has to be refused there. An empty URL ends before the
// search and gives the empty result.
test.each<[name: string, target: string, type: string, more: Partial<ActionCall>, effect: Effect]>([
  ['opens the page of a path', '/offer', 'navigation', {}, { pages: ['/home', '/offer'] }],
  ['runs an app action, whatever its type is', 'action:close_page', 'navigation', {}, { pages: ['/home'] }],
  [
    'sends a request to a URL',
    'https://backend.example/like',
    'post',
    {},
    { requests: ['https://backend.example/like'] },
  ],
  [
    'loads a part of a page from a URL',
    'https://backend.example/part',
    'navigation',
    { paginated: true },
    { requests: ['https://backend.example/part'] },
  ],
  ['loads a part of a page from a relative URL', '/api/part', 'get', { paginated: true }, { requests: ['/api/part'] }],
  ['fails for an unknown action', 'action:fly', 'get', {}, { outcome: 'refused' }],
  ['fails for an unknown action of the type "navigation"', 'Galvor:fly', 'navigation', {}, { outcome: 'refused' }],
  ['does nothing without a URL', '', 'get', {}, {}],
])('%s', async (_, target, type, more, { pages = ['/home'], requests = [], outcome = 'done' }) => {
  const app = await testApp();
  // Opening a page sends no request by itself, so the list of requests holds just what the target
  // has caused.
  await app.run('/home', {}, 'navigation');
  const result = await app.run(target, {}, type, more);
  expect([app.paths(), app.backendRequests().map(({ url }) => url), result.outcome]).toEqual([
    pages,
    requests,
    outcome,
  ]);
});

// After the first run "/a" is gone, and the second run names a page that no longer exists. It must
// not fall back to the page on top, or "/b" would be closed as well.
test.each<[name: string, parameters: Record<string, string>]>([
  ['action:close_page', {}],
  ['action:save_user_preferences_map', { closePage: 'true' }],
  ['action:update_all_notification_preferences', { enabled: 'true' }],
])('%s closes only its own page, even if it runs twice', async (name, parameters) => {
  const app = await testApp();
  for (const path of ['/home', '/a', '/b'])
    app.navigation.openPageUnlessJustOpened({ path, address: path, parameters: {} });
  // Index 1 is "/a", which "/b" covers. The id is read before the first run because the page can't
  // be found in the stack afterwards.
  const page = app.navigation.pagesInStack[1]?.id;
  await app.run(name, parameters, 'get', { page });
  await app.run(name, parameters, 'get', { page });
  expect(app.paths()).toEqual(['/home', '/b']);
});

test('sends requests with the role "notice" in the background', async () => {
  const app = await testApp();
  // The calls are awaited in turn, which fixes the order of the requests compared below.
  for (const role of ['order', 'notice'] as const) await app.run('https://backend.example/seen', {}, 'post', { role });
  expect(app.backendRequests().map(({ inBackground }) => inBackground)).toEqual([undefined, true]);
});

// "good" has no prepared response and counts as a success. Its two runs differ in the event: the
// last one has text that isn't JSON, which must neither track anything nor stop the call.
test('reports events before and after a call, and sends only "analyticsDataFail" to the backend', async () => {
  const app = await testApp({ bad: { outcome: 'refused' } });
  const event = (name: string) => JSON.stringify({ name, data: { a: 1 } });
  const events = {
    analyticsData: event('before'),
    analyticsDataSuccess: event('good'),
    analyticsDataFail: event('bad'),
    x: '1',
  };
  await app.run('good', events);
  await app.run('bad', events);
  await app.run('good', { analyticsData: 'no json' });
  // "true" means that the event is reported even if the shop's settings turn events off.
  expect(app.track.mock.calls).toEqual(
    ['before', 'good', 'before', 'bad'].map((name) => [name, { a: 1 }, { evenIfTurnedOff: true }]),
  );
  // This first request belongs to "good". The dispatcher takes out the other two events before it
  // knows the outcome, so `analyticsDataFail` is sent even with a call that succeeds.
  expect(app.backendRequests()[0]?.parameters).toEqual({ x: '1', analyticsDataFail: event('bad') });
});

// The unnamed value is dropped before the calls are merged. A queue with one call still sends a
// list, here with one entry, because the request format depends on the queue and not on the number
// of calls.
test('doesn’t send the value of an input without a name, alone or from a queue', async () => {
  const app = await testApp();
  const parameters = { '': 'true', size: 'large' };
  await app.run('like', parameters, 'post');
  await app.runQueued('like', [parameters], 'post');
  expect(app.backendRequests().map(({ parameters }) => parameters)).toEqual([
    { size: 'large' },
    { agregated: '[{"size":"large"}]' },
  ]);
});

// The dispatcher catches the error, reports it once and turns it into "refused", so the caller
// gets a result instead of a rejected promise.
test('a call fails when its handler throws an error', async () => {
  const app = await testApp();
  expect((await app.run('action:save_user_preference', { agregated: 'no json' })).outcome).toBe('refused');
  expect(app.report).toHaveBeenCalledOnce();
});

test('a missing part of the app counts as a network failure, and is requested again at the next call', async () => {
  const app = await testApp();
  // Only the first load is rejected. The second copy succeeds only if the rejected promise isn't
  // kept for later calls.
  app.device.loadPhone.mockRejectedValueOnce(new ChunkLoadError('phone.js', async () => {}));
  const copy = () => app.run('action:send_to_clipboard', { text: 'SUMMER' });
  // The second call starts after the first has ended, since the entries of the array are evaluated
  // in order.
  expect([(await copy()).outcome, (await copy()).outcome]).toEqual(['unreached', 'done']);
});

// The query wins over the action's own parameters: "cola" replaces "tea". `introAnimation` becomes
// a field of the page, and the address keeps the query as it was written.
test('a new page gets the parameters of its query and its action, but not those for the app', async () => {
  const app = await testApp();
  await app.run('/home', {}, 'navigation');
  await app.run('/product?id=cola&size=6', { id: 'tea', contextId: 'list', introAnimation: 'top' }, 'navigation');
  expect(app.navigation.currentPage).toMatchObject({
    path: '/product',
    address: '/product?id=cola&size=6',
    parameters: { id: 'cola', size: '6' },
    introAnimation: 'top',
  });
});

// Before the target is opened, the stack is "/home", "/product". Going to "/home" drops the page
// above it, and a route of the bottom bar or `clearStack` replaces the whole stack. The value
// "True" counts although it has a capital letter. A full URL with the shop's host is opened as its
// path.
test.each([
  ['/home', ['/home']],
  ['/cart', ['/cart']],
  ['https://shop.example/offer', ['/home', '/product', '/offer']],
  ['/offer?clearStack=True', ['/offer']],
])('opens "%s" in the right place of the navigation stack', async (target, pages) => {
  const app = await testApp();
  app.navigation.bottomBarRoutes = ['/cart'];
  await app.run('/home', {}, 'navigation');
  await app.run('/product', {}, 'navigation');
  await app.run(target, {}, 'navigation');
  expect(app.paths()).toEqual(pages);
});

// The path is the same, so no second page is added. The address is built anew: `forceUpdate` is
// left out, and the value of `url` is encoded so that it stays one parameter.
test('a link to the current page reloads it with the new parameters', async () => {
  const app = await testApp();
  await app.run('/product?id=cola', {}, 'navigation');
  await app.run('/product?id=tea&url=https://other.example&forceUpdate=no', { deeplink: 'true' }, 'navigation');
  expect(app.navigation.pagesInStack.map(({ address }) => address)).toEqual([
    '/product?id=tea&url=https%3A%2F%2Fother.example',
  ]);
  // `deeplink` and `forceUpdate` are for the app and aren't sent. The reload adds `reload` and
  // skips the cache, even though the link says "no" to `forceUpdate`.
  const parameters = { id: 'tea', url: 'https://other.example', reload: 'true' };
  expect(app.backendRequests()).toEqual([
    { url: 'backend:/product', fromPath: '/product', method: 'get', parameters, skipCache: true },
  ]);
});

test('opens URLs of other hosts outside the app', async () => {
  const app = await testApp();
  // The second host merely begins with the shop's host, so comparing the beginnings of URLs would
  // be wrong. "home" has no leading slash and therefore isn't a path of the app.
  const otherUrls = ['https://other.example/home', 'https://shop.example.other/home', 'home', 'tel:123'];
  for (const target of otherUrls) await app.run(target, {}, 'navigation');
  expect(app.device.openExternally.mock.calls.flat()).toEqual(otherUrls);
  expect(app.paths()).toEqual([]);
});

// "/offer" has a route, so its own response decides what is shown. "/nothing" has none, so the
// routes are loaded first, and their response decides. A page or message from the backend takes
// precedence over the app's general texts: a 404 with "Sold out" shows that instead of "Page not
// found".
test.each([
  ['the shop has failed', true, '/offer', failedResult, 'This did not work'],
  ['the shop can’t be reached', true, '/offer', unreachedResult, 'check your data connection'],
  ['there is no network', false, '/offer', failedResult, 'No internet connection'],
  ['the backend has sent an error page', true, '/offer', { ...failedResult, ...page }, '"body":[]'],
  ['the backend responds with 404', true, '/offer', missingResult, 'Page not found'],
  [
    'the backend responds with 404 and a message',
    true,
    '/offer',
    { ...missingResult, message: 'Sold out' },
    'Sold out',
  ],
  [
    'the backend has sent an error message',
    true,
    '/offer',
    { ...failedResult, message: 'Closed today' },
    'Closed today',
  ],
  ['the path has no route', true, '/nothing', {}, 'Page not found'],
  ['the path has no route and the routes can’t be loaded', true, '/nothing', failedResult, 'This did not work'],
  [
    'the path has no route and the shop can’t be reached',
    true,
    '/nothing',
    unreachedResult,
    'check your data connection',
  ],
])('shows the right page when %s', async (_, online, path, response, shown) => {
  // Both URLs get the same response, so one table serves for a page that fails as well as for
  // routes that fail.
  const app = await testApp({ 'backend:/offer': response, 'backend:configuration': response });
  app.device.isOnline.mockReturnValue(online);
  const { render } = await app.run('action:load_page', { path });
  expect(JSON.stringify(render)).toContain(shown);
});

// A failed response can carry more than an error. Its other fields must survive when the app puts
// a page of its own in place of the missing one.
test.each([missingResult, failedResult])(
  'keeps the other effects of a failed response without a page',
  async (failure) => {
    const themeOnly = { themeName: 'night' };
    const otherEffects = { closePage: true, message: 'Sold out' };
    const app = await testApp({
      'backend:/offer': { ...failure, ...themeOnly },
      'backend:/product': { ...failure, ...otherEffects },
    });
    expect(await app.run('action:load_page', { path: '/offer' })).toMatchObject({
      themeName: 'night',
      outcome: failure.outcome,
    });
    // `toEqual` allows no additional page: a response that closes the page and brings a message is
    // passed on as it is.
    expect(await app.run('action:load_page', { path: '/product' })).toEqual({ ...failure, ...otherEffects });
  },
);

// The stored page is used only if it can be read as a page. An empty object and a body that isn't
// a list both lead to the app's own offline page.
test.each([
  [{ type: 'page', body: [{ type: 'text', parameters: { text: 'Call us' } }] }, 'Call us'],
  [{}, 'No internet connection'],
  [{ type: 'page', body: 'wrong' }, 'No internet connection'],
])('without a network, shows for the backend’s offline page %j the text "%s"', async (storedPage, shown) => {
  const app = await testApp({ 'backend:/offer': { outcome: 'refused' } });
  app.device.store.write('no_network_page', JSON.stringify(storedPage));
  app.device.isOnline.mockReturnValue(false);
  const { render } = await app.run('action:load_page', { path: '/offer' });
  expect(JSON.stringify(render)).toContain(shown);
});

test('loads the routes once when several paths are unknown', async () => {
  const app = await testApp();
  // Both loads must start together. One after the other, they wouldn't show that the second waits
  // for the request that is already running.
  await Promise.all(['/new', '/newer'].map((path) => app.run('action:load_page', { path, id: '1' })));
  expect(app.backendRequests().map(({ url, skipCache }) => [url, skipCache])).toEqual([
    ['backend:configuration', true],
  ]);
});

// `preferFresh` depends on the place in the stack. Each page is loaded right after it is opened,
// so "/home" is alone at its turn and "/offer" already has a page below it.
test('asks the backend for the first page even if the page is cached, but not for later pages', async () => {
  const app = await testApp();
  for (const path of ['/home', '/offer']) {
    app.navigation.openPageUnlessJustOpened({ path, address: path, parameters: {} });
    await app.run('action:load_page', { path });
  }
  expect(app.backendRequests()).toMatchObject([
    { url: 'backend:/home', fromPath: '/home', preferFresh: true },
    { url: 'backend:/offer', fromPath: '/offer', preferFresh: false },
  ]);
});

test('loads the first page from its new URL when the old one responds with 404', async () => {
  const app = await testApp({ 'backend:/home': missingResult });
  const { routes } = app.device.documents;
  // The present implementation is kept so that the new one can pass calls on to it. Calling
  // `app.network.request` from inside would call the new one again without end.
  const respond = app.network.request.getMockImplementation() as typeof app.network.request;
  app.network.request.mockImplementation(async (call) => {
    if (call.url === 'backend:configuration') {
      // The new route arrives during the request for the configuration, and so after the first
      // 404. The other fields of the route are copied, and only its URL changes.
      await routes.put(new Map([['/home', { ...(await routes.get('/home')), url: 'backend:/start' }]]));
    }
    return respond(call);
  });
  await app.run('action:load_page', { path: '/home' });
  // The order matters: the old URL, then the routes, then the new URL once.
  expect(app.backendRequests().map(({ url }) => url)).toEqual([
    'backend:/home',
    'backend:configuration',
    'backend:/start',
  ]);
});

test('replaces a first page that no longer exists by the new one, without an error page', async () => {
  const app = await testApp({ 'backend:/home': missingResult });
  const { store } = app.device;
  // The store holds texts, so the lists are written as JSON.
  const supported = { supported_languages: '["en-US"]', supported_countries: '["US"]' };
  const settings = { ...supported, config_route: '/choose', onboarding_route: '/address' };
  for (const [key, text] of Object.entries(settings)) store.write(key, text);
  const respond = app.network.request.getMockImplementation() as typeof app.network.request;
  app.network.request.mockImplementation(async (call) => {
    // The first page changes while the configuration is being loaded. Before that, "/home" gives
    // no reason to replace it.
    if (call.url === 'backend:configuration') store.write('public_route', '/offer');
    return respond(call);
  });
  app.navigation.openPageUnlessJustOpened({ path: '/home', address: '/home', parameters: {} });
  const { render } = await app.run('action:load_page', { path: '/home' });
  // The start of the app checks this, too.
  expect(await replaceOnlyPageIfWrong(app, '/home')).toBe(true);
  // The page is about to be replaced, so no "Page not found" may appear in the meantime.
  expect(render).toBeUndefined();
  // Loading the page and the check above both find that "/home" is wrong, yet "/offer" may be
  // opened only once.
  expect(app.runOnPage.mock.calls.map(([{ action }]) => action)).toEqual(['/offer']);
});

// The action has no parameters here, so the path and `id` must come from the current page.
test('reloads a page with its parameters and without the cache', async () => {
  const app = await testApp();
  await app.run('/product?id=cola', {}, 'navigation');
  await app.run('action:reload_page');
  expect(app.backendRequests()).toEqual([
    {
      ...{ url: 'backend:/product', fromPath: '/product', method: 'get' },
      ...{ parameters: { id: 'cola', reload: 'true' }, skipCache: true },
    },
  ]);
});

test('reloads a covered page, not the page on top', async () => {
  const app = await testApp();
  await app.run('/product?id=cola', {}, 'navigation');
  // The id is read while "/product" is still on top. After the next call, `currentPage` is
  // "/cart".
  const page = app.navigation.currentPage?.id;
  await app.run('/cart', {}, 'navigation');
  await app.run('action:reload_page', {}, 'get', { page });
  expect(app.backendRequests().map(({ url }) => url)).toEqual(['backend:/product']);
});

// No page has the id "closed". The action sends nothing itself and instead starts
// "action:reload_page" on the page that is now visible.
test.each(['action:reload_page', 'action:update_page_parameters'])(
  'reloads the page below when %s comes from a closed page',
  async (action) => {
    const app = await testApp();
    await app.run('/cart', {}, 'navigation');
    await app.run(action, {}, 'get', { page: 'closed', role: 'refresh' });
    expect(app.backendRequests()).toEqual([]);
    expect(app.runOnPage.mock.calls.map(([{ action }]) => action)).toEqual(['action:reload_page']);
  },
);

// Unlike a refresh, a filter belongs to its own page. Applied to the page below, "price" would
// replace the sorting of a list that the shopper hasn't touched.
test('ignores a filter whose page has been closed', async () => {
  const app = await testApp();
  await app.run('/list?sort=name', {}, 'navigation');
  await app.run('action:update_page_parameters', { sort: 'price' }, 'get', { page: 'closed', role: 'filter' });
  expect(app.navigation.currentPage?.parameters).toEqual({ sort: 'name' });
  expect([app.backendRequests(), app.runOnPage.mock.calls]).toEqual([[], []]);
});

// Without routes no page can be reloaded. The token must be gone afterwards, while the language
// under "persistent:language" must still be there.
test('signs out and starts again when the app has lost its routes', async () => {
  const app = await testApp();
  await app.device.documents.routes.replace(new Map());
  app.device.store.write('token', 'secret');
  const result = await app.run('action:reload_page');
  expect(result.goTo).toBe('/local_offline');
  expect([app.device.store.read('token'), app.device.store.read('persistent:language')]).toEqual([undefined, 'en-US']);
});

test.each(['in a queue', 'in a document'])(
  'several changes of the page parameters %s send one request, with the last parameters',
  async (where) => {
    const app = await testApp();
    await app.run('/product?id=cola', {}, 'navigation');
    // The later set wins. `url` and `type` say where and how to send, so they appear neither in
    // the page's parameters nor in the list that is sent.
    const sets: Record<string, string>[] = [{ size: '1' }, { size: '6', url: 'sizes', type: 'post', contextId: 'x' }];
    if (where === 'in a queue') await app.runQueued('action:update_page_parameters', sets);
    else await app.run('action:update_page_parameters', { agregated: JSON.stringify(sets) });
    // The new parameters replace the old ones instead of being added: `id` from the address is
    // gone. `contextId` is sent, but not kept with the page.
    expect(app.navigation.currentPage?.parameters).toEqual({ size: '6' });
    expect(app.backendRequests()).toMatchObject([
      { url: 'sizes', method: 'post', parameters: { agregated: '[{"size":"6","contextId":"x"}]' } },
    ]);
  },
);

// Here `agregated` is a switch with the value "true", not a list as in the test above. It turns
// the remaining parameters into a list with one entry.
test('sends the parameters of a single call as a list if the document says so', async () => {
  const app = await testApp();
  await app.run('action:fetch_or_reload', { url: 'cart', type: 'post', agregated: 'true', id: 'cola' });
  expect(app.backendRequests()).toMatchObject([{ url: 'cart', parameters: { agregated: '[{"id":"cola"}]' } }]);
});

// Without `data`, the event gets the action's own parameters, minus its name, the secret `value`
// and `contextId`. With `data`, it gets just that. The inputs in `filledIn` are left out both
// times.
test('reports no inputs and no secrets with an event, but stores inputs as settings', async () => {
  const app = await testApp();
  const more = { filledIn: { name: 'Ana', email: 'ana@home.example' }, secretKeys: ['value'] };
  await app.run('action:track_event', { name: 'Seen', size: 'large', value: '1234', contextId: 'row' }, 'get', more);
  await app.run('action:track_event', { name: 'Left', data: '{"a":1}' }, 'get', more);
  expect(app.track.mock.calls).toEqual([
    ['Seen', { size: 'large' }, { evenIfTurnedOff: false }],
    ['Left', { a: 1 }, { evenIfTurnedOff: false }],
  ]);
  await app.run('action:save_user_preferences_map', { size: 'large' }, 'get', more);
  // `read` is passed on without its store, so it has to work without `this`.
  expect(['size', 'name'].map(app.device.store.read)).toEqual(['large', 'Ana']);
});

// "sign-in" is sent with "post" because the parameter `type` says so, although the call itself has
// the type "get". The request "seen" uses "get" and must lose the pin.
test('sends secrets only in a body, and doesn’t store them with the page', async () => {
  const app = await testApp();
  const secret = { secretKeys: ['pin'] };
  await app.run('/product', { pin: '1234', id: '7' }, 'navigation', secret);
  expect(app.navigation.currentPage?.parameters).toEqual({ id: '7' });
  await app.run('action:update_page_parameters', { pin: '1234', id: '8', url: 'sign-in', type: 'post' }, 'get', secret);
  expect(app.navigation.currentPage?.parameters).toEqual({ id: '8' });
  await app.run('seen', { pin: '1234', id: '9' }, 'get', secret);
  await app.run('paid', { pin: '1234' }, 'post', secret);
  expect(app.backendRequests().map(({ url, parameters }) => [url, parameters.pin])).toEqual([
    ['sign-in', '1234'],
    ['seen', undefined],
    ['paid', '1234'],
  ]);
});

// After merging, the pin is inside a JSON text and no longer a parameter of its own. `secretKeys`
// must go along with the request, or nothing would mark the text as containing a secret.
test('remembers which parameters of merged calls are secret', async () => {
  const app = await testApp();
  const call = createActionCallFromItem(
    { action: '/pay', type: 'post', parameters: { pin: '1234' } },
    app.engine.states,
  );
  await app.dispatcher.dispatch([{ ...call, queue: 'pay', secretKeys: ['pin'] }]);
  expect(app.backendRequests()).toMatchObject([{ parameters: { agregated: '[{"pin":"1234"}]' }, secretKeys: ['pin'] }]);
});

test('stores settings, but no tokens and no secrets', async () => {
  const app = await testApp();
  await app.run('action:save_user_preference', { key: 'size', value: 'large', url: 'x' });
  // `size` was stored as "large" just before. The empty value must clear it, so it reads as
  // undefined below.
  await app.run('action:save_user_preferences_map', { colour: 'red', size: '', token: 'stolen', 'x-token': 'stolen' });
  const withSecret = { secretKeys: ['pin'] };
  await app.run('action:save_user_preferences_map', { pin: '1234' }, 'get', withSecret);
  // With `zipName`, the values are stored together as one JSON text under that name. The pin has
  // to be removed before they are packed.
  await app.run(
    'action:save_user_preferences_map',
    { zipName: 'both', a: '1', b: '2', pin: '1234' },
    'get',
    withSecret,
  );
  const { store } = app.device;
  expect(['colour', 'size', 'token', 'x-token', 'pin', 'both'].map(store.read)).toEqual([
    'red',
    undefined,
    undefined,
    undefined,
    undefined,
    '{"a":"1","b":"2"}',
  ]);
});

test('reloads all pages after another store was chosen', async () => {
  const app = await testApp();
  for (const path of ['/home', '/product']) await app.run(path, {}, 'navigation');
  await app.run('action:save_selected_poc', { pocId: '7' });
  expect([app.device.store.read('poc_id'), app.backendRequests().map(({ url }) => url)]).toEqual([
    '7',
    ['backend:/product'],
  ]);
  // Only the visible page is requested at once. The covered "/home" is just marked as no longer
  // valid.
  expect(app.navigation.pagesInStack.map(({ valid }) => valid)).toEqual([false, true]);
});

// Both actions ask for a reload, but the dispatcher tells the first that another call follows, so
// only the last one reloads. Both values must be stored nevertheless.
test('stores all settings of queued actions, and reloads the page once', async () => {
  const app = await testApp();
  await app.run('/product', {}, 'navigation');
  const sets = ['a', 'b'].map((key) => ({ key, value: key, shouldUpdate: 'True', url: 'x' }));
  await app.runQueued('action:save_user_preference', sets);
  const { store } = app.device;
  expect([store.read('a'), store.read('b'), app.backendRequests().length]).toEqual(['a', 'b', 1]);
});

// App actions and navigation aren't merged into a list, even when they come from a queue: the page
// gets a plain `id`.
test('a single queued action works like one without a queue', async () => {
  const app = await testApp();
  await app.runQueued('action:save_selected_poc', [{ pocId: '7' }]);
  await app.runQueued('/product', [{ id: 'cola' }], 'navigation');
  const { store } = app.device;
  expect([store.read('poc_id'), app.navigation.currentPage?.parameters]).toEqual(['7', { id: 'cola' }]);
});

// Control parameters act on the whole request: `forceUpdate` of the second call makes it skip the
// cache, and neither it nor the event ends up in the list.
test('sends queued calls as one request, with the control parameters of all of them', async () => {
  const app = await testApp({ cart: { message: 'Done' } });
  const event = JSON.stringify({ name: 'added', data: { a: 1 } });
  const results = await app.runQueued('cart', [
    { id: 'a', analyticsDataSuccess: event },
    { id: 'b', forceUpdate: 'true' },
  ]);
  expect(app.backendRequests()).toMatchObject([
    { url: 'cart', method: 'get', parameters: { agregated: '[{"id":"a"},{"id":"b"}]' }, skipCache: true },
  ]);
  // Only the last call gets the message, so it isn't shown twice. The first still gets the outcome
  // "done", which is why its success event is tracked.
  expect(results.map(({ message }) => message)).toEqual([undefined, 'Done']);
  expect(app.track).toHaveBeenCalledExactlyOnceWith('added', { a: 1 }, { evenIfTurnedOff: true });
});

// The content may be a page itself, a list under "render", of which the first entry is used, or
// effects under "action", where `themeType` becomes `themeName`. Text that isn't JSON changes
// nothing and still counts as done.
test.each([
  ['{"body":[1]}', { render: { body: [1] } }],
  ['{"render":[{"a":1},{"b":1}]}', { render: { a: 1 } }],
  ['{"action":{"themeMode":"dark","themeType":"night"}}', { render: undefined, themeMode: 'dark', themeName: 'night' }],
  ['no json', { outcome: 'done', render: undefined }],
])('shows the page from the parameters of an action: %s', async (content, expected) => {
  const app = await testApp();
  expect(await app.run('action:update_page_content', { page_content: content })).toMatchObject(expected);
});

test('changes the value in all states whose id begins with the prefix', async () => {
  const app = await testApp();
  const { states } = app.engine;
  for (const id of ['row-1', 'row-2', 'other']) {
    // The states are created with "no" and kept, so that the action and the check at the end find
    // the same ones.
    const context = { id, contextData: [{ path: 'open', value: 'no' }], keepState: true };
    states.keepStateWhileMounted(states.takeOverOrCreateStateForNode(context));
  }
  // Unreadable `args` must not keep the value from being changed.
  const change = { contextIdPrefix: 'row-', path: 'open', value: 'yes', type: 'x', args: 'no json' };
  await app.run('action:event_change_reaction_values', change);
  expect(['row-1', 'row-2', 'other'].map((id) => states.findOrCreateDeclaredState(id)?.get('open'))).toEqual([
    'yes',
    'yes',
    'no',
  ]);
});
