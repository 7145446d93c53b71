/*
 * Example labels in two layouts, built by a helper that supplies the same texts to both.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

/**
 * The parameters come last, so an example could also replace the title or subtitle.
 */
const label = (parameters: Readonly<Record<string, unknown>>) =>
  node('trackerLabel', { title: 'Packed', subtitle: 'In the shop', ...parameters });

export const about =
  'The title and subtitle of a step. You don\'t need this component: a "tracker" creates it for each step.';

export const examples: Examples = {
  'Below a step': label({ orientation: 'horizontal', size: 'large' }),
  'Next to a step, small': label({ orientation: 'vertical', size: 'small' }),
};
