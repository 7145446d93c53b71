import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type ActionCall, createActionCallFromItem } from '../../engine/actions/actionCall';
import { failedResult, missingResult, type Outcome, unreachedResult } from '../../engine/actions/response';
import { ChunkLoadError } from '../../platform/loadChunk';
import { replaceFirstPageIfWrong } from '../start/startRoute';
import { testApp } from '../testing';

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] }));
afterEach(() => void vi.useRealTimers());

const page = { render: { body: [] } };

interface Effect {
  readonly pages?: readonly string[];
  readonly asked?: readonly string[];
  readonly outcome?: Outcome;
}

test.each<[name: string, target: string, type: string, more: Partial<ActionCall>, effect: Effect]>([
  ['a route', '/offer', 'navigation', {}, { pages: ['/home', '/offer'] }],
  ['a name of its own, whatever its type', 'action:close_page', 'navigation', {}, { pages: ['/home'] }],
  ['an address', 'https://backend.example/like', 'post', {}, { asked: ['https://backend.example/like'] }],
  [
    'a part of a page',
    'https://backend.example/part',
    'navigation',
    { paginated: true },
    { asked: ['https://backend.example/part'] },
  ],
  ['a part of a page by a path', '/api/part', 'get', { paginated: true }, { asked: ['/api/part'] }],
  ['an unknown name', 'action:fly', 'get', {}, { outcome: 'refused' }],
  ['an unknown name that wants to open', 'Galvor:fly', 'navigation', {}, { outcome: 'refused' }],
  ['nothing', '', 'get', {}, {}],
])('a call with %s', async (_, target, type, more, { pages = ['/home'], asked = [], outcome = 'done' }) => {
  const app = await testApp();
  await app.run('/home', {}, 'navigation');
  const result = await app.run(target, {}, type, more);
  expect([app.paths(), app.asked().map(({ url }) => url), result.outcome]).toEqual([pages, asked, outcome]);
});

test.each<[name: string, parameters: Record<string, string>]>([
  ['action:close_page', {}],
  ['action:save_user_preferences_map', { closePage: 'true' }],
  ['action:update_all_notification_preferences', { enabled: 'true' }],
])('a page that closes by itself takes no other with it: %s', async (name, parameters) => {
  const app = await testApp();
  for (const path of ['/home', '/a', '/b']) app.navigation.push({ path, address: path, parameters: {} });
  const page = app.navigation.pages[1]?.id;
  await app.run(name, parameters, 'get', { page });
  await app.run(name, parameters, 'get', { page });
  expect(app.paths()).toEqual(['/home', '/b']);
});

test('nobody waits for what the page tells by itself', async () => {
  const app = await testApp();
  for (const role of ['order', 'notice'] as const) await app.run('https://backend.example/seen', {}, 'post', { role });
  expect(app.asked().map(({ inBackground }) => inBackground)).toEqual([undefined, true]);
});

test('events are sent before, after a success and after a failure; the backend sees only the last one', async () => {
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
  // Product analytics hear of them even where they are told of nothing else.
  expect(app.track.mock.calls).toEqual(['before', 'good', 'before', 'bad'].map((name) => [name, { a: 1 }, true]));
  expect(app.asked()[0]?.parameters).toEqual({ x: '1', analyticsDataFail: event('bad') });
});

test('what a control without a name holds is not sent, neither alone nor from a queue', async () => {
  const app = await testApp();
  const given = { '': 'true', size: 'large' };
  await app.run('like', given, 'post');
  await app.runQueued('like', [given], 'post');
  expect(app.asked().map(({ parameters }) => parameters)).toEqual([
    { size: 'large' },
    { agregated: '[{"size":"large"}]' },
  ]);
});

test('a handler that breaks counts as a failed call', async () => {
  const app = await testApp();
  expect((await app.run('action:save_user_preference', { agregated: 'no json' })).outcome).toBe('refused');
  expect(app.report).toHaveBeenCalledOnce();
});

