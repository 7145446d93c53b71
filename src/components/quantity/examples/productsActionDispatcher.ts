import { column, type Examples, node, send, text } from '../../../../sample-backend/nodes';

export const about =
  'Sends the list that it stands in. It shows the one of its four children that says what can be done with the list.';

const face = (words: string, color: string) =>
  node('container', {
    color,
    padding: '16',
    child: text(words, { align: 'center', fontWeight: 'qx-font-weight-semibold' }),
  });

const list = (quantity: number, minQuantity = 0) =>
  node('productsProvider', {
    data: { identifier: 'weekly', type: 'combo', combinations: [{ minQuantity, products: [{ id: 'cola' }] }] },
    child: column([
      node('productProvider', {
        initialValues: { quantity },
        child: node('quantity', { identifier: 'cola', semanticLabel: 'Cola', paddingBottom: 'qx-space-2' }),
      }),
      node('productsActionDispatcher', {
        action: send('/api/cart/set'),
        enabled: face('Add all', 'qx-color-brand-primary-background'),
        disabled: face('Choose something first', 'qx-color-neutral-20'),
        update: face('Update the cart', 'qx-color-semantic-warning-background'),
        pressed: face('In the cart', 'qx-color-semantic-success-background'),
      }),
    ]),
  });

export const examples: Examples = {
  'Ready to be sent': list(2),
  'Nothing chosen': list(0),
  'At least 3': list(1, 3),
};
