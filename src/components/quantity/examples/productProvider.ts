/*
 * Builds one sample in which a text and two quantity controls stand inside the same
 * `productProvider`. The provider's initial values supply the amount and the name that the text
 * refers to.
 */
import { column, type Examples, node } from '../../../../sample-backend/nodes';

export const about =
  'Connects controls, prices and texts that belong to one product, so that all of them show the same amount.';

/**
 * Each mapped name serves as both `field` and `replace`, so it has to match a key of
 * `initialValues` as well as a placeholder in the text.
 */
export const examples: Examples = {
  'Two controls and a text with the same amount': node('productProvider', {
    initialValues: { quantity: 2, name: 'Cola' },
    child: column([
      node('textViewTemplate', {
        text: '{{quantity}} × {{name}}',
        provideValues: ['quantity', 'name'].map((field) => ({
          field,
          replace: field,
          provider: 'productProvider',
          widgetAttribute: 'text',
        })),
      }),
      node('quantity', { identifier: 'above', semanticLabel: 'Cola', paddingTop: 'qx-space-2' }),
      node('quantity', { identifier: 'below', semanticLabel: 'Cola', size: 'medium', paddingTop: 'qx-space-2' }),
    ]),
  }),
};
