import { createCipheriv } from 'node:crypto';
import { afterEach, expect, test, vi } from 'vitest';
import { testDevice } from '../../platform/testing';
import { Sections } from './sections';

type Answer = () => Response | Promise<Response>;

/** A phone in Colombia, whose flag service gives these answers, the last one for ever. */
function phone(...answers: readonly Answer[]) {
  const asked: Record<string, string>[] = [];
  vi.stubGlobal('fetch', async (_: string, { body }: { body: URLSearchParams }) => {
    asked.push(Object.fromEntries(body));
    return (answers[asked.length - 1] ?? answers.at(-1))?.();
  });
  const device = testDevice({ 'persistent:country': 'CO', 'persistent:language': 'es-CO' });
  const report = vi.fn();
  const settings = {
    flagServiceUrl: 'https://flags.example',
    flagKey: 'key',
    sectionPassphrase: 'SampleShopFlags000001',
  };
  const start = () => new Sections({ settings, device, report });
  return { sections: start(), start, store: device.store, asked, report };
}

const decide = (section: object) => () => Response.json({ auth: { variables: { auth: section } } });
const down = () => Promise.reject(new TypeError('Failed to fetch'));

afterEach(() => void vi.unstubAllGlobals());

test('sections come with one request for each country, whoever reads them', async () => {
  const { sections, store, asked } = phone(...['co', 'br'].map((tenant) => decide({ tenant })));
  const both = await Promise.all([sections.readFresh('auth'), sections.readFresh('auth')]);
  expect(both).toEqual([{ tenant: 'co' }, { tenant: 'co' }]);
  await sections.readFresh('auth');
  // One that the service knows nothing of.
  expect([await sections.readFresh('security'), await sections.readFresh('security')]).toEqual([{}, {}]);
  expect(asked).toEqual([
    expect.objectContaining({ sdkKey: 'key', country: 'CO', os: 'android', userId: expect.stringMatching(/^.{36}$/) }),
  ]);
  // They are the same in each language.
  store.write('persistent:language', 'en-CO');
  expect(await sections.readFresh('auth')).toEqual({ tenant: 'co' });
  expect(asked).toHaveLength(1);
  store.write('persistent:country', 'BR');
  expect(await sections.readFresh('auth')).toEqual({ tenant: 'br' });
  expect(asked).toHaveLength(2);
});

test('who reads a section while the country changes gets that of the new one', async () => {
  const { sections, store } = phone(decide({ tenant: 'co' }), decide({ tenant: 'br' }));
  const reading = sections.readFresh('auth');
  store.write('persistent:country', 'BR');
  expect(await reading).toEqual({ tenant: 'br' });
});

test.each<[what: string, answer: Answer]>([
  ['that can’t be reached', down],
  ['that fails', () => new Response('', { status: 503 })],
  ['that sends a web page', () => new Response('<html>')],
  ['that sends a list', () => Response.json([])],
])('a flag service %s is reported, and asked again', async (_, answer) => {
  vi.useFakeTimers();
  const { sections, report, asked } = phone(answer, decide({ tenant: 'co' }));
  expect(await sections.readFresh('auth')).toEqual({});
  expect(report).toHaveBeenCalledTimes(1);
  // Every event of a page asks for its sections.
  await sections.readFresh('analytics');
  expect(asked).toHaveLength(1);
  vi.advanceTimersByTime(1000);
  expect(await sections.readFresh('auth')).toEqual({ tenant: 'co' });
  await sections.readFresh('analytics');
  expect(asked).toHaveLength(2);
  vi.useRealTimers();
});

test('the last good sections serve while the flag service is away, in their country', async () => {
  vi.useFakeTimers();
  const { sections, start, store, asked } = phone(decide({ tenant: 'co', encrypted_pin: '' }), down);
  await sections.readFresh('auth');
  await sections.startStoring();
  expect(store.keys().map((key) => store.read(key))).not.toContainEqual(expect.stringContaining('tenant'));

  const next = start();
  expect(next.readNow('auth')).toEqual({});
  expect(await next.readFresh('auth')).toEqual({ tenant: 'co', pin: '' });
  await next.readFresh('auth');
  expect(asked).toHaveLength(2);
  await vi.advanceTimersByTimeAsync(30_000);
  await next.readFresh('auth');
  expect(asked).toHaveLength(3);
  store.write('persistent:country', 'BR');
  expect(await next.readFresh('auth')).toEqual({});
  expect(await start().readFresh('auth')).toEqual({});
  vi.useRealTimers();
});

test('a section that an answer leaves out holds on, also at the next start; one that comes empty is off', async () => {
  const all = {
    auth: { variables: { auth: { tenant: 'co' } } },
    deep_link: { variables: { deep_link: { list: [] } } },
  };
  const half = { auth: 5, deep_link: { variables: {} } };
  const { sections, start } = phone(
    () => Response.json(all),
    () => Response.json(half),
    down,
  );
  await sections.readFresh('auth');
  await sections.startStoring();
  for (const next of [start(), start()]) {
    expect([await next.readFresh('auth'), await next.readFresh('deep_link')]).toEqual([{ tenant: 'co' }, {}]);
    await next.startStoring();
  }
});

test('a flag service that stays silent holds nobody for long who has sections to go by', async () => {
  const { sections, start } = phone(decide({ tenant: 'co' }), () => new Promise(() => {}));
  await sections.startStoring();
  await sections.readFresh('auth');
  vi.useFakeTimers();
  await vi.advanceTimersByTimeAsync(0);
  const next = start();
  const first = next.readFresh('auth');
  await vi.advanceTimersByTimeAsync(1000);
  expect([await first, await next.readFresh('auth')]).toEqual([{ tenant: 'co' }, { tenant: 'co' }]);
  vi.useRealTimers();
});

test('what a good answer has left out is asked for again only by those who want to sign in', async () => {
  vi.useFakeTimers();
  const { sections, asked } = phone(() => Response.json({ deep_link: { variables: {} } }));
  await sections.readFresh('notification');
  await vi.advanceTimersByTimeAsync(60_000);
  await sections.readFresh('notification');
  expect(asked).toHaveLength(1);
  await sections.readFresh('auth');
  expect(asked).toHaveLength(2);
  vi.useRealTimers();
});

test('encrypted values are opened, and those that can’t be are empty', async () => {
  const encrypt = (text: string) => {
    // Of the passphrase and its reverse in Base64: the first 32 characters, and the last 16 backwards.
    const cipher = createCipheriv('aes-256-ctr', 'U2FtcGxlU2hvcEZsYWdzMDAwMDAxMTAw', 'TFWbwxWZTh2bwZEb');
    const fill = 16 - (Buffer.byteLength(text) % 16);
    return Buffer.concat([cipher.update(text + String.fromCharCode(fill).repeat(fill))]).toString('base64');
  };
  const { sections } = phone(
    decide({
      client_id: 'shop',
      encrypted_client_secret: encrypt('señal 🛒 of more than one block'),
      encrypted_encrypted_pin: encrypt(''),
      encrypted_broken: '%',
      encrypted_other: btoa('0123456789abcdef'),
      encrypted_number: 5,
    }),
  );
  expect(await sections.readFresh('auth')).toEqual({
    client_id: 'shop',
    client_secret: 'señal 🛒 of more than one block',
    encrypted_pin: '',
    broken: '',
    other: '',
    number: '',
  });
});
