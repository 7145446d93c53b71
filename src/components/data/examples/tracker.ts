import { type Examples, node } from '../../../../sample-backend/nodes';

const steps = [
  { title: 'Ordered', subtitle: 'At 9:12', isCompleted: true },
  { title: 'Packed', subtitle: 'At 9:25', isCompleted: true },
  { title: 'On its way', subtitle: 'Ana brings it by bicycle', isActive: true },
  { title: 'Delivered', subtitle: 'Before 10:00' },
];

export const about =
  'The steps of something that takes its time, such as an order, and how far it has come. It numbers its steps itself.';

export const examples: Examples = {
  'From top to bottom': node('tracker', { semanticLabel: 'Your order', steps }, 'order'),
  Small: node('tracker', { size: 'small', steps }),
  'Side by side': node('tracker', { orientation: 'horizontal', steps }),
  'Side by side and small': node('tracker', { orientation: 'horizontal', size: 'small', steps }),
};
