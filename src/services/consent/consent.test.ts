/*
 * Checks how consent is stored, merged, sent and read back, from the shopper's tracking and
 * category answers to the receipts for contact choices. The first half calls the permission,
 * merge, receipt and sorting functions directly with small tables of cases. The second half runs
 * the queue of unsent choices against a test device and a replaced `fetch`, with a fake clock so
 * that the delay between receipts takes no real time. Tests there usually queue choices, send
 * them, and then compare what the service received with what the phone still holds. The order of
 * these calls matters, because a later choice must win over an earlier one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { unsentConsentKey } from '../../platform/settings';
import { testDevice } from '../../platform/testing';
import type { JsonMap } from '../../records/codecs';
import { type ContactChoice, omitUndecidedPurposes, readSentContactChoices, readUnsentContactChoices } from './choices';
import { fetchTextsAndPurposes, readConsentServiceConfigAndCountry, readContactChoices } from './consentService';
import { isBannerDue, isTrackingOnWithNeededConsent, storeConsentAnswers, storeTrackingAnswer } from './permissions';
import { createUndecidedContactChoices, listPurposesThatHaveChannels } from './purposes';
import { createConsentReceipt } from './receipt';
import {
  expandUnsentChoicesForAllPurposes,
  fetchContactChoicesButKeepNewer,
  queueContactChoiceForAllPurposes,
  queueContactChoices,
  sendUnsentReceipts,
} from './sendReceipts';

/**
 * An option is identified by three ids. `enabled` is 1 for allowed, 0 for refused and -1 for
 * undecided, so a choice built without the last argument is undecided.
 */
const choice = (
  purposeId: string,
  purposeCategoryId: string,
  categoryOptionId: string,
  enabled = -1,
): ContactChoice => ({
  purposeId,
  purposeCategoryId,
  categoryOptionId,
  enabled,
});
const consentSettings = { supported_countries: ['co'], categories: { targeting: 'C4' } };

// Tracking and consent must both allow targeting where the country is listed: C4 at 1 doesn't help
// when tracking is disabled. If the list leaves the country out, as with "br", tracking alone
// decides. An empty section is different from such a list, and blocks targeting even though C4 is
// 1.
test.each<[tracking: string, section: JsonMap, answers: Record<string, 0 | 1>, granted: boolean]>([
  ['enabled', consentSettings, { C4: 1 }, true],
  ['enabled', consentSettings, { C4: 0 }, false],
  ['enabled', consentSettings, {}, false],
  ['disabled', consentSettings, { C4: 1 }, false],
  ['', consentSettings, { C4: 1 }, false],
  ['enabled', { supported_countries: ['br'] }, {}, true],
  ['disabled', { supported_countries: ['br'] }, {}, false],
  ['enabled', {}, { C4: 1 }, false],
])(
  'with tracking %j, the section %j and the answers %j, targeting is allowed: %s',
  async (tracking, section, answers, granted) => {
    // The country is stored in upper case while the section lists it in lower case, so the
    // comparison must ignore case.
    const device = testDevice({ 'persistent:country': 'CO' });
    storeTrackingAnswer(device.store, tracking);
    storeConsentAnswers(device.store, answers);
    expect(
      await isTrackingOnWithNeededConsent('targeting', {
        device,
        sections: { readAfterDueRefresh: async () => section, readNowAndRefreshIfOutdated: () => section },
      }),
    ).toBe(granted);
  },
);

// An answer counts only together with the `showedBanner` mark. With the mark, the banner is still
// due if a configured category has no answer: C2 is answered in the sixth case, but the settings
// ask about C4. Disabled tracking suppresses the banner in either case.
test.each<[tracking: string, settings: Record<string, string>, answers: Record<string, 0 | 1>, isDue: boolean]>([
  ['', {}, {}, false],
  ['disabled', {}, {}, false],
  ['enabled', {}, {}, true],
  // The answer was not given in the banner.
  ['enabled', {}, { C4: 1 }, true],
  ['enabled', { showedBanner: 'true' }, { C4: 0 }, false],
  ['enabled', { showedBanner: 'true' }, { C2: 1 }, true],
  ['disabled', { showedBanner: 'true' }, { C2: 1 }, false],
])(
  'with tracking %j, the settings %j and the answers %j, the banner is shown: %s',
  (tracking, settings, answers, isDue) => {
    const device = testDevice(settings);
    storeTrackingAnswer(device.store, tracking);
    storeConsentAnswers(device.store, answers);
    const dependencies = {
      device,
      sections: {
        readAfterDueRefresh: async () => consentSettings,
        // `isBannerDue` returns a plain boolean, so it can't wait for the asynchronous reader
        // above and needs this one.
        readNowAndRefreshIfOutdated: () => consentSettings,
      },
    };
    expect(isBannerDue(dependencies)).toBe(isDue);
    // The second argument limits the question to the categories that the consent service lists. C4
    // is also the only configured category, so the result must not change.
    expect(isBannerDue(dependencies, ['C4'])).toBe(isDue);
  },
);

