/*
 * Supplies sample "pagination" nodes with seven pages, in several states and styles.
 */
import { type Examples, node, openPageAction } from '../../../../sample-backend/nodes';

/**
 * Holds the size, labels and action that the examples have in common. Parameters are spread last,
 * so an example only names what differs, and could also replace a common value.
 */
const pages = (parameters: Readonly<Record<string, unknown>>) =>
  node('pagination', {
    size: 7,
    preposition: 'of',
    semanticLabel: 'Pages',
    semanticMinus: 'Previous page',
    semanticPlus: 'Next page',
    onChanged: openPageAction('/cart'),
    ...parameters,
  });

export const about = 'Buttons for the previous and the next page, with the number of the current one.';

export const examples: Examples = {
  'Seven pages': pages({}),
  'The state "focus"': pages({ state: 'focus' }),
  'The state "filled"': pages({ state: 'filled' }),
  Disabled: pages({ state: 'disabled' }),
  'Custom icons and colours': pages({
    styleOverrides: { leftIcon: 'minus', rightIcon: 'plus', iconColor: 'qx-color-brand-primary-basis' },
  }),
};
