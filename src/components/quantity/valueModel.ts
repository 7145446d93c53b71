/*
 * Connects a number picker to the `onChanged` callback of a document. `termsOf` turns the
 * properties into terms for the picker, at creation and again at each update. In the other
 * direction, a new amount goes from the picker through `tell` into a debounced change, which is
 * created with the page's outbox.
 */
import { DebouncedChange, type UnsentChange } from '../../engine/actions/pageOutbox';
import type { Settled } from '../../engine/nodes/resolveProperties';
import type { RecordOf } from '../../records/record';
import type { QuantifierDefinition, ScrollableQuantifierDefinition } from './definitions';
import { largest } from './limits';
import { Picker, type PickerPage, type Terms } from './picker';

type Properties =
  Settled<RecordOf<typeof QuantifierDefinition>> | Settled<RecordOf<typeof ScrollableQuantifierDefinition>>;

/** A number by itself, of no product: the page is told each one at once. */
export class ValueModel {
  readonly picker: Picker;
  private readonly change: DebouncedChange;

  constructor(
    private properties: Properties,
    page: PickerPage,
  ) {
    this.change = new DebouncedChange(page.outbox);
    this.picker = new Picker(termsOf(properties), {}, page);
    this.picker.onChange = ({ amount }) => this.tell(amount);
    this.picker.sent = () => ({ value: String(this.picker.view().amount) });
  }

  attach(): () => void {
    return this.picker.attach();
  }

  update(properties: Properties): void {
    this.properties = properties;
    this.picker.update(termsOf(properties));
  }

  get pickers(): readonly Picker[] {
    return [this.picker];
  }

  get isTouched(): boolean {
    return this.picker.isTouched;
  }

  /**
   * Reads the newest properties, so an update can replace or remove `onChanged`. A call that is
   * already scheduled keeps the callback and number it was made with.
   */
  private tell(amount: number): void {
    const { onChanged } = this.properties;
    if (!onChanged) return;
    const value = String(amount);
    const run: UnsentChange['run'] = (more) => onChanged({ value }, value, more);
    this.change.schedule({ run, ...this.picker.amount.callbacks() });
  }
}

/**
 * Only a strip has `maxCount`, so its presence decides the case. With `minCount` 2 and no
 * `initialCount`, a strip starts at amount 2, while an `initialCount` of 0 is kept.
 */
function termsOf(properties: Properties): Terms {
  const isStrip = 'maxCount' in properties;
  const [start, end] = isStrip ? [properties.minCount, properties.maxCount] : [0, largest];
  const amount = isStrip ? (properties.initialCount ?? start) : properties.value;
  const told = { identifier: '', parameters: properties.parameters, amount, known: amount };
  // A strip offers only numbers within its limits. What it has besides stays.
  return { ...told, start, end, allowOverflow: isStrip };
}
