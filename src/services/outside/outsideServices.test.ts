/*
 * Runs the real outside services against a fake `fetch` and checks which messages reach which
 * service. `createShopper` sets up the shop's settings and the consent answers; a test then queues
 * events or identifies the shopper, flushes the queues, and looks at `sent` for accepted calls or
 * at `respond` for requests. Both are shared by all tests and reset before each one. The flush
 * matters because a few waiting messages would otherwise stay queued until a timer of 30 seconds
 * ends.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { JsonMap } from '../../records/codecs';
import { storeConsentAnswers, storeTrackingAnswer } from '../consent/permissions';
import { saveTokensAndShopperId } from '../session/tokens';
import { testApp } from '../testing';
import { Incidents } from './incidents';
import { createOutsideServicesLoader } from './lazyOutsideServices';
import { OutsideServices } from './outsideServices';
import { readTraits } from './traits';

/**
 * The accepted calls in the order of their responses, one entry per call even if a request carried
 * several. Refused calls are missing here, so a test that must prove silence checks `respond`
 * instead.
 */
const sent: { service: string; operation: string; [argument: string]: unknown }[] = [];
const respond = vi.fn(async (_: string): Promise<Response> => Response.json({}));

beforeEach(() => {
  sent.length = 0;
  // Tests that set no response of their own rely on the empty JSON response being back after this
  // reset.
  respond.mockReset();
  vi.stubGlobal('location', { origin: 'https://shop.example' });
  vi.stubGlobal('fetch', async (address: string, { body }: { body: string }) => {
    const response = await respond(address);
    const service = address.split('/').slice(3).join('/');
    // Monitoring messages have no `calls`, so the whole body is recorded, still as text, under the
    // made-up operation "telemetry".
    const { calls = [{ operation: 'telemetry', body }] } = JSON.parse(body);
    if (response.ok) sent.push(...calls.map((call: JsonMap) => ({ service, ...call })));
    return response;
  });
});
afterEach(() => void vi.unstubAllGlobals());

/**
 * The name of the setting that holds the key is chosen per service. Every service section gets all
 * these names, because a service without both an endpoint and a key sends nothing.
 */
const keys = { write_key: 'a', apiKey: 'b', devKey: 'c', api_key: 'd' };
/**
 * The category ids must match those in `allow`, which stores the answers for C4 and C2.
 */
const privacy = { supported_countries: ['us'], categories: { targeting: 'C4', performance: 'C2' } };

/** Creates a shopper, and outside services with these sections. */
async function createShopper(ownSections: Readonly<Record<string, JsonMap>>, isAllowed: boolean) {
  const app = await testApp();
  const sections: Record<string, JsonMap> = { privacy_config: { ...privacy, ...ownSections.privacy_config } };
  for (const name of ['analytics', 'notification', 'marketing_analytics', 'fraud_detection', 'monitoring']) {
    // Later spreads win: a test's settings for one section replace those for `all`, which replace
    // the defaults.
    sections[name] = { ...keys, endpoint: `https://others.example/${name}`, ...ownSections.all, ...ownSections[name] };
  }
  app.sections.readAfterDueRefresh.mockImplementation(async (name?: string) => sections[name ?? ''] ?? {});
  app.sections.readNowAndRefreshIfOutdated.mockImplementation((name?: string) => sections[name ?? ''] ?? {});
  const allow = (isOn: boolean) => {
    // Tracking stays enabled even when `isOn` is false, so the answers for the two categories
    // alone decide what is allowed.
    storeTrackingAnswer(app.device.store, 'enabled');
    storeConsentAnswers(app.device.store, { C4: isOn ? 1 : 0, C2: isOn ? 1 : 0 });
  };
  allow(isAllowed);
  const incidents = new Incidents();
  const openPage = vi.fn();
  const services = new OutsideServices({ ...app, openPage }, incidents);
  return { app, services, incidents, allow, openPage };
}

const jwt = (claims: object) => `x.${btoa(JSON.stringify(claims))}.x`;

