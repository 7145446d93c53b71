import { use, useEffectEvent, useLayoutEffect, useMemo } from 'react';
import { type Self, useNodeScope } from '../../engine/nodes/component';
import { nameOf as lastingName, useLasting } from '../../engine/nodes/useLasting';
import type { JsonMap } from '../../records/codecs';
import { ProvidersContext } from '../text/providedValues';
import type { Around, Picker, PickerPage } from './picker';
import { Product } from './product';
import { ProductList } from './productList';

interface Properties {
  /** The node's parameters as they came. The same map says nothing new. */
  readonly parameters: JsonMap;
  readonly identifier?: string | undefined;
  readonly replacementKey?: string | undefined;
}

/** What a component holds and does, without its looks. */
interface Model<P> {
  /** It is on screen; the result ends that. */
  attach(around: Around): () => void;
  update(properties: P): void;
  readonly pickers: readonly Picker[];
  /** It holds more than its document says. */
  readonly isTouched: boolean;
}

type ModelType<P, M> = new (properties: P, page: PickerPage, around: Around) => M;

/** The product and the list that a component stands in. */
export function useAround(): Around {
  const { productProvider: product, productsProvider: list } = use(ProvidersContext);
  return {
    product: product instanceof Product ? product : undefined,
    list: list instanceof ProductList ? list : undefined,
  };
}

/** A picker with another name is another picker, although it stands in the same place. */
export function nameOf({ identifier = '', replacementKey = '' }: Properties): string {
  return `${replacementKey} ${identifier}`;
}

/** The model of a component. What the shopper has chosen lasts with it. */
export function useModel<P extends Properties, M extends Model<P>>(type: ModelType<P, M>, own: P, self: Self): M {
  const { document = own.parameters, context, node } = self;
  const properties = useMemo(() => ({ ...own, parameters: document }), [own, document]);
  const page = useNodeScope();
  const { product, list } = useAround();
  const named = { identity: own.identifier ? nameOf(own) : undefined, context, node };
  const held = useLasting('pickers', named, () => new type(properties, page, { product, list }), {
    isTouched: (model) => model.isTouched,
    givenBy,
  });
  const model = held.value;
  useLayoutEffect(() => {
    // The one that has just come back is drawn next, and only that one takes part.
    return model === held.value ? model.attach({ product, list }) : undefined;
  }, [held, model, product, list]);
  useLayoutEffect(() => model.update(properties), [model, properties]);
  const chosenBefore = page.memory.bringBack(
    'amounts',
    () => page.memory.before?.amounts,
    ({ value }) => value,
  );
  const chooseAgain = useEffectEvent(() => {
    const name = chosenBefore.size > 0 ? lastingName(named, givenBy) : '';
    const [amounts = [], ...others] = chosenBefore.get(name) ?? [];
    chosenBefore.set(name, others);
    for (const [place, amount] of amounts.entries()) if (amount !== null) held.value.pickers[place]?.choose(amount);
  });
  // By then all is there that the list around it counts.
  useLayoutEffect(() => queueMicrotask(() => chooseAgain()), []);
  return model;
}

/** Where documents say how many there are. */
const givenBy = () => ['initialValue', 'suggestValue', 'value', 'initialCount'];
