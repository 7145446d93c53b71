/*
 * Checks how chunk files are fetched, retried and shared, with a stubbed `fetch` and fake timers
 * in place of a network. A test queues answers for a path, starts a load, moves the clock and then
 * compares the recorded requests or the calls of `run`. The queues and records start afresh for
 * each test, but `loadChunk` remembers fetched files across tests.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { loadChunk, retryWhileCodeFailsToLoad, watchChunkLoading } from './loadChunk';

type Answer = () => Response | Promise<Response>;

const type = { 'content-type': 'text/javascript' };
const whole: Answer = () => new Response('code', { headers: type });
const page: Answer = () => new Response('<h1>Hotel</h1>', { headers: { 'content-type': 'text/html' } });
const busy: Answer = () => new Response('', { status: 503 });
const missing: Answer = () => new Response('', { status: 404 });
const refused: Answer = () => Promise.reject(new TypeError('The phone is offline.'));
/**
 * Status and type are fine, so `fetch` itself succeeds. The failure only shows while the body is
 * read: 9 bytes arrive, then the next pull breaks the stream.
 */
const half: Answer = () =>
  new Response(
    new ReadableStream({
      start: (sink) => sink.enqueue(new Uint8Array(9)),
      pull: (sink) => sink.error(new TypeError('The network has gone.')),
    }),
    { headers: type },
  );

let requests: string[];
let responses: Record<string, Answer[]>;
/** The function that imports the chunk after its files have been fetched. */
const run = vi.fn(async () => 'part');

beforeEach(() => {
  vi.useFakeTimers();
  // With this stub the `online` event never arrives, so a pause between attempts lasts its full
  // time.
  vi.stubGlobal('addEventListener', () => {});
  requests = [];
  responses = {};
  run.mockClear();
  vi.stubGlobal('fetch', (path: string, { cache, signal }: RequestInit) => {
    requests.push(`${path} ${cache}`);
    // Each request uses up one queued answer. Without a queue, or after its end, the file arrives
    // whole.
    const answer = responses[path]?.shift() ?? whole;
    return new Promise((resolve, reject) => {
      signal?.addEventListener('abort', () => reject(signal.reason));
      if (answer !== never) Promise.resolve(answer()).then(resolve, reject);
    });
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * `bind` makes a separate function object, so the `fetch` stub can tell it from `whole`. Such a
 * request settles only when it is aborted.
 */
const never: Answer = whole.bind(undefined);

/** Each test uses other file names, because fetched files are remembered. */
let tests = 0;
beforeEach(() => void tests++);
const file = (name: string) => `assets/${name}-${tests}.js`;

test.each<[string, Answer]>([
  ['is refused', refused],
  ['ends in the middle', half],
  ['never comes', never],
  ['is an error', busy],
  ['is a cached login page of another network', page],
])('a file whose response %s is requested again before the chunk runs', async (_, firstResponse) => {
  responses[`/${file('shared')}`] = [firstResponse];
  const loading = loadChunk(run, [file('map'), file('shared')]);
  await vi.advanceTimersByTimeAsync(0);
  expect(run).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(15_000);
  expect(await loading).toBe('part');
  expect(requests).toEqual([`/${file('map')} default`, `/${file('shared')} default`, `/${file('shared')} reload`]);
});

test('chunks that share a file request it together, and a tap after a failure requests only the missing file', async () => {
  const shared = file('shared');
  responses[`/${shared}`] = [refused, refused];
  const taps = [file('a'), file('b'), file('b')].map((own) => loadChunk(run, [own, shared]).catch(String));
  await vi.advanceTimersByTimeAsync(1000);
  expect(await Promise.all(taps)).toEqual(taps.map(() => expect.stringContaining('missing')));
  expect(requests.filter((file) => file.includes('shared'))).toHaveLength(2);
  expect(run).not.toHaveBeenCalled();
  expect(await loadChunk(run, [file('b'), shared])).toBe('part');
  // The taps made four requests: one for each own file and two for the shared one. The fifth is
  // for the shared file alone.
  expect(requests).toHaveLength(5);
});

test('loads a chunk again until that succeeds, unless a new release has removed its file', async () => {
  // Each attempt uses up two answers, one second apart. With pauses of 3 and 6 seconds, the third
  // attempt starts after 1 + 3 + 1 + 6 = 11 seconds and finds the queue empty.
  responses[`/${file('words')}`] = [refused, refused, busy, refused];
  const words = retryWhileCodeFailsToLoad(() => loadChunk(run, [file('words')]));
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await words).toBe('part');
  responses[`/${file('old')}`] = [missing, missing];
  const old = retryWhileCodeFailsToLoad(() => loadChunk(run, [file('old')])).catch((error) => error.retry);
  await vi.advanceTimersByTimeAsync(1000);
  expect(await old).toBeUndefined();
  expect(run).toHaveBeenCalledOnce();
});

test('watchChunkLoading reports a slow chunk, but no quick one and none of another caller', async () => {
  const changes: boolean[] = [];
  const onChange = (isLate: boolean) => void changes.push(isLate);
  responses[`/${file('other')}`] = [never];
  const other = loadChunk(run, [file('other')]).catch(() => {});
  watchChunkLoading(() => loadChunk(run, [file('quick')]), onChange);
  await vi.advanceTimersByTimeAsync(1000);
  expect(changes).toEqual([false]);
  responses[`/${file('slow')}`] = [refused];
  watchChunkLoading(() => loadChunk(run, [file('slow')]), onChange);
  // The report comes after 150 ms, and the second request after 1000 ms, so at 900 ms the chunk is
  // still loading.
  await vi.advanceTimersByTimeAsync(900);
  expect(changes).toEqual([false, true]);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(changes.at(-1)).toBe(false);
  await other;
});
