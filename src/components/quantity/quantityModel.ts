import { DebouncedChange, type UnsentChange } from '../../engine/actions/pageOutbox';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import type { RecordOf } from '../../records/record';
import { clampToLimitsOrZero } from './amountLimits';
import { AmountPicker, type PickerOptions, type PickerPage, type PickerSurroundings } from './amountPicker';
import type { QuantityDefinition } from './definitions';
import { findOrCreateSharedAmount } from './sharedAmount';

export type QuantityProperties = Resolved<RecordOf<typeof QuantityDefinition>>;

/** The state of a "quantity". The backend receives a new amount when the shopper hasn't changed it for a moment. */
export class QuantityModel {
  readonly picker: AmountPicker;
  private readonly pendingChange: DebouncedChange;
  /** The amount and its limits for which the action last ran. */
  private lastReported = '';

  constructor(
    private properties: QuantityProperties,
    private readonly page: PickerPage,
    surroundings: PickerSurroundings,
  ) {
    this.pendingChange = new DebouncedChange(page.outbox);
    this.picker = new AmountPicker(createPickerOptions(properties), surroundings, page);
    this.picker.onChange = () => this.runWarningAndChangeActions();
    this.picker.sent = () => this.createRequestValues();
  }

  mount(surroundings: PickerSurroundings): () => void {
    const end = this.picker.mount(surroundings);
    this.runActionForInitialAmountOnce();
    return () => {
      end();
      this.pendingChange.send();
    };
  }

  update(properties: QuantityProperties): void {
    this.properties = properties;
    this.picker.update(createPickerOptions(properties));
    this.runActionForInitialAmountOnce();
  }

  get pickers(): readonly AmountPicker[] {
    return [this.picker];
  }

  get hasStateToKeep(): boolean {
    return this.picker.wasTouchedByShopper || this.lastReported !== '';
  }

  /**
   * With `initialValidation`, the action also runs for an amount that the shopper hasn't changed. It runs once for each
   * combination of amount and limits.
   */
  private runActionForInitialAmountOnce(): void {
    const { amount, confirmed } = this.picker.view();
    // An amount that is only suggested doesn't count before the shopper selects it.
    const isConfirmedAndAllowed = amount === confirmed && amount === clampToLimitsOrZero(amount, this.properties);
    const isReported = this.lastReported === this.amountAndLimitsKey;
    if (!this.properties.initialValidation || !isConfirmedAndAllowed || isReported) return;
    this.page.inputValues.readFrom(this.picker);
    this.runWarningAndChangeActions();
  }

  private get amountAndLimitsKey(): string {
    const { start, end, allowOverflow } = this.properties;
    return [this.picker.view().amount, start, end, allowOverflow].join();
  }

  private createRequestValues() {
    const { identifier, hType: type } = this.properties;
    return { identifier, type, quantity: String(this.picker.view().amount) };
  }

  private runWarningAndChangeActions(): void {
    this.lastReported = this.amountAndLimitsKey;
    if (this.properties.eventOnWarning) this.runWarningAction();
    if (this.action) this.scheduleChangeAction();
  }

  private runWarningAction(): void {
    const warning = findWarningForAmount(this.picker.view().amount, this.properties) ?? '';
    this.properties.onWarning?.({ warningMessage: warning }, warning);
  }

  private scheduleChangeAction(): void {
    const { debounceMs, initialValue } = this.properties;
    const values = { ...this.createRequestValues(), oldQuantity: String(initialValue) };
    // The action is only read when it runs, because a new document may have replaced it by one with another price in
    // its parameters.
    const run: UnsentChange['run'] = (more) => this.action?.(values, values.quantity, more);
    this.pendingChange.scheduleOrSend({ run, ...this.picker.amount.shareAndCreateCallbacks() }, debounceMs);
  }

  private get action() {
    const { enableBlur, onBlur, onChanged } = this.properties;
    return enableBlur ? onBlur : onChanged;
  }
}

function createPickerOptions(properties: QuantityProperties): PickerOptions {
  const { identifier, hType, enableBlur, onBlur, onChanged, initialValue: amount } = properties;
  const sharedAmount = findOrCreateSharedAmount(identifier, hType, enableBlur ? onBlur : onChanged);
  return { ...properties, sharedAmount, amount, confirmed: amount };
}

interface Warning {
  readonly warningValue: number;
  readonly warningMessage?: string | undefined;
}

export function findWarningForAmount(amount: number, { warningValue, warningMessage }: Warning): string | undefined {
  return amount >= warningValue ? warningMessage : undefined;
}
