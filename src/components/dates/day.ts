/**
 * A calendar day, as the number of days since 1 January 1970. It has no time zone, so the next day is always `day + 1`,
 * also when the clocks change.
 */
export type DaysSince1970 = number;

export const dayMs = 86_400_000;

/**
 * Reads the date of a text such as "2026-12-31" or "2026-12-31T23:30:00-05:00". The time and the offset are ignored.
 */
export function parseDay(dateOrDateTime: string): DaysSince1970 | undefined {
  const [, year, month, date] = /^\s*(\d{4})-?(\d\d)-?(\d\d)(?:[T\s].*)?$/i.exec(dateOrDateTime) ?? [];
  const day = Date.UTC(Number(year), Number(month) - 1, Number(date)) / dayMs;
  // `Date.UTC` turns 31 February into a day in March.
  return year && toIsoUtcMidnight(day).startsWith(`${year}-${month}-${date}`) ? day : undefined;
}

/** Returns the day in the format that the backend expects, such as "2026-12-31T00:00:00.000Z". */
export function toIsoUtcMidnight(day: DaysSince1970): string {
  return toUtcDate(day).toISOString();
}

/** Returns the beginning of the day in UTC. */
export function toUtcDate(day: DaysSince1970): Date {
  return new Date(day * dayMs);
}

/** Returns the current day in the time zone of the phone. */
export function today(): DaysSince1970 {
  const now = new Date();
  return Date.UTC(now.getFullYear(), now.getMonth(), now.getDate()) / dayMs;
}

/** Returns the Sunday on which the week of this day begins. */
export function sundayOnOrBefore(day: DaysSince1970): DaysSince1970 {
  return day - toUtcDate(day).getUTCDay();
}

/** Returns the number of months from January of the year 0 to the month of this day. */
export function monthsSinceYearZero(day: DaysSince1970): number {
  const date = toUtcDate(day);
  return date.getUTCFullYear() * 12 + date.getUTCMonth();
}

export function firstDayOfMonth(monthsSinceYearZero: number): DaysSince1970 {
  return Date.UTC(Math.floor(monthsSinceYearZero / 12), monthsSinceYearZero % 12) / dayMs;
}

/** Returns the same date in another month, or the last day of that month if it is too short. */
export function addMonths(day: DaysSince1970, count: number): DaysSince1970 {
  const month = monthsSinceYearZero(day) + count;
  return Math.min(firstDayOfMonth(month) + toUtcDate(day).getUTCDate(), firstDayOfMonth(month + 1)) - 1;
}

export function clampDay(first: DaysSince1970, last: DaysSince1970, day: DaysSince1970): DaysSince1970 {
  return Math.max(first, Math.min(last, day));
}
