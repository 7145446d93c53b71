/*
 * Builds a sample slider whose step size is the range divided by the steps: 10 / 5 = 2.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

const onChanged = { type: 'internal' };

export const about = 'A slider for a number between 0 and a highest value.';

export const examples: Examples = {
  'From 0 to 10, in steps of two': node(
    'slider',
    { range: 10, steps: 5, semanticLabel: 'Distance', semanticMinus: 'Nearer', semanticPlus: 'Farther', onChanged },
    'distance',
  ),
};
