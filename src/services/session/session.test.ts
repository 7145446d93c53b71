/*
 * Runs a `Session` on a test device while `server` plays the authorization server. The stubbed
 * `fetch` passes `server` an address and a plain form object, so the tests can count and compare
 * requests. A typical test stores a `TokenRecord`, asks the session for headers or a renewal, and
 * then checks the headers, the stored tokens and the number of calls. Expiry depends on the clock,
 * so several tests move it, and they restore the real one at their end because `afterEach` only
 * restores the globals.
 */
import { UnsecuredJWT } from 'jose';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { testDevice } from '../../platform/testing';
import { readClaims } from './claims';
import { Session } from './session';
import { deleteTokens, saveTokensAndShopperId, TokenRecord } from './tokens';

/**
 * JWT times count whole seconds, while `Date.now()` counts milliseconds.
 */
const now = () => Math.trunc(Date.now() / 1000);
const day = 24 * 60 * 60;

/**
 * The given claims are spread last, so a test can override `sub` or `exp`. Without them, the token
 * belongs to `ana` and expires in an hour.
 */
function jwt(claims: object = {}): string {
  return new UnsecuredJWT({ sub: 'ana', exp: now() + 3600, ...claims }).encode();
}

/**
 * The name goes into `jti`, so that tokens created in the same second still differ. Otherwise no
 * test could tell a renewed token from the old one.
 */
function tokens(name: string, claims: object = {}): TokenRecord {
  const token = jwt({ jti: name, ...claims });
  return TokenRecord.read({
    token,
    tokenType: 'jwt',
    refreshToken: `${name} refresh`,
    tokenJourney: 'signin',
    tokenId: `${name} id`,
  });
}

