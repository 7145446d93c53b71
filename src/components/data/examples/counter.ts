import { type Examples, gap, node, row } from '../../../../sample-backend/nodes';

const counter = (count: number, parameters: Readonly<Record<string, unknown>> = {}) =>
  node('counter', { counter: count, ...parameters });

export const about = 'How many there are, in a bubble. More than 99 are "99+".';

export const examples: Examples = {
  Small: row([counter(1), gap(8), counter(42), gap(8), counter(128)]),
  Large: row([
    counter(1, { size: 'large' }),
    gap(8),
    counter(42, { size: 'large' }),
    gap(8),
    counter(128, { size: 'large' }),
  ]),
  'Colours and a height of its own': counter(7, {
    styleOverrides: { size: 32, backgroundColor: 'qx-color-semantic-error-basis', textColor: 'qx-custom-white' },
  }),
};
