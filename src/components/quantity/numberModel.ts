import { DebouncedChange, type UnsentChange } from '../../engine/actions/pageOutbox';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import type { RecordOf } from '../../records/record';
import { maxTypedAmount } from './amountLimits';
import { AmountPicker, type PickerOptions, type PickerPage } from './amountPicker';
import type { QuantifierDefinition, ScrollableQuantifierDefinition } from './definitions';

type Properties =
  Resolved<RecordOf<typeof QuantifierDefinition>> | Resolved<RecordOf<typeof ScrollableQuantifierDefinition>>;

/**
 * The state of a number that doesn't belong to a product, such as a "quantifier". Each change runs `onChanged` at once.
 */
export class NumberModel {
  readonly picker: AmountPicker;
  private readonly pendingChange: DebouncedChange;

  constructor(
    private properties: Properties,
    page: PickerPage,
  ) {
    this.pendingChange = new DebouncedChange(page.outbox);
    this.picker = new AmountPicker(createPickerOptions(properties), {}, page);
    this.picker.onChange = ({ amount }) => this.runChangeAction(amount);
    this.picker.sent = () => ({ value: String(this.picker.view().amount) });
  }

  mount(): () => void {
    return this.picker.mount();
  }

  update(properties: Properties): void {
    this.properties = properties;
    this.picker.update(createPickerOptions(properties));
  }

  get pickers(): readonly AmountPicker[] {
    return [this.picker];
  }

  get hasShopperInput(): boolean {
    return this.picker.hasShopperInput;
  }

  private runChangeAction(amount: number): void {
    const { onChanged } = this.properties;
    if (!onChanged) return;
    const value = String(amount);
    const run: UnsentChange['run'] = (more) => onChanged({ value }, value, more);
    this.pendingChange.scheduleOrSend({ run, ...this.picker.amount.shareAndCreateCallbacks() });
  }
}

function createPickerOptions(properties: Properties): PickerOptions {
  const isScrollable = 'maxCount' in properties;
  const [start, end] = isScrollable ? [properties.minCount, properties.maxCount] : [0, maxTypedAmount];
  const amount = isScrollable ? (properties.initialCount ?? start) : properties.value;
  const options = { identifier: '', parameters: properties.parameters, amount, confirmed: amount };
  // Only a "scrollableQuantifier" has limits. Its first number may still be above them, and then stays until the
  // shopper selects another one.
  return { ...options, start, end, allowOverflow: isScrollable };
}
