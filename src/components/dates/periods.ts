import { type DaysSince1970, firstDayOfMonth, monthsSinceYearZero, sundayOnOrBefore } from './day';

export type CalendarVariant = 'month' | 'twoWeek';

/** The days that a calendar shows at a time: a month or two weeks. */
export interface Period {
  /** The first day of the period. */
  readonly begin: DaysSince1970;
  /** The last day of the period. */
  readonly end: DaysSince1970;
  /** The first day that is drawn. It may belong to the month before. */
  readonly firstSunday: DaysSince1970;
}

/**
 * How many weeks are drawn. Months always have six, so that the content below the calendar doesn't move when the
 * shopper goes to another month.
 */
export const weeksShown = { month: 6, twoWeek: 2 } as const;

/** The periods of a calendar. The one with the index 0 contains the first day of the calendar. */
export interface Periods {
  /** Returns the index of the period that contains a day. */
  indexOf(day: DaysSince1970): number;
  at(index: number): Period;
}

export const createPeriods: Readonly<Record<CalendarVariant, (firstDay: DaysSince1970) => Periods>> = {
  month: createMonthPeriods,
  twoWeek: createTwoWeekPeriods,
};

function createMonthPeriods(firstDay: DaysSince1970): Periods {
  const firstMonth = monthsSinceYearZero(firstDay);
  return {
    indexOf: (day) => monthsSinceYearZero(day) - firstMonth,
    at(index) {
      const begin = firstDayOfMonth(firstMonth + index);
      const end = firstDayOfMonth(firstMonth + index + 1) - 1;
      return { begin, end, firstSunday: sundayOnOrBefore(begin) };
    },
  };
}

function createTwoWeekPeriods(firstDay: DaysSince1970): Periods {
  const firstSunday = sundayOnOrBefore(firstDay);
  return {
    indexOf: (day) => Math.floor((day - firstSunday) / 14),
    at(index) {
      const begin = firstSunday + 14 * index;
      return { begin, end: begin + 13, firstSunday: begin };
    },
  };
}