test('a part of the app that doesn’t come is no answer, and asked for again', async () => {
  const app = await testApp();
  app.device.loadPhone.mockRejectedValueOnce(new ChunkLoadError('phone.js', async () => {}));
  const copy = () => app.run('action:send_to_clipboard', { text: 'SUMMER' });
  expect([(await copy()).outcome, (await copy()).outcome]).toEqual(['unreached', 'done']);
});

test('opening a page: its query wins, and what steers the action stays out', async () => {
  const app = await testApp();
  await app.run('/home', {}, 'navigation');
  await app.run('/product?id=cola&size=6', { id: 'tea', contextId: 'list', introAnimation: 'top' }, 'navigation');
  expect(app.navigation.current).toMatchObject({
    path: '/product',
    address: '/product?id=cola&size=6',
    parameters: { id: 'cola', size: '6' },
    introAnimation: 'top',
  });
});

test.each([
  ['/home', ['/home']],
  ['/cart', ['/cart']],
  ['https://shop.example/offer', ['/home', '/product', '/offer']],
  ['/offer?clearStack=True', ['/offer']],
])('opening "%s"', async (target, pages) => {
  const app = await testApp();
  app.navigation.bottomBarRoutes = ['/cart'];
  await app.run('/home', {}, 'navigation');
  await app.run('/product', {}, 'navigation');
  await app.run(target, {}, 'navigation');
  expect(app.paths()).toEqual(pages);
});

test('a link to the page on top asks for it with new parameters, and that is all', async () => {
  const app = await testApp();
  await app.run('/product?id=cola', {}, 'navigation');
  await app.run('/product?id=tea&url=https://other.example&forceUpdate=no', { deeplink: 'true' }, 'navigation');
  expect(app.navigation.pages.map(({ address }) => address)).toEqual([
    '/product?id=tea&url=https%3A%2F%2Fother.example',
  ]);
  const parameters = { id: 'tea', url: 'https://other.example', reload: 'true' };
  expect(app.asked()).toEqual([
    { url: 'backend:/product', fromPath: '/product', method: 'get', parameters, skipCache: true },
  ]);
});

test('only the app itself opens inside the app', async () => {
  const app = await testApp();
  const strangers = ['https://other.example/home', 'https://shop.example.other/home', 'home', 'tel:123'];
  for (const target of strangers) await app.run(target, {}, 'navigation');
  expect(app.device.openExternally.mock.calls.flat()).toEqual(strangers);
  expect(app.paths()).toEqual([]);
});

test.each([
  ['the shop is out of order', true, '/offer', failedResult, 'This did not work'],
  ['the shop can not be reached', true, '/offer', unreachedResult, 'check your data connection'],
  ['the network is gone', false, '/offer', failedResult, 'No internet connection'],
  ['the backend has a page for it', true, '/offer', { ...failedResult, ...page }, '"body":[]'],
  ['the backend knows no such offer', true, '/offer', missingResult, 'Page not found'],
  ['the backend says why it has none', true, '/offer', { ...missingResult, message: 'Sold out' }, 'Sold out'],
  ['the backend says what is wrong', true, '/offer', { ...failedResult, message: 'Closed today' }, 'Closed today'],
  ['the shop has no such page', true, '/nothing', {}, 'Page not found'],
  ['nobody can tell whether there is such a page', true, '/nothing', failedResult, 'This did not work'],
  ['nobody can be asked for it', true, '/nothing', unreachedResult, 'check your data connection'],
])('a page that fails while %s', async (_, online, path, answer, shown) => {
  const app = await testApp({ 'backend:/offer': answer, 'backend:configuration': answer });
  app.device.isOnline.mockReturnValue(online);
  const { render } = await app.run('action:load_page', { path });
  expect(JSON.stringify(render)).toContain(shown);
});

test.each([missingResult, failedResult])(
  'what an answer without a page wants done besides holds when it fails',
  async (failure) => {
    const besides = { themeName: 'night' };
    const leadsOn = { closePage: true, message: 'Sold out' };
    const app = await testApp({
      'backend:/offer': { ...failure, ...besides },
      'backend:/product': { ...failure, ...leadsOn },
    });
    expect(await app.run('action:load_page', { path: '/offer' })).toMatchObject({
      themeName: 'night',
      outcome: failure.outcome,
    });
    expect(await app.run('action:load_page', { path: '/product' })).toEqual({ ...failure, ...leadsOn });
  },
);