// The response wins over the local values. In the second case, "a" is listed and becomes 1, "b"
// becomes 0 because its category C was decided without it, and Q becomes -1 because the response
// doesn't mention it. In the third case, the response has a key, so it isn't treated as empty, and
// the local 1 is reset to -1.
test.each<[document: JsonMap, local: ContactChoice[], merged: ContactChoice[]]>([
  [{ Purposes: [{ Id: 'P', TransactionStatus: 'WITHDRAWN' }] }, [choice('P', 'C', 'a', 1)], [choice('P', 'C', 'a', 0)]],
  [
    { Purposes: [{ Id: 'P', TransactionStatus: 'ACTIVE', CustomPreferences: [{ Id: 'C', Options: [{ Id: 'a' }] }] }] },
    [choice('P', 'C', 'a'), choice('P', 'C', 'b', 1), choice('Q', 'C', 'a', 1)],
    [choice('P', 'C', 'a', 1), choice('P', 'C', 'b', 0), choice('Q', 'C', 'a', -1)],
  ],
  [{ Purposes: [] }, [choice('P', 'C', 'a', 1)], [choice('P', 'C', 'a', -1)]],
])('merges the response %j of the consent service with the choices on the phone', (document, local, merged) => {
  expect(readContactChoices(document, local)).toEqual(merged);
});

test('a receipt contains each purpose and each category once, with the chosen options', () => {
  const choices = [choice('P', 'C', 'a', 1), choice('P', 'C', 'b', 0), choice('P', 'D', 'a', 0), choice('Q', 'C', 'a')];
  const receipt = createConsentReceipt('ana', 'point', choices, { apiKey: 'shop-test-1', country: 'co' });
  // Comparing the text also fixes the order of the fields. P is CONFIRMED because one of its
  // options is 1, although its category D is WITHDRAWN. Q has only an undecided option and becomes
  // OPT_OUT.
  expect(JSON.stringify(receipt)).toBe(
    '{"identifier":"ana","test":"true","requestInformation":"point","dsDataElements":{"Country":"CO"},"purposes":[' +
      '{"Id":"P","TransactionType":"CONFIRMED","CustomPreferences":[{"Id":"C","Options":["a"],"TransactionType":"CONFIRMED"},' +
      '{"Id":"D","Options":[],"TransactionType":"WITHDRAWN"}]},' +
      '{"Id":"Q","TransactionType":"OPT_OUT","CustomPreferences":[{"Id":"C","Options":[],"TransactionType":"OPT_OUT"}]}]}',
  );
});

/**
 * The order of the data differs from the expected order on purpose: P comes before Q but has the
 * higher `Order`, and "Sms" comes before "email", as it also would in a case-sensitive sort.
 */
const culture = {
  MobileData: {
    ucPurposesData: {
      purposes: ['P', 'Q'].map((id) => ({
        id,
        label: id,
        customPreferences: [
          {
            id: 'C',
            customPreferenceOptions: [
              { id: 's', label: 'X_Sms' },
              { id: 'e', label: 'X_email' },
            ],
          },
        ],
      })),
      purposesMap: [
        { PurposeId: 'P', Order: 2 },
        { PurposeId: 'Q', Order: 1 },
      ],
    },
  },
};

test('sorts purposes in the order of the service and channels by name, and leaves out unknown channels', () => {
  // The culture has no option "fax", so this choice has no label to show and must be dropped even
  // though it is allowed.
  const purposes = listPurposesThatHaveChannels(culture, [
    ...createUndecidedContactChoices(culture),
    choice('P', 'C', 'fax', 1),
  ]);
  expect(purposes.map(({ id, channels }) => [id, channels.map(({ label }) => label)])).toEqual([
    ['Q', ['email', 'Sms']],
    ['P', ['email', 'Sms']],
  ]);
});

