import { type Examples, node, send } from '../../../../sample-backend/nodes';

export const about = 'How many of a product, or none. Each new amount is sent.';

const quantity = (identifier: string, parameters: object = {}) =>
  node('quantity', { identifier, semanticLabel: 'Cola', onChanged: send('/api/cart/set'), ...parameters });

export const examples: Examples = {
  'Small and medium': [quantity('small', { initialValue: 2 }), quantity('medium', { size: 'medium', initialValue: 2 })],
  'At least 6, at most 12': quantity('limits', { start: 6, end: 12 }),
  'A warning from 5 on': quantity('warning', {
    initialValue: 4,
    warningValue: 5,
    warningMessage: 'More than 4 arrive in two deliveries',
  }),
  'An error': quantity('error', { initialValue: 3, errorMessage: 'Only 3 are left' }),
  'Without buttons, and disabled': [
    quantity('typed', { initialValue: 12, minusDisabled: true, plusDisabled: true }),
    quantity('disabled', { initialValue: 12, disabled: true }),
  ],
};
