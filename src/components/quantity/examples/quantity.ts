/*
 * Builds samples of the `quantity` control with different sizes, limits, messages and disabled
 * parts. The `quantity` helper gives them a label and a posting action, which an example can
 * override. The "Never 0" example is also rendered by a browser test, which finds it by the start
 * of its caption.
 */
import { type Examples, node, postAction, setEntry } from '../../../../sample-backend/nodes';

export const about =
  'A control for the amount of a product. It sends every change to the backend. The amount can be 0, whatever `start` is: a tap on minus at the lowest amount leads there. The example "Never 0" prevents this.';

/**
 * `parameters` comes last and replaces `onChanged` as a whole, so an example with its own
 * `onChanged` has to include the posting action again.
 */
const quantity = (identifier: string, parameters: object = {}) =>
  node('quantity', { identifier, semanticLabel: 'Cola', onChanged: postAction('/api/cart/set'), ...parameters });

/** An action that stores whether the new amount is the lowest one. */
const isLeast = (value: boolean) => ({ type: 'internal', reactions: [setEntry('tickets', 'isLeast', value)] });

/**
 * In "Never 0" every change compares the new amount with `least`, which is 1: an amount of 2
 * stores `isLeast` as false and enables minus, and 1 stores true and disables it. The entry starts
 * as true because `initialValue` is 1 too.
 */
export const examples: Examples = {
  'Values of "size"': [quantity('small', { initialValue: 2 }), quantity('medium', { size: 'medium', initialValue: 2 })],
  'From 6 to 12, or 0': quantity('limits', { start: 6, end: 12 }),
  'Never 0: the minus button is disabled at 1': quantity('tickets', {
    initialValue: 1,
    start: 1,
    debounceMs: 0,
    minusDisabled: { value: true, reactivePath: 'isLeast' },
    context: {
      id: 'tickets',
      contextData: [
        { path: 'least', value: 1 },
        { path: 'isLeast', value: true },
      ],
    },
    onChanged: {
      ...postAction('/api/cart/set'),
      logicReactions: [
        {
          targetId: 'tickets',
          path: 'least',
          operation: 'eq',
          value: '[var:system:inputResult]',
          whenTrue: isLeast(true),
          whenFalse: isLeast(false),
        },
      ],
    },
  }),
  'With a warning from 5 on': quantity('warning', {
    initialValue: 4,
    warningValue: 5,
    warningMessage: 'More than 4 arrive in two deliveries',
  }),
  'With an error message': quantity('error', { initialValue: 3, errorMessage: 'Only 3 are left' }),
  'Without buttons, and disabled': [
    quantity('typed', { initialValue: 12, minusDisabled: true, plusDisabled: true }),
    quantity('disabled', { initialValue: 12, disabled: true }),
  ],
};