// The fake clock also replaces `Date`, so advancing the timers moves the time that the code reads.
// Being at the top level, this hook applies to the tests above, too.
beforeEach(() => void vi.useFakeTimers());
// Without this, the replaced `fetch` and `location` would still be in place for the next test.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** Starts a consent service without any choices. `respond` can return another response for a URL. */
async function startService(respond: (address: string, body: string) => Response | undefined = () => undefined) {
  // Receipts are authorized with a token made from the private key, so a real key is generated. It
  // must be extractable, or the export below would reject.
  const { privateKey } = await crypto.subtle.generateKey(
    { name: 'RSASSA-PKCS1-v1_5', modulusLength: 2048, publicExponent: new Uint8Array([1, 0, 1]), hash: 'SHA-256' },
    true,
    ['sign', 'verify'],
  );
  // This is the bare base64 text of the key, without header and footer lines.
  const pem = Buffer.from(await crypto.subtle.exportKey('pkcs8', privateKey)).toString('base64');
  const domains = { read_preferences_domain: 'read.example', write_preferences_domain: 'write.example' };
  const device = testDevice();
  const receipts: string[] = [];
  // The replaced `fetch` looks these up on each request, so a test can change them after the
  // service has started.
  const service = { isDown: false, whileSending: async () => {}, whileFetching: async () => {} };
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit) => {
    if (service.isDown) throw new TypeError('Failed to fetch');
    const customResponse = respond(address, String(body));
    // A custom response ends the request here, so a refused receipt never appears in `receipts`.
    if (customResponse) return customResponse;
    if (address.startsWith('https://write.example/')) {
      const { identifier, purposes } = JSON.parse(String(body));
      receipts.push(`${identifier}: ${purposes[0].TransactionType}`);
      // The receipt is already recorded, but the sender has no response yet. A choice queued at
      // this moment is newer than the one being sent.
      await service.whileSending();
    }
    // Access tokens come from this host as well, so the hook already runs for the token request
    // that precedes the choices.
    if (address.startsWith('https://read.example/')) await service.whileFetching();
    // One body serves the token requests and the request for choices. Its empty `Purposes` means
    // that this service never reports a decision, even after a receipt.
    return Response.json({ access_token: 'a', token: 'b', Purposes: [] });
  });
  const config = readConsentServiceConfigAndCountry({ ...domains, private_key: pem }, device.store);
  return { device, config, receipts, service, hasUnsentMark: () => device.store.read(unsentConsentKey) !== undefined };
}
const currentShopper = async () => 'ana';

test('stores choices until the service has received them, and delays the second receipt of a shopper', async () => {
  const { device, config, receipts, service, hasUnsentMark } = await startService();
  service.isDown = true;
  await queueContactChoices(device, 'ben', [choice('P', 'C', 'a', 1)]);
  await queueContactChoices(device, 'ana', [choice('P', 'C', 'a', 1)]);
  // This replaces the choice from the line before for the same option, so only one receipt,
  // WITHDRAWN, is expected for ana.
  await queueContactChoices(device, 'ana', [choice('P', 'C', 'a', 0)]);
  await expect(sendUnsentReceipts(device, currentShopper, config)).rejects.toThrow();
  expect(hasUnsentMark()).toBe(true);
  service.isDown = false;
  expect(await sendUnsentReceipts(device, currentShopper, config)).toEqual({ retryAfterMs: 0 });
  // `splice(0)` also empties the list, so the checks below count only new receipts.
  expect(receipts.splice(0)).toEqual(['ben: CONFIRMED', 'ana: WITHDRAWN']);
  expect((await readSentContactChoices(device.secrets, 'ana')).choices).toMatchObject([choice('P', 'C', 'a', 0)]);
  // Ben isn't the current shopper, so his choices aren't kept on the phone once they are sent.
  expect((await readSentContactChoices(device.secrets, 'ben')).choices).toEqual([]);
  expect(hasUnsentMark()).toBe(false);

  await queueContactChoices(device, 'ana', [choice('P', 'C', 'a', 1)]);
  const { retryAfterMs } = await sendUnsentReceipts(device, currentShopper, config);
  // The clock has stood still since ana's first receipt, so the whole delay of three minutes
  // remains.
  expect([receipts.length, retryAfterMs]).toEqual([0, 180_000]);
  vi.advanceTimersByTime(retryAfterMs);
  service.whileSending = () => queueContactChoices(device, 'ana', [choice('P', 'C', 'a', 0)]);
  await sendUnsentReceipts(device, currentShopper, config);
  expect(receipts).toEqual(['ana: CONFIRMED']);
  // The newer refusal must survive the success of the older receipt, so the sender may not simply
  // clear the queue.
  expect(await readUnsentContactChoices(device.secrets)).toMatchObject({ ana: [choice('P', 'C', 'a', 0)] });
  expect(hasUnsentMark()).toBe(true);
});

