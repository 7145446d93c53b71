/*
 * Builds three samples of the scrolling number list: a vertical one, a horizontal one with its own
 * dimensions, and a disabled one. The last two leave out one or both of the bounds.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'A list of numbers to scroll through. The number in the middle is selected when the list stops.';

export const examples: Examples = {
  Vertical: node('scrollableQuantifier', { minCount: 1, maxCount: 12, initialCount: 4 }),
  Horizontal: node('scrollableQuantifier', {
    minCount: 1,
    initialCount: 2,
    styleOverrides: { scrollDirection: 'horizontal', width: 180, height: 64, viewportFraction: 0.3 },
  }),
  Disabled: node('scrollableQuantifier', { initialCount: 3, disabled: true }),
};
