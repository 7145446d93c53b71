/*
 * Example header cells, in a table that has them in its first row and first column, and as a
 * single node with its own colours.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = "The heading of a column, or of a row if it is the row's first cell.";

/**
 * "Today" is in the first row, so it heads its column, while "Bicycle" is in the second and heads
 * its row. The icon has no label, so screen readers need its `semanticLabel`.
 */
export const examples: Examples = {
  'Headings for columns and rows': node('table', {
    children: [
      [
        node('tableHeader', { icon: { iconName: 'truck', iconSize: 'medium' }, semanticLabel: 'Delivery' }),
        node('tableHeader', { label: 'Today' }),
        node('tableHeader', { label: 'Price', alignment: 'right' }),
      ],
      [
        node('tableHeader', { label: 'Bicycle' }),
        node('tableCell', { label: 'In 15 minutes' }),
        node('tableCell', { label: '1.90 €', alignment: 'right' }),
      ],
    ],
  }),
  'With an icon and custom colours': node('tableHeader', {
    label: 'Offers',
    icon: { iconName: 'tag' },
    styleOverrides: {
      backgroundColor: 'qx-color-brand-accent-warm-background',
      iconColor: 'qx-color-brand-accent-warm-basis',
      iconSize: 20,
    },
  }),
};
