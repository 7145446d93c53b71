/*
 * Puts a product or a product list into the React context that components further inside read.
 * Both components keep their object in state, so it survives redraws, and pass it to `Provided`,
 * which adds it to the providers from outside. A product is created once and told about later
 * initial values, while a list is replaced when its data changes.
 */
import { type ReactNode, use, useLayoutEffect, useMemo, useState } from 'react';
import { component, useNodeScope } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { equal } from '../../records/values';
import { type Providers, ProvidersContext } from '../text/providedValues';
import { ProductProviderDefinition, ProductsProviderDefinition } from './definitions';
import { Product } from './product';
import { ProductList } from './productList';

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

/** Holds a list of products. A page can have one around all that it shows. */
export const productsProvider = component(
  ProductsProviderDefinition,
  ({ data, child }, { wrapped }) => {
    const { timeline } = useNodeScope();
    const [held, setHeld] = useState(() => ({ data, list: new ProductList(data, timeline) }));
    // Comparing by content keeps the list when a redraw brings equal data in a new object. Setting
    // state here makes React render again before it goes on to the children.
    if (!equal(held.data, data)) setHeld({ data, list: new ProductList(data, timeline) });
    return (
      <Provided name="productsProvider" value={held.list}>
        {wrapped ?? <NodeView node={child} />}
      </Provided>
    );
  },
  { padding: 'no' },
);

interface ProvidedProps {
  readonly name: keyof Providers;
  readonly value: Product | ProductList;
  readonly children: ReactNode;
}

function Provided({ name, value, children }: ProvidedProps): ReactNode {
  const outer = use(ProvidersContext);
  // An inner provider hides an outer one of the same name. The memo keeps the context value
  // stable, so readers aren't redrawn without a change.
  const providers = useMemo(() => ({ ...outer, [name]: value }), [outer, name, value]);
  return <ProvidersContext value={providers}>{children}</ProvidersContext>;
}
