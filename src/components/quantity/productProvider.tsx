import { useLayoutEffect, useState } from 'react';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, node } from '../../engine/nodes/node';
import { boolean, integer, required } from '../../records/codecs';
import { record } from '../../records/record';
import { validatedMap } from './amountLimits';
import { Product } from './product';
import { WithProvider } from './WithProvider';

const ProductValues = record('ProductValues', {
  quantity: integer(),
  suggested: boolean(),
  points: integer(),
  groupIndex: integer(),
});

const ProductProviderDefinition = record('ProductProviderDefinition', {
  ...header,
  /**
   * The values of the product, by name. Texts inside this component can show them. Four names have a special meaning:
   * `quantity` is the amount that all controls inside show. If `suggested` is true, this amount is only a suggestion,
   * and not in the cart yet. `points` is the price in points, and `groupIndex` is the position of the product's group
   * in `combinations`, counted from 0. These two are only used inside a "productsProvider".
   */
  initialValues: validatedMap(ProductValues)({}),
  child: required(node()),
});

/** Provides the values of a product, such as its amount, to the child components of this provider. */
export const productProvider = component(
  ProductProviderDefinition,
  ({ initialValues, child }) => {
    const [product] = useState(() => new Product(initialValues));
    useLayoutEffect(() => product.mergeDocumentChangesAndUpdateAmount(initialValues), [product, initialValues]);
    return (
      <WithProvider name="productProvider" value={product}>
        <NodeView node={child} />
      </WithProvider>
    );
  },
  { padding: 'no' },
);
