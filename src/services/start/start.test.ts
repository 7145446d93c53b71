/*
 * Checks which page the app chooses first, when it replaces that page later, and which lifecycle
 * events it reports. The tests build an app with `appWith`, whose stored settings drive the
 * choice, and call the start functions directly. The outcome shows in the returned values and in
 * the recorded calls of `runOnPage`, `track` and the backend. Timers and dates are simulated, so a
 * test must advance the clock to end a delay.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type ActionResult, emptyResult, unansweredResult } from '../../engine/actions/response';
import type { BackendCall } from '../../network/network';
import { clearSettings } from '../session/signOut';
import { testApp } from '../testing';
import { AppLifecycle } from './appLifecycle';
import {
  reportAppLeftUnlessSigningIn,
  reportAppOpenedOnNewVisit,
  reportInstallOrUpdateAndOpening,
} from './lifecycleEvents';
import { loadFirstPath } from './loadFirstPath';
import { fetchDeliveryAddress, skipDeliveryAddressChecksBriefly } from './onboarding';
import { chooseFirstPagePathForShopper, replaceOnlyPageIfWrong } from './startRoute';

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] }));
afterEach(() => void vi.useRealTimers());

const routes = {
  public_route: '/welcome',
  private_route: '/home',
  onboarding_route: '/address',
  config_route: '/choose',
};
const supported = { supported_languages: '["en-US"]', supported_countries: '["US"]' };

async function appWith(settings: Readonly<Record<string, string>>, isSignedIn = false) {
  const app = await testApp();
  // Later entries win, so a test can override a route or a supported list. `routes` also replaces
  // the defaults of `testApp`, where the public and the private route are both '/home' and
  // couldn't be told apart.
  for (const [key, text] of Object.entries({ ...routes, ...supported, ...settings })) app.device.store.write(key, text);
  vi.spyOn(app.session, 'isSignedIn').mockResolvedValue(isSignedIn);
  return app;
}

// The order of the checks decides the mixed cases. The locale comes first, so an empty country
// list leads to '/choose' despite `bypass_onboarding`. `bypass_login` is read before the stored
// address, so a shopper with address '7' still gets '/address'. Languages must match in case,
// unlike 'TRUE'.
test.each<[who: string, settings: Readonly<Record<string, string>>, isSignedIn: boolean, route: string]>([
  ['a shopper who isn’t signed in', {}, false, '/welcome'],
  ['a signed-in shopper with an address', { 'x-address-id': '7' }, true, '/home'],
  ['a signed-in shopper without an address', {}, true, '/address'],
  ['a guest', { bypass_onboarding: 'TRUE' }, false, '/home'],
  ['a guest who still has to enter an address', { bypass_login: 'true', 'x-address-id': '7' }, true, '/address'],
  [
    'a shopper with an unsupported language',
    { supported_languages: '["en-us"]', 'x-address-id': '7' },
    true,
    '/choose',
  ],
  ['a shopper in an unsupported country', { supported_countries: '[]', bypass_onboarding: 'true' }, false, '/choose'],
])('%s starts on the right page', async (_, settings, isSignedIn, route) => {
  expect(await chooseFirstPagePathForShopper(await appWith(settings, isSignedIn))).toBe(route);
});

test('loads the configuration first if the path of the home page is missing', async () => {
  const app = await appWith({ private_route: '', bypass_onboarding: 'true' });
  // The path arrives only as a side effect of the request, so the test passes only if the home
  // page is read after loading.
  app.network.request.mockImplementation(async () => {
    app.device.store.write('private_route', '/home');
    return emptyResult;
  });
  expect(await loadFirstPath(app)).toBe('/home');
});

test('waits five seconds for the shopper’s address, and only once', async () => {
  const app = await appWith({ onboarding_validation_route: '/offer' }, true);
  const silent = ({ timeoutMs }: BackendCall) =>
    new Promise<ActionResult>((resolve) => setTimeout(resolve, timeoutMs, unansweredResult));
  app.network.request.mockImplementation(silent);
  const route = chooseFirstPagePathForShopper(app);
  await vi.advanceTimersByTimeAsync(5000);
  expect(await route).toBe('/address');
  // An address check is shared for 30 seconds and only 5 have passed, so this choice reuses the
  // first one.
  expect(await chooseFirstPagePathForShopper(app)).toBe('/address');
  expect(app.backendRequests()).toHaveLength(1);

  // After a slow sign-in, the shopper doesn't wait for the address, too.
  void fetchDeliveryAddress(app);
  // This must follow the fetch, which shares its own pending check. The resolved check takes its
  // place, so the next choice ends although the clock stands still.
  skipDeliveryAddressChecksBriefly(app);
  expect(await chooseFirstPagePathForShopper(app)).toBe('/address');
  expect(app.backendRequests()).toHaveLength(2);
});

test.each<[where: string, pages: string[], isSignedIn: boolean, replacement: string | undefined]>([
  ['on the public first page, and is signed in by now', ['/welcome'], true, '/home'],
  ['on the public first page, and isn’t signed in', ['/welcome'], false, undefined],
  ['on another page', ['/offer'], true, undefined],
  ['on the page for choosing the language', ['/choose'], true, undefined],
  ['on a page over the public first page', ['/welcome', '/offer'], true, undefined],
])('replaces only a wrong first page for a shopper who is %s', async (_, pages, isSignedIn, replacement) => {
  const app = await appWith({ 'x-address-id': '7' }, isSignedIn);
  for (const path of pages) app.navigation.openPageUnlessJustOpened({ path, address: path, parameters: {} });
  expect(await replaceOnlyPageIfWrong(app)).toBe(replacement !== undefined);
  // Without a replacement there is no last call, so both sides are undefined.
  expect(app.runOnPage.mock.lastCall?.[0].action).toBe(replacement);
});

test('replaces a first page that has no route any more, even in a shop without onboarding', async () => {
  // The onboarding path equals the entrance here, so leading the shopper to '/welcome' doesn't
  // count as interrupting them for an address.
  const app = await appWith({ onboarding_route: '/welcome' });
  app.navigation.openPageUnlessJustOpened({ path: '/former', address: '/former', parameters: {} });
  expect(await replaceOnlyPageIfWrong(app, '/former')).toBe(true);
  expect(app.runOnPage.mock.lastCall?.[0].action).toBe('/welcome');
});

test('doesn’t replace the page while the configuration is loaded again after a sign-out', async () => {
  const app = await appWith({});
  app.navigation.openPageUnlessJustOpened({ path: '/home', address: '/home', parameters: {} });
  clearSettings(app.device.store);
  // Passing '/home' makes it count as opened by the app, so only the missing routes keep it in
  // place.
  await replaceOnlyPageIfWrong(app, '/home');
  expect(app.runOnPage).not.toHaveBeenCalled();
});

test('reports each lifecycle event once, and none for a permission dialog', async () => {
  const app = await appWith({});
  const { lifecycle, device, track } = app;
  const later = () => vi.advanceTimersByTimeAsync(1001);
  // No service may receive events yet.
  await reportInstallOrUpdateAndOpening({ ...app, lifecycle: new AppLifecycle() });
  app.sections.readAfterDueRefresh.mockResolvedValue({ shouldTrackAllEvents: true });
  for (let times = 0; times < 2; times++) await reportInstallOrUpdateAndOpening(app);
  reportAppLeftUnlessSigningIn(app);
  await later();
  reportAppLeftUnlessSigningIn(app);
  await later();
  // The dialog fails on purpose: the second 'App Opened' is still expected afterwards.
  await lifecycle.markAskingPermissionDuring(() => Promise.reject(new Error('No'))).catch(() => {});
  reportAppOpenedOnNewVisit(app);
  await later();
  reportAppOpenedOnNewVisit(app);
  await later();
  device.isOnline.mockReturnValue(false);
  reportAppLeftUnlessSigningIn(app);
  expect(track.mock.calls.map(([event]) => event)).toEqual([
    'App Installed',
    'App Opened',
    'App Backgrounded',
    'App Opened',
  ]);
  // A stored version other than the current 1.6.4 turns the next report into an update. No further
  // 'App Opened' may follow it.
  device.store.write('persistent:app_version', '1.0.0');
  await reportInstallOrUpdateAndOpening(app);
  expect(track.mock.lastCall?.[0]).toBe('App Updated');
  expect(track.mock.calls[1]?.[1]).toEqual({
    os: 'android',
    media_source: 'organic',
    referrer: '/',
    app_version: '1.6.4',
  });
});
