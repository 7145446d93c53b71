/*
 * Provides sample nodes for the donut chart: one with texts in the middle, one with its own
 * colours and one disabled.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

const section = (categoryName: string, value: number, more: object = {}) => ({
  categoryName,
  value,
  valueLabel: `$${value}`,
  ...more,
});

/**
 * These add up to 184. The chart doesn't calculate the total it shows, so `totalLabel` below must
 * be changed together with these values.
 */
const spent = [
  section('Fruit and vegetables', 86),
  section('Bakery', 41),
  section('Drinks', 33),
  section('Snacks', 24),
];

export const about = 'A ring chart for parts of a whole. A tap on a section shows its name and value.';

export const examples: Examples = {
  'With the total in the middle and a legend': node(
    'donutChart',
    { totalLabel: '$184', centerLabel: 'spent in December', sections: spent },
    'spent',
  ),
  'Custom colours, without labels': node('donutChart', {
    center: 'off',
    legend: 'off',
    sections: [
      section('Paid', 3, { color: 'qx-color-semantic-success-basis', valueLabel: '3 invoices' }),
      section('Open', 1, { color: 'qx-color-semantic-error-basis', valueLabel: '1 invoice' }),
    ],
  }),
  Disabled: node('donutChart', { disabled: true, centerLabel: 'Nothing to show yet', sections: spent }),
};
