import { DebouncedChange, type UnsentChange } from '../../engine/actions/debouncedChange';
import type { Resolved, Trigger } from '../../engine/nodes/resolveProperties';
import { combineCleanups, type Listener } from '../../engine/state/listeners';
import type { RecordOf } from '../../records/record';
import { mergeEditsAndCallbacks } from './amount';
import { clampPositiveToLimitsOrZero } from './amountLimits';
import {
  type AmountChange,
  AmountPicker,
  type PickerOptions,
  type PickerPage,
  type PickerSurroundings,
} from './amountPicker';
import type { QuantityAddDefinition } from './definitions';
import { findChangeAction, findWarningForAmount } from './quantityModel';
import { getSharedAmount } from './sharedAmount';

/** How long to wait after a change of the amount before `onChanged` runs. */
const changeDelayMs = 800;

type Definition = Resolved<RecordOf<typeof QuantityAddDefinition>>;
export type AddToCartProperties = Omit<Definition, 'forceSuggested'> & Partial<Definition>;
export type RequestValues = Readonly<Record<string, string>> & { readonly quantity: string };

/**
 * The state of a "quantityAdd", where shoppers select an amount and put it into the cart with a button.
 */
export class AddToCartModel {
  readonly picker: AmountPicker;
  readonly pendingChange: DebouncedChange;

  constructor(
    protected properties: AddToCartProperties,
    protected readonly page: PickerPage,
    surroundings: PickerSurroundings,
  ) {
    this.pendingChange = new DebouncedChange(page.outbox);
    this.picker = new AmountPicker(createPickerOptions(properties), surroundings, page);
    this.picker.onChange = (change) =>
      this.scheduleChangeAction(findChangeAction(this.properties), this.picker, this.createChangeActionValues(change));
    this.picker.sent = () => this.getProductAndQuantityToSend();
  }

  mount(surroundings: PickerSurroundings): () => void {
    return this.picker.mountWithLatestAmount(surroundings);
  }

  update(properties: AddToCartProperties): void {
    this.properties = properties;
    this.picker.update(createPickerOptions(properties));
  }

  readonly subscribe = (listener: Listener) =>
    combineCleanups(this.pickers.map((picker) => picker.subscribe(listener)));

  /**
   * What a tap on the button does: it adds the product to the cart, or updates its amount. It does nothing if the cart
   * already has the selected amount, or if that amount is 0.
   */
  get effectOfTap(): 'add' | 'update' | 'alreadyInCart' | 'noneSelected' {
    const { amount, amountInCart } = this.picker.view();
    if (!this.areSelectedAmountsInCart) return amountInCart > 0 ? 'update' : 'add';
    return amount > 0 ? 'alreadyInCart' : 'noneSelected';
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

  /** Whether the cart already has the selected amounts, or a running request is putting them there. */
  private get areSelectedAmountsInCart(): boolean {
    return this.pickers.every(({ amount }) => amount.shownQuantity === amount.quantityBeingAddedOrLastConfirmed);
  }

  /** Called on a tap on the button. Does nothing if the cart already has the selected amounts. */
  setCartToSelectedAmountIfDifferent(): void {
    this.picker.endTyping();
    const { disabled, isLoading, onAddPressed } = this.properties;
    if (disabled || isLoading || this.areSelectedAmountsInCart) return;
    // The action also sends the amount that was in the cart until now. So read the values of the action before the cart
    // gets the new amount.
    const values = this.createActionValues(this.picker.view().amountInCart);
    // Don't wait for the backend: treat the amounts as added to the cart now, so that the button shows its check mark
    // at once.
    for (const { amount } of this.pickers) {
      amount.markAsInCart();
      amount.showEditedQuantityOnAllPages();
    }
    this.page.inputValues.linkInput(this.picker);
    // If there is no action, nothing is sent now: the page's next request contains the amount.
    if (onAddPressed) this.sendSelection(onAddPressed, values);
  }

  /**
   * Runs the action that puts the selected amounts into the cart. If the action fails, the callbacks remove the check
   * mark from the button. The app doesn't repeat the request by itself, because the shopper can tap the button again.
   */
  private sendSelection(action: Trigger, values: RequestValues): void {
    const run: UnsentChange['run'] = (callbacksAndEdit) => action(values, values.quantity, callbacksAndEdit);
    const callbacks = mergeEditsAndCallbacks(this.pickers.map(({ amount }) => amount.createRequestCallbacks()));
    // `send` gets no delay, so the action runs immediately.
    new DebouncedChange(this.page.outbox).send({ run, ...callbacks, neverRetry: true });
  }

  /**
   * Runs the action after a delay. If the action fails, the selected amount is kept: nothing was put into the cart yet,
   * so there is nothing to undo.
   */
  protected scheduleChangeAction(action: Trigger | undefined, { amount }: AmountPicker, values: RequestValues): void {
    if (!action) return;
    const { shownQuantity } = amount;
    const run: UnsentChange['run'] = (callbacksAndEdit) => action(values, String(shownQuantity), callbacksAndEdit);
    this.pendingChange.send({ run, isReplaced: () => amount.shownQuantity !== shownQuantity }, changeDelayMs);
  }

  protected getProductAndQuantityToSend(): RequestValues {
    const { identifier, hType: type } = this.properties;
    return { identifier, type, quantity: String(this.picker.view().amount) };
  }

  /** The values for an action. `oldQuantity` is the amount before the change. */
  protected createActionValues(oldQuantity: number): RequestValues {
    return { ...this.getProductAndQuantityToSend(), oldQuantity: String(oldQuantity) };
  }

  /** The values for the action that runs when the shopper has selected another amount. */
  protected createChangeActionValues({ previousAmount }: AmountChange): RequestValues {
    return this.createActionValues(previousAmount);
  }
}

function createPickerOptions(properties: AddToCartProperties): PickerOptions {
  const { identifier, hType, parameters, start, end, onAddPressed } = properties;
  const { initialValue: amountInCart = 0, suggestValue = 0, forceSuggested = false } = properties;
  const limits = { start, end, allowOverflow: false };
  // Open pages show the same amount if their buttons run the same action for the same product.
  const sharedAmount = getSharedAmount(identifier, hType, onAddPressed);
  // The suggested amount is only shown if the cart doesn't contain the product yet, or if the document forces it.
  const showsSuggestion = amountInCart === 0 || forceSuggested;
  return {
    ...limits,
    identifier,
    parameters,
    sharedAmount,
    amount: showsSuggestion ? clampPositiveToLimitsOrZero(suggestValue, limits) : amountInCart,
    amountInCart,
  };
}
