import { type Day, firstDayOf, monthOf, weekOf } from './day';

export type Variant = 'month' | 'twoWeek';

/** What a calendar shows at once: a month, or two weeks. */
export interface LeafDays {
  /** The leaf's own days. */
  readonly begin: Day;
  readonly end: Day;
  /** The Sunday in its upper corner. */
  readonly corner: Day;
}

/** All months have room for the longest one, so that nothing below moves when the shopper turns to another one. */
export const weeks = { month: 6, twoWeek: 2 } as const;

/** The number of the leaf that has this day; 0 is the one with the first day of the calendar. */
export function leafOf(day: Day, variant: Variant, first: Day): number {
  return variant === 'month' ? monthOf(day) - monthOf(first) : Math.floor((day - weekOf(first)) / 14);
}

export function leafAt(place: number, variant: Variant, first: Day): LeafDays {
  const month = monthOf(first) + place;
  const begin = variant === 'month' ? firstDayOf(month) : weekOf(first) + 14 * place;
  return { begin, end: variant === 'month' ? firstDayOf(month + 1) - 1 : begin + 13, corner: weekOf(begin) };
}
