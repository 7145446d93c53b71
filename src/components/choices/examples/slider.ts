import { type Examples, node } from '../../../../sample-backend/nodes';

const onChanged = { type: 'internal' };

export const about = 'A number from 0 up, for which a rough one will do.';

export const examples: Examples = {
  'Up to ten, in steps of two': node(
    'slider',
    { range: 10, steps: 5, semanticLabel: 'Distance', semanticMinus: 'Nearer', semanticPlus: 'Farther', onChanged },
    'distance',
  ),
};
