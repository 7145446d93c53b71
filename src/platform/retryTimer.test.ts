/*
 * Checks on a simulated clock how `RetryTimer` spaces its calls during an outage and when it
 * starts over.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { RetryTimer } from './retryTimer';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('retries soon after a failure, then less and less often, and soon again after the next one', () => {
  const triedAt: number[] = [];
  let isOnline = false;
  const start = Date.now();
  const tries = new RetryTimer(() => {
    triedAt.push((Date.now() - start) / 1000);
    if (!isOnline) tries.scheduleRetry();
  });
  tries.scheduleRetry();
  tries.scheduleRetry();
  vi.advanceTimersByTime(170_000);
  // The delays are 3, 6, 12, 24, 48 and then at most 60 seconds. The second call at the start adds
  // no try.
  expect(triedAt).toEqual([3, 9, 21, 45, 93, 153]);
  isOnline = true;
  vi.advanceTimersByTime(100_000);
  // The last try was at 213 seconds, 57 before this call, so the delay is 3 again.
  tries.scheduleRetry();
  vi.advanceTimersByTime(10_000);
  expect(triedAt.slice(6)).toEqual([213, 273]);
});
