import { type Day, firstDayOfMonth, monthsSinceYearZero, sundayOnOrBefore } from './day';

export type CalendarVariant = 'month' | 'twoWeek';

/** The days that a calendar shows at a time: a month or two weeks. */
export interface Period {
  /** The first day of the month or of the two weeks. */
  readonly begin: Day;
  /** The last day of the month or of the two weeks. */
  readonly end: Day;
  /** The first day that is drawn. It may belong to the month before. */
  readonly firstSunday: Day;
}

/**
 * How many weeks are drawn. Months always have six, so that the content below the calendar doesn't move when the
 * shopper goes to another month.
 */
export const weeksShown = { month: 6, twoWeek: 2 } as const;

/**
 * Returns the index of the period (a month or two weeks) that contains `day`. The period with the index 0 contains the
 * first day of the calendar.
 */
export function periodIndexOf(day: Day, variant: CalendarVariant, firstDay: Day): number {
  return variant === 'month'
    ? monthsSinceYearZero(day) - monthsSinceYearZero(firstDay)
    : Math.floor((day - sundayOnOrBefore(firstDay)) / 14);
}

export function periodCountedFromFirstDay(index: number, variant: CalendarVariant, firstDay: Day): Period {
  if (variant === 'twoWeek') {
    const begin = sundayOnOrBefore(firstDay) + 14 * index;
    return { begin, end: begin + 13, firstSunday: begin };
  }
  const month = monthsSinceYearZero(firstDay) + index;
  const begin = firstDayOfMonth(month);
  return { begin, end: firstDayOfMonth(month + 1) - 1, firstSunday: sundayOnOrBefore(begin) };
}