test('replaces a choice for everything by single choices, and keeps those that were made later', async () => {
  const device = testDevice();
  await queueContactChoices(device, 'ana', [choice('P', 'C', 's', 1)]);
  await queueContactChoiceForAllPurposes(device, 'ana', 0);
  const broken = async () => Promise.reject(new Error('503'));
  await expect(expandUnsentChoicesForAllPurposes(device, broken)).rejects.toThrow('503');
  expect(device.store.read(unsentConsentKey)).toBeDefined();
  await queueContactChoices(device, 'ana', [choice('Q', 'C', 'e', 1)]);
  await expandUnsentChoicesForAllPurposes(device, async () => createUndecidedContactChoices(culture));
  const enabled = (await readUnsentContactChoices(device.secrets)).ana?.map((each) => Object.values(each).join(' '));
  // The general refusal overrides the earlier 1 for "P C s", while "Q C e" keeps its 1 because it
  // was chosen afterwards.
  expect(enabled).toEqual(['P C s 0', 'P C e 0', 'Q C s 0', 'Q C e 1']);
  // The list of choices isn't loaded again.
  await expandUnsentChoicesForAllPurposes(device, broken);
});

test('keeps a choice for everything when the response doesn’t come from the consent service', async () => {
  vi.stubGlobal('location', { origin: 'https://shop.example' });
  // The status is 200, so only the check for `culture` can tell that this is no usable response.
  // If it passed as an empty list of purposes, the general refusal would be lost.
  const { device, config } = await startService(() => Response.json({ responseCode: 404 }));
  await queueContactChoiceForAllPurposes(device, 'ana', 0);
  await expect(
    expandUnsentChoicesForAllPurposes(device, async () =>
      createUndecidedContactChoices(await fetchTextsAndPurposes('en', config)),
    ),
  ).rejects.toThrow();
  expect((await readUnsentContactChoices(device.secrets)).ana).toMatchObject([{ enabled: 0 }]);
});

test('sends the other receipts when the service refuses one', async () => {
  const { device, config, receipts } = await startService((_, body) =>
    body.includes('"ben"') ? Response.json({}, { status: 400 }) : undefined,
  );
  await queueContactChoices(device, 'ben', [choice('P', 'C', 'a', 1)]);
  await queueContactChoices(device, 'ana', [choice('P', 'C', 'a', 1)]);
  // The error is reported only after the remaining receipts were tried, and ben's choice stays
  // queued for another attempt.
  await expect(sendUnsentReceipts(device, currentShopper, config)).rejects.toThrow('400');
  expect(receipts).toEqual(['ana: CONFIRMED']);
  expect(Object.keys(await readUnsentContactChoices(device.secrets))).toEqual(['ben']);
});

test('uses the choices on the phone while the service doesn’t know the latest receipt yet', async () => {
  const { device, config, receipts } = await startService();
  const known = [choice('P', 'C', 'a'), choice('Q', 'C', 'a')];
  await queueContactChoices(device, 'ana', [choice('P', 'C', 'a', 1)]);
  await sendUnsentReceipts(device, currentShopper, config);
  const chosen = [choice('P', 'C', 'a', 1), choice('Q', 'C', 'a')];
  expect(await fetchContactChoicesButKeepNewer(device, 'ana', known, config)).toMatchObject(chosen);
  // Ben uses the same phone, and has chosen nothing.
  expect(await fetchContactChoicesButKeepNewer(device, 'ben', known, config)).toMatchObject(known);
  await sendUnsentReceipts(device, currentShopper, config);
  // No choice was queued for ben directly. His OPT_OUT receipt results from fetching his undecided
  // choices, and ana's receipt isn't sent twice.
  expect(receipts).toEqual(['ana: CONFIRMED', 'ben: OPT_OUT']);
});

test('keeps a choice that was sent while the choices were being fetched', async () => {
  const { device, config, service } = await startService();
  service.whileFetching = async () => {
    // Sending requests tokens from the same host, so without this reset the hook would call itself
    // again and again.
    service.whileFetching = async () => {};
    await queueContactChoices(device, 'ana', [choice('P', 'C', 'a', 1)]);
    await sendUnsentReceipts(device, currentShopper, config);
  };
  const fetchChoices = () => fetchContactChoicesButKeepNewer(device, 'ana', [choice('P', 'C', 'a')], config);
  expect(await fetchChoices()).toMatchObject([choice('P', 'C', 'a', 1)]);
  // The second fetch starts after the receipt was sent, and must still prefer the phone's choice
  // to the service's empty answer.
  expect(await fetchChoices()).toMatchObject([choice('P', 'C', 'a', 1)]);
});

test('leaves out purposes without a choice', () => {
  const choices = [choice('P', 'C', 'a', 1), choice('P', 'C', 'b'), choice('Q', 'C', 'a')];
  // The undecided option "b" stays because its purpose P has a decision. Only Q, where nothing was
  // decided, is dropped.
  expect(omitUndecidedPurposes(choices)).toEqual(choices.slice(0, 2));
});
