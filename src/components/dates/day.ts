/**
 * A calendar day, as the number of days since 1 January 1970. It has no hours and no time zone: the day after it is one
 * more, also where clocks change.
 */
export type Day = number;

const milliseconds = 86_400_000;

/** The day as it is written, "2026-12-31", whatever time or offset comes after it. */
export function readDay(text: string): Day | undefined {
  const [, year, month, date] = /^\s*(\d{4})-?(\d\d)-?(\d\d)(?:[T\s].*)?$/i.exec(text) ?? [];
  const day = Date.UTC(Number(year), Number(month) - 1, Number(date)) / milliseconds;
  // There is no 31 February.
  return year && toText(day).startsWith(`${year}-${month}-${date}`) ? day : undefined;
}

/** "2026-12-31T00:00:00.000Z", as the backend reads it. */
export function toText(day: Day): string {
  return toDate(day).toISOString();
}

/** The beginning of the day in UTC, for whoever writes it out. */
export function toDate(day: Day): Date {
  return new Date(day * milliseconds);
}

/** The day that it is where the shopper is. */
export function today(): Day {
  const now = new Date();
  return Date.UTC(now.getFullYear(), now.getMonth(), now.getDate()) / milliseconds;
}

/** The Sunday of the day's week. */
export function weekOf(day: Day): Day {
  return day - toDate(day).getUTCDay();
}

/** The number of the day's month, counted from one year's beginning to the next without a break. */
export function monthOf(day: Day): number {
  const date = toDate(day);
  return date.getUTCFullYear() * 12 + date.getUTCMonth();
}

export function firstDayOf(month: number): Day {
  return Date.UTC(Math.floor(month / 12), month % 12) / milliseconds;
}

/** The same date in another month, or the last one of a month that is too short. */
export function monthsLater(day: Day, count: number): Day {
  const month = monthOf(day) + count;
  return Math.min(firstDayOf(month) + toDate(day).getUTCDate(), firstDayOf(month + 1)) - 1;
}

export function within(first: Day, last: Day, day: Day): Day {
  return Math.max(first, Math.min(last, day));
}
