/*
 * Runs the consent and outside-service clients against a fake `fetch` whose responses come from
 * the JSON examples in a gallery chapter, so the manual and the code can't drift apart unnoticed.
 * Each test first calls `simulateServicesOf`, then lets the app send its requests, and finally
 * compares `sentRequests` and the app's results with that chapter.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { readBannerData } from '../src/services/consent/Banner';
import {
  fetchContactChoicesAndAddMissing,
  fetchTextsAndPurposes,
  readConsentServiceConfigAndCountry,
} from '../src/services/consent/consentService';
import { storeTrackingAnswer } from '../src/services/consent/permissions';
import { createUndecidedContactChoices, listPurposesThatHaveChannels } from '../src/services/consent/purposes';
import { Incidents } from '../src/services/outside/incidents';
import { OutsideServices } from '../src/services/outside/outsideServices';
import { testApp } from '../src/services/testing';
import { loadGalleryPage } from './catalogue';

/**
 * The requests that the app has sent. The simulated services respond to each of them with all JSON documents of the
 * chapter, combined into one.
 */
const sentRequests: { readonly address: string; readonly request: RequestInit }[] = [];
beforeEach(() => {
  // Empties the array in place, because the `fetch` stub and the tests share this one constant
  // array.
  sentRequests.length = 0;
  vi.stubGlobal('location', { origin: 'https://shop.example' });
});
afterEach(() => void vi.unstubAllGlobals());

async function simulateServicesOf(chapter: string) {
  const pieces = (await loadGalleryPage(chapter))?.pieces ?? [];
  // The blank lines between pieces let a code block start on a line of its own, as the pattern
  // below requires. Quotes are unescaped first, since `JSON.parse` would fail on `&quot;`.
  const text = pieces
    .map((piece) => ('code' in piece ? piece.code : 'html' in piece ? piece.html : ''))
    .join('\n\n')
    .replaceAll('&quot;', '"');
  // Matches JSON documents in code blocks and within sentences.
  const jsonTexts = text.match(/^\{$.*?^\}$|(?<=<code>)\{ .*?(?=<\/code>)/gms) ?? [];
  // The merge is shallow, and later documents win: `{"a":1}` and `{"a":2,"b":3}` become
  // `{"a":2,"b":3}`. Examples in one chapter must therefore not use the same top-level key for
  // different values.
  const documents = Object.assign({}, ...jsonTexts.map((document) => JSON.parse(document)));
  vi.stubGlobal('fetch', async (address: string, request: RequestInit) => {
    sentRequests.push({ address, request });
    // Creates a new response for each request, because a response body can be read only once.
    return Response.json(documents);
  });
  return { text, documents };
}

test('the app’s requests to the consent service match the manual, and it understands the responses there', async () => {
  const { text } = await simulateServicesOf('consent');
  const { device } = await testApp();
  const section = { read_preferences_domain: 'keeper.example', preference_center_id: '{id}' };
  const config = readConsentServiceConfigAndCountry(section, device.store);
  const culture = await fetchTextsAndPurposes('en', config);
  expect(readBannerData(culture)?.categories).toHaveLength(1);
  const choices = await fetchContactChoicesAndAddMissing('alex', createUndecidedContactChoices(culture), config);
  // The array must match in length, so exactly one channel is expected, but its objects may have
  // more properties.
  expect(listPurposesThatHaveChannels(culture, choices)[0]?.channels).toMatchObject([
    { label: 'Email', choice: { enabled: 1 } },
  ]);
  for (const { address, request } of sentRequests) {
    // `URL` encodes braces in a path, so `{id}` becomes `%7Bid%7D`. `decodeURI` restores the
    // placeholder as the manual writes it.
    expect(text).toContain(`${request.method ?? 'GET'} ${decodeURI(new URL(address).pathname)}`);
    for (const name of Object.keys(request.headers ?? {})) expect(text).toContain(`<code>${name}</code>`);
  }
});

test('the app reports events to outside services as the manual says, and uses their responses', async () => {
  const { documents } = await simulateServicesOf('outside-services');
  const app = await testApp();
  const section = { endpoint: '/others', write_key: 'a', devKey: 'b', api_key: 'c', track: true };
  const link = { deferredDeepLinkList: ['https://go.zuvo.example/'] };
  app.sections.readAfterDueRefresh.mockResolvedValue(section);
  app.sections.readNowAndRefreshIfOutdated.mockReturnValue(link);
  storeTrackingAnswer(app.device.store, 'enabled');
  const openPage = vi.fn();
  const services = new OutsideServices({ ...app, openPage }, new Incidents());
  await services.startOrStopServicesByConsent();
  await services.identifyOrForgetUser();
  expect(openPage).toHaveBeenCalledWith('/product?id=cola&mediaSource=radio');
  expect(app.device.tabStore.read('fraud_detection_id')).toBe(documents.installationId);

  await services.queueEventForAllowedServices('Order Placed', { total: 12 });
  await services.sendAllowedMessagesAndDropOthers();
  const anyText = expect.any(String);
  const [call] = documents.calls;
  // Every request of this test needs a JSON body: without one, `String(undefined)` makes
  // `JSON.parse` throw.
  expect(sentRequests.map(({ request }) => JSON.parse(String(request.body)))).toContainEqual({
    device: anyText,
    calls: [expect.objectContaining({ ...call, id: anyText, time: anyText })],
  });
});
