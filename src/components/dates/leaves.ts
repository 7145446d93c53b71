import { type Day, firstDayOf, monthOf, weekOf } from './day';

export type Variant = 'month' | 'twoWeek';

/** What a calendar shows at once: a month, or two weeks. */
export interface Leaf {
  /** The leaf's own days. */
  readonly first: Day;
  readonly last: Day;
  /** The Sunday in its upper corner. */
  readonly corner: Day;
}

/** All months have room for the longest one, so that nothing below moves when the shopper turns to another one. */
export const weeks = { month: 6, twoWeek: 2 } as const;

/** The number of the leaf that has this day; 0 is the one on which the calendar begins. */
export function leafOf(day: Day, variant: Variant, begin: Day): number {
  return variant === 'month' ? monthOf(day) - monthOf(begin) : Math.floor((day - weekOf(begin)) / 14);
}

export function leafAt(place: number, variant: Variant, begin: Day): Leaf {
  const month = monthOf(begin) + place;
  const first = variant === 'month' ? firstDayOf(month) : weekOf(begin) + 14 * place;
  return { first, last: variant === 'month' ? firstDayOf(month + 1) - 1 : first + 13, corner: weekOf(first) };
}
