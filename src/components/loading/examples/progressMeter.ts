import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'A bar that fills, under a text that says how it goes.';

export const examples: Examples = {
  'On its way': node('progressMeter', { progress: 0.4, label: 'Packing your order' }, 'packing'),
  Done: node('progressMeter', { progress: 1, successMessage: 'Your order is packed', size: 'large' }, 'done'),
  'Something went wrong': node(
    'progressMeter',
    { progress: 0.7, errorMessage: 'The payment was refused', labelPosition: 'center' },
    'refused',
  ),
  'Only the bar': node('progressMeter', { progress: 0.25, semanticLabel: 'Points for a free delivery' }, 'bar'),
};