async function signIn({ device }: Awaited<ReturnType<typeof testApp>>, sub = 'u1'): Promise<void> {
  const token = jwt({ sub, email: 'alex@shop.example', given_name: 'Alex', country: 'US' });
  await saveTokensAndShopperId(device, {
    token,
    tokenType: 'Bearer',
    refreshToken: 'r',
    tokenJourney: 'j',
    tokenId: token,
  });
}

/**
 * The services that have received these operations. The list is sorted, because the order of their requests may vary.
 */
const receiversOf = (...operations: readonly string[]) =>
  sent
    .filter(({ operation }) => operations.includes(operation))
    .map(({ service }) => service)
    .sort();
/**
 * The services call the same event by different operation names. Each service uses one of them per
 * ordinary event, so `receiversOf(...events)` lists a service once for each event it got.
 */
const events = ['track', 'logCustomEvent', 'logEvent'];
const allServices = ['analytics', 'marketing_analytics', 'notification'];

// The columns after the title are the settings of all services, the consent, and whether the event
// is forced. `allServices.slice(1)` is the list without analytics, which gets the event that needs
// no consent only if it is forced. The last row shows that the deny list outweighs both forcing
// and `shouldTrackAllEvents`.
test.each([
  ['with consent', { track: true }, true, false, allServices],
  ['without consent', { track: true }, false, false, []],
  ['that the shop has turned off', { track: false }, true, false, []],
  ['that is forced, although the shop has turned events off', { track: false }, true, true, ['analytics']],
  ['that is forced and needs no consent', { shouldTrackAllEvents: true }, false, true, allServices],
  ['that needs no consent', { shouldTrackAllEvents: true }, false, false, allServices.slice(1)],
  ['in the list of events that need consent', { shouldTrackAllEvents: true, trackDenyList: ['Sale'] }, false, true, []],
])('sends an event %s only to the services that may receive it', async (_, all, isAllowed, isForced, expected) => {
  const { services } = await createShopper({ all }, isAllowed);
  await services.queueEventForAllowedServices('Sale', { total: 2 }, { evenIfTurnedOff: isForced });
  await services.sendAllowedMessagesAndDropOthers();
  expect(receiversOf(...events)).toEqual(expected);
});

test('doesn’t send a waiting event after the consent was withdrawn', async () => {
  const { services, allow } = await createShopper({ all: { track: true } }, true);
  await services.queueEventForAllowedServices('Sale', { total: 2 });
  // The event passed its first check when it was queued. The outbox asks again just before
  // sending, finds the consent gone and drops the event.
  allow(false);
  await services.sendAllowedMessagesAndDropOthers();
  expect(respond).not.toHaveBeenCalled();
});

test('sends an event again to a service that has failed, without delaying the others', async () => {
  const { services, app } = await createShopper({ all: { track: true } }, true);
  respond.mockImplementation(
    async (address) => new Response('{}', { status: address.includes('/analytics') ? 503 : 200 }),
  );
  await services.queueEventForAllowedServices('Sale', { total: 2 });
  await services.sendAllowedMessagesAndDropOthers();
  // The status 503 puts the event back in the queue, so this second attempt fails too. It must not
  // cause a second report, and the other services must not get the event twice.
  await services.sendAllowedMessagesAndDropOthers();
  expect(receiversOf(...events)).toEqual(allServices.slice(1));
  expect(app.report).toHaveBeenCalledOnce();
  respond.mockImplementation(async () => Response.json({}));
  await services.sendAllowedMessagesAndDropOthers();
  // Nothing is left to send by now. A repeated event would add "analytics" to the list a second
  // time.
  await services.sendAllowedMessagesAndDropOthers();
  expect(receiversOf(...events)).toEqual(allServices);
});

test('sends the latest events to all services when the app closes, even if some are slow', async () => {
  const { services } = await createShopper({ all: { track: true } }, true);
  respond.mockImplementation(() => new Promise(() => {}));
  void services.queueEventForAllowedServices('Sale', { total: 2 });
  // Awaiting this would hang, because no request ever gets a response. The check below polls until
  // all three requests have begun.
  void services.sendAllowedMessagesAndDropOthers();
  const requestedServices = () =>
    respond.mock.calls.map(([address]) => address.replace('https://others.example/', '')).sort();
  await expect.poll(requestedServices).toEqual(allServices);
});

