import { DebouncedChange, type UnsentChange } from '../../engine/actions/pageOutbox';
import type { Resolved, Trigger } from '../../engine/nodes/resolveProperties';
import type { Listener } from '../../engine/state/listeners';
import type { RecordOf } from '../../records/record';
import { mergeCallbacksAndForbidRetry } from './amount';
import { clampToLimitsOrZero } from './amountLimits';
import {
  type AmountChange,
  AmountPicker,
  type PickerOptions,
  type PickerPage,
  type PickerSurroundings,
} from './amountPicker';
import type { QuantityAddDefinition } from './definitions';
import { findWarningForAmount } from './quantityModel';
import { findOrCreateSharedAmount } from './sharedAmount';

/** How long to wait after a change of the amount before `onChanged` runs. */
const changeDelayMs = 800;

type Definition = Resolved<RecordOf<typeof QuantityAddDefinition>>;
export type AddToCartProperties = Omit<Definition, 'forceSuggested'> & Partial<Definition>;
export type RequestValues = Readonly<Record<string, string>> & { readonly quantity: string };

/**
 * The state of a "quantityAdd": shoppers select an amount, and put it into the cart with a button. The picker's
 * confirmed amount is the one in the cart. Requests of the page contain a new amount at once; the action `onChanged`
 * runs a little later.
 */
export class AddToCartModel {
  readonly picker: AmountPicker;
  private readonly pendingChange: DebouncedChange;
  private readonly pendingAddition: DebouncedChange;

  constructor(
    protected properties: AddToCartProperties,
    protected readonly page: PickerPage,
    surroundings: PickerSurroundings,
  ) {
    this.pendingChange = new DebouncedChange(page.outbox);
    this.pendingAddition = new DebouncedChange(page.outbox);
    this.picker = new AmountPicker(createPickerOptions(properties), surroundings, page);
    this.picker.onChange = (change) => this.scheduleBlurOrChangedAction(change);
    this.picker.sent = () => this.createRequestValues();
  }

  mount(surroundings: PickerSurroundings): () => void {
    const end = this.picker.mount(surroundings);
    return () => {
      end();
      this.pendingChange.send();
    };
  }

  update(properties: AddToCartProperties): void {
    this.properties = properties;
    this.picker.update(createPickerOptions(properties));
  }

  get hasStateToKeep(): boolean {
    return this.pickers.some((picker) => picker.wasTouchedByShopper);
  }

  subscribe(listener: Listener): () => void {
    return this.picker.subscribe(listener);
  }

  /**
   * What a tap on the button does: it adds the product to the cart, or updates its amount. There is nothing to do if
   * the cart already has the selected amount ("done"), or if that amount is 0 ("nothing").
   */
  get buttonState(): 'add' | 'update' | 'done' | 'nothing' {
    const { amount, confirmed } = this.picker.view();
    if (!this.isSelectionInCart) return confirmed > 0 ? 'update' : 'add';
    return amount > 0 ? 'done' : 'nothing';
  }

  get showsWarning(): boolean {
    const { initialValidation } = this.properties;
    const { amount, isChanged } = this.picker.view();
    return isChanged ? findWarningForAmount(amount, this.properties) !== undefined : initialValidation;
  }

  /** The pickers whose amounts the button puts into the cart. */
  get pickers(): readonly AmountPicker[] {
    return [this.picker];
  }

  private get isSelectionInCart(): boolean {
    return this.pickers.every(
      ({ amount: { shownQuantity, confirmedQuantityOrBeingAdded } }) => shownQuantity === confirmedQuantityOrBeingAdded,
    );
  }

  /** Runs `onAddPressed`, unless the cart already has the selected amount. */
  addToCartIfChanged(): void {
    this.picker.endTyping();
    const { disabled, isLoading, onAddPressed } = this.properties;
    if (disabled || isLoading || this.isSelectionInCart) return;
    const values = this.createActionValues(this.picker.view().confirmed);
    const callbacks = mergeCallbacksAndForbidRetry(this.pickers.map((picker) => picker.amount.startAddingToCart()));
    this.page.inputValues.readFrom(this.picker);
    // Without an action, the button still shows a check mark, and the next request of the page contains the amount.
    if (!onAddPressed) return;
    const run: UnsentChange['run'] = (more) => onAddPressed(values, values.quantity, more);
    this.pendingAddition.scheduleOrSend({ run, ...callbacks });
  }

  private scheduleBlurOrChangedAction({ previousAmount, method }: AmountChange): void {
    const { enableBlur, onBlur, onChanged } = this.properties;
    this.scheduleChangeAction(
      enableBlur ? onBlur : onChanged,
      this.picker,
      this.createActionValues(previousAmount, method),
    );
  }

  /**
   * Runs the action after a delay. If the action fails, the amount stays selected, because it isn't in the cart yet
   * anyway.
   */
  protected scheduleChangeAction(action: Trigger | undefined, { amount }: AmountPicker, values: RequestValues): void {
    if (!action) return;
    const { shownQuantity } = amount;
    const run: UnsentChange['run'] = (more) => action(values, String(shownQuantity), more);
    this.pendingChange.scheduleOrSend({ run, isReplaced: () => amount.shownQuantity !== shownQuantity }, changeDelayMs);
  }

  protected createRequestValues(): RequestValues {
    const { identifier, hType: type } = this.properties;
    return { identifier, type, quantity: String(this.picker.view().amount) };
  }

  protected createActionValues(oldQuantity: number, _method?: AmountChange['method']): RequestValues {
    return { ...this.createRequestValues(), oldQuantity: String(oldQuantity) };
  }
}

function createPickerOptions(properties: AddToCartProperties): PickerOptions {
  const { initialValue: confirmed = 0, suggestValue = 0, forceSuggested } = properties;
  const sharedAmount = findOrCreateSharedAmount(properties.identifier, properties.hType, properties.onAddPressed);
  const limits = { ...properties, sharedAmount, allowOverflow: false };
  return {
    ...limits,
    confirmed,
    amount: confirmed === 0 || forceSuggested ? clampToLimitsOrZero(suggestValue, limits) : confirmed,
  };
}
