/*
 * Sample counters in both sizes and with custom styles.
 */
import { type Examples, horizontalSpace, node, row } from '../../../../sample-backend/nodes';

/**
 * `parameters` is spread last, so a `counter` in it would replace `count`.
 */
const counter = (count: number, parameters: Readonly<Record<string, unknown>> = {}) =>
  node('counter', { counter: count, ...parameters });

export const about = 'A number in a small circle, such as the number of products in the cart.';

/**
 * In each size, 128 demonstrates the shortened "99+". The override of 32 replaces the height that
 * "small" would give.
 */
export const examples: Examples = {
  Small: row([counter(1), horizontalSpace(8), counter(42), horizontalSpace(8), counter(128)]),
  Large: row([
    counter(1, { size: 'large' }),
    horizontalSpace(8),
    counter(42, { size: 'large' }),
    horizontalSpace(8),
    counter(128, { size: 'large' }),
  ]),
  'Custom styles': counter(7, {
    styleOverrides: { size: 32, backgroundColor: 'qx-color-semantic-error-basis', textColor: 'qx-custom-white' },
  }),
};
