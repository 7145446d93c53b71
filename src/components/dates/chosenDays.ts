import type { DaysSince1970 } from './day';

/** The selected days of a calendar: a single day, or a range that may not have an end yet. */
export interface ChosenDays {
  readonly day?: DaysSince1970;
  readonly start?: DaysSince1970;
  readonly end?: DaysSince1970;
}

/** The first and the last day that can be selected. */
export interface DayLimits {
  readonly first: DaysSince1970;
  readonly last: DaysSince1970;
}

/** Returns the selected days after a tap on a day, or undefined if the tap changes nothing. */
export function getDaysAfterTapIfChanged(
  chosen: ChosenDays,
  day: DaysSince1970,
  isRange: boolean,
): ChosenDays | undefined {
  if (!isRange) return day === chosen.day ? undefined : { day };
  const { start, end } = chosen;
  // The first tap starts a range, and the second one completes it. The next tap starts a new range.
  const isRangeStarted = start !== undefined && end === undefined;
  if (!isRangeStarted) return { start: day };
  return day === start ? undefined : { start: Math.min(start, day), end: Math.max(start, day) };
}

/**
 * Moves a selected day to the next or previous day. Returns undefined if the new day is outside the limits or past the
 * other end of the range. Also returns undefined for the start of a range that has no end yet.
 */
export function moveChosenDay(
  chosen: ChosenDays,
  which: keyof ChosenDays,
  by: 1 | -1,
  limits: DayLimits,
): ChosenDays | undefined {
  const day = chosen[which];
  const isRangeIncomplete = which === 'start' && chosen.end === undefined;
  if (day === undefined || isRangeIncomplete) return undefined;
  // The end of a range can't move past its start, and the start can't move past the end.
  const first = which === 'end' ? (chosen.start ?? limits.first) : limits.first;
  const last = which === 'start' ? (chosen.end ?? limits.last) : limits.last;
  const movedDay = day + by;
  return first <= movedDay && movedDay <= last ? { ...chosen, [which]: movedDay } : undefined;
}
