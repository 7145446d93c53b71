import type { Examples } from '../sample-backend/nodes';
import type { JsonMap } from '../src/records/codecs';

/** Creates cards with a picture, a name, a price and a button. */
export function createProductCards(
  count: number,
  createPriceParameters: (index: number) => JsonMap = (index) => ({ text: `$${index}.50` }),
): { type: string; key: string; parameters: JsonMap }[] {
  const picture = 'base64;PHN2ZyB4bWxucz0iaHR0cDovL3d3dy53My5vcmcvMjAwMC9zdmciIHdpZHRoPSI4IiBoZWlnaHQ9IjgiLz4=';
  return Array.from({ length: count }, (_, index) => ({
    type: 'card',
    key: `row ${index}`,
    parameters: {
      child: {
        type: 'row',
        parameters: {
          children: [
            { type: 'image', parameters: { path: picture, width: 72, height: 72 } },
            {
              type: 'expanded',
              parameters: {
                child: {
                  type: 'column',
                  parameters: {
                    crossAxisAlignment: 'start',
                    children: [
                      { type: 'text', parameters: { text: `Sparkling water ${index}` } },
                      {
                        type: 'text',
                        parameters: { ...createPriceParameters(index), fontWeight: 'qx-font-weight-semibold' },
                      },
                    ],
                  },
                },
              },
            },
            { type: 'button', parameters: { text: 'Add', size: 'small', onTap: { url: '/cart' } } },
          ],
        },
      },
    },
  }));
}

/**
 * The parameters of a text that is bound to the page's state, so that a price can change without reloading the page.
 */
export function createBoundSamplePriceParameters(index: number): JsonMap {
  return { text: { value: `$${index}.50`, reactivePath: `price-${index}` }, context: { id: 'prices' } };
}

export function createTextNodes(count: number): unknown[] {
  return Array.from({ length: count }, (_, index) => ({
    type: 'text',
    parameters: { text: `A plain line of text, number ${index}` },
  }));
}

/** Loads all examples of the components that the first page needs. */
export async function loadExampleNodesOfBasicComponents(): Promise<unknown[]> {
  const files = import.meta.glob<Examples>(
    '../src/components/{layout,text,buttons,pictures,cards,wrappers}/examples/*.ts',
    { eager: true, import: 'examples' },
  );
  return Object.values(files)
    .flatMap((examples) => Object.values(examples))
    .flatMap((example) => ('body' in example ? example.body : example));
}

/**
 * Creates texts that are bound to the page's state "bench". Each text shows the entry that has the same name as the
 * text, such as `line-0`.
 */
export function createBoundTextNodes(count: number): unknown[] {
  const context = { id: 'bench', contextData: [] };
  return Array.from({ length: count }, (_, index) => ({
    type: 'text',
    key: `line-${index}`,
    parameters: { text: { value: `Line ${index}`, reactivePath: `line-${index}` }, context },
  }));
}

/** Creates a form whose text fields are bound to the page's state and have validation rules. */
export function createForm(fieldCount: number): unknown {
  const children = Array.from({ length: fieldCount }, (_, index) => ({
    type: 'inputText',
    key: `field ${index}`,
    parameters: {
      label: `Field ${index}`,
      formId: `field-${index}`,
      initialValue: { value: '', reactivePath: `field-${index}` },
      context: { id: 'bench', contextData: [] },
      validators: [{ required: 'Empty' }, { '[^0-9]': 'Digits only' }],
    },
  }));
  return { type: 'form', parameters: { children } };
}

/** Creates products that cost one point each, and a text that shows the total of their points. */
export function createProductNodesWithPointsTotal(productCount: number): unknown[] {
  const rule = { field: 'points', replace: 'points', provider: 'productsProvider', widgetAttribute: 'text' };
  const total = { type: 'textViewTemplate', key: 'total', parameters: { text: '{{points}}', provideValues: [rule] } };
  const products = Array.from({ length: productCount }, (_, index) => ({
    type: 'productProvider',
    key: `row-${index}`,
    parameters: {
      initialValues: { points: 1 },
      child: { type: 'quantity', key: `product-${index}`, parameters: { identifier: `product-${index}` } },
    },
  }));
  return [total, ...products];
}