test.each([
  [{ type: 'page', body: [{ type: 'text', parameters: { text: 'Call us' } }] }, 'Call us'],
  [{}, 'No internet connection'],
  [{ type: 'page', body: 'wrong' }, 'No internet connection'],
])('without a network the page %j of the backend comes as "%s"', async (left, shown) => {
  const app = await testApp({ 'backend:/offer': { outcome: 'refused' } });
  app.device.store.write('no_network_page', JSON.stringify(left));
  app.device.isOnline.mockReturnValue(false);
  const { render } = await app.run('action:load_page', { path: '/offer' });
  expect(JSON.stringify(render)).toContain(shown);
});

test('routes that are new load the resources once, and their pages', async () => {
  const app = await testApp();
  await Promise.all(['/new', '/newer'].map((path) => app.run('action:load_page', { path, id: '1' })));
  expect(app.asked().map(({ url, skipCache }) => [url, skipCache])).toEqual([['backend:configuration', true]]);
});

test('a first page that has moved since the last start is asked for where it is now', async () => {
  const app = await testApp({ 'backend:/home': missingResult });
  const { routes } = app.device.documents;
  const answer = app.network.request.getMockImplementation() as typeof app.network.request;
  app.network.request.mockImplementation(async (call) => {
    if (call.url === 'backend:configuration') {
      await routes.put(new Map([['/home', { ...(await routes.get('/home')), url: 'backend:/start' }]]));
    }
    return answer(call);
  });
  await app.run('action:load_page', { path: '/home' });
  expect(app.asked().map(({ url }) => url)).toEqual(['backend:/home', 'backend:configuration', 'backend:/start']);
});

test('a first page that the shop no longer has gives way to the new one, once, and nobody reads that it is missing', async () => {
  const app = await testApp({ 'backend:/home': missingResult });
  const { store } = app.device;
  const supported = { supported_languages: '["en-US"]', supported_countries: '["US"]' };
  const settings = { ...supported, config_route: '/choose', onboarding_route: '/address' };
  for (const [key, text] of Object.entries(settings)) store.write(key, text);
  const answer = app.network.request.getMockImplementation() as typeof app.network.request;
  app.network.request.mockImplementation(async (call) => {
    if (call.url === 'backend:configuration') store.write('public_route', '/offer');
    return answer(call);
  });
  app.navigation.push({ path: '/home', address: '/home', parameters: {} });
  const { render } = await app.run('action:load_page', { path: '/home' });
  // The start looks, too.
  expect(await replaceFirstPageIfWrong(app, '/home')).toBe(false);
  expect(render).toBeUndefined();
  expect(app.runOnPage.mock.calls.map(([{ action }]) => action)).toEqual(['/offer']);
});

test('reloading asks the backend past the cache, with the parameters of the page', async () => {
  const app = await testApp();
  await app.run('/product?id=cola', {}, 'navigation');
  await app.run('action:reload_page');
  expect(app.asked()).toEqual([
    {
      ...{ url: 'backend:/product', fromPath: '/product', method: 'get' },
      ...{ parameters: { id: 'cola', reload: 'true' }, skipCache: true },
    },
  ]);
});

test('a covered page that loads again gets itself, not the page on top', async () => {
  const app = await testApp();
  await app.run('/product?id=cola', {}, 'navigation');
  const page = app.navigation.current?.id;
  await app.run('/cart', {}, 'navigation');
  await app.run('action:reload_page', {}, 'get', { page });
  expect(app.asked().map(({ url }) => url)).toEqual(['backend:/product']);
});

test.each(['action:reload_page', 'action:update_page_parameters'])(
  'a page that asks for %s while it closes leaves it to the one below',
  async (action) => {
    const app = await testApp();
    await app.run('/cart', {}, 'navigation');
    await app.run(action, {}, 'get', { page: 'closed', role: 'refresh' });
    expect(app.asked()).toEqual([]);
    expect(app.runOnPage.mock.calls.map(([{ action }]) => action)).toEqual(['action:reload_page']);
  },
);

