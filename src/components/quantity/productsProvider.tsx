import { useState } from 'react';
import { component, useNodeScope } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, node } from '../../engine/nodes/node';
import { boolean, integer, listOf, mapOf, required, text } from '../../records/codecs';
import { record } from '../../records/record';
import { deepEqual } from '../../records/values';
import { validatedMap } from './amountLimits';
import { ProductList } from './productList';
import { WithProvider } from './WithProvider';

const ProductsData = record('ProductsData', {
  productsQuantity: mapOf(integer)(),
  enablePoints: boolean(),
  maxPoints: integer(),
  combinations: listOf(
    record('ProductCombination', {
      products: listOf(record('CombinedProduct', { id: required(text()) }))(),
      minQuantity: integer(),
      maxQuantity: integer(),
    }),
  )(),
});

const ProductsProviderDefinition = record('ProductsProviderDefinition', {
  ...header,
  /**
   * The settings of the list. If `enablePoints` is true, the selected products can cost at most `maxPoints` in total.
   * `combinations` contains groups of products. Each group lists its `products` by their `id`. Shoppers must select at
   * least `minQuantity` and at most `maxQuantity` pieces from the group.
   */
  data: required(validatedMap(ProductsData)({})),
  child: required(node()),
});

/**
 * Provides a list of products to the components inside it. To provide the list to a whole page, use the page's
 * `productsProviderData` instead.
 */
export const productsProvider = component(
  ProductsProviderDefinition,
  ({ data, child }, { wrapped }) => {
    const { timeline } = useNodeScope();
    const [current, setCurrent] = useState(() => ({ data, list: new ProductList(data, timeline) }));
    if (!deepEqual(current.data, data)) setCurrent({ data, list: new ProductList(data, timeline) });
    return (
      <WithProvider name="productsProvider" value={current.list}>
        {wrapped ?? <NodeView node={child} />}
      </WithProvider>
    );
  },
  { padding: 'no' },
);
