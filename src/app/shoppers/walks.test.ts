import { expect, test, vi } from 'vitest';
import { setUpFakeTimersAndDocument } from './setUpFakeTimersAndDocument';
import { shopperKinds } from './shopperKinds';
import { simulateShopper } from './simulateShopper';

/*
 * Random shoppers on the engine itself, on fake time and without a browser: a hundred of them and more in a second. They
 * set, type, search, order, go on and back, open trays and the same page again, put the phone away, reload the browser and
 * sign in anew, while a poor network loses and refuses some of it, and somebody else changes things on another phone. Some
 * order before they can have read that something was refused. A page always says what they have chosen there. Whenever all
 * is calm again, each page and its tray show what the shop has, and calculate with it, lists what was looked for, and nothing
 * is asked any more. The shop has what they did last, and each order has arrived once at most, with what they could read; of
 * one that may have arrived they have read so.
 *
 *   SEED=5000 RUNS=1000 npx vitest run --project node walks     plays others, and names those that are wrong
 *   SEED=5123 RUNS=1 KIND=shop npx vitest run --project node walks     tells the story of one
 *
 * Whatever changes what is drawn by chance makes other walks of all seeds.
 */
const { SEED = '41', RUNS = '10', KIND } = process.env;
const seeds = Array.from({ length: Number(RUNS) }, (_, run) => Number(SEED) + run);

declare module 'vitest' {
  interface TaskMeta {
    /** The seeds that have failed, by what was wrong. */
    found?: Readonly<Record<string, readonly number[]>>;
  }
}

vi.mock('react', async (original) => ({ ...(await original()), ...(await import('./hooks')).hooks }));

setUpFakeTimersAndDocument();

// No two of them go the same way.
const shoppers = Object.entries(shopperKinds).map(([name, kind], place) => [name, kind, place * 1e7] as const);

test.for(shoppers.filter(([name]) => !KIND || name === KIND))('%s', async ([, kind, others], { task }) => {
  const found = new Map<string, number[]>();
  for (const seed of seeds) {
    const { faults, lines } = await simulateShopper(others + seed, kind);
    if (seeds.length === 1) console.log(lines.join('\n'));
    const fault = faults[0]?.replace(/\d+/g, 'N');
    if (fault) found.set(fault, [...(found.get(fault) ?? []), seed]);
  }
  task.meta.found = Object.fromEntries(found);
  expect([...found].map(([fault, seeds]) => `${seeds.length} times ${fault}: ${seeds.slice(0, 8)}`)).toEqual([]);
});
