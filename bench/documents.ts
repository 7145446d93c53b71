import type { Examples } from '../sample-backend/nodes';
import type { JsonMap } from '../src/records/codecs';

/** Creates cards with a picture, a name, a price and a button. */
export function productRows(
  count: number,
  priceOf: (index: number) => JsonMap = (index) => ({ text: `$${index}.50` }),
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
                      { type: 'text', parameters: { ...priceOf(index), fontWeight: 'qx-font-weight-semibold' } },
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
export function createBoundPriceParameters(index: number): JsonMap {
  return { text: { value: `$${index}.50`, reactivePath: `price-${index}` }, context: { id: 'prices' } };
}

export function createTextNodes(count: number): unknown[] {
  return Array.from({ length: count }, (_, index) => ({
    type: 'text',
    parameters: { text: `A plain line of text, number ${index}` },
  }));
}

/** Loads all examples of the components that the first page needs. */
export async function loadExampleNodesForFirstPage(): Promise<unknown[]> {
  const files = import.meta.glob<Examples>(
    '../src/components/{layout,text,buttons,pictures,cards,wrappers}/examples/*.ts',
    { eager: true, import: 'examples' },
  );
  return Object.values(files)
    .flatMap((examples) => Object.values(examples))
    .flatMap((example) => ('body' in example ? example.body : example));
}