const server = vi.fn<(address: string, form: Record<string, string>) => Response | Promise<Response>>();
/** Browsers don't send this part of a URL to the server. */
const withoutFragment = (address: string) => address.replace(/#.*/, '');
/**
 * JSON drops undefined fields, so `tokenResponse({ token })` sends only `access_token` and
 * `token_type`.
 */
const tokenResponse = ({ token, refreshToken, tokenId }: Partial<TokenRecord>) =>
  Response.json({ access_token: token, token_type: 'Bearer', refresh_token: refreshToken, id_token: tokenId });

/**
 * The session is constructed before the tokens are saved, so the early opening of the storage in
 * its constructor doesn't depend on `stored`. The tenant `shop` and the client `app` reappear in
 * the requests that `server` records.
 */
async function createPhone(stored?: TokenRecord) {
  const device = testDevice();
  const report = vi.fn();
  const sections = { readAfterDueRefresh: async () => ({ tenant: 'shop', client_id: 'app' }) };
  const session = new Session({
    device,
    sections,
    settings: { authorizationServerUrl: 'https://login/{tenant}/' },
    report,
  });
  if (stored) await saveTokensAndShopperId(device, stored);
  return { device, session, report };
}

beforeEach(() => {
  server.mockReset();
  vi.stubGlobal('fetch', async (address: string, { body }: { body: URLSearchParams }) =>
    server(withoutFragment(address), Object.fromEntries(body)),
  );
});
afterEach(() => void vi.unstubAllGlobals());

// `x-poc-id` gets the first of the accounts `[7, 8]`. The last check covers the JWT, which starts
// with `eyJ`, as well as the refresh token and the ID, which contain the name `second`.
test('replaces the tokens, stores the shopper’s account, and masks the tokens in logs', async () => {
  const [first, second] = [tokens('first'), tokens('second', { extension_accountids: '[7, 8]' })];
  const { device, session } = await createPhone(first);
  await saveTokensAndShopperId(device, second);
  expect(await session.readStoredTokens()).toEqual(second);
  expect(device.store.read('x-poc-id')).toBe('7');
  expect(TokenRecord.format(second)).not.toMatch(/second|eyJ/);
});

test('moves the tokens of an earlier version from the settings to the secrets', async () => {
  const { device, session } = await createPhone();
  const { token } = tokens('old');
  const stored = { token, token_type: 'jwt', refresh_token: 'r', token_journey: 'signin', token_id: 'i' };
  for (const [key, value] of Object.entries(stored)) device.store.write(key, value);
  expect(await session.createTokenHeadersAfterDueRenewal()).toEqual({ 'x-token': token, 'x-token-type': 'jwt' });
  // The first read has removed the five old settings. From now on `hasNoStoredSession` can no
  // longer recognize the session by `token`.
  expect(device.store.keys()).toEqual(['pending_refresh_token']);
  await deleteTokens(device);
  expect(await session.isSignedIn()).toBe(false);
});

// The rows enclose two limits. A token is still used as it is one minute after its expiry, but not
// after three. Between 44 and 46 days, it becomes too old for a renewal before use.
test.each<[ago: string, seconds: number, renewals: number]>([
  ['a minute', 60, 0],
  ['three minutes', 180, 1],
  ['44 days', 44 * day, 1],
  ['46 days', 46 * day, 0],
])('a token that has expired %s ago (%i seconds) is renewed %i times', async (_, seconds, renewals) => {
  const { session } = await createPhone(tokens('old', { exp: now() - seconds }));
  server.mockImplementation(() => tokenResponse(tokens('new')));
  await session.createTokenHeadersAfterDueRenewal();
  expect(server).toHaveBeenCalledTimes(renewals);
});

test('renews an expired token once for several requests, and keeps the tokens that the response lacks', async () => {
  const old = tokens('old', { exp: now() - 180 });
  const { session } = await createPhone(old);
  const { token } = tokens('new');
  server.mockImplementation(async () => tokenResponse({ token }));
  const headers = await Promise.all(Array.from({ length: 10 }, () => session.createTokenHeadersAfterDueRenewal()));
  expect(new Set(headers.map((sent) => sent['x-token']))).toEqual(new Set([token]));
  // The old token was already replaced, so this resolves to true without a second request. The
  // list of calls below would show one.
  expect(await session.renewTokens(old.token)).toBe(true);
  expect(server.mock.calls).toEqual([
    [
      'https://login/shop/signin/oauth2/v2.0/token',
      { grant_type: 'refresh_token', refresh_token: 'old refresh', client_id: 'app' },
    ],
  ]);
  // The response contained only a new access token. The refresh token and the ID stay, and so does
  // the type `jwt`, although the response says `Bearer`.
  expect(await session.readStoredTokens()).toEqual({ ...old, token });
});

// Comparing `exp` with the phone's clock alone would fail here. At 50 days ahead, a fresh token
// seems to have expired almost 50 days ago, which is too old for a renewal. At 50 days behind, it
// seems valid for another 50 days.
test.each([-50 * day, -3600, 3600, 50 * day])(
  'renews tokens at the right time if the phone’s clock is %i seconds ahead',
  async (ahead) => {
    // A function, because the new token must get its times when the server responds, after the
    // clock has moved.
    const createTimes = () => ({ iat: now() - ahead, exp: now() - ahead + 3600 });
    const { session } = await createPhone(tokens('old', createTimes()));
    server.mockImplementation(() => tokenResponse(tokens('new', createTimes())));
    await session.createTokenHeadersAfterDueRenewal();
    expect(server).toHaveBeenCalledTimes(0);
    // The token lasts 3600 seconds, so it has now been expired for 200, which is more than the
    // three minutes that lead to a renewal above. Without fake timers, this call changes only
    // `Date`, and real timeouts go on.
    vi.setSystemTime(Date.now() + 3_800_000);
    for (let request = 0; request < 3; request++) await session.createTokenHeadersAfterDueRenewal();
    expect(server).toHaveBeenCalledTimes(1);
    vi.useRealTimers();
  },
);

// The token is valid for another hour by the corrected clock, but it was saved when the phone was
// 1000 days ahead. One renewal is expected, and the next two requests use its result.
test('renews tokens that were stored before the phone’s clock was corrected', async () => {
  const today = Date.now();
  vi.setSystemTime(today + 1000 * day);
  const { session } = await createPhone(tokens('old', { iat: today / 1000, exp: today / 1000 + 3600 }));
  vi.setSystemTime(today);
  server.mockImplementation(() => tokenResponse(tokens('new', { iat: now() })));
  for (let request = 0; request < 3; request++) await session.createTokenHeadersAfterDueRenewal();
  expect(server).toHaveBeenCalledTimes(1);
  vi.useRealTimers();
});

test('doesn’t ask an unavailable authorization server before every request', async () => {
  const { session } = await createPhone(tokens('old', { exp: now() - 180 }));
  server.mockImplementation(() => new Response('', { status: 503 }));
  for (let request = 0; request < 3; request++) await session.createTokenHeadersAfterDueRenewal();
  expect(server).toHaveBeenCalledTimes(1);
  // One hour exceeds the ten minutes of `renewalIntervalMs`, so the session may try again with the
  // same old token.
  vi.setSystemTime(Date.now() + 3_600_000);
  await session.createTokenHeadersAfterDueRenewal();
  expect(server).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});

test('sends the old token if the renewal takes longer than five seconds', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const old = tokens('old', { exp: now() - 180 });
  const { session } = await createPhone(old);
  let end = (_: Response) => {};
  server.mockReturnValue(new Promise((resolve) => (end = resolve)));
  const headers = session.createTokenHeadersAfterDueRenewal();
  // The time limit starts together with the renewal, after some asynchronous steps. Advancing the
  // clock before that would have no effect on it.
  await vi.waitFor(() => expect(server).toHaveBeenCalled());
  await vi.advanceTimersByTimeAsync(5000);
  expect(await headers).toEqual({ 'x-token': old.token, 'x-token-type': 'jwt' });
  end(tokenResponse(tokens('new')));
  vi.useRealTimers();
});

