import type { KeyboardEvent } from 'react';
import { isRightToLeft } from '../../platform/isRightToLeft';
import { addMonths, type DaysSince1970, sundayOnOrBefore } from './day';

/**
 * Returns the day that gets the focus when a key is pressed on `day`, or undefined if the key doesn't move the focus.
 * "PageUp", for example, moves the focus to the previous month.
 */
export function findDayFocusedByKey(
  { key, shiftKey, currentTarget }: KeyboardEvent,
  day: DaysSince1970,
): DaysSince1970 | undefined {
  const onwards = isRightToLeft(currentTarget) ? 'ArrowLeft' : 'ArrowRight';
  switch (key) {
    case 'ArrowLeft':
    case 'ArrowRight':
      return day + (key === onwards ? 1 : -1);
    case 'ArrowUp':
      return day - 7;
    case 'ArrowDown':
      return day + 7;
    case 'Home':
      return sundayOnOrBefore(day);
    case 'End':
      return sundayOnOrBefore(day) + 6;
    case 'PageUp':
      return addMonths(day, shiftKey ? -12 : -1);
    case 'PageDown':
      return addMonths(day, shiftKey ? 12 : 1);
    default:
      return undefined;
  }
}
