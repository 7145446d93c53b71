/*
 * Plays whole sign-in journeys in a test app: leaving for the authorization server, coming back
 * with a code or an error, and exchanging the code for tokens. When `createShopper` resolves, the
 * first journey has already left for the server, so many tests only need `returnWith`. That helper
 * takes the `state` from the first journey's URL, stores the response under it and then starts the
 * exchange, as the app does after a restart. The helpers share one app with its stores, and
 * `server` answers with the same tokens unless a test replaces its behaviour.
 */
import { UnsecuredJWT } from 'jose';
import { afterEach, expect, test, vi } from 'vitest';
import { failedResult } from '../../engine/actions/response';
import { delay } from '../../platform/timeLimits';
import { testApp } from '../testing';
import { finishEarlierSignInOrOpenJourney } from './journey';
import { startExchangeAfterReturnFromSignIn } from './journeyReturn';
import { storeJourneyResponse } from './storedJourney';

type Parameters = Readonly<Record<string, string>>;

/**
 * Creates a shopper in the US who has started a journey. At the authorization server, the account belongs to `country`.
 */
async function createShopper(parameters: Parameters, country = 'US') {
  const app = await testApp();
  // An invalid entry must not prevent the sign-in.
  const journeys = { new: 'sign_up_', onboarding: null };
  app.sections.readAfterDueRefresh.mockResolvedValue({ tenant: 'shop', client_id: 'app', journeys });
  const exp = Math.trunc(Date.now() / 1000) + 3600;
  // The country of the account is a claim in the access token. With 'CO' it differs from the
  // shopper's US, and the sign-in fails although the server has issued tokens.
  const access_token = new UnsecuredJWT({ sub: 'ana', country, exp }).encode();
  // The parameters are unused here, but their types let the tests read the posted `body` from
  // `server.mock.calls`.
  const server = vi.fn(async (_: string, __: { body: URLSearchParams }) =>
    Response.json({ access_token, refresh_token: 'refresh', id_token: 'id' }),
  );
  vi.stubGlobal('fetch', server);
  app.navigation.openPageUnlessJustOpened({ path: '/cart', address: '/cart', parameters: {} });
  const startJourney = () =>
    finishEarlierSignInOrOpenJourney({ parameters: { journey: 'sign_in_', ...parameters } }, app);
  /** The browser doesn't keep the page in memory, so the app starts again after the journey. */
  const startJourneyWithReload = async () => {
    // A visit that never resolves stands for a page that the browser has discarded: the code after
    // the visit doesn't run. For the same reason, the journey can't be awaited here.
    app.device.visitSite.mockReturnValueOnce(new Promise(() => {}));
    void startJourney();
    const calls = app.device.visitSite.mock.calls.length;
    // Earlier journeys may have left calls in the mock, so this waits for one more than there
    // were.
    await vi.waitFor(() => expect(app.device.visitSite.mock.calls.length).toBeGreaterThan(calls));
    // The abandoned journey never finishes, so the flag is cleared by hand, as it would be in a
    // newly started app.
    app.lifecycle.isSigningIn = false;
    return new URL(app.device.visitSite.mock.lastCall?.[0] ?? '');
  };
  const journeyUrl = await startJourneyWithReload();
  return {
    app,
    server,
    startJourney,
    startJourneyWithReload,
    journeyUrl,
    async returnWith(response: string) {
      // This stays the `state` of the first journey, even if a test has started another one since.
      const state = journeyUrl.searchParams.get('state');
      await storeJourneyResponse(new URL(`https://shop.example/oauth/redirect?${response}&state=${state}`), app);
      const returned = startExchangeAfterReturnFromSignIn(app);
      // Without a journey to finish, `returned` is undefined and is passed on. Otherwise the
      // exchange is still running, so its result is awaited.
      return returned && { journey: returned.journey, result: await returned.result };
    },
  };
}

afterEach(() => void vi.unstubAllGlobals());

test('ends the journey in a page that the browser has kept in memory, whose tab storage is outdated', async () => {
  const { app, returnWith } = await createShopper({});
  // From here on, nothing new reaches the tab storage, so the return can't depend on what
  // `returnWith` would write there.
  vi.spyOn(app.device.tabStore, 'write').mockImplementation(() => {});
  expect(await returnWith('code=c')).toMatchObject({ journey: { name: 'sign_in_US' } });
});

