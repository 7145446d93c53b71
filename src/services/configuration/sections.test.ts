/*
 * Checks how the settings sections are requested, stored, reused and decrypted, with a stubbed
 * `fetch` in place of the flag service. `createPhone` hands out the given responses in the order
 * of the requests and records each request's form fields, so the tests can tell both which
 * response was used and how often the service was asked. Calling `start` again stands for a
 * restart of the app: the new instance shares the device's storage, the recorded requests and the
 * remaining responses with the earlier one.
 */
import { createCipheriv } from 'node:crypto';
import { afterEach, expect, test, vi } from 'vitest';
import { testDevice } from '../../platform/testing';
import { SettingsSections } from './sections';

/**
 * Responses are created by functions because the body of a `Response` can be read only once, and
 * the last one may be needed repeatedly.
 */
type FlagResponse = () => Response | Promise<Response>;

/** Creates a phone in Colombia, and a flag service with these responses. The last response is repeated. */
function createPhone(...responses: readonly FlagResponse[]) {
  const requests: Record<string, string>[] = [];
  vi.stubGlobal('fetch', async (_: string, { body }: { body: URLSearchParams }) => {
    requests.push(Object.fromEntries(body));
    return (responses[requests.length - 1] ?? responses.at(-1))?.();
  });
  const device = testDevice({ 'persistent:country': 'CO', 'persistent:language': 'es-CO' });
  const report = vi.fn();
  // The decryption test contains a key and a counter derived from this passphrase, so they must
  // change together.
  const settings = {
    flagServiceUrl: 'https://flags.example',
    flagKey: 'key',
    sectionPassphrase: 'SampleShopFlags000001',
  };
  const start = () => new SettingsSections({ settings, device, report });
  return { sections: start(), start, store: device.store, requests, report };
}

/**
 * The service nests a section under its flag, then `variables`, then the flag's name again.
 */
const sendAuth = (section: object) => () => Response.json({ auth: { variables: { auth: section } } });
const fail = () => Promise.reject(new TypeError('Failed to fetch'));

afterEach(() => void vi.unstubAllGlobals());

test('loads all sections with one request for each country', async () => {
  const { sections, store, requests } = createPhone(...['co', 'br'].map((tenant) => sendAuth({ tenant })));
  // Two simultaneous reads must share one request. A second request would already use up the
  // response for Brazil.
  const both = await Promise.all([sections.readAfterDueRefresh('auth'), sections.readAfterDueRefresh('auth')]);
  expect(both).toEqual([{ tenant: 'co' }, { tenant: 'co' }]);
  await sections.readAfterDueRefresh('auth');
  // The service doesn't know this section.
  expect([await sections.readAfterDueRefresh('security'), await sections.readAfterDueRefresh('security')]).toEqual([
    {},
    {},
  ]);
  expect(requests).toEqual([
    expect.objectContaining({ sdkKey: 'key', country: 'CO', os: 'android', userId: expect.stringMatching(/^.{36}$/) }),
  ]);
  // The sections don't depend on the language.
  store.write('persistent:language', 'en-CO');
  expect(await sections.readAfterDueRefresh('auth')).toEqual({ tenant: 'co' });
  expect(requests).toHaveLength(1);
  store.write('persistent:country', 'BR');
  expect(await sections.readAfterDueRefresh('auth')).toEqual({ tenant: 'br' });
  expect(requests).toHaveLength(2);
});

test('returns the section of the new country when the country changes during the request', async () => {
  const { sections, store } = createPhone(sendAuth({ tenant: 'co' }), sendAuth({ tenant: 'br' }));
  const reading = sections.readAfterDueRefresh('auth');
  // The first response belongs to the old country. The tenant "br" comes only with a second
  // request, so the result proves that the sections were requested again.
  store.write('persistent:country', 'BR');
  expect(await reading).toEqual({ tenant: 'br' });
});

// A web page is no JSON, and a list is no map. Both count as a response without any requested
// flag, which is an error, as are the status 503 and a failed connection.
test.each<[what: string, response: FlagResponse]>([
  ['that can’t be reached', fail],
  ['that fails', () => new Response('', { status: 503 })],
  ['that sends a web page', () => new Response('<html>')],
  ['that sends a list', () => Response.json([])],
])('reports a flag service %s, and asks it again', async (_, response) => {
  vi.useFakeTimers();
  const { sections, report, requests } = createPhone(response, sendAuth({ tenant: 'co' }));
  expect(await sections.readAfterDueRefresh('auth')).toEqual({});
  expect(report).toHaveBeenCalledTimes(1);
  // Every analytics event reads these sections, so this must not cause another request.
  await sections.readAfterDueRefresh('analytics');
  expect(requests).toHaveLength(1);
  // One second after a failure, the next read may ask the service again.
  vi.advanceTimersByTime(1000);
  expect(await sections.readAfterDueRefresh('auth')).toEqual({ tenant: 'co' });
  await sections.readAfterDueRefresh('analytics');
  expect(requests).toHaveLength(2);
  vi.useRealTimers();
});