test('a filter that is sent after its page has closed changes no other page', async () => {
  const app = await testApp();
  await app.run('/list?sort=name', {}, 'navigation');
  await app.run('action:update_page_parameters', { sort: 'price' }, 'get', { page: 'closed', role: 'filter' });
  expect(app.navigation.current?.parameters).toEqual({ sort: 'name' });
  expect([app.asked(), app.runOnPage.mock.calls]).toEqual([[], []]);
});

test('an app that has lost its routes starts over', async () => {
  const app = await testApp();
  await app.device.documents.routes.replace(new Map());
  app.device.store.write('token', 'secret');
  const result = await app.run('action:reload_page');
  expect(result.goTo).toBe('/local_offline');
  expect([app.device.store.read('token'), app.device.store.read('persistent:language')]).toEqual([undefined, 'en-US']);
});

test.each(['in a queue', 'in a document'])('actions that come together %s: new parameters of a page', async (where) => {
  const app = await testApp();
  await app.run('/product?id=cola', {}, 'navigation');
  const sets: Record<string, string>[] = [{ size: '1' }, { size: '6', url: 'sizes', type: 'post', contextId: 'x' }];
  if (where === 'in a queue') await app.runQueued('action:update_page_parameters', sets);
  else await app.run('action:update_page_parameters', { agregated: JSON.stringify(sets) });
  expect(app.navigation.current?.parameters).toEqual({ size: '6' });
  expect(app.asked()).toMatchObject([
    { url: 'sizes', method: 'post', parameters: { agregated: '[{"size":"6","contextId":"x"}]' } },
  ]);
});

test('a document may want the parameters of a single call in a list, too', async () => {
  const app = await testApp();
  await app.run('action:fetch_or_reload', { url: 'cart', type: 'post', agregated: 'true', id: 'cola' });
  expect(app.asked()).toMatchObject([{ url: 'cart', parameters: { agregated: '[{"id":"cola"}]' } }]);
});

test('events and what is handed to others have nothing that the shopper has filled in', async () => {
  const app = await testApp();
  const more = { filledIn: { name: 'Ana', email: 'ana@home.example' }, secretKeys: ['value'] };
  await app.run('action:track_event', { name: 'Seen', size: 'large', value: '1234', contextId: 'row' }, 'get', more);
  await app.run('action:track_event', { name: 'Left', data: '{"a":1}' }, 'get', more);
  expect(app.track.mock.calls).toEqual([
    ['Seen', { size: 'large' }, false],
    ['Left', { a: 1 }, false],
  ]);
  await app.run('action:save_user_preferences_map', { size: 'large' }, 'get', more);
  expect(['size', 'name'].map(app.device.store.read)).toEqual(['large', 'Ana']);
});

test('hidden text is sent in a body only, and no page keeps it', async () => {
  const app = await testApp();
  const secret = { secretKeys: ['pin'] };
  await app.run('/product', { pin: '1234', id: '7' }, 'navigation', secret);
  expect(app.navigation.current?.parameters).toEqual({ id: '7' });
  await app.run('action:update_page_parameters', { pin: '1234', id: '8', url: 'sign-in', type: 'post' }, 'get', secret);
  expect(app.navigation.current?.parameters).toEqual({ id: '8' });
  await app.run('seen', { pin: '1234', id: '9' }, 'get', secret);
  await app.run('paid', { pin: '1234' }, 'post', secret);
  expect(app.asked().map(({ url, parameters }) => [url, parameters.pin])).toEqual([
    ['sign-in', '1234'],
    ['seen', undefined],
    ['paid', '1234'],
  ]);
});

test('hidden text of calls that come together is known as such', async () => {
  const app = await testApp();
  const call = createActionCallFromItem(
    { action: '/pay', type: 'post', parameters: { pin: '1234' } },
    app.engine.states,
  );
  await app.dispatcher.dispatch([{ ...call, queue: 'pay', secretKeys: ['pin'] }]);
  expect(app.asked()).toMatchObject([{ parameters: { agregated: '[{"pin":"1234"}]' }, secretKeys: ['pin'] }]);
});

