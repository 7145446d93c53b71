import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'One or two lines in the row of a table, with something in front of them.';

export const examples: Examples = {
  'One line, two lines and highlighted': node('table', {
    children: [
      [
        node('tableCell', { label: 'Tomatoes' }),
        node('tableCell', { label: 'From Murcia', topLabel: 'Tomatoes', typographyStyle: 'double' }),
        node('tableCell', { label: '1.20 €', alignment: 'right', cellHighlight: 'on' }),
      ],
    ],
  }),
  'With something in front': node('tableCell', {
    label: 'Delivered',
    leftContent: node('icon', { iconName: 'truck', iconSize: 'medium' }),
  }),
  'Colours and measures of its own': node('tableCell', {
    label: 'Thank you',
    styleOverrides: {
      height: 80,
      labelsColor: 'qx-color-semantic-success-text',
      bottomLabelFontSize: 'qx-font-size-5',
    },
  }),
};