test('uses the latest tokens from memory when the app is hidden before they are read, but none of another shopper', async () => {
  const [old, next] = [tokens('old'), tokens('next')];
  const { device, session } = await createPhone(old);
  await session.createTokenHeadersAfterDueRenewal();
  server.mockImplementation(() => tokenResponse(next));
  await session.renewTokens(old.token);
  // From here on the storage never answers, so headers can only come from the tokens in memory.
  const read = vi.spyOn(device.secrets, 'read').mockReturnValue(new Promise(() => {}));
  let hideApp = () => {};
  device.onHidden.mockImplementationOnce((run) => {
    hideApp = run;
    return () => {};
  });
  // The session subscribes to `onHidden` before its first `await`, so `hideApp` is already set
  // when this call returns its promise.
  const headersOfWaitingRequest = session.createTokenHeadersAfterDueRenewal();
  hideApp();
  expect(await headersOfWaitingRequest).toMatchObject({ 'x-token': next.token });
  // Now the app counts as hidden from the start of a request, so the callback runs during the
  // subscription.
  device.onHidden.mockImplementation((run) => {
    run();
    return () => {};
  });
  expect(await session.createTokenHeadersAfterDueRenewal()).toMatchObject({ 'x-token': next.token });
  read.mockRestore();
  // These tokens bypass the session, whose memory still holds those of `ana`. They must be
  // rejected for `ivo`, so the request waits for the storage although the app is hidden.
  const other = tokens('other', { sub: 'ivo' });
  await saveTokensAndShopperId(device, other);
  expect(await session.createTokenHeadersAfterDueRenewal()).toMatchObject({ 'x-token': other.token });
  await deleteTokens(device);
  expect(await session.createTokenHeadersAfterDueRenewal()).toEqual({});
});

test('tells a refused renewal from a server error, and keeps the tokens in both cases', async () => {
  const old = tokens('old');
  const { session } = await createPhone(old);
  server.mockImplementation(() => Response.json({ error: 'invalid_grant' }, { status: 400 }));
  expect(await session.renewTokens(old.token)).toBe(false);
  // Only the 400 with `invalid_grant` above counts as a refusal. These answers say nothing about
  // the tokens, not even the 429 with an `error` or the successful HTML page of a network's login,
  // so the renewal rejects.
  const answers: [Response, problem: string][] = [
    [new Response('', { status: 503 }), '503'],
    [Response.json({ error: 'slow_down' }, { status: 429 }), '429'],
    [Response.json({}), 'lacks tokens'],
    [Response.json({ message: 'Forbidden' }, { status: 403 }), 'is not valid'],
    [new Response('<h1>Welcome to the hotel network</h1>'), 'is not valid'],
  ];
  for (const [answer, problem] of answers) {
    server.mockReturnValue(answer);
    await expect(session.renewTokens(old.token)).rejects.toThrow(problem);
  }
  expect(await session.readStoredTokens()).toEqual(old);
});

test('revokes renewed tokens if the shopper has signed out during the renewal', async () => {
  const { session, device } = await createPhone(tokens('old'));
  // The sign-out happens while the renewal waits for its response. Only the first request gets
  // this answer, and the later ones, which revoke the new tokens, get an empty success.
  server.mockImplementationOnce(async () => {
    await deleteTokens(device);
    return tokenResponse(tokens('new'));
  });
  server.mockImplementation(() => new Response());
  expect(await session.renewTokens()).toBe(false);
  expect(await session.readStoredTokens()).toBeUndefined();
  // The first call is the renewal itself, so it is skipped.
  const revoked = server.mock.calls.slice(1).map(([, { token_type_hint, token }]) => [token_type_hint, token]);
  expect(revoked).toEqual([
    ['access_token', expect.stringMatching(/^ey/)],
    ['refresh_token', 'new refresh'],
  ]);
});

test('reads the shopper’s data from the claims of a token', async () => {
  const claims = {
    'signInNames.emailAddress': 'Ana@Shop.example',
    given_name: 'Ana',
    country: 'CO',
    extension_accountids: '[7, 8, ]',
    newUser: 'true',
  };
  // The list loses its brackets and its blank last entry, but ` 8` keeps its space. The text
  // `'true'` doesn't make `newUser` true, and `fullName` has no trailing space without a family
  // name.
  expect(readClaims(jwt(claims))).toEqual({
    sub: 'ana',
    email: 'Ana@Shop.example',
    phone: undefined,
    givenName: 'Ana',
    familyName: undefined,
    fullName: 'Ana',
    country: 'CO',
    accountIds: ['7', ' 8'],
    newUser: false,
  });
  // A text that isn't a JWT yields empty values instead of an error.
  expect(readClaims('no token')).toMatchObject({ sub: '', accountIds: [], fullName: '' });
});
