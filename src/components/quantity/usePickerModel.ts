import { use, useEffectEvent, useLayoutEffect, useMemo } from 'react';
import { type Self, useNodeScope } from '../../engine/nodes/component';
import {
  findComponentName,
  type IdentifiableComponent,
  useRememberedValue,
} from '../../engine/nodes/useRememberedValue';
import type { JsonMap } from '../../records/codecs';
import { ProvidersContext } from '../text/providedValues';
import type { AmountPicker, PickerPage, PickerSurroundings } from './amountPicker';
import { Product } from './product';
import { ProductList } from './productList';

interface Properties {
  /** The node's parameters as the backend has sent them. The same object means that there is no new document. */
  readonly parameters: JsonMap;
  readonly identifier?: string | undefined;
  readonly replacementKey?: string | undefined;
}

/** The state and behaviour of a component that contains pickers. */
interface PickerModel<P> {
  /** Called when the component appears on the screen. The returned function is called when it disappears. */
  mount(surroundings: PickerSurroundings): () => void;
  update(properties: P): void;
  readonly pickers: readonly AmountPicker[];
  /** Whether the model must be kept when its component is drawn again, for example because of the shopper's changes. */
  readonly hasStateToKeep: boolean;
}

type ModelType<P, M> = new (properties: P, page: PickerPage, surroundings: PickerSurroundings) => M;

/** Returns the nearest "productProvider" and "productsProvider" around a component. */
export function useSurroundingProductAndList(): PickerSurroundings {
  const { productProvider: product, productsProvider: list } = use(ProvidersContext);
  return {
    product: product instanceof Product ? product : undefined,
    list: list instanceof ProductList ? list : undefined,
  };
}

/** The React key of a picker. Another product in the same position gets a new picker. */
export function pickerIdentity({ identifier = '', replacementKey = '' }: Properties): string {
  return `${replacementKey} ${identifier}`;
}

/**
 * Returns the model of a component. The model keeps the shopper's amounts when the component is drawn again elsewhere,
 * such as in a new page or in a tray that opens again.
 */
export function useRememberedPickerModel<P extends Properties, M extends PickerModel<P>>(
  modelClass: ModelType<P, M>,
  documentProperties: P,
  self: Self,
): M {
  const { document = documentProperties.parameters, context, node } = self;
  const properties = useMemo(() => ({ ...documentProperties, parameters: document }), [documentProperties, document]);
  const page = useNodeScope();
  const { product, list } = useSurroundingProductAndList();
  const identity = documentProperties.identifier ? pickerIdentity(documentProperties) : undefined;
  const component = { identity, context, node };
  const createModel = () => new modelClass(properties, page, { product, list });
  const remembered = useRememberedValue('pickers', component, createModel, {
    isTouched: (model) => model.hasStateToKeep,
    givenBy: amountFields,
  });
  const model = remembered.value;
  useLayoutEffect(() => {
    // If the model of an earlier component was just restored, the next render uses that model instead. This one must
    // not be mounted then.
    return model === remembered.value ? model.mount({ product, list }) : undefined;
  }, [remembered, model, product, list]);
  useLayoutEffect(() => model.update(properties), [model, properties]);
  useRestoredAmounts(component, () => remembered.value.pickers);
  return model;
}

/** Restores the amounts that the shopper had selected before the app was closed. */
function useRestoredAmounts(component: IdentifiableComponent, getPickers: () => readonly AmountPicker[]): void {
  const { memory } = useNodeScope();
  const amountsByComponent = memory.restoreValues(
    'amounts',
    () => memory.restoredInput?.amounts,
    ({ value }) => value,
  );
  const restoreAmounts = useEffectEvent(() => {
    if (amountsByComponent.size === 0) return;
    const amounts = removeFirst(amountsByComponent, findComponentName(component, amountFields)) ?? [];
    const pickers = getPickers();
    for (const [index, amount] of amounts.entries()) {
      if (amount !== null) pickers[index]?.setToNearestAffordable(amount);
    }
  });
  // All pickers must be mounted first, because the list around them checks its limits.
  useLayoutEffect(() => queueMicrotask(() => restoreAmounts()), []);
}

/**
 * Removes the first value of a component from the map and returns it. Several components can have the same name, so each
 * of them gets the next value.
 */
function removeFirst<T>(valuesByComponent: Map<string, readonly T[]>, name: string): T | undefined {
  const [first, ...others] = valuesByComponent.get(name) ?? [];
  valuesByComponent.set(name, others);
  return first;
}

/** The parameters in which documents give an amount. */
const amountFields = () => ['initialValue', 'suggestValue', 'value', 'initialCount'];
