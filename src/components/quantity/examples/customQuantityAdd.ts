/*
 * Describes one `customQuantityAdd` node for a crate of bottles: `about` says what the component
 * is for, and `examples` maps a caption to a node with the starting amount, pack size, number of
 * returned containers, texts and the add action.
 */
import { type Examples, node, postAction, text } from '../../../../sample-backend/nodes';

export const about =
  'The amount of a product in returnable containers, the number of containers to return, and a button that puts both into the cart.';

export const examples: Examples = {
  'A crate with returnable bottles': node('customQuantityAdd', {
    identifier: 'crate',
    semanticLabel: 'Cola',
    initialValue: 2,
    packSize: 12,
    initialReturnableQuantity: 6,
    addButtonText: 'Add',
    updateButtonText: 'Update',
    returnableInfoTitle: 'Empty bottles',
    returnableInfoMessage: 'How many do you give back?',
    returnableSavingsText: 'You save $0.90',
    infoTrayTitle: text('Empty bottles'),
    infoTrayContent: text('We take back as many bottles as your crates hold.'),
    onAddPressed: postAction('/api/cart/set'),
  }),
};
