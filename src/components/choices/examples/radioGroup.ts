/*
 * Builds two sample groups of radio buttons, one plain and one with an error on a single button.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

/**
 * Returns a plain object, not a node, with the value doubling as the key. The group's `groupValue`
 * has to equal one of these values to select a button: 'card' selects the first.
 */
const radio = (value: string, label: string, more: object = {}) => ({
  key: value,
  value,
  label,
  selectedValue: '',
  ...more,
});

export const about = 'Radio buttons below each other, of which one can be selected.';

export const examples: Examples = {
  'One of three': node(
    'radioGroup',
    {
      formId: 'payment',
      groupValue: 'card',
      semanticLabel: 'Payment',
      radios: [radio('card', 'Card'), radio('cash', 'Cash at the door'), radio('invoice', 'Invoice')],
    },
    'payment',
  ),
  'With an error message': node(
    'radioGroup',
    {
      formId: 'bank',
      groupValue: 'old',
      semanticLabel: 'Your cards',
      radios: [
        radio('old', 'Card that ends in 4711', { errorMessage: 'This card has run out' }),
        radio('new', 'Card that ends in 0815'),
      ],
    },
    'bank',
  ),
};
