/*
 * Provides sample nodes for the bar chart, with a text about it. Small helpers build the bars, and
 * each example changes a few switches or values to show another look of the chart.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

/**
 * The label defaults to the plain number; `more` comes last and can replace it, as in "42 %".
 */
const bar = (xAxisLabel: string, value: number, more: object = {}) => ({
  xAxisLabel,
  value,
  valueLabel: String(value),
  ...more,
});

const baskets = [
  bar('Fruit', 42, { valueLabel: '42 %' }),
  bar('Bakery', 27, { valueLabel: '27 %' }),
  bar('Drinks', 18, { valueLabel: '18 %' }),
  bar('Snacks', 13, { valueLabel: '13 %' }),
];

const months = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];
/**
 * Matched with `months` by position, so both lists need the same length and order.
 */
const spent = [84, 62, 91, 75, 110, 98, 130, 142, 88, 70, 95, 164];

export const about =
  'A bar chart. A tap on a bar shows its name and value. If there are too many bars for the screen, the chart scrolls sideways.';

/**
 * With values from -9 to 15, the grid of the negative example has steps of 5, from -10 to 15.
 */
export const examples: Examples = {
  'With all labels': node('barChart', { groups: baskets }, 'baskets'),
  'One colour, fewer labels': node('barChart', {
    yAxisLabel: 'off',
    legend: 'off',
    groups: months.map((month, index) =>
      bar(month, spent[index] ?? 0, { color: 'qx-color-interface-datavis-7', valueLabel: `$${spent[index]}` }),
    ),
  }),
  'Negative values': node('barChart', {
    legend: 'off',
    groups: [bar('Mon', 12), bar('Tue', -4), bar('Wed', 7.5), bar('Thu', -9), bar('Fri', 15)],
  }),
  'Without lines and labels': node('barChart', {
    yAxisLabel: 'off',
    xAxisLabel: 'off',
    xAxisGridLine: 'off',
    value: 'off',
    groups: baskets.map((basket) => ({ ...basket, colorSemanticLabel: `The colour of ${basket.xAxisLabel}` })),
  }),
  Disabled: node('barChart', { disabled: true, groups: baskets }),
};
