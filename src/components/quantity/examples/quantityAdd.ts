import { type Examples, node, send } from '../../../../sample-backend/nodes';

export const about = 'How many of a product, and a button that puts them into the cart.';

const quantityAdd = (identifier: string, parameters: object = {}) =>
  node('quantityAdd', { identifier, semanticLabel: 'Cola', onAddPressed: send('/api/cart/set'), ...parameters });

export const examples: Examples = {
  'Nothing in the cart': quantityAdd('new', { suggestValue: 2 }),
  'In the cart': quantityAdd('known', { initialValue: 3 }),
  'Another amount is suggested': quantityAdd('suggested', { initialValue: 3, suggestValue: 5, forceSuggested: true }),
  'Amounts to choose from': quantityAdd('items', {
    end: 24,
    suggestedItems: [
      { label: '6', value: 6 },
      { label: '12', value: 12 },
      { label: '24', value: 24 },
    ],
  }),
  'On its way into the cart': quantityAdd('loading', { suggestValue: 1, isLoading: true }),
  'Sold out': quantityAdd('disabled', { disabled: true, errorMessage: 'Sold out until Friday' }),
};