test('starts the journey after the browser’s history was updated', async () => {
  const { app, startJourney } = await createShopper({});
  const steps: string[] = [];
  // The update takes 50 ms. If the journey didn't wait for it, the steps would be 'left' and then
  // 'arrived'.
  app.navigation.historyUpdate = delay(50).then(() => void steps.push('arrived'));
  // `push` returns the new length of the list, so the visit resolves to true.
  app.device.visitSite.mockImplementationOnce(async () => steps.push('left') > 0);
  await startJourney();
  expect(steps).toEqual(['arrived', 'left']);
});

test('adds the page’s parameters to the sign-in URL, but no parameters of the protocol', async () => {
  // The prefix `additional-` is removed in the URL. The expected parameters below show that
  // `redirect_uri` and `ui_locales` keep the app's own values, that `request_uri` is dropped, and
  // that a name containing `&` and `#` stays one name instead of adding a second `scope`.
  const { journeyUrl } = await createShopper({
    'additional-prevent-zone': '1',
    'additional-redirect_uri': 'https://evil.example',
    'additional-request_uri': 'https://evil.example',
    'additional-a&scope=all#': '&b',
    'additional-ui_locales': 'xx',
    prompt_values: 'login,consent',
  });
  expect(journeyUrl.origin + journeyUrl.pathname).toBe('https://login.example/shop/sign_in_US/oauth2/v2.0/authorize');
  // Compares the raw text, because `searchParams` decodes both `%20` and `+` to a space and would
  // hide the difference.
  expect(journeyUrl.search).toContain('scope=openid%20profile%20offline_access%20app&');
  expect(Object.fromEntries(journeyUrl.searchParams)).toEqual({
    response_type: 'code',
    client_id: 'app',
    redirect_uri: 'https://shop.example/oauth/redirect',
    scope: 'openid profile offline_access app',
    state: expect.stringMatching(/^[A-Za-z\d]{25}$/),
    'prevent-zone': '1',
    'a&scope=all#': '&b',
    ui_locales: 'en-US',
    isWebview: '1',
    prompt: 'login,consent',
  });
});

test('exchanges the code for tokens, once', async () => {
  const { app, server, returnWith } = await createShopper({ redirectPath: '/orders', 'additional-plan': 'b' });
  const returned = await returnWith('code=c0de');
  // `path` is the page on which the journey started, whereas `goTo` comes from `redirectPath`.
  expect(returned).toMatchObject({
    journey: { path: '/cart' },
    result: { goTo: '/orders', outcome: 'done' },
  });
  expect(await app.session.readStoredTokens()).toMatchObject({
    tokenJourney: 'sign_in_US',
    tokenId: 'id',
    refreshToken: 'refresh',
  });
  // The page's additional parameter also goes into the token request, again without its prefix:
  // `additional-plan` becomes `plan`.
  expect(Object.fromEntries(server.mock.calls[0]?.[1].body ?? [])).toMatchObject({
    grant_type: 'authorization_code',
    code: 'c0de',
    redirect_uri: 'https://shop.example/oauth/redirect',
    plan: 'b',
  });
  // The first return has used up the journey, so the same response starts no second exchange and
  // the server still has one call.
  expect(await returnWith('code=c0de')).toBeUndefined();
  expect(server).toHaveBeenCalledTimes(1);
});

const again = { journey: 'sign_in_', skeleton: 'spinner', redirectPath: '/orders' };

// `posted` lists the actions that must run on the page after the return, in order. An empty list
// means that the shopper simply stays where they are.
test.each<[what: string, response: string, country: string, parameters: Parameters, posted: object[]]>([
  ['that was cancelled', 'error=cancel&error_description=referral:x', 'US', {}, []],
  [
    'that refers to another journey',
    'error=new&error_description=referral:x',
    'US',
    { 'additional-a': 'b' },
    [{ action: 'action:open_oauth_journey', parameters: { ...again, journey: 'sign_up_', 'additional-a': 'b' } }],
  ],
  [
    'with an account of another country, if there is a page for that',
    'code=c',
    'CO',
    { countryErrorFallbackPath: '/country', countryErrorFallbackAlert: '{}' },
    [{ action: '/country', type: 'navigation', parameters: { skeleton: 'spinner' } }],
  ],
  [
    'with an account of another country, if there is an alert for that',
    'code=c',
    'CO',
    { countryErrorFallbackAlert: '{}' },
    [{ action: 'action:show_custom_alert', parameters: { alertPayload: '{}' } }],
  ],
  [
    'with an account of another country',
    'code=c',
    'CO',
    {},
    [{ action: 'action:open_oauth_journey', parameters: { ...again, 'additional-prevent-zone': '1' } }],
  ],
  ['with an account of another country, for the second time', 'code=c', 'CO', { 'additional-prevent-zone': '1' }, []],
  ['that the shopper has declined', 'error=access_denied', 'US', {}, []],
])('doesn’t sign in after a journey %s', async (_, response, country, parameters, posted) => {
  const { app, returnWith } = await createShopper({ redirectPath: '/orders', ...parameters }, country);
  expect((await returnWith(response))?.result).toEqual(failedResult);
  expect(await app.session.isSignedIn()).toBe(false);
  // Comparing the whole list also shows that no further action ran, while `objectContaining`
  // ignores additional fields of an action.
  expect(app.runOnPage.mock.calls.map(([action]) => action)).toEqual(
    posted.map((action) => expect.objectContaining(action)),
  );
});

