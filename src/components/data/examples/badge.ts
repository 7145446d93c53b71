/*
 * Sample badges: one for each of the five colour names, and one with its own styles.
 */
import { between, type Examples, horizontalSpace, node, row } from '../../../../sample-backend/nodes';

const badge = (text: string, color: string) => node('badge', { text, color });

export const about = 'A short text on a coloured background, such as the state of an order.';

/**
 * The last example gives no `color`. The default would be blue, but the `backgroundColor` in its
 * overrides takes precedence.
 */
export const examples: Examples = {
  'Values of "color"': [
    row(between(horizontalSpace(8), [badge('On its way', 'blue'), badge('Closed', 'gray'), badge('New', 'purple')])),
    row(between(horizontalSpace(8), [badge('2 for 1', 'orange'), badge('Sold out', 'red')])),
  ],
  'Custom styles': node('badge', {
    text: 'Fresh today',
    styleOverrides: {
      backgroundColor: 'qx-color-semantic-success-background',
      fontColor: 'qx-color-semantic-success-text',
      fontSize: 'qx-font-size-2',
      horizontalPadding: 16,
      verticalPadding: 6,
      borderRadius: 4,
    },
  }),
};
