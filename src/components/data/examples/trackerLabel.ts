import { type Examples, node } from '../../../../sample-backend/nodes';

const label = (parameters: Readonly<Record<string, unknown>>) =>
  node('trackerLabel', { title: 'Packed', subtitle: 'In the shop', ...parameters });

export const about = 'What a step of a horizontal tracker is called. Trackers make their labels themselves.';

export const examples: Examples = {
  'Below a step': label({ orientation: 'horizontal', size: 'large' }),
  'Beside a step, and small': label({ orientation: 'vertical', size: 'small' }),
};
