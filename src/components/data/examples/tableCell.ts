/*
 * Example cells, both inside a one-row table and on their own, since a cell can also be drawn
 * without a table around it.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'A cell of a table, with one or two texts and an optional node before them.';

/**
 * The second cell needs `typographyStyle: 'double'`, because a `topLabel` is ignored otherwise. It
 * shows "Tomatoes" above "From Murcia".
 */
export const examples: Examples = {
  'One text, two texts, and highlighted': node('table', {
    children: [
      [
        node('tableCell', { label: 'Tomatoes' }),
        node('tableCell', { label: 'From Murcia', topLabel: 'Tomatoes', typographyStyle: 'double' }),
        node('tableCell', { label: '1.20 €', alignment: 'right', cellHighlight: 'on' }),
      ],
    ],
  }),
  'With an icon': node('tableCell', {
    label: 'Delivered',
    leftContent: node('icon', { iconName: 'truck', iconSize: 'medium' }),
  }),
  'Custom styles': node('tableCell', {
    label: 'Thank you',
    styleOverrides: {
      height: 80,
      labelsColor: 'qx-color-semantic-success-text',
      bottomLabelFontSize: 'qx-font-size-5',
    },
  }),
};
