/*
 * Runs one seeded walk after another for each kind and fails with a list of the faults found,
 * grouped by their text.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { kinds } from './kinds';
import { walk } from './walk';

vi.mock('react', async (original) => ({ ...(await original()), ...(await import('./hooks')).hooks }));

const { SEED = '1', RUNS = '20', KIND } = process.env;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date', 'performance'] });
  vi.stubGlobal('document', new EventTarget());
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => setTimeout(run, 16));
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each(Object.entries(kinds).filter(([name]) => !KIND || name === KIND))('%s', async (_, kind) => {
  const found = new Map<string, number[]>();
  for (let seed = Number(SEED); seed < Number(SEED) + Number(RUNS); seed++) {
    const { faults, lines } = await walk(seed, kind);
    if (RUNS === '1') console.log(lines.join('\n'));
    if (!faults[0]) continue;
    // Without numbers, the same fault has the same text for all seeds: "order,7" and "order,12"
    // both become "order,N".
    const fault = faults[0].replace(/\d+/g, 'N');
    found.set(fault, [...(found.get(fault) ?? []), seed]);
  }
  // Lists up to eight seeds for each fault. Running one as SEED with RUNS=1 prints the lines of
  // that walk.
  expect([...found].map(([fault, seeds]) => `${seeds.length} ${fault}: ${seeds.slice(0, 8)}`)).toEqual([]);
});