test('sends many events with few requests', async () => {
  const { services } = await createShopper({ analytics: { track: true } }, true);
  for (let count = 0; count < 50; count++) void services.queueEventForAllowedServices('Sale', { count });
  await services.sendAllowedMessagesAndDropOthers();
  expect(sent.map(({ properties }) => properties)).toEqual(Array.from({ length: 50 }, (_, count) => ({ count })));
  // Full batches of three would need 17 requests for 50 events. Fewer than five are enough because
  // events that are added during a request wait and then leave together.
  expect(respond.mock.calls.length).toBeLessThan(5);
});

test.each([
  ['OK', 200],
  ['<h1>Welcome</h1>', 200],
  ['{}', 401],
])('doesn’t repeat a message after the response "%s" with the status %i', async (body, status) => {
  const { services, app, incidents } = await createShopper({ all: { track: true } }, true);
  // Reported errors become monitoring messages, as they would in the app. The monitoring ignores
  // its own latest error, or else each refused error message would create the next one.
  app.report.mockImplementation(incidents.recordError);
  respond.mockImplementation(async () => new Response(body, { status }));
  await services.startOrStopServicesByConsent();
  await services.identifyOrForgetUser();
  await services.queueEventForAllowedServices('Sale', { total: 2 });
  // Several rounds are needed because an error that is reported in one round may be sent only in a
  // later one. After them the queues must be empty.
  for (let times = 0; times < 3; times++) await services.sendAllowedMessagesAndDropOthers();
  respond.mockClear();
  await services.sendAllowedMessagesAndDropOthers();
  expect(respond).not.toHaveBeenCalled();
});

test('requires consent if the list of countries is invalid', async () => {
  const { services } = await createShopper(
    { all: { track: true }, privacy_config: { supported_countries: 'us' } },
    false,
  );
  await services.queueEventForAllowedServices('Sale', { total: 2 });
  await services.sendAllowedMessagesAndDropOthers();
  expect(respond).not.toHaveBeenCalled();
});

test('sends events even if the rules for one of them are invalid', async () => {
  // Each rule has the wrong type in a different place: a number for an object, a list for a name,
  // and null for a list.
  const invalidRules = { purchaseEventInfo: { Sale: 5 }, eventRemapping: { Sale: [{ propertyName: [] }], View: null } };
  const { services } = await createShopper({ all: { track: true, ...invalidRules } }, true);
  await services.queueEventForAllowedServices('Sale', { total: 2 });
  await services.queueEventForAllowedServices('View', { page: 'cola' });
  await services.sendAllowedMessagesAndDropOthers();
  // Two events give five entries: analytics and notification get both, marketing_analytics only
  // one.
  expect(receiversOf(...events, 'logPurchase')).toEqual(['analytics', ...allServices, 'notification']);
});

test.each([
  ['the traits', true, { email: 'alex@shop.example', firstName: 'Alex', country: 'US', userId: 'u1' }],
  ['masked traits without consent', false, { email: '*****', firstName: '*****', country: 'US', userId: 'u1' }],
])('sends %s of the shopper who has signed in', async (_, isAllowed, traits) => {
  // The first setting lets the call go out without consent, and the second masks the personal data
  // in that case. The country and the user id stay readable.
  const settings = { identifyAsTransactional: true, obfuscateIdentifyWhenDeny: true };
  const { services, app } = await createShopper({ all: settings }, isAllowed);
  await signIn(app);
  await services.identifyOrForgetUser();
  await services.sendAllowedMessagesAndDropOthers();
  const identified = sent.find(({ operation }) => operation === 'identify');
  expect(identified).toMatchObject({ userId: 'u1', traits });
  // `toMatchObject` accepts extra properties, so the absence of a phone number needs its own
  // check.
  expect(identified?.traits).not.toHaveProperty('phone');
  const additional = sent.find(({ operation }) => operation === 'setAdditionalData');
  expect(additional?.customData).toMatchObject({ email: traits.email, phone: '', lastName: '' });
});

