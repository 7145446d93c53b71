/*
 * Example trackers that draw the same steps in both orientations and in two sizes, so that only
 * the layout differs between them.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

/**
 * The steps have no `index` or `isLastStep`, because the tracker sets both. "Delivered" is neither
 * completed nor active, so it appears as not yet reached.
 */
const steps = [
  { title: 'Ordered', subtitle: 'At 9:12', isCompleted: true },
  { title: 'Packed', subtitle: 'At 9:25', isCompleted: true },
  { title: 'On its way', subtitle: 'Ana brings it by bicycle', isActive: true },
  { title: 'Delivered', subtitle: 'Before 10:00' },
];

export const about = 'Shows how far a process has come, such as the delivery of an order.';

export const examples: Examples = {
  Vertical: node('tracker', { semanticLabel: 'Your order', steps }, 'order'),
  Small: node('tracker', { size: 'small', steps }),
  Horizontal: node('tracker', { orientation: 'horizontal', steps }),
  'Horizontal and small': node('tracker', { orientation: 'horizontal', size: 'small', steps }),
};
