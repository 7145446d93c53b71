/*
 * Builds samples of an amount control with an add button, for products with and without an amount
 * in the cart, with suggestions, while loading and when disabled. The helper supplies the label
 * and the action that they share.
 */
import { type Examples, node, postAction } from '../../../../sample-backend/nodes';

export const about = 'A control for the amount of a product, with a button that puts it into the cart.';

/**
 * `parameters` is spread last, so an example can replace the shared label or action.
 */
const quantityAdd = (identifier: string, parameters: object = {}) =>
  node('quantityAdd', { identifier, semanticLabel: 'Cola', onAddPressed: postAction('/api/cart/set'), ...parameters });

export const examples: Examples = {
  'Not in the cart yet': quantityAdd('new', { suggestValue: 2 }),
  'In the cart': quantityAdd('known', { initialValue: 3 }),
  'With a suggested amount': quantityAdd('suggested', { initialValue: 3, suggestValue: 5, forceSuggested: true }),
  'With amounts to choose from': quantityAdd('items', {
    end: 24,
    suggestedItems: [
      { label: '6', value: 6 },
      { label: '12', value: 12 },
      { label: '24', value: 24 },
    ],
  }),
  Loading: quantityAdd('loading', { suggestValue: 1, isLoading: true }),
  Disabled: quantityAdd('disabled', { disabled: true, errorMessage: 'Sold out until Friday' }),
};
