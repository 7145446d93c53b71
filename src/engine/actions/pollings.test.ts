/*
 * Runs `Pollings` on faked time through replacement, closing and a very long delay, with `ran`
 * recording the ids in order across all three steps.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Pollings } from './pollings';
import { TimedAction } from './response';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const polling = (id: string, timeInMilliseconds: number, action = '/status') =>
  TimedAction.read({ action, type: 'get', parameters: { id }, timeInMilliseconds });

test('pollings run once; a later answer replaces equal ones, and closing ends them', () => {
  const ran: string[] = [];
  const pollings = new Pollings(({ parameters }) => ran.push(parameters.id ?? ''));
  pollings.schedule([polling('old', 500), polling('other', 500, '/news')]);
  // These share type and action with `old`, so they displace it whatever their `id`, but not one
  // another.
  pollings.schedule([polling('first', 100), polling('second', 200), polling('now', 0)]);
  // One millisecond short of the 32 that even a delay of 0 is raised to.
  vi.advanceTimersByTime(31);
  expect(ran).toEqual([]);
  vi.advanceTimersByTime(5000);
  expect(ran).toEqual(['now', 'first', 'second', 'other']);

  pollings.schedule([polling('late', 0)]);
  pollings.stop();
  vi.runAllTimers();
  expect(ran).toHaveLength(4);

  const month = 30 * 24 * 3_600_000;
  pollings.schedule([polling('in a month', month)]);
  vi.advanceTimersByTime(month / 2);
  expect(ran).toHaveLength(4);
});
