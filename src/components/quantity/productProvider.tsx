import { useLayoutEffect, useState } from 'react';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, node } from '../../engine/nodes/node';
import { integer, required, truth } from '../../records/kinds';
import { record } from '../../records/record';
import { valuesOf } from './limits';
import { Provided } from './Provided';
import { Product } from './product';

const ProductValues = record('ProductValues', {
  quantity: integer(),
  suggested: truth(),
  points: integer(),
  groupIndex: integer(),
});

const ProductProviderDefinition = record('ProductProviderDefinition', {
  ...header,
  /**
   * Texts show them by their names. Pickers go by "quantity", and without it by their own "initialValue"; with "suggested"
   * it is only a suggestion. In a "productsProvider", "points" is what one costs, and "groupIndex" the place of the
   * combination that limits the product.
   */
  initialValues: valuesOf(ProductValues)({}),
  child: required(node()),
});

/** Holds a product for what is in it: the amount, and whatever the document says besides. */
export const productProvider = component(
  ProductProviderDefinition,
  ({ initialValues, child }) => {
    const [product] = useState(() => new Product(initialValues));
    useLayoutEffect(() => product.declare(initialValues), [product, initialValues]);
    return (
      <Provided name="productProvider" value={product}>
        <NodeView node={child} />
      </Provided>
    );
  },
  { padding: 'no' },
);
