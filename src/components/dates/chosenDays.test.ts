/*
 * Checks the two pure functions that compute a new selection, without drawing a calendar. Small
 * numbers stand for days, because the functions only compare them and add to them.
 */
import { expect, test } from 'vitest';
import { type ChosenDays, getDaysAfterTapIfChanged, moveChosenDay } from './chosenDays';

// Undefined means that nothing changes. A single day left from before is dropped when a range
// starts, and a tap inside a complete range starts a new one.
test.each<[chosen: ChosenDays, day: number, isRange: boolean, next: ChosenDays | undefined]>([
  [{}, 5, false, { day: 5 }],
  [{ day: 5 }, 5, false, undefined],
  [{ day: 5 }, 7, true, { start: 7 }],
  [{ start: 7 }, 7, true, undefined],
  [{ start: 7 }, 9, true, { start: 7, end: 9 }],
  [{ start: 7 }, 4, true, { start: 4, end: 7 }],
  [{ start: 4, end: 7 }, 5, true, { start: 5 }],
])('with %j selected, a tap on day %i (range: %s) selects %j', (chosen, day, isRange, next) => {
  expect(getDaysAfterTapIfChanged(chosen, day, isRange)).toEqual(next);
});

/**
 * Both limits can be selected themselves: 8 moves to 9, but 9 moves no further.
 */
const limits = { first: 1, last: 9 };

test.each<[chosen: ChosenDays, which: keyof ChosenDays, by: 1 | -1, next: ChosenDays | undefined]>([
  [{}, 'day', 1, undefined],
  [{ day: 8 }, 'day', 1, { day: 9 }],
  [{ day: 9 }, 'day', 1, undefined],
  [{ day: 1 }, 'day', -1, undefined],
  [{ start: 3 }, 'start', 1, undefined],
  [{ start: 3, end: 4 }, 'start', 1, { start: 4, end: 4 }],
  [{ start: 4, end: 4 }, 'start', 1, undefined],
  [{ start: 4, end: 4 }, 'end', -1, undefined],
  [{ start: 1, end: 4 }, 'start', -1, undefined],
  [{ start: 4, end: 9 }, 'end', 1, undefined],
])('with %j selected, moving "%s" by %i selects %j', (chosen, which, by, next) => {
  expect(moveChosenDay(chosen, which, by, limits)).toEqual(next);
});
