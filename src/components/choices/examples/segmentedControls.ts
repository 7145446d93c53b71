import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'Two or three words side by side, of which one holds.';

export const examples: Examples = {
  Two: node('segmentedControls', { items: ['Delivery', 'Pick-up'], semanticLabel: 'How do you get it?' }, 'way'),
  'Three, the middle one chosen': node(
    'segmentedControls',
    { items: ['Day', 'Week', 'Month'], initialSelection: 'middle', semanticLabel: 'Time' },
    'time',
  ),
};
