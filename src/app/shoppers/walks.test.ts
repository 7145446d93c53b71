import { expect, test, vi } from 'vitest';
import { fakeBrowserAndTimeInEachTest } from './setUpFakeBrowser';
import { shopperKinds } from './shopperKinds';
import { testAppWithSimulatedShopper } from './testAppWithSimulatedShopper';

/*
 * Random shoppers use the engine with fake timers and without a browser, more than a hundred of them each second. They
 * choose, type, search, order, open and close pages and trays, put the phone away, reload the browser and sign in
 * again. Meanwhile a bad network loses requests, the shop refuses some of them, and somebody else changes values on
 * another phone.
 *
 * These rules are checked:
 * - A page always shows the latest choices that the shopper has made on it.
 * - When the network is good again and all requests are answered, each page and its tray show the values of the shop,
 *   calculate with them, and list the results of the latest search. No more requests are sent.
 * - The shop has the shopper's latest choices. Each order has arrived at most once, with the values that the shopper
 *   could read. If an order may have arrived, the shopper has read a message about it.
 *
 * Play other walks, and print the seeds of those that fail:
 *   SEED=5000 RUNS=1000 npx vitest run --project node walks
 *
 * Print everything that happens in a single walk:
 *   SEED=5123 RUNS=1 KIND=shop npx vitest run --project node walks
 *
 * If the simulation draws one random number more or less, all walks change, and so do the meanings of known seeds.
 */
const { SEED = '41', RUNS = '10', KIND } = process.env;
const seeds = Array.from({ length: Number(RUNS) }, (_, run) => Number(SEED) + run);

declare module 'vitest' {
  interface TaskMeta {
    /** The seeds of the failed walks, by the fault that was found. */
    found?: Readonly<Record<string, readonly number[]>>;
  }
}

vi.mock('react', async (original) => ({ ...(await original()), ...(await import('./hooks')).hooks }));

fakeBrowserAndTimeInEachTest();

// Each kind of shopper has its own range of seeds. With the same seeds, all kinds would do almost the same.
const shoppers = Object.entries(shopperKinds).map(([name, kind], index) => [name, kind, index * 1e7] as const);

test.for(shoppers.filter(([name]) => !KIND || name === KIND))('%s', async ([, kind, seedOffset], { task }) => {
  const found = new Map<string, number[]>();
  for (const seed of seeds) {
    const { faults, lines } = await testAppWithSimulatedShopper(seedOffset + seed, kind);
    if (seeds.length === 1) console.log(lines.join('\n'));
    const fault = faults[0]?.replace(/\d+/g, 'N');
    if (fault) found.set(fault, [...(found.get(fault) ?? []), seed]);
  }
  task.meta.found = Object.fromEntries(found);
  expect([...found].map(([fault, seeds]) => `${seeds.length} times ${fault}: ${seeds.slice(0, 8)}`)).toEqual([]);
});