test('uses the stored sections of the same country while the flag service is unavailable', async () => {
  vi.useFakeTimers();
  const { sections, start, store, requests } = createPhone(sendAuth({ tenant: 'co', encrypted_pin: '' }), fail);
  await sections.readAfterDueRefresh('auth');
  await sections.storeNowAndAfterChanges();
  // The stored sections must not be readable as plain text in the phone's storage.
  expect(store.keys().map((key) => store.read(key))).not.toContainEqual(expect.stringContaining('tenant'));

  const next = start();
  // Stored sections aren't available to an immediate read right after the start. Only the
  // asynchronous read below waits for them.
  expect(next.readNowAndRefreshIfOutdated('auth')).toEqual({});
  expect(await next.readAfterDueRefresh('auth')).toEqual({ tenant: 'co', pin: '' });
  await next.readAfterDueRefresh('auth');
  // One request came from the first start and one, which failed, from the second. Reading again
  // directly after the failure adds none.
  expect(requests).toHaveLength(2);
  await vi.advanceTimersByTimeAsync(30_000);
  await next.readAfterDueRefresh('auth');
  expect(requests).toHaveLength(3);
  // Stored sections are valid only for the country they were requested for, even after another
  // start.
  store.write('persistent:country', 'BR');
  expect(await next.readAfterDueRefresh('auth')).toEqual({});
  expect(await start().readAfterDueRefresh('auth')).toEqual({});
  vi.useRealTimers();
});

test('keeps a section that is missing in a response, and removes one that is empty', async () => {
  const all = {
    auth: { variables: { auth: { tenant: 'co' } } },
    deep_link: { variables: { deep_link: { list: [] } } },
  };
  // The number is no valid decision, so "auth" counts as missing and its stored value stays. The
  // service does know "deep_link" but has no settings for it, so the stored list is replaced by an
  // empty section.
  const half = { auth: 5, deep_link: { variables: {} } };
  const { sections, start } = createPhone(
    () => Response.json(all),
    () => Response.json(half),
    fail,
  );
  await sections.readAfterDueRefresh('auth');
  await sections.storeNowAndAfterChanges();
  // The first restart gets the half response and stores the combined result. The second gets only
  // a failure, so it must find this result in the storage.
  for (const startAgain of [start, start]) {
    const next = startAgain();
    expect([await next.readAfterDueRefresh('auth'), await next.readAfterDueRefresh('deep_link')]).toEqual([
      { tenant: 'co' },
      {},
    ]);
    await next.storeNowAndAfterChanges();
  }
});

test('waits only one second for the flag service if there are stored sections', async () => {
  const { sections, start } = createPhone(sendAuth({ tenant: 'co' }), () => new Promise(() => {}));
  // Called before anything has loaded, so the section that the next line loads is stored as a
  // later change.
  await sections.storeNowAndAfterChanges();
  await sections.readAfterDueRefresh('auth');
  vi.useFakeTimers();
  await vi.advanceTimersByTimeAsync(0);
  const next = start();
  const first = next.readAfterDueRefresh('auth');
  await vi.advanceTimersByTimeAsync(1000);
  // The faked clock no longer moves, so the second read would hang if it waited another second for
  // the request that is still open.
  expect([await first, await next.readAfterDueRefresh('auth')]).toEqual([{ tenant: 'co' }, { tenant: 'co' }]);
  vi.useRealTimers();
});

test('requests a missing section again only for the sign-in', async () => {
  vi.useFakeTimers();
  // The response is valid because it has one of the requested flags, but it lacks both sections
  // that are read below.
  const { sections, requests } = createPhone(() => Response.json({ deep_link: { variables: {} } }));
  await sections.readAfterDueRefresh('notification');
  await vi.advanceTimersByTimeAsync(60_000);
  await sections.readAfterDueRefresh('notification');
  expect(requests).toHaveLength(1);
  await sections.readAfterDueRefresh('auth');
  expect(requests).toHaveLength(2);
  vi.useRealTimers();
});

test('decrypts encrypted values, and replaces invalid ones by an empty text', async () => {
  const encrypt = (text: string) => {
    // The base64 text of the passphrase followed by its reverse. The first 32 characters are the key. The last 16, in
    // reverse order, are the counter.
    const cipher = createCipheriv('aes-256-ctr', 'U2FtcGxlU2hvcEZsYWdzMDAwMDAxMTAw', 'TFWbwxWZTh2bwZEb');
    // A text that already fills whole blocks gets 16 more bytes, so there is always padding to
    // remove. The long text below has 34 bytes in UTF-8: 34 % 16 is 2, so 14 bytes are added to
    // make 48.
    const fill = 16 - (Buffer.byteLength(text) % 16);
    return Buffer.concat([cipher.update(text + String.fromCharCode(fill).repeat(fill))]).toString('base64');
  };
  const { sections } = createPhone(
    sendAuth({
      client_id: 'shop',
      encrypted_client_secret: encrypt('señal 🛒 of more than one block'),
      encrypted_encrypted_pin: encrypt(''),
      encrypted_broken: '%',
      encrypted_other: btoa('0123456789abcdef'),
      encrypted_number: 5,
    }),
  );
  // The prefix is removed only once, so "encrypted_encrypted_pin" becomes "encrypted_pin". "%" and
  // 5 are not valid base64. "other" can be decoded, but AES-CTR itself detects no wrong data, so
  // only the check of the padding rejects it. None of these failures affects the other values.
  expect(await sections.readAfterDueRefresh('auth')).toEqual({
    client_id: 'shop',
    client_secret: 'señal 🛒 of more than one block',
    encrypted_pin: '',
    broken: '',
    other: '',
    number: '',
  });
});
