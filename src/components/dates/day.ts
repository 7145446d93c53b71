/**
 * A calendar day, as the number of days since 1 January 1970. It has no hours and no time zone: the day after it is one
 * more, also where clocks change.
 */
export type Day = number;

const dayMs = 86_400_000;

/** The day as it is written, "2026-12-31", whatever time or offset comes after it. */
export function parseDay(text: string): Day | undefined {
  const [, year, month, date] = /^\s*(\d{4})-?(\d\d)-?(\d\d)(?:[T\s].*)?$/i.exec(text) ?? [];
  const day = Date.UTC(Number(year), Number(month) - 1, Number(date)) / dayMs;
  // There is no 31 February.
  return year && toIsoString(day).startsWith(`${year}-${month}-${date}`) ? day : undefined;
}

/** "2026-12-31T00:00:00.000Z", as the backend reads it. */
export function toIsoString(day: Day): string {
  return toUtcDate(day).toISOString();
}

/** The beginning of the day in UTC, for whoever writes it out. */
export function toUtcDate(day: Day): Date {
  return new Date(day * dayMs);
}

/** The day that it is where the shopper is. */
export function today(): Day {
  const now = new Date();
  return Date.UTC(now.getFullYear(), now.getMonth(), now.getDate()) / dayMs;
}

/** The Sunday of the day's week. */
export function sundayOfWeek(day: Day): Day {
  return day - toUtcDate(day).getUTCDay();
}

/** The number of the day's month, counted from one year's beginning to the next without a break. */
export function monthsSinceYearZero(day: Day): number {
  const date = toUtcDate(day);
  return date.getUTCFullYear() * 12 + date.getUTCMonth();
}

export function firstDayOfMonth(monthsSinceYearZero: number): Day {
  return Date.UTC(Math.floor(monthsSinceYearZero / 12), monthsSinceYearZero % 12) / dayMs;
}

/** The same date in another month, or the last one of a month that is too short. */
export function addMonths(day: Day, count: number): Day {
  const month = monthsSinceYearZero(day) + count;
  return Math.min(firstDayOfMonth(month) + toUtcDate(day).getUTCDate(), firstDayOfMonth(month + 1)) - 1;
}

export function clampDay(first: Day, last: Day, day: Day): Day {
  return Math.max(first, Math.min(last, day));
}
