import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type ActionResult, endedSessionResult, failedResult, unansweredResult } from '../engine/actions/response';
import { memoryFileCache } from '../platform/fileCache';
import { sessionKey } from '../platform/settings';
import { testDevice } from '../platform/testing';
import type { JsonMap } from '../records/codecs';
import type { NetworkDependencies, NetworkSettings } from './dependencies';
import { type BackendCall, createNetwork } from './network';
import { findRoute, offlinePath, Route } from './routes';
import { type ClientName, sendWithLimitedRetriesWithinTimeout } from './send';

type TestResponse = Response | Error | Promise<Response>;

/** Creates a phone in Colombia, and a backend with these responses. The last response is repeated. */
function createPhone(
  responses: readonly (() => TestResponse)[],
  changes: Partial<NetworkDependencies & NetworkSettings> = {},
) {
  const requests: Request[] = [];
  const dependencies = {
    fetch: vi.fn(async (address: URL, init: RequestInit) => {
      requests.push(new Request(address, init));
      const response = (responses[requests.length - 1] ?? responses.at(-1) ?? (() => json({})))();
      if (response instanceof Error) throw response;
      return response;
    }) as unknown as typeof fetch,
    device: testDevice({ 'persistent:country': 'CO', 'persistent:language': 'es' }),
    app: { packageName: 'shop', version: '1.6.4', os: 'android' },
    pageInfo: () => ({ current: '/home' }),
    settings: () => ({
      configurationUrl: 'https://config.example/core',
      authorizationServerUrl: 'https://login.example/shop/',
      trustedHosts: ['shop.example'],
      timeoutMs: 20_000,
      ...changes,
    }),
    extraHeaders: async () => ({}),
    renewSession: vi.fn(async () => false),
    track: vi.fn(),
    addTemplates: vi.fn(),
    onNewVersion: vi.fn(),
    report: vi.fn(),
    ...(changes as object),
  };
  const network = createNetwork(dependencies);
  const request = (url: string, call: Partial<BackendCall> = {}) =>
    network.request({ url, method: 'get', parameters: {}, skipCache: false, ...call });
  return { ...dependencies, ...dependencies.device, dependencies, request, requests };
}

const home = 'https://shop.example/home';

function json(document: unknown, status = 200): Response {
  return new Response(JSON.stringify(document), { status, headers: { 'content-type': 'application/json' } });
}

