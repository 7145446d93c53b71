/*
 * Connects a number field without a product to its `onChanged` action. The model turns the node's
 * properties into options for an `AmountPicker`, which holds the number and reports changes, and
 * passes each reported change to a `DebouncedChange` that sends it. `update` has to be called when
 * the properties change, because both the options and the action come from them.
 */
import { DebouncedChange, type UnsentChange } from '../../engine/actions/debouncedChange';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import type { RecordOf } from '../../records/record';
import { maxTypedAmount } from './amountLimits';
import { AmountPicker, type PickerOptions, type PickerPage } from './amountPicker';
import type { QuantifierDefinition, ScrollableQuantifierDefinition } from './definitions';

type Properties =
  Resolved<RecordOf<typeof QuantifierDefinition>> | Resolved<RecordOf<typeof ScrollableQuantifierDefinition>>;

/**
 * The state of a number field that doesn't belong to a product, such as a "quantifier". Each change of the number runs
 * `onChanged` immediately.
 */
export class NumberModel {
  readonly picker: AmountPicker;
  readonly pendingChange: DebouncedChange;

  constructor(
    private properties: Properties,
    page: PickerPage,
  ) {
    this.pendingChange = new DebouncedChange(page.outbox);
    this.picker = new AmountPicker(createPickerOptions(properties), {}, page);
    this.picker.onChange = ({ amount }) => this.runOnChangedWithoutDelay(amount);
    // Read from the view when it is called, so it gives the number at that moment, as a string
    // like the value that `onChanged` gets.
    this.picker.sent = () => ({ value: String(this.picker.view().amount) });
  }

  mount(): () => void {
    return this.picker.mountWithLatestAmount();
  }

  update(properties: Properties): void {
    // Stored before the picker is updated, so that a change reported during that update runs the
    // new `onChanged`.
    this.properties = properties;
    this.picker.update(createPickerOptions(properties));
  }

  get pickers(): readonly AmountPicker[] {
    return [this.picker];
  }

  /**
   * Without an `onChanged` the number still changes in the picker, but nothing is sent. The action
   * and the value are fixed here, so a later `update` doesn't alter a change that is already on
   * its way.
   */
  private runOnChangedWithoutDelay(newAmount: number): void {
    const { onChanged } = this.properties;
    if (!onChanged) return;
    const value = String(newAmount);
    const run: UnsentChange['run'] = (callbacksAndEdit) => onChanged({ value }, value, callbacksAndEdit);
    this.pendingChange.send({ run, ...this.picker.amount.createRequestCallbacks() });
  }
}

function createPickerOptions(properties: Properties): PickerOptions {
  const { parameters } = properties;
  // Of the two definitions, the quantifier is recognised by its `value` property, which also
  // narrows the type for the code below.
  const isQuantifier = 'value' in properties;
  if (isQuantifier) {
    const { value: amount } = properties;
    return { parameters, amount, amountInCart: amount, start: 0, end: maxTypedAmount, allowOverflow: false };
  }
  // Without an `initialCount` the number starts at the minimum: a `minCount` of 3 selects 3. An
  // `initialCount` of 0 is kept, since the default replaces just undefined.
  const { minCount: start, maxCount: end, initialCount: amount = start } = properties;
  // The initial number may be above `maxCount`, and stays selected until the shopper selects another number.
  return { parameters, amount, amountInCart: amount, start, end, allowOverflow: true };
}
