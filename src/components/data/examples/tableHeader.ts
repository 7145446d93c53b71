import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'Heads a column of a table, or a row when it stands in one.';

export const examples: Examples = {
  'Columns and rows with a head': node('table', {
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
  'An icon, and colours of its own': node('tableHeader', {
    label: 'Offers',
    icon: { iconName: 'tag' },
    styleOverrides: {
      backgroundColor: 'qx-color-brand-accent-warm-background',
      iconColor: 'qx-color-brand-accent-warm-basis',
      iconSize: 20,
    },
  }),
};
