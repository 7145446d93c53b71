import { column, type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'Holds a product for what is in it: all amounts, prices and texts go by the same values.';

export const examples: Examples = {
  'Pickers and texts that go by one amount': node('productProvider', {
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