test('sends analytics data to the authorization server only if the shopper allows tracking', async () => {
  const { app, startJourneyWithReload, returnWith, journeyUrl } = await createShopper({});
  expect(journeyUrl.searchParams.has('referral')).toBe(false);
  await returnWith('code=c');
  // The permission is written after the first return, so the second journey starts with tracking
  // allowed and a signed-in shopper. `77` and the token's `sub` then give `77_ana`, and the hint
  // is the stored id token.
  app.device.store.write('persistent:track_permission', 'enabled');
  app.device.store.write('poc_id', '77');
  expect(Object.fromEntries((await startJourneyWithReload()).searchParams)).toMatchObject({
    referral: '/cart',
    ajs_trait_unique_user_id: 'ana',
    ajs_uid: '77_ana',
    id_token_hint: 'id',
  });
});

test('reports a failed token request without the code', async () => {
  const { app, server, returnWith } = await createShopper({});
  // The message contains the code in its query. The expected report ends before the `?`.
  server.mockRejectedValue(new TypeError('Failed to fetch https://login.example/token?code=c0de'));
  expect((await returnWith('code=c0de'))?.result).toMatchObject({ outcome: 'unreached' });
  const reports = app.report.mock.calls.map(String);
  // On a list, `toContain` compares whole strings, so the double space after "on" is part of the
  // expected text.
  expect(reports).toContain(
    'Error: Error on  journey sign_in_US TypeError: Failed to fetch https://login.example/token',
  );
  expect(reports.join()).not.toContain('c0de');
});

test('fails if the authorization server refuses the sign-in', async () => {
  const { returnWith } = await createShopper({});
  expect((await returnWith('error=invalid_scope'))?.result).toMatchObject({ outcome: 'unanswered' });
});

test('a signed-in shopper who returns without a response stays signed in, and gets new tokens soon', async () => {
  const { app, startJourney, returnWith } = await createShopper({});
  await returnWith('code=c');
  // Unlike in `startJourneyWithReload`, the visit isn't held back here, so the journey continues
  // in the same page and finds no response.
  expect(await startJourney()).toMatchObject({ outcome: 'refused' });
  expect(app.runOnPage.mock.calls).toEqual([[{ action: 'action:reload_page', type: 'get', parameters: {} }]]);
  expect(await app.session.isSignedIn()).toBe(true);
  expect(app.device.store.read('pending_refresh_token')).toBe('true');
});

test('resets the pages in memory after the sign-in, and starts one journey for two taps', async () => {
  const { app, startJourney, server } = await createShopper({ redirectPath: '/orders' });
  const [before] = app.navigation.pagesInStack;
  // Clearing the mock forgets the visit made by `createShopper`, so that the count below starts at
  // zero. The new implementation stores the response before the visit resolves, as if the shopper
  // had signed in meanwhile.
  app.device.visitSite.mockClear().mockImplementationOnce(async (address) => {
    const state = new URL(address).searchParams.get('state');
    await storeJourneyResponse(new URL(`https://shop.example/oauth/redirect?code=c&state=${state}`), app);
    return true;
  });
  // Both calls start before either has finished, so the second one meets a journey that is already
  // under way.
  await Promise.all([startJourney(), startJourney()]);
  expect([app.device.visitSite.mock.calls.length, server.mock.calls.length]).toEqual([1, 1]);
  await expect.poll(app.paths).toEqual(['/cart', '/orders']);
  // The path `/cart` is still in the stack, but a new id shows that the page itself was replaced.
  expect(app.navigation.pagesInStack[0]?.id).not.toBe(before?.id);
});

test('doesn’t open the sign-in if the shopper has opened another page in the meantime', async () => {
  const { app, startJourney } = await createShopper({});
  app.device.visitSite.mockClear();
  // Not awaited yet, so that the other page opens before the journey gets as far as visiting the
  // server.
  const starting = startJourney();
  app.navigation.openPageUnlessJustOpened({ path: '/home', address: '/home', parameters: {} });
  await starting;
  expect(app.device.visitSite).not.toHaveBeenCalled();
});
