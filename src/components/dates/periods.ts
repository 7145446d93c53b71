import { type Day, firstDayOfMonth, monthsSinceYearZero, sundayOfWeek } from './day';

export type CalendarVariant = 'month' | 'twoWeek';

/** What a calendar shows at once: a month, or two weeks. */
export interface Period {
  /** The leaf's own days. */
  readonly begin: Day;
  readonly end: Day;
  /** The Sunday in its upper corner. */
  readonly firstSunday: Day;
}

/** All months have room for the longest one, so that nothing below moves when the shopper turns to another one. */
export const weeksShown = { month: 6, twoWeek: 2 } as const;

/** The number of the leaf that has this day; 0 is the one with the first day of the calendar. */
export function periodIndexOf(day: Day, variant: CalendarVariant, firstDay: Day): number {
  return variant === 'month'
    ? monthsSinceYearZero(day) - monthsSinceYearZero(firstDay)
    : Math.floor((day - sundayOfWeek(firstDay)) / 14);
}

export function periodAt(index: number, variant: CalendarVariant, firstDay: Day): Period {
  const month = monthsSinceYearZero(firstDay) + index;
  const begin = variant === 'month' ? firstDayOfMonth(month) : sundayOfWeek(firstDay) + 14 * index;
  return {
    begin,
    end: variant === 'month' ? firstDayOfMonth(month + 1) - 1 : begin + 13,
    firstSunday: sundayOfWeek(begin),
  };
}