test('preferences are stored, but nobody is signed in by a page', async () => {
  const app = await testApp();
  await app.run('action:save_user_preference', { key: 'size', value: 'large', url: 'x' });
  await app.run('action:save_user_preferences_map', { colour: 'red', size: '', token: 'stolen', 'x-token': 'stolen' });
  const hidden = { secretKeys: ['pin'] };
  await app.run('action:save_user_preferences_map', { pin: '1234' }, 'get', hidden);
  await app.run('action:save_user_preferences_map', { zipName: 'both', a: '1', b: '2', pin: '1234' }, 'get', hidden);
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

test('another point of contact makes all pages load again', async () => {
  const app = await testApp();
  for (const path of ['/home', '/product']) await app.run(path, {}, 'navigation');
  await app.run('action:save_selected_poc', { pocId: '7' });
  expect([app.device.store.read('poc_id'), app.asked().map(({ url }) => url)]).toEqual(['7', ['backend:/product']]);
  expect(app.navigation.pages.map(({ valid }) => valid)).toEqual([false, true]);
});

test('actions that come together: all preferences are stored, and the page loads again once', async () => {
  const app = await testApp();
  await app.run('/product', {}, 'navigation');
  const sets = ['a', 'b'].map((key) => ({ key, value: key, shouldUpdate: 'True', url: 'x' }));
  await app.runQueued('action:save_user_preference', sets);
  const { store } = app.device;
  expect([store.read('a'), store.read('b'), app.asked().length]).toEqual(['a', 'b', 1]);
});

test('actions that come together do what each does by itself', async () => {
  const app = await testApp();
  await app.runQueued('action:save_selected_poc', [{ pocId: '7' }]);
  await app.runQueued('/product', [{ id: 'cola' }], 'navigation');
  const { store } = app.device;
  expect([store.read('poc_id'), app.navigation.current?.parameters]).toEqual(['7', { id: 'cola' }]);
});

test('the backend gets calls that come together as one; what steers each of them counts', async () => {
  const app = await testApp({ cart: { message: 'Done' } });
  const event = JSON.stringify({ name: 'added', data: { a: 1 } });
  const results = await app.runQueued('cart', [
    { id: 'a', analyticsDataSuccess: event },
    { id: 'b', forceUpdate: 'true' },
  ]);
  expect(app.asked()).toMatchObject([
    { url: 'cart', method: 'get', parameters: { agregated: '[{"id":"a"},{"id":"b"}]' }, skipCache: true },
  ]);
  expect(results.map(({ message }) => message)).toEqual([undefined, 'Done']);
  expect(app.track).toHaveBeenCalledExactlyOnceWith('added', { a: 1 }, true);
});

test.each([
  ['{"body":[1]}', { render: { body: [1] } }],
  ['{"render":[{"a":1},{"b":1}]}', { render: { a: 1 } }],
  ['{"action":{"themeMode":"dark","themeType":"night"}}', { render: undefined, themeMode: 'dark', themeName: 'night' }],
  ['no json', { outcome: 'done', render: undefined }],
])('a page that an action carries: %s', async (content, expected) => {
  const app = await testApp();
  expect(await app.run('action:update_page_content', { page_content: content })).toMatchObject(expected);
});

test('a value for many states', async () => {
  const app = await testApp();
  const { states } = app.engine;
  for (const id of ['row-1', 'row-2', 'other']) {
    const context = { id, contextData: [{ path: 'open', value: 'no' }], keepState: true };
    states.keepStateWhileMounted(states.getOrCreate(context));
  }
  const change = { contextIdPrefix: 'row-', path: 'open', value: 'yes', type: 'x', args: 'no json' };
  await app.run('action:event_change_reaction_values', change);
  expect(['row-1', 'row-2', 'other'].map((id) => states.findOwnOrLatestState(id)?.get('open'))).toEqual([
    'yes',
    'yes',
    'no',
  ]);
});
