/*
 * Builds three samples of a product list with a button below it that sends the list. `list`
 * creates the whole tree and varies just the starting and the minimum quantity, and `face` draws
 * the four looks that the dispatcher chooses from.
 */
import { column, type Examples, node, postAction, text } from '../../../../sample-backend/nodes';

export const about =
  'Sends all amounts of a "productsProvider" at once. It shows one of four nodes, depending on what shoppers can do with the list.';

const face = (words: string, color: string) =>
  node('container', {
    color,
    padding: '16',
    child: text(words, { align: 'center', fontWeight: 'qx-font-weight-semibold' }),
  });

/**
 * The id in `combinations` and the `identifier` of the quantity control are both "cola", which
 * ties the control to the group. With `list(1, 3)` the list starts with 1 piece where the group
 * asks for 3.
 */
const list = (quantity: number, minQuantity = 0) =>
  node('productsProvider', {
    data: { identifier: 'weekly', type: 'combo', combinations: [{ minQuantity, products: [{ id: 'cola' }] }] },
    child: column([
      node('productProvider', {
        initialValues: { quantity },
        child: node('quantity', { identifier: 'cola', semanticLabel: 'Cola', paddingBottom: 'qx-space-2' }),
      }),
      node('productsActionDispatcher', {
        action: postAction('/api/cart/set'),
        enabled: face('Add all', 'qx-color-brand-primary-background'),
        disabled: face('Choose something first', 'qx-color-neutral-20'),
        update: face('Update the cart', 'qx-color-semantic-warning-background'),
        pressed: face('In the cart', 'qx-color-semantic-success-background'),
      }),
    ]),
  });

export const examples: Examples = {
  'Can be sent': list(2),
  'Nothing selected': list(0),
  'With a minimum of 3': list(1, 3),
};
