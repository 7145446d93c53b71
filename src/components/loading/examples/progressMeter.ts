/*
 * Builds sample nodes for the progress meter in different states. The finished one needs a
 * `progress` of 1 to show its success message, and the bar without a text has a `semanticLabel`
 * instead.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'A progress bar with a text above it.';

export const examples: Examples = {
  'In progress': node('progressMeter', { progress: 0.4, label: 'Packing your order' }, 'packing'),
  Done: node('progressMeter', { progress: 1, successMessage: 'Your order is packed', size: 'large' }, 'done'),
  'With an error message': node(
    'progressMeter',
    { progress: 0.7, errorMessage: 'The payment was refused', labelPosition: 'center' },
    'refused',
  ),
  'Only the bar': node('progressMeter', { progress: 0.25, semanticLabel: 'Points for a free delivery' }, 'bar'),
};
