import type { Day } from './day';

/** What the shopper has chosen in a calendar: one day, or a range, whose end may not be chosen yet. */
export interface ChosenDays {
  readonly day?: Day;
  readonly start?: Day;
  readonly end?: Day;
}

/** The days that can be chosen. */
export interface DayLimits {
  readonly first: Day;
  readonly last: Day;
}

/** What a tap on a day makes of it; undefined when it changes nothing. */
export function chooseTappedDay(chosen: ChosenDays, day: Day, isRange: boolean): ChosenDays | undefined {
  if (!isRange) return day === chosen.day ? undefined : { day };
  const { start, end } = chosen;
  if (start === undefined || end !== undefined) return { start: day };
  return day === start ? undefined : { start: Math.min(start, day), end: Math.max(start, day) };
}

/** Moves one of the days by one, as far as the limits and the other end of the range allow. */
export function moveChosenDayWithinLimits(
  chosen: ChosenDays,
  which: keyof ChosenDays,
  by: 1 | -1,
  limits: DayLimits,
): ChosenDays | undefined {
  const { [which]: day, start = limits.first, end = limits.last } = chosen;
  if (day === undefined || (which === 'start' && chosen.end === undefined)) return undefined;
  const first = which === 'end' ? start : limits.first;
  const last = which === 'start' ? end : limits.last;
  return first <= day + by && day + by <= last ? { ...chosen, [which]: day + by } : undefined;
}
