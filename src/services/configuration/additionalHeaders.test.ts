/*
 * Checks the headers that are added to backend requests by calling the same getter that creates
 * them for the app. `createPhone` builds this getter over a test device and a set of sections that
 * a test can change later, and its `token` picks the device token out of the complete headers.
 * Tokens are signed with a key pair generated for this run, and `claimsOf` verifies them with its
 * public half. The clock stands at 0 until a test moves it, so expiry times are plain numbers of
 * seconds.
 */
import { createPublicKey, generateKeyPairSync } from 'node:crypto';
import { jwtVerify } from 'jose';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { testDevice } from '../../platform/testing';
import type { JsonMap } from '../../records/codecs';
import { storeConsentAnswers, storeTrackingAnswer } from '../consent/permissions';
import { createDeviceAndAnalyticsHeaderGetter } from './additionalHeaders';
import type { SectionName } from './sections';

const { privateKey } = generateKeyPairSync('rsa', { modulusLength: 2048 });
const pem = (type: 'pkcs1' | 'pkcs8') => String(privateKey.export({ type, format: 'pem' }));
const security = {
  enable: true,
  device_certificate: pem('pkcs8'),
  expiration_time_in_seconds: 600,
  key_identification: 'shop',
  min_version: '1.6',
};

function createPhone(initialSections: Partial<Record<SectionName, JsonMap>>) {
  // The getter looks up sections in this copy at each call, so a test can replace one between two
  // requests.
  const sections = { ...initialSections };
  const report = vi.fn();
  const device = testDevice({ 'persistent:installation_id': 'phone', 'persistent:country': 'CO' });
  const headers = createDeviceAndAnalyticsHeaderGetter({
    sections: {
      readNowAndRefreshIfOutdated: (name) => sections[name] ?? {},
      // An empty section requires no token, so the early signing when the getter is created does
      // nothing here. Tokens are signed only when `headers()` is called.
      readAfterDueRefresh: async () => ({}),
    },
    device,
    developerChoice: { serviceId: 'mine' },
    report,
  });
  return {
    sections,
    headers,
    report,
    device,
    store: device.store,
    token: async () => (await headers())['x-device-token'],
  };
}

const claimsOf = (token = '') => jwtVerify(token, createPublicKey(privateKey), { currentDate: new Date(0) });

// Only `Date` is faked. Real timers keep running, so asynchronous signing can finish.
beforeEach(() => void vi.useFakeTimers({ now: 0, toFake: ['Date'] }));
afterEach(() => void vi.useRealTimers());

// With the clock at 0, `exp` is 0 + 600. The override for Android wins over the general one, and
// "moon" is no claim, so the subject stays the installation's id.
test.each([
  ['in the PKCS #8 format', security, 'phone'],
  ['in the PKCS #1 format', { ...security, device_certificate: `\n${pem('pkcs1')}\n` }, 'phone'],
  [
    'for another subject',
    { ...security, sub_override: 'os', sub_override_android: 'package_name' },
    'com.xqt.mavo.zuvo',
  ],
  ['for an unknown subject', { ...security, sub_override: 'moon' }, 'phone'],
])('signs a token with a key %s', async (_, section, sub) => {
  const { payload, protectedHeader } = await claimsOf(await createPhone({ security: section }).token());
  expect(payload).toMatchObject({ sub, exp: 600, app_version: '1.6.4' });
  expect(protectedHeader).toEqual({ alg: 'RS256', typ: 'JWT', kid: 'shop' });
});

// Version parts are compared as numbers: 1.6.4 is older than 1.10.0 because 6 < 10, though a text
// comparison would say the opposite. Both calls share the stored failure of a broken key, but a
// wrong type fails before anything is stored, so each call reports it. The number of reports is
// therefore a minimum.
test.each([
  ['is turned off', { enable: 'true' }, 0],
  ['is for newer apps', { min_version: '1.10.0' }, 0],
  ['has no key', { device_certificate: '' }, 0],
  ['has no expiration time', { expiration_time_in_seconds: 0 }, 0],
  ['has a broken key', { device_certificate: 'secret' }, 1],
  ['has a value of a wrong type', { min_version: [2] }, 1],
])('creates no device token, and throws no error, if the section %s', async (_, change, reports) => {
  const { token, report } = createPhone({ security: { ...security, ...change } });
  expect(await Promise.all([token(), token()])).toEqual([undefined, undefined]);
  expect(report.mock.calls.length).toBeGreaterThanOrEqual(reports);
  expect(String(report.mock.calls)).not.toContain('secret');
});

test('uses a device token until two minutes after its expiry, or until its subject changes', async () => {
  const { sections, token } = createPhone({ security });
  const [first, second] = await Promise.all([token(), token()]);
  expect(second).toBe(first);
  // A token signed now would expire at 719 + 600 = 1319 instead of 600, so an equal text proves
  // the reuse.
  vi.setSystemTime(719_000);
  expect(await token()).toBe(first);
  // The lifetime of 600 seconds and the grace of 120 seconds end exactly here.
  vi.setSystemTime(720_000);
  const next = await token();
  expect(next).not.toBe(first);
  sections.security = { ...security, sub_override: 'os' };
  expect(await token()).not.toBe(next);
});

test('sends the shopper’s consent for each purpose', async () => {
  const { headers, store } = createPhone({
    analytics: { sendContext: true },
    privacy_config: { categories: { ads: 'C1', map: 'C2' }, supported_countries: ['co'] },
  });
  const context = { 'x-analytics-context': btoa('{}'), 'x-service-id': 'mine' };
  expect(await headers()).toEqual({ ...context, 'track-ads': 'false', 'track-map': 'false' });
  storeTrackingAnswer(store, 'enabled');
  // Category C1 still has no answer, so only the header for "map" changes. The context stays empty
  // because "targeting" is not among the categories.
  storeConsentAnswers(store, { C2: 1 });
  expect(await headers()).toEqual({ ...context, 'track-ads': 'false', 'track-map': 'true' });
});

test('creates the analytics context only once, because a closing app has no time for it', async () => {
  const { headers, store, device } = createPhone({
    analytics: { sendContext: true },
    privacy_config: { categories: { targeting: 'C4' }, supported_countries: ['co'] },
  });
  storeTrackingAnswer(store, 'enabled');
  storeConsentAnswers(store, { C4: 1 });
  const { 'x-analytics-context': context = '' } = await headers();
  expect(atob(context)).toContain('14.0.0');
  // This promise never settles, so the next call would hang if it created the context again.
  device.systemVersion.mockReturnValue(new Promise(() => {}));
  expect(await headers()).toMatchObject({ 'x-analytics-context': context });
  // Consent is checked before the stored context is used, so a withdrawal takes effect at the next
  // request.
  storeConsentAnswers(store, { C4: 0 });
  expect(await headers()).toMatchObject({ 'x-analytics-context': btoa('{}') });
});