test.each<[who: string, tracking: string, section: JsonMap, isAllowed: boolean]>([
  ['a shopper who allows it', 'enabled', {}, true],
  ['a shop whose events need no consent', 'disabled', { analytics: { shouldTrackAllEvents: true } }, true],
  ['a shop that identifies shoppers without consent', '', { notification: { identifyAsTransactional: true } }, true],
  ['a shop whose fraud detection needs no consent', 'disabled', { fraud_detection: { api_key: 'd' } }, true],
  [
    'a shop whose fraud detection needs consent',
    '',
    { fraud_detection: { api_key: 'd', privacyConsentRequired: true } },
    false,
  ],
  ['a shop without fraud detection', 'disabled', { fraud_detection: {} }, false],
])('loads the outside services only if needed, for %s', async (_, tracking, sections, isAllowed) => {
  const app = await testApp();
  app.sections.readAfterDueRefresh.mockImplementation(async (name?: string) => (sections[name ?? ''] ?? {}) as JsonMap);
  storeTrackingAnswer(app.device.store, tracking);
  // The loader waits for the first page before it decides anything, so `outside()` would not
  // resolve without this.
  app.lifecycle.markFirstPageShown();
  const outside = createOutsideServicesLoader(() => ({ ...app, openPage: vi.fn() }), new Incidents());
  expect((await outside()) !== undefined).toBe(isAllowed);
});

test('tells the attribution service each change of the shopper, and the push address', async () => {
  const { services, app } = await createShopper({}, true);
  for (const who of ['ana', 'ben', 'ana']) {
    await signIn(app, who);
    await services.identifyOrForgetUser();
  }
  await services.registerPushTokenWhereAllowed('address');
  await services.sendAllowedMessagesAndDropOthers();
  const calls = sent.filter(({ operation }) => operation === 'setCustomerUserId');
  // The first shopper appears twice, because returning to an earlier account is a change as well.
  expect(calls.map(({ userId }) => userId)).toEqual(['ana', 'ben', 'ana']);
  expect(new Set(sent.map(({ id }) => id)).size).toBe(sent.length);
  expect(sent.find(({ operation }) => operation === 'updateServerUninstallToken')?.token).toBe('address');
});

test('tells the fraud detection service that the shopper has signed out', async () => {
  const { services, app } = await createShopper({}, true);
  // Nobody has signed in yet, so this must send nothing: the expected calls begin with
  // `setAccountId`.
  await services.clearRiskAccount();
  await signIn(app);
  await services.identifyOrForgetUser();
  await services.clearRiskAccount();
  await services.sendAllowedMessagesAndDropOthers();
  const calls = sent.flatMap(({ operation, accountId }) =>
    /AccountId/.test(operation) ? [[operation, accountId]] : [],
  );
  expect(calls).toEqual([
    ['setAccountId', 'US_u1'],
    ['clearAccountId', undefined],
  ]);
});

test('tells no service who has signed in without consent', async () => {
  // The shared keys include the `api_key` of fraud detection, which needs consent only if this
  // setting is true.
  const { services, app } = await createShopper({ fraud_detection: { privacyConsentRequired: true } }, false);
  await signIn(app);
  await services.startOrStopServicesByConsent();
  await services.identifyOrForgetUser();
  await services.sendAllowedMessagesAndDropOthers();
  expect(respond).not.toHaveBeenCalled();
});