function textResponse(text: string | null, type: string, status: number): Response {
  return new Response(text, { status, headers: { 'content-type': type } });
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each<[template: string, method: string, parameters: Record<string, string>, address: string, form?: string]>([
  ['/api/{countryCode}/{language}/items/{id}', 'get', { id: '7', q: 'x y' }, '/api/CO/es/items/7?q=x+y'],
  ['/items/{id}?sort=price', 'post', { id: '7', q: 'x&y' }, '/items/7?sort=price', 'q=x%26y'],
  ['/files/{path}', 'get', { path: '../a/./b?c#d' }, '/files/a/b%3Fc%23d'],
  ['/find?q={q}&page=1', 'get', { q: 'a&page=9' }, '/find?q=a%26page%3D9&page=1'],
  ['/items?page=1#top', 'get', { page: '2' }, '/items?page=2'],
  ['/shops?geo:lat=', 'get', { 'geo:silent_long': '1', 'geo:moon': '1' }, '/shops?silent_long=-74.1&lat=4.0'],
  ['/me', 'put', { 'user:poc_id': '', 'url_user:city': 'Cali' }, '/me', 'poc_id=&city=Cali'],
  ['/me?user:city=', 'get', { city: 'Cali' }, '/me?city=Cali'],
  [
    '/cart',
    'post',
    { agregated: '[{"id":"1","user:city":"Cali"}]', id: '2' },
    '/cart',
    'agregated=[{"id":"1","city":"Cali"}]',
  ],
  ['/cart', 'get', { agregated: '[{"id":"1"}]', id: '2' }, '/cart?agregated=[{"id":"1"}]&id=2'],
])(
  'fills in the placeholders of %s and sends the other parameters of a %s',
  async (template, method, parameters, address, form) => {
    const { request, requests } = createPhone([]);
    await request(`https://shop.example${template}`, { method, parameters });
    const [sent] = requests;
    const plain = (text = '') => text.replace(/%(5B|5D|7B|7D|22|3A|2C)/g, decodeURIComponent);
    expect(plain(sent?.url)).toBe(`https://shop.example${address}`);
    expect(plain(await sent?.text())).toBe(form ?? '');
    expect(sent?.method).toBe(method.toUpperCase());
  },
);

test('replaces a placeholder at the start with a whole URL, and rejects URLs that are not http', async () => {
  const { request, requests, report } = createPhone([]);
  await request('{page}', { parameters: { page: 'https://shop.example/a?b=c' } });
  expect(requests[0]?.url).toBe('https://shop.example/a?b=c');
  for (const url of ['data:application/json,{}', '', 'https://{shop}.example/']) {
    const result = await request(url, { parameters: { shop: 'evil.example/' } });
    expect(result.outcome).not.toBe('done');
  }
  expect(requests).toHaveLength(1);
  expect(report).toHaveBeenCalledTimes(3);
});

test.each([
  ['/cart/{id}?from={page}', '/offer', 'https://co.shop.example/cart/7?from=1'],
  ['more', '/offer', 'https://co.shop.example/es/more?page=1&id=7'],
  ['/cart', '/unknown', 'https://config.example/cart?page=1&id=7'],
  ['https://other.example/cart', '/offer', 'https://other.example/cart?page=1&id=7'],
])('resolves the URL "%s" on the page %s to %s', async (url, fromPath, address) => {
  const { dependencies, requests, documents } = createPhone([], {
    device: testDevice({ 'persistent:country': 'co', 'persistent:language': 'es' }),
  });
  const route = Route.read({
    path: '/offer',
    url: 'https://{countryCode}.shop.example/{language}/offer',
    isPrivate: false,
  });
  await documents.routes.put(new Map([['/offer', Route.write(route) as JsonMap]]));
  await createNetwork(dependencies).request({
    url,
    fromPath,
    method: 'get',
    parameters: { page: '1', id: '7' },
    skipCache: false,
  });
  expect(requests[0]?.url).toBe(address);
});

test.each([
  ['https://shop.example/pay/{pin}', 'pin=1234&name=Ana'],
  ['https://other.example/pay', 'name=Ana'],
  ['http://shop.example/pay', 'name=Ana'],
])('sends secrets to %s only if it is the shop’s own backend and encrypted', async (url, form) => {
  const { dependencies, requests } = createPhone([]);
  const secret = { method: 'post', skipCache: false, secretKeys: ['pin'] };
  const network = createNetwork(dependencies);
  await network.request({ url, parameters: { pin: '1234', name: 'Ana' }, ...secret });
  await network.request({ url, parameters: { agregated: '[{"pin":"1234","name":"Ana"}]' }, ...secret });
  expect(requests[0]?.url).not.toContain('1234');
  expect(await requests[0]?.text()).toBe(form);
  expect((await requests[1]?.text())?.includes('1234')).toBe(form.includes('1234'));
});

test('asks for permission to read the position, unless all position parameters are silent ones', async () => {
  const { request, device } = createPhone([]);
  const { findPosition } = await device.loadPhone();
  await request(home, { parameters: { 'geo:silent_lat': '1', 'geo:silent_long': '1' } });
  await request(home, { parameters: { 'geo:silent_lat': '1', 'geo:long': '1' } });
  expect(findPosition.mock.calls).toEqual([[true], [false]]);
});

test.each<[what: string, method: string, outcome: string, sent: number, response: () => TestResponse]>([
  ['no network', 'get', 'unreached', 4, () => new TypeError('Failed to fetch')],
  ['no network', 'post', 'lost', 1, () => new TypeError('Failed to fetch')],
  ['an error with a page', 'get', 'refused with page', 4, () => json({ render: [{ type: 'page' }] }, 500)],
  ['an error with a page', 'post', 'refused with page', 1, () => json({ render: [{ type: 'page' }] }, 500)],
  ['an error without a body', 'post', 'givenUp', 1, () => textResponse('', 'application/json', 500)],
  ['a gateway that times out', 'post', 'givenUp', 1, () => json({ message: 'Timed out' }, 504)],
  ['an error with a key of the backend', 'post', 'refused', 1, () => json({ responseCode: 500 }, 500)],
  ['an HTML page with the status 429', 'post', 'refused', 1, () => textResponse('<html>', 'text/html', 429)],
  ['an error code in a response with the status 200', 'get', 'refused', 1, () => json({ responseCode: 422 })],
  ['an HTML page with the status 502', 'post', 'givenUp', 1, () => textResponse('<html>secret', 'text/html', 502)],
  ['incomplete JSON', 'post', 'garbled', 1, () => textResponse('{"pin":secret}', 'application/json', 200)],
  ['a JSON array', 'post', 'garbled', 1, () => json([])],
  ['a property with a wrong type', 'post', 'done', 1, () => json({ action: { goTo: { secret: 7 } } })],
  ['an HTML page', 'get', 'unanswered', 1, () => textResponse('<html>secret', 'text/html', 200)],
  ['the status 204 without a body', 'post', 'done', 1, () => new Response(null, { status: 204 })],
  ['another charset', 'get', 'done', 1, () => textResponse('{}', 'Application/JSON; charset=utf-8', 200)],
  ['an unknown charset', 'post', 'done', 1, () => textResponse('{}', 'application/json; charset=utf8mb4', 200)],
  ['a response code in quotes', 'post', 'done', 1, () => json({ responseCode: '200' })],
])(
  '%s, as the response to a %s, gives the outcome "%s" and reports no secrets',
  async (_what, method, outcome, sent, response) => {
    const { request, requests, report } = createPhone([response], {
      extraHeaders: async () => ({ 'x-token': 'secret' }),
    });
    const result = await request(home, { method, parameters: { pin: 'secret' } });
    expect(result.outcome + (result.render ? ' with page' : '')).toBe(outcome);
    expect(requests).toHaveLength(sent);
    const reports = report.mock.calls.map(([error]) => `${error} ${error.stack} ${JSON.stringify(error)}`);
    expect(reports.join()).not.toContain('secret');
  },
);

test.each<[what: string, isUnreached: boolean, response: () => TestResponse, url?: string]>([
  ['no response', true, () => new TypeError('Failed to fetch')],
  [
    'the sign-in page of a hotel network',
    true,
    () => Object.defineProperty(textResponse('<html>', 'text/html', 200), 'url', { value: 'https://hotel.example/' }),
  ],
  ['an HTML page with the status 500', false, () => textResponse('<html>', 'text/html', 500)],
  ['an error from the backend', false, () => json({}, 500)],
  ['half a JSON document', false, () => textResponse('{"render": [', 'application/json', 200)],
  ['an invalid URL', false, () => json({}), 'ftp://shop.example/home'],
])(
  'after %s, the outcome says that the connection may be the problem: %s',
  async (_, isUnreached, response, url = home) => {
    const { outcome } = await createPhone([response]).request(url);
    expect(outcome).not.toBe('done');
    expect(outcome === 'unreached').toBe(isUnreached);
  },
);

const renewals = {
  refused: async () => false,
  done: async () => true,
  lost: () => Promise.reject(new Error('The authorization server is away.')),
};

test.each<[type: string, renewal: keyof typeof renewals, more: Partial<BackendCall>, result: ActionResult]>([
  ['application/json', 'refused', {}, endedSessionResult],
  ['application/json', 'refused', { opensPage: true }, endedSessionResult],
  ['application/json', 'refused', { method: 'post' }, { ...endedSessionResult, outcome: 'refused' }],
  ['application/json', 'refused', { method: 'post', inBackground: true }, endedSessionResult],
  ['text/plain', 'refused', { method: 'post' }, { ...endedSessionResult, outcome: 'refused' }],
  ['text/plain', 'done', {}, endedSessionResult],
  ['application/json', 'done', {}, expect.objectContaining(failedResult)],
  ['application/json', 'lost', {}, unansweredResult],
  ['application/json', 'lost', { method: 'post' }, unansweredResult],
  ['text/plain', 'lost', { method: 'post' }, unansweredResult],
])(
  'ends the session or fails when the backend refuses the token as %s and the renewal is %s, for %j',
  async (type, renewal, more, result) => {
    const extraHeaders = async () => ({ 'x-token': 'token' });
    const { request, store } = createPhone([() => textResponse('{}', type, 401)], {
      extraHeaders,
      renewSession: renewals[renewal],
    });
    store.write(sessionKey, 'false');
    expect(await request(home, more)).toEqual(result);
  },
);

test('shows the page of a 401 response to a shopper who is not signed in', async () => {
  const render = [{ type: 'page', key: 'sign in' }];
  const { request } = createPhone([() => textResponse('<html>', 'text/html', 401), () => json({ render }, 401)]);
  expect(await request(home, { method: 'post' })).toEqual(failedResult);
  expect(await request(home)).toMatchObject({ outcome: 'refused', render: render[0], pollings: [] });
});

test('sends nothing without a network', async () => {
  const { request, requests } = createPhone([], { device: { ...testDevice(), isOnline: () => false } });
  expect(await request(home, { method: 'post' })).toMatchObject({ outcome: 'unreached' });
  expect(requests).toHaveLength(0);
});

test('a request fails when the backend doesn’t respond in time', async () => {
  const silent = (_: URL, { signal }: RequestInit) =>
    new Promise((_resolve, reject) => signal?.addEventListener('abort', () => reject(signal.reason)));
  const { request } = createPhone([], { fetch: silent as unknown as typeof fetch });
  const result = request(home, { method: 'post' });
  await vi.advanceTimersByTimeAsync(20_000);
  expect((await result).outcome).not.toBe('done');
});

test.each(['get', 'post'])('sends a refused %s once more after the session was renewed', async (method) => {
  const renewSession = vi.fn(async () => true);
  const refused = () => json({}, 401);
  const renewed = createPhone([refused, () => json({})], { renewSession });
  expect((await renewed.request(home, { method })).outcome).toBe('done');
  expect(renewed.requests).toHaveLength(2);

  const refusedAgain = createPhone([refused], { renewSession });
  expect((await refusedAgain.request(home, { method })).outcome).not.toBe('done');
  expect(refusedAgain.requests).toHaveLength(2);
  expect(renewSession).toHaveBeenCalledTimes(2);
});

test('stores and shows nothing from a response that arrives after the shopper has signed out', async () => {
  const reactions = [{ targetId: 'cart', path: 'sum', expression: { operation: 'set', value: '1' } }];
  const save = { preferences: { city: 'Cali' } };
  const response = () => json({ lifeTime: 60, action: { goTo: '/thanks', message: 'Hi', reactions, save } });
  const signOut = () => {
    store.remove(sessionKey);
    return response();
  };
  const { request, store, fileCache } = createPhone([response, signOut]);
  const cacheWrite = vi.spyOn(fileCache, 'write');
  store.write(sessionKey, 'false');
  const first = await request(home);
  expect(first).toMatchObject({ goTo: '/thanks', message: 'Hi', reactions });
  expect([store.read('city'), cacheWrite.mock.calls.length]).toEqual(['Cali', 1]);
  store.remove('city');
  const late = await request(home, { skipCache: true });
  expect(late).toMatchObject({ goTo: undefined, message: undefined, reactions: [] });
  expect([store.read('city'), cacheWrite.mock.calls.length]).toEqual([undefined, 1]);
});

test.each<[what: string, response: JsonMap, status: number, words: object]>([
  ['the message of the response', { goTo: '/thanks', message: 'Thank you' }, 200, { message: 'Thank you' }],
  ['that the order has arrived', { goTo: '/thanks' }, 200, { overlayMessage: { message: 'This has reached us.' } }],
  ['nothing, if the response has nothing to show', { cleanAllCache: true }, 200, { overlayMessage: undefined }],
  ['that the order has failed', { goTo: '/cart' }, 422, { outcome: 'refused', overlayMessage: undefined }],
])('tells a shopper who signs out during an order %s', async (_, action, status, words) => {
  const { request, requests, store } = createPhone([() => later]);
  store.write(sessionKey, 'false');
  let respond = (_: Response) => {};
  const later = new Promise<Response>((resolve) => (respond = resolve));
  const order = request(home, { method: 'post' });
  await vi.waitFor(() => expect(requests).toHaveLength(1));
  store.remove(sessionKey);
  respond(json({ action }, status));
  expect(await order).toMatchObject({ goTo: undefined, ...words });
});

test('sends tokens only to the shop’s own hosts, and no data about the shopper with the configuration request', async () => {
  const { request, requests, store, documents } = createPhone([], {
    trustedHosts: [],
    extraHeaders: async () => ({ 'x-token': 'secret', 'x-token-type': 'jwt', 'track-ads': 'true' }),
  });
  for (const [key, text] of Object.entries({
    poc_id: '1',
    'x-poc-id': '2',
    'persistent:x-channel': 'push',
    'x-broken name': 'a',
    'x-emoji': '🛒',
  })) {
    store.write(key, text);
  }
  const routes = [`${home}/{countryCode}`, 'https://{countryCode}.example/'];
  await documents.routes.put(new Map(routes.map((url) => [url, { url, path: url, isPrivate: false }])));
  const urls = [
    home,
    'https://other.example/',
    'http://shop.example/',
    'https://config.example/core',
    'https://login.example/',
    'https://co.example/',
  ];
  for (const url of urls) await request(url, { method: 'post' });

  const [shop, ...others] = requests.map(({ headers }) => Object.fromEntries(headers));
  expect(shop).toEqual({
    'x-app-request-trace-id': expect.stringMatching(/^[\da-f-]{36}$/),
    'x-package-name': 'shop',
    'x-os': 'android',
    'x-app-version': '1.6.4',
    'x-previous-page': '/',
    'x-current-page': '/home',
    'x-device-id': store.read('persistent:installation_id'),
    accept: 'application/json',
    'x-get-keys': 'false',
    'x-media-source-attribution': 'organic',
    'x-poc-id': '2',
    'x-token': 'secret',
    'x-token-type': 'jwt',
    'track-ads': 'true',
    'x-channel': 'push',
    'content-type': 'application/x-www-form-urlencoded;charset=UTF-8',
  });
  expect(others.map((headers) => [headers['x-token'], headers['x-poc-id'], headers['track-ads']])).toEqual([
    [undefined, '2', 'true'],
    [undefined, '2', 'true'],
    ['secret', undefined, undefined],
    ['secret', '2', 'true'],
    ['secret', '2', 'true'],
  ]);
});

test.each([
  ['get', 'https://shop.example/new', ['shopper', 'anybody', 'shopper'], false],
  ['get', 'https://other.example/', ['shopper', 'anybody'], false],
  ['post', 'https://other.example/', ['shopper'], true],
])('follows the redirect of a %s to %s without the shopper’s headers', async (method, end, sent, failed) => {
  const opaque = Object.defineProperty(Response.error(), 'type', { value: 'opaqueredirect' });
  const redirected = Object.defineProperty(json({}), 'url', { value: end });
  const { request, requests } = createPhone([() => opaque, () => redirected, () => json({})]);
  expect((await request(home, { method })).outcome !== 'done').toBe(failed);
  const names = requests.map(({ headers }) => [...headers.keys()].filter((name) => name !== 'content-type'));
  expect(names.map((all) => (String(all) === 'accept' ? 'anybody' : 'shopper'))).toEqual(sent);
});

test('follows a redirect that fails only once', async () => {
  const opaque = Object.defineProperty(Response.error(), 'type', { value: 'opaqueredirect' });
  const { request, requests } = createPhone([() => opaque, () => new TypeError('Failed to fetch')]);
  expect((await request(home)).outcome).not.toBe('done');
  expect(requests).toHaveLength(2);
});

test.each<
  [
    client: ClientName,
    method: 'GET' | 'POST',
    status: number,
    sent: number,
    renewals: number,
    identifiesShopper: boolean,
  ]
>([
  ['internalClientWithoutRetry', 'GET', 503, 1, 0, true],
  ['internalClientWithoutRetry', 'GET', 401, 1, 0, true],
  ['externalClientWithRetry', 'GET', 401, 4, 0, false],
  ['externalClientWithRetry', 'GET', 304, 4, 0, false],
  ['externalClientWithRetry', 'GET', 404, 1, 0, false],
  ['internalClientWithRetry', 'GET', 410, 1, 0, true],
  ['externalClientWithRetry', 'POST', 503, 1, 0, false],
])(
  '%s sends a %s with the response status %i %i times',
  async (client, method, status, sent, renewals, identifiesShopper) => {
    const { dependencies, requests, renewSession } = createPhone([() => new Response(null, { status })]);
    const response = await sendWithLimitedRetriesWithinTimeout({ method, url: new URL(home) }, client, dependencies);
    expect(response.status).toBe(status);
    expect(requests).toHaveLength(sent);
    expect(renewSession).toHaveBeenCalledTimes(renewals);
    expect(requests.map(({ headers }) => headers.has('x-device-id'))).toEqual(requests.map(() => identifiesShopper));
  },
);

test('uses a cached response for its lifetime, for the same store and the same parameters', async () => {
  let count = 0;
  const { request, requests, store } = createPhone([
    () => json({ lifeTime: 60, render: [{ type: 'text', key: `${++count}` }], action: { reactions: [] } }),
  ]);
  const shownKey = async (options = {}) => (await request(home, { parameters: { a: '1' }, ...options })).render?.key;
  expect(await shownKey()).toBe('1');
  expect(await shownKey()).toBe('1');
  expect(await shownKey({ parameters: { a: '2' } })).toBe('2');
  expect(await shownKey({ parameters: { a: '1', reload: 'true' }, skipCache: true })).toBe('3');
  expect(await shownKey()).toBe('3');
  store.write('poc_id', 'other');
  expect(await shownKey()).toBe('4');
  vi.advanceTimersByTime(60_000);
  expect(await shownKey()).toBe('5');
  expect(requests).toHaveLength(5);
});

test('doesn’t cache failures and responses without a lifetime, and clears the cache when a response asks for it', async () => {
  const { request, requests } = createPhone([
    () => json({ lifeTime: 60 }),
    () => json({ responseCode: 404, lifeTime: 60, action: { cleanAllCache: true } }),
    () => json({}),
  ]);
  await request(home);
  await request(`${home}/gone`);
  for (const url of [home, `${home}/gone`, home]) await request(url);
  expect(requests).toHaveLength(5);
});

test.each([
  ['a GET keeps the responses that were cached since it was sent', 'get', 0],
  ['a change deletes all cached responses', 'post', 1],
])('when a response clears the cache, %s', async (_, method, more) => {
  let respond = () => {};
  const slow = new Promise<void>((resolve) => {
    respond = resolve;
  });
  const { request, requests } = createPhone([
    () => slow.then(() => json({ action: { cleanAllCache: true } })),
    () => json({ lifeTime: 60 }),
  ]);
  const clearing = request(`${home}/all`, { method });
  await vi.advanceTimersByTimeAsync(1);
  await request(home);
  respond();
  await clearing;
  await request(home);
  expect(requests).toHaveLength(2 + more);
});

test('after a change without a response, uses cached pages only if the backend fails', async () => {
  let count = 0;
  const page = () => json({ lifeTime: 60, render: [{ type: 'text', key: `${++count}` }] });
  const { request } = createPhone([
    page,
    () => new TypeError('Failed to fetch'),
    page,
    () => new TypeError('Failed to fetch'),
  ]);
  const shownKey = async (options = {}) => (await request(home, options)).render?.key;
  expect([await shownKey(), await shownKey()]).toEqual(['1', '1']);
  await request(`${home}/cart`, { method: 'post' });
  expect([await shownKey(), await shownKey()]).toEqual(['2', '2']);
  await request(`${home}/cart`, { method: 'post' });
  expect(await shownKey()).toBe('2');
});

test.each([
  ['shows the cached page when the backend responds with an empty error', {}, 'kept'],
  [
    'shows the page of an error response instead of the cached page',
    { render: [{ type: 'text', key: 'closed' }] },
    'closed',
  ],
])('%s', async (_, error, key) => {
  const { request } = createPhone([
    () => json({ lifeTime: 60, render: [{ type: 'text', key: 'kept' }] }),
    () => json(error, 500),
  ]);
  await request(home);
  const result = await request(home, { preferFresh: true });
  expect([result.render?.key, result.outdated]).toEqual([key, key === 'kept']);
});

test('clears the cache once for each new version, even if later responses name the old one', async () => {
  // During a release, some servers still respond with the old version.
  const versions = ['1', '1', '', '2', '2', '1', '2', '3'];
  const { request, fileCache, onNewVersion } = createPhone(versions.map((version) => () => json({ version })));
  await fileCache.write('page', 'old', 60);
  const states: unknown[] = [];
  for (const _ of versions) {
    await request(home);
    states.push([onNewVersion.mock.calls.length, await fileCache.readUnlessExpired('page')]);
  }
  const [before, after] = [
    [0, 'old'],
    [1, undefined],
  ];
  expect(states).toEqual([before, before, before, after, after, after, after, [2, undefined]]);
});

const route = { url: '/x', path: '/home', private: false, type: 'core', processedUrl: home, introAnimation: 'fade' };
const save = {
  initialPrivate: '/home',
  initialPublic: '/welcome',
  initialPublicConfig: '/country',
  reauthRoute: '/again',
  offlineData: '/offline',
  onboardingRoute: '/hello',
  routes: [route],
  availableCountries: ['CO'],
  availableLanguages: ['es', 'en'],
  pageOffline: { render: [] },
  skeletons: [{ name: 'list', render: [{ type: 'column' }] }],
  preference: { city: 'Cali', old: '1' },
  preferences: { city: 'Bogotá', old: null },
  themes: [{ name: 'sale', tokens: {} }],
  payloadTemplates: [
    { identity: { name: 'card', version: '1' }, value: { type: 'card' }, persistent: true },
    { identity: { name: 'once', version: '1' }, value: { type: 'text' } },
  ],
};

test('stores all parts of a configuration', async () => {
  const { request, store, documents, addTemplates, track, report } = createPhone([
    () =>
      json({
        action: {
          save,
          trackDataList: [
            { eventName: 'seen', parameters: { total: 3 } },
            { eventName: 'sold', parameters: { x: 1, properties: { total: 4 } } },
          ],
          reactions: [{ targetId: 'cart', path: 'total', expression: { operation: 'set', value: 3 } }],
        },
      }),
  ]);
  store.write('old', '1');
  store.write('no_network_page', '{"type":"page"}');
  await documents.routes.put(
    new Map([
      ['/gone', { path: '/gone' }],
      [offlinePath, { path: offlinePath }],
    ]),
  );
  await request(home);

  expect(Object.fromEntries(store.keys().map((key) => [key, store.read(key)]))).toMatchObject({
    private_route: '/home',
    offline_resource: '/offline',
    user_deleted_route: undefined,
    supported_countries: '["CO"]',
    supported_languages: '["es","en"]',
    no_network_page: undefined,
    city: 'Bogotá',
  });
  expect(store.read('old')).toBeUndefined();
  expect((await documents.routes.getAll()).map(({ path }) => path)).toEqual(['/home', offlinePath]);
  expect(await findRoute(documents.routes, '/home')).toMatchObject({ url: home, introAnimation: 'fade' });
  expect(await findRoute(documents.routes, '/home/')).toBeUndefined();
  expect(await documents.skeletons.get('list')).toMatchObject({ content: '{"type":"column"}' });
  expect(await documents.themes.get('sale')).toMatchObject({ name: 'sale', tokens: {}, mode: null });
  expect(await documents.templates.getAll()).toEqual([
    { identity: { name: 'card', version: '1' }, value: { type: 'card' } },
  ]);
  expect(addTemplates.mock.calls[0]?.[0]).toHaveLength(2);
  expect(track.mock.calls).toEqual([
    ['seen', { total: 3 }],
    ['sold', { total: 4 }],
  ]);
  expect(report).not.toHaveBeenCalled();
});

test('keeps the previous first page when the new one has no route, and reports it', async () => {
  const { request, store, report } = createPhone(
    ['/home', '/hoem'].map((initialPrivate) => () => json({ action: { save: { ...save, initialPrivate } } })),
  );
  await request(home);
  await request(home);
  expect(store.read('private_route')).toBe('/home');
  expect(report.mock.calls).toEqual([
    [new Error('The routes have no "/hoem". Add a route with this path, or name another one in "initialPrivate".')],
  ]);
});

test('ignores the routes, but shows the page, when a required special route is missing', async () => {
  const { request, store, documents, report } = createPhone([
    () => json({ render: [{ type: 'page' }], action: { save: { ...save, offlineData: null } } }),
  ]);
  const result = await request(home);
  expect(result).toMatchObject({ outcome: 'done', render: { type: 'page' } });
  expect(store.read('private_route')).toBeUndefined();
  expect(await documents.routes.getAll()).toEqual([]);
  expect(report.mock.calls).toEqual([
    [new Error('The app ignores the "routes". The same object must also contain: offlineData.')],
  ]);
});

test.each([
  ['has no routes', [], ['/home']],
  [
    'has an invalid route',
    [
      { ...route, path: '/cart' },
      { ...route, url: 5 },
    ],
    ['/cart', '/home'],
  ],
  [
    'has invalid URLs',
    [
      ...['', '//', 'http://', 'tel:112'].map((processedUrl) => ({ ...route, processedUrl })),
      { ...route, path: '/cart', processedUrl: '/{language}/cart' },
      { ...route, path: '/menu', processedUrl: '{backend}:8080/{language}/menu' },
    ],
    ['/cart', '/home', '/menu'],
  ],
  ['lacks the first page', [{ ...route, path: '/cart' }], ['/cart', '/home']],
])('keeps the routes that the app needs when a configuration %s', async (_what, routes, paths) => {
  const { request, documents } = createPhone(
    [save, { ...save, routes }].map((each) => () => json({ action: { save: each } })),
  );
  for (let visit = 0; visit < 2; visit++) await request(home);
  expect((await documents.routes.getAll()).map(({ path }) => path).sort()).toEqual(paths);
  expect(await findRoute(documents.routes, '/home')).toMatchObject({ url: home });
});

test('stores the routes even if themes, templates and skeletons are not lists', async () => {
  const broken = { themes: 'purple', payloadTemplates: 5, skeletons: {} };
  const { request, documents, report } = createPhone([() => json({ action: { save: { ...save, ...broken } } })]);
  await request(home);
  expect(await documents.routes.getAll()).toHaveLength(1);
  expect(report).toHaveBeenCalledTimes(3);
});

test('skips a single invalid route, setting, theme, template or skeleton, and stores the others', async () => {
  const broken = {
    routes: [{ ...route, path: '/broken', type: undefined }, ...save.routes],
    preferences: { city: 'Cali', street: { name: 'secret' } },
    themes: [{ name: 'sale', mode: [] }, ...save.themes],
    payloadTemplates: [{ identity: {}, value: {} }, ...save.payloadTemplates],
    skeletons: ['list', ...save.skeletons],
  };
  const { request, store, documents, addTemplates, report } = createPhone([
    () => json({ action: { save: { ...save, ...broken } } }),
  ]);
  await request(home);
  expect([store.read('private_route'), store.read('city')]).toEqual(['/home', 'Cali']);
  const { routes, themes, skeletons } = documents;
  const kept = await Promise.all([routes, themes, skeletons].map((store) => store.getAll()));
  expect([...kept, addTemplates.mock.calls[0]?.[0]].map((list) => list?.length)).toEqual([1, 1, 1, 2]);
  const places = ['routes.0', 'skeletons.0', 'preferences.street', 'themes.0.mode', 'payloadTemplates.0.identity'];
  expect(report.mock.calls.map(([{ path }]) => path)).toEqual(places.map((place) => `${home}.${place}`));
});

test('reports the URL of an invalid response without the query, which the shopper has entered', async () => {
  const responses = [json({ action: { message: {} } }), textResponse('{"action', 'application/json', 200)];
  const { request, report } = createPhone(responses.map((response) => () => response));
  for (const _ of responses) await request('https://shop.example/search?words=gin');
  const places = ['https://shop.example/search.action.message', 'https://shop.example/search'];
  expect(report.mock.calls.map(([{ path }]) => path)).toEqual(places);
});

test('returns the page and stores the settings even if the cache fails', async () => {
  const full = async () => {
    throw new Error('The disk is full.');
  };
  const { request, store, report } = createPhone([() => json({ lifeTime: 60, action: { save } })], {
    device: { ...testDevice(), fileCache: { ...memoryFileCache(), readUnlessExpired: full, write: full } },
  });
  expect((await request(home)).outcome).toBe('done');
  expect(store.read('private_route')).toBe('/home');
  expect(report).toHaveBeenCalledTimes(2);
});

test('a download may take long, but fails when no more data arrives', async () => {
  let arrive = (_: string) => {};
  const fetch = async (_: URL, { signal }: RequestInit) => {
    const body = new ReadableStream({
      start(sink) {
        arrive = (text) => sink.enqueue(new TextEncoder().encode(text));
        signal?.addEventListener('abort', () => sink.error(signal.reason));
      },
    });
    return new Response(body);
  };
  const { dependencies } = createPhone([], { fetch: fetch as typeof globalThis.fetch });
  const file = await createNetwork(dependencies).download({ url: 'https://shop.example/invoice.pdf' });
  const reading = expect(file.text()).rejects.toThrow('stalled');
  for (let part = 0; part < 3; part++) {
    await vi.advanceTimersByTimeAsync(15_000);
    arrive('more');
  }
  await vi.advanceTimersByTimeAsync(20_000);
  await reading;
});
