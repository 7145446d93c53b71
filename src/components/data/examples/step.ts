import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'One step of a tracker: its number, or a tick when it is done, and the line to the next one.';

export const examples: Examples = {
  'Done, under way and to come': [
    node('step', { title: 'Paid', subtitle: 'By card', isCompleted: true }),
    node('step', { title: 'Packed', subtitle: 'In the shop', isActive: true, index: 2 }),
    node('step', { title: 'Delivered', subtitle: 'At your door', index: 3, isLastStep: true }),
  ],
  'Without texts, for a row': node('step', {
    title: 'Paid',
    subtitle: 'By card',
    orientation: 'horizontal',
    size: 'small',
  }),
};
