import { use, useEffectEvent, useLayoutEffect, useMemo } from 'react';
import type { DebouncedChange } from '../../engine/actions/debouncedChange';
import { type Self, useNodeScope } from '../../engine/nodes/component';
import type { ComponentMemory } from '../../engine/nodes/componentMemory';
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
  /**
   * The node's parameters as sent by the backend. Each new document creates a new object, even if its values are the
   * same.
   */
  readonly parameters: JsonMap;
  readonly identifier?: string | undefined;
  readonly replacementKey?: string | undefined;
}

/** The state and behaviour of a component that contains pickers. */
interface PickerModel<P> {
  /** The latest change that wasn't sent yet. Changes are sent after a short delay, in case the shopper taps again. */
  readonly pendingChange: Pick<DebouncedChange, 'sendPendingOrDropIfObsolete'>;
  /** Called when the component appears on the screen. The returned function is called when the component disappears. */
  mount(surroundings: PickerSurroundings): () => void;
  update(properties: P): void;
  /**
   * Called after the component has appeared or changed. Some documents contain actions that run for the initial amount,
   * even if the shopper never changes this amount.
   */
  validateInitialAmount?(): void;
  readonly pickers: readonly AmountPicker[];
  /**
   * Whether the model has already run actions of the document. If so, the model is kept, so that the actions don't run
   * again when the component is drawn again.
   */
  readonly hasRunActions?: boolean;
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
export function createPickerId({ identifier = '', replacementKey = '' }: Properties): string {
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
  // `document` is the same object until the backend sends the node again. The pickers need this to detect a new
  // document.
  const properties = useMemo(() => ({ ...documentProperties, parameters: document }), [documentProperties, document]);
  const page = useNodeScope();
  const surroundings = useSurroundingProductAndList();
  const stableId = documentProperties.identifier ? createPickerId(documentProperties) : undefined;
  const component = { stableId, context, node };
  const createModel = () => new modelClass(properties, page, surroundings);
  const remembered = useRememberedValue('pickers', component, createModel, {
    isTouched: ({ pickers, hasRunActions = false }) => hasRunActions || pickers.some((picker) => picker.isTouched),
    givenBy: amountFields,
  });
  useModelLifecycle(remembered, properties, surroundings);
  useRestoreAmounts(component, () => remembered.value.pickers);
  return remembered.value;
}

/** Mounts the model while its component is on the screen, and keeps it up to date with the document. */
function useModelLifecycle<P>(
  remembered: { readonly value: PickerModel<P> },
  properties: P,
  { product, list }: PickerSurroundings,
): void {
  const model = remembered.value;
  useLayoutEffect(() => {
    // If a model saved by an earlier component was just restored, the next render uses that one. The model created in
    // this render is discarded, so it isn't mounted.
    if (model !== remembered.value) return undefined;
    const unmount = model.mount({ product, list });
    model.validateInitialAmount?.();
    return () => {
      unmount();
      model.pendingChange.sendPendingOrDropIfObsolete();
    };
  }, [remembered, model, product, list]);
  useLayoutEffect(() => {
    if (model !== remembered.value) return;
    model.update(properties);
    model.validateInitialAmount?.();
  }, [remembered, model, properties]);
}

/** Restores the amounts that the shopper had selected before the app was closed. */
function useRestoreAmounts(component: IdentifiableComponent, getPickers: () => readonly AmountPicker[]): void {
  const { memory } = useNodeScope();
  const restoreAmounts = useEffectEvent(() => {
    const amounts = takeRestoredAmounts(memory, component);
    const pickers = getPickers();
    for (const [index, amount] of amounts.entries())
      if (amount !== null) pickers[index]?.changeAmountWithinLimitsAndSend(amount);
  });
  // Wait until all pickers are mounted. The list around them limits the sum of their amounts, and must know all pickers
  // to do this.
  useLayoutEffect(() => queueMicrotask(() => restoreAmounts()), []);
}

/**
 * Removes the stored amounts of a component from the memory and returns them, one for each picker. An amount is null if
 * the shopper hadn't changed it. If several components have the same name, the first call returns the amounts of the
 * first component, the second call those of the second, and so on.
 */
function takeRestoredAmounts(memory: ComponentMemory, component: IdentifiableComponent): readonly (number | null)[] {
  const readStoredAmounts = () => memory.restoredInput?.amounts;
  const amountsByName = memory.getOrRestoreValues('amounts', readStoredAmounts, ({ value: amounts }) => amounts);
  if (amountsByName.size === 0) return [];
  const name = findComponentName(component, amountFields);
  const [amounts = [], ...others] = amountsByName.get(name) ?? [];
  amountsByName.set(name, others);
  return amounts;
}

/** The names of the document parameters that can contain an amount. */
const amountFields = () => ['initialValue', 'suggestValue', 'value', 'initialCount'];
