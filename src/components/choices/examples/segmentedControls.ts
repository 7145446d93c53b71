/*
 * Builds one sample with two texts and one with three.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'Two or three texts next to each other, of which one is selected.';

/**
 * The first example leaves out `initialSelection`; in the second, 'middle' stands for 'Week'.
 */
export const examples: Examples = {
  'Two texts': node(
    'segmentedControls',
    { items: ['Delivery', 'Pick-up'], semanticLabel: 'How do you get it?' },
    'way',
  ),
  'Three texts, with the middle one selected': node(
    'segmentedControls',
    { items: ['Day', 'Week', 'Month'], initialSelection: 'middle', semanticLabel: 'Time' },
    'time',
  ),
};