test('sends purchases and attributes to the engagement service', async () => {
  // The values name properties of the event: the price is read from `total`, so it is 2.5. The
  // event has no `count`, and the quantity becomes 1.
  const purchaseEventInfo = { Sale: { productId: 'id', price: 'total', quantity: 'count', currencyCode: 'money' } };
  const { services } = await createShopper({ notification: { track: true, purchaseEventInfo } }, true);
  await services.queueEventForAllowedServices('Sale', { id: 'cola', total: 2.5 });
  // One event turns into one call per attribute, and the type of the value selects the operation.
  // Null yields no call.
  await services.queueEventForAllowedServices('event:attributes', {
    name: 'Alex',
    isNew: true,
    age: 30,
    height: 1.8,
    likes: ['a', 'b'],
    no: null,
  });
  await services.sendAllowedMessagesAndDropOthers();
  expect(
    sent.map(({ operation, productId, price, quantity, key, value }) => [
      operation,
      productId ?? key,
      price ?? value,
      quantity,
    ]),
  ).toEqual([
    ['logPurchase', 'cola', 2.5, 1],
    ['setStringCustomUserAttribute', 'name', 'Alex', undefined],
    ['setBoolCustomUserAttribute', 'isNew', true, undefined],
    ['setIntCustomUserAttribute', 'age', 30, undefined],
    ['setDoubleCustomUserAttribute', 'height', 1.8, undefined],
    ['addToCustomAttributeArray', 'likes', '["a","b"]', undefined],
  ]);
});

test('opens the page of the campaign that has brought the shopper', async () => {
  const { services, app, openPage } = await createShopper({ deep_link: {} }, true);
  app.sections.readNowAndRefreshIfOutdated.mockImplementation(() => ({
    deferredDeepLinkList: ['https://go.example/'],
  }));
  const deepLink = { link: 'https://go.example/1', media_source: 'radio', af_dp: '/product?id=cola' };
  respond.mockImplementation(async () =>
    Response.json({
      onInstallConversionData: { payload: { media_source: 'radio' } },
      onDeepLinking: { status: 'FOUND', deepLink },
    }),
  );
  await services.startOrStopServicesByConsent();
  await services.identifyOrForgetUser();
  expect(app.navigation.mediaSource).toBe('radio');
  // The page comes from `af_dp`, and the media source is appended to its query. Comparing all
  // calls also proves that the page opens only once.
  expect(openPage.mock.calls).toEqual([['/product?id=cola&mediaSource=radio']]);
});

test('sends errors and waiting times without secrets, and none from before the consent', async () => {
  const { services, incidents, allow } = await createShopper({}, false);
  incidents.recordError(new Error('before'));
  await services.startOrStopServicesByConsent();
  await services.identifyOrForgetUser();
  incidents.recordError(new Error('meanwhile'));
  allow(true);
  await services.startOrStopServicesByConsent();
  await services.identifyOrForgetUser();
  incidents.recordError(new Error('token=hush&page=1'));
  // Stops the timer at once. `createSpan` copies the name unchanged, so the query must be gone
  // from the incident before that.
  incidents.startTimer('US_/orders?id=hush')();
  await services.sendAllowedMessagesAndDropOthers();
  const [logs = '', spans = ''] = sent.flatMap(({ operation, body }) =>
    operation === 'telemetry' ? String(body) : [],
  );
  // Only the error recorded after the consent remains; "before" and "meanwhile" were dropped.
  expect(JSON.parse(logs).resourceLogs[0].scopeLogs[0].logRecords).toHaveLength(1);
  expect(logs).toContain('page=1');
  expect(spans).toContain('US_/orders');
  expect(logs + spans).not.toContain('hush');
});

test('identifies the shopper by the account id, or by a hash of the email address', async () => {
  const token = jwt({ sub: 'ana', email: 'Ana@Shop.example' });
  const id = async (settings: JsonMap) => {
    const sections = {
      readAfterDueRefresh: async () => settings,
      readNowAndRefreshIfOutdated: () => settings,
    };
    return (await readTraits(token, { sections })).userId;
  };
  // The SHA-256 hash of "ana@shop.example".
  const hashed = '9135944786a6b81e95ac94a5690683c3ba90f2d3bb2ca9e83fd103be461fa192';
  expect(await id({})).toBe('ana');
  expect(await id({ shouldUseUuid: false, shouldFixCase: true })).toBe(hashed);
  // Without `shouldFixCase` the capitals in the address remain, which gives another hash.
  expect(await id({ shouldUseUuid: false })).not.toBe(hashed);
});
