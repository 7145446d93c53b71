import { DebouncedChange, type UnsentChange } from '../../engine/actions/pageOutbox';
import type { Settled } from '../../engine/nodes/resolveProperties';
import type { RecordOf } from '../../records/record';
import type { QuantityDefinition } from './definitions';
import { findEverywhere } from './everywhere';
import { within } from './limits';
import { type Around, Picker, type PickerPage, type Terms } from './picker';

export type QuantityProperties = Settled<RecordOf<typeof QuantityDefinition>>;

/** A "quantity": the backend is told each amount, once the shopper has come to rest. */
export class QuantityModel {
  readonly picker: Picker;
  private readonly change: DebouncedChange;
  /** The latest amount that the page was told, with the limits at the time. */
  private told = '';

  constructor(
    private properties: QuantityProperties,
    private readonly page: PickerPage,
    around: Around,
  ) {
    this.change = new DebouncedChange(page.outbox);
    this.picker = new Picker(termsOf(properties), around, page);
    this.picker.onChange = () => this.tell();
    this.picker.sent = () => this.sent();
  }

  attach(around: Around): () => void {
    const end = this.picker.attach(around);
    this.validate();
    return () => {
      end();
      this.change.send();
    };
  }

  update(properties: QuantityProperties): void {
    this.properties = properties;
    this.picker.update(termsOf(properties));
    this.validate();
  }

  get pickers(): readonly Picker[] {
    return [this.picker];
  }

  get isTouched(): boolean {
    return this.picker.isTouched || this.told !== '';
  }

  /** The document may want to be told of an amount that nobody has changed, once for each amount and its limits. */
  private validate(): void {
    const { amount, known } = this.picker.view();
    // A suggestion is not the shopper's yet.
    const isSure = amount === known && amount === within(amount, this.properties);
    if (!this.properties.initialValidation || !isSure || this.told === this.state) return;
    this.page.inputValues.readFrom(this.picker);
    this.tell();
  }

  private get state(): string {
    const { start, end, allowOverflow } = this.properties;
    return [this.picker.view().amount, start, end, allowOverflow].join();
  }

  private sent() {
    const { identifier, hType: type } = this.properties;
    return { identifier, type, quantity: String(this.picker.view().amount) };
  }

  private tell(): void {
    const { debounceMs, eventOnWarning, onWarning, initialValue } = this.properties;
    this.told = this.state;
    if (eventOnWarning) {
      const warning = warningAt(this.picker.view().amount, this.properties) ?? '';
      onWarning?.({ warningMessage: warning }, warning);
    }
    if (!this.action) return;
    const values = { ...this.sent(), oldQuantity: String(initialValue) };
    // A new page may come during the pause. Its action calculates with the new price.
    const run: UnsentChange['run'] = (more) => this.action?.(values, values.quantity, more);
    this.change.schedule({ run, ...this.picker.amount.callbacks() }, debounceMs);
  }

  private get action() {
    const { enableBlur, onBlur, onChanged } = this.properties;
    return enableBlur ? onBlur : onChanged;
  }
}

function termsOf(properties: QuantityProperties): Terms {
  const { identifier, hType, enableBlur, onBlur, onChanged, initialValue: amount } = properties;
  const everywhere = findEverywhere(identifier, hType, enableBlur ? onBlur : onChanged);
  return { ...properties, everywhere, amount, known: amount };
}

interface Warning {
  readonly warningValue: number;
  readonly warningMessage?: string | undefined;
}

export function warningAt(amount: number, { warningValue, warningMessage }: Warning): string | undefined {
  return amount >= warningValue ? warningMessage : undefined;
}
