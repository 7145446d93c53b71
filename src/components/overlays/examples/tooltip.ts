/*
 * Builds sample nodes for tooltips: four icons, one for each side, that show their text after a
 * tap, and one text that leaves `interaction` and `position` to their defaults, "passive" and
 * "bottom".
 */
import { type Examples, node, row, text, wrap } from '../../../../sample-backend/nodes';

const info = node('icon', { iconName: 'info' });
const sides = ['bottom', 'top', 'left', 'right'];

export const about =
  'A short text that appears next to its child after a tap or a long press, and disappears after 2 seconds.';

export const examples: Examples = {
  'After a tap': wrap(
    sides.map((position) =>
      node('tooltip', { interaction: 'active', position, tooltip: 'Returnable bottles cost a deposit.', child: info }),
    ),
    { spacing: 32 },
  ),
  'After a long press': row([node('tooltip', { tooltip: 'Alcohol by volume', child: text('4.8 % vol') })]),
};
