import { use, useEffectEvent, useLayoutEffect, useMemo } from 'react';
import { type Self, useNodeScope } from '../../engine/nodes/component';
import { findComponentName as lastingName, useRememberedValue } from '../../engine/nodes/useRememberedValue';
import type { JsonMap } from '../../records/codecs';
import { ProvidersContext } from '../text/providedValues';
import type { AmountPicker, PickerPage, PickerSurroundings } from './amountPicker';
import { Product } from './product';
import { ProductList } from './productList';

interface Properties {
  /** The node's parameters as they came. The same map says nothing new. */
  readonly parameters: JsonMap;
  readonly identifier?: string | undefined;
  readonly replacementKey?: string | undefined;
}

/** What a component holds and does, without its looks. */
interface PickerModel<P> {
  /** It is on screen; the result ends that. */
  mount(surroundings: PickerSurroundings): () => void;
  update(properties: P): void;
  readonly pickers: readonly AmountPicker[];
  /** It holds more than its document says. */
  readonly hasShopperInput: boolean;
}

type ModelType<P, M> = new (properties: P, page: PickerPage, surroundings: PickerSurroundings) => M;

/** The product and the list that a component stands in. */
export function useSurroundingProductAndList(): PickerSurroundings {
  const { productProvider: product, productsProvider: list } = use(ProvidersContext);
  return {
    product: product instanceof Product ? product : undefined,
    list: list instanceof ProductList ? list : undefined,
  };
}

/** A picker with another name is another picker, although it stands in the same place. */
export function pickerIdentity({ identifier = '', replacementKey = '' }: Properties): string {
  return `${replacementKey} ${identifier}`;
}

/** The model of a component. What the shopper has chosen lasts with it. */
export function useRememberedPickerModel<P extends Properties, M extends PickerModel<P>>(
  modelClass: ModelType<P, M>,
  documentProperties: P,
  self: Self,
): M {
  const { document = documentProperties.parameters, context, node } = self;
  const properties = useMemo(() => ({ ...documentProperties, parameters: document }), [documentProperties, document]);
  const page = useNodeScope();
  const { product, list } = useSurroundingProductAndList();
  const named = {
    identity: documentProperties.identifier ? pickerIdentity(documentProperties) : undefined,
    context,
    node,
  };
  const held = useRememberedValue('pickers', named, () => new modelClass(properties, page, { product, list }), {
    isTouched: (model) => model.hasShopperInput,
    givenBy: amountFields,
  });
  const model = held.value;
  useLayoutEffect(() => {
    // The one that has just come back is drawn next, and only that one takes part.
    return model === held.value ? model.mount({ product, list }) : undefined;
  }, [held, model, product, list]);
  useLayoutEffect(() => model.update(properties), [model, properties]);
  const chosenBefore = page.memory.restoreValues(
    'amounts',
    () => page.memory.restoredInput?.amounts,
    ({ value }) => value,
  );
  const chooseAgain = useEffectEvent(() => {
    const name = chosenBefore.size > 0 ? lastingName(named, amountFields) : '';
    const [amounts = [], ...others] = chosenBefore.get(name) ?? [];
    chosenBefore.set(name, others);
    for (const [place, amount] of amounts.entries())
      if (amount !== null) held.value.pickers[place]?.setToNearestPossible(amount);
  });
  // By then all is there that the list around it counts.
  useLayoutEffect(() => queueMicrotask(() => chooseAgain()), []);
  return model;
}

/** Where documents say how many there are. */
const amountFields = () => ['initialValue', 'suggestValue', 'value', 'initialCount'];
