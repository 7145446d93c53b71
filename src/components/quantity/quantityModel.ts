import { DebouncedChange, type UnsentChange } from '../../engine/actions/debouncedChange';
import type { Resolved, Trigger } from '../../engine/nodes/resolveProperties';
import type { RecordOf } from '../../records/record';
import { clampPositiveToLimitsOrZero } from './amountLimits';
import { AmountPicker, type PickerOptions, type PickerPage, type PickerSurroundings } from './amountPicker';
import type { QuantityDefinition } from './definitions';
import { getSharedAmount } from './sharedAmount';

export type QuantityProperties = Resolved<RecordOf<typeof QuantityDefinition>>;

/**
 * The state of a "quantity" component. A new amount is sent to the backend once the shopper has stopped changing the
 * amount for a moment.
 */
export class QuantityModel {
  readonly picker: AmountPicker;
  readonly pendingChange: DebouncedChange;
  /**
   * The value that `amountAndLimitsKey` had when the document's actions last ran. Undefined if the actions haven't run
   * yet.
   */
  private lastValidationKey: string | undefined;

  constructor(
    private properties: QuantityProperties,
    private readonly page: PickerPage,
    surroundings: PickerSurroundings,
  ) {
    this.pendingChange = new DebouncedChange(page.outbox);
    this.picker = new AmountPicker(createPickerOptions(properties), surroundings, page);
    this.picker.onChange = () => this.updateWarningAndScheduleSending();
    this.picker.sent = () => this.getProductAndQuantityToSend();
  }

  mount(surroundings: PickerSurroundings): () => void {
    return this.picker.mountWithLatestAmount(surroundings);
  }

  update(properties: QuantityProperties): void {
    this.properties = properties;
    this.picker.update(createPickerOptions(properties));
  }

  get pickers(): readonly AmountPicker[] {
    return [this.picker];
  }

  get hasRunActions(): boolean {
    return this.lastValidationKey !== undefined;
  }

  /**
   * Called after each render. With `initialValidation`, treats the amount on the screen as if the shopper had just
   * selected it: runs the document's actions, and adds the amount to all further requests of the page. The actions run
   * only once for the same amount and limits.
   */
  validateInitialAmount(): void {
    const isValidated = this.lastValidationKey === this.amountAndLimitsKey;
    if (!this.properties.initialValidation || isValidated) return;
    const { amount, amountInCart } = this.picker.view();
    const isSuggestion = amount !== amountInCart;
    const isAllowed = amount === clampPositiveToLimitsOrZero(amount, this.properties);
    // Don't send an amount that the document only suggests, or that the shopper couldn't select.
    if (isSuggestion || !isAllowed) return;
    // The actions send requests, which contain the page's input values. So add the amount to these values before the
    // actions run.
    this.page.inputValues.linkInput(this.picker);
    this.updateWarningAndScheduleSending();
  }

  /** Identifies the combination of the selected amount and its limits. */
  private get amountAndLimitsKey(): string {
    const { start, end, allowOverflow } = this.properties;
    return [this.picker.view().amount, start, end, allowOverflow].join();
  }

  private getProductAndQuantityToSend() {
    const { identifier, hType: type } = this.properties;
    return { identifier, type, quantity: String(this.picker.view().amount) };
  }

  /** Runs `onWarning` immediately, and `onChanged` when the shopper hasn't changed the amount for a moment. */
  private updateWarningAndScheduleSending(): void {
    this.lastValidationKey = this.amountAndLimitsKey;
    if (this.properties.eventOnWarning) this.runWarningActionWithTextOrEmpty();
    if (!findChangeAction(this.properties)) return;
    this.picker.amount.showEditedQuantityOnAllPages();
    this.scheduleChangeAction();
  }

  private runWarningActionWithTextOrEmpty(): void {
    const warning = findWarningForAmount(this.picker.view().amount, this.properties) ?? '';
    this.properties.onWarning?.({ warningMessage: warning }, warning);
  }

  /**
   * Sends the amount to the backend when the shopper hasn't changed it for `debounceMs`. Three quick taps on "+" send
   * one amount. If the backend refuses the amount, the picker shows the previous one again.
   */
  private scheduleChangeAction(): void {
    const { debounceMs, initialValue } = this.properties;
    const values = { ...this.getProductAndQuantityToSend(), oldQuantity: String(initialValue) };
    // Look up the action only after the delay: a new document may have brought a new action, for example with another
    // price.
    const run: UnsentChange['run'] = (callbacksAndEdit) =>
      findChangeAction(this.properties)?.(values, values.quantity, callbacksAndEdit);
    this.pendingChange.send({ run, ...this.picker.amount.createRequestCallbacks() }, debounceMs);
  }
}

function createPickerOptions(properties: QuantityProperties): PickerOptions {
  const { identifier, hType, parameters, start, end, allowOverflow, initialValue: amount } = properties;
  const sharedAmount = getSharedAmount(identifier, hType, findChangeAction(properties));
  return { identifier, parameters, start, end, allowOverflow, sharedAmount, amount, amountInCart: amount };
}

interface ChangeActions {
  readonly enableBlur: boolean;
  readonly onBlur?: Trigger | undefined;
  readonly onChanged?: Trigger | undefined;
}

/**
 * Returns the action that sends a new amount. Despite its name, `onBlur` doesn't wait until the field loses the focus.
 */
export function findChangeAction({ enableBlur, onBlur, onChanged }: ChangeActions): Trigger | undefined {
  return enableBlur ? onBlur : onChanged;
}

interface Warning {
  readonly warningValue: number;
  readonly warningMessage?: string | undefined;
}

export function findWarningForAmount(amount: number, { warningValue, warningMessage }: Warning): string | undefined {
  return amount >= warningValue ? warningMessage : undefined;
}
