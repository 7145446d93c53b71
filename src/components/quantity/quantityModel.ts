import { Report } from '../../engine/actions/reports';
import type { NodeScope } from '../../engine/nodes/scope';
import type { Settled } from '../../engine/nodes/settle';
import type { Of } from '../../records/record';
import type { QuantityDefinition } from './definitions';
import { within } from './limits';
import { type Around, Picker, type Terms } from './picker';

/** The page that a picker tells of its amounts. */
export type PickerPage = Pick<NodeScope, 'reports' | 'inputValues'>;

export type QuantityProperties = Settled<Of<typeof QuantityDefinition>>;

/** A "quantity": the backend is told each amount, once the shopper has come to rest. */
export class QuantityModel {
  readonly picker: Picker;
  private readonly report: Report;
  /** The latest amount that the page was told, with the limits at the time. */
  private told = '';

  constructor(
    private properties: QuantityProperties,
    page: PickerPage,
    around: Around,
  ) {
    this.report = new Report(page.reports);
    this.picker = new Picker(termsOf(properties), around, this.report);
    this.picker.onChange = ({ amount }) => this.tell(amount);
    this.picker.onTold = (amount) => correctValues(page, this.properties.identifier, amount);
  }

  get isAhead(): boolean {
    return this.report.standing !== 'even';
  }

  attach(around: Around): () => void {
    const end = this.picker.attach(around);
    this.validate();
    return () => {
      end();
      this.report.send();
    };
  }

  update(properties: QuantityProperties): void {
    const isNewDocument = properties.parameters !== this.properties.parameters;
    this.properties = properties;
    this.picker.update(termsOf(properties), isNewDocument);
    this.validate();
  }

  /** The document may want to be told of an amount that nobody has changed, once for each amount and its limits. */
  private validate(): void {
    const { amount, known } = this.picker.view();
    // A suggestion is not the shopper's yet.
    const isSure = amount === known && amount === within(amount, this.properties);
    if (this.properties.initialValidation && isSure && this.told !== this.stateOf(amount)) this.tell(amount);
  }

  private stateOf(amount: number): string {
    const { start, end, allowOverflow } = this.properties;
    return [amount, start, end, allowOverflow].join();
  }

  private tell(amount: number): void {
    const { identifier, hType: type, initialValue, enableBlur, debounceMs } = this.properties;
    this.told = this.stateOf(amount);
    // The warning's action would send it first, and it is out of date.
    this.report.forget();
    if (this.properties.eventOnWarning) {
      const warning = warningAt(amount, this.properties) ?? '';
      this.properties.onWarning?.({ warningMessage: warning }, warning);
    }
    const action = enableBlur ? this.properties.onBlur : this.properties.onChanged;
    if (!action) return;
    const quantity = String(amount);
    this.report.tell(
      {
        run: (onCall) =>
          action({ identifier, type, oldQuantity: String(initialValue), quantity }, quantity, { onCall }),
        onArrived: () => this.picker.agree(amount),
        onRefused: () => this.picker.goBack(),
      },
      debounceMs,
    );
  }
}

function termsOf(properties: QuantityProperties): Terms {
  return { ...properties, amount: properties.initialValue, known: properties.initialValue };
}

interface Warning {
  readonly warningValue: number;
  readonly warningMessage?: string | undefined;
}

export function warningAt(amount: number, { warningValue, warningMessage }: Warning): string | undefined {
  return amount >= warningValue ? warningMessage : undefined;
}

/** All that a page sends carries the product that was changed last. Its amount must be the one that holds. */
export function correctValues({ inputValues }: PickerPage, identifier: string, amount: number): void {
  const isLast = inputValues.get('quantity') !== undefined && inputValues.get('identifier') === identifier;
  if (isLast) inputValues.add({ quantity: String(amount) });
}
