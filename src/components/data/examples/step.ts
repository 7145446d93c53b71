/*
 * Example nodes for a single step, drawn without a tracker, so they set `index` and `isLastStep`
 * themselves where the defaults of 1 and false don't fit.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about =
  'One step of a process, with a line to the next step. A "tracker" shows several of them and numbers them.';

/**
 * The completed step needs no `index`, because a check mark replaces its number.
 */
export const examples: Examples = {
  'Completed, active and next steps': [
    node('step', { title: 'Paid', subtitle: 'By card', isCompleted: true }),
    node('step', { title: 'Packed', subtitle: 'In the shop', isActive: true, index: 2 }),
    node('step', { title: 'Delivered', subtitle: 'At your door', index: 3, isLastStep: true }),
  ],
  Horizontal: node('step', {
    title: 'Paid',
    subtitle: 'By card',
    orientation: 'horizontal',
    size: 'small',
  }),
};
