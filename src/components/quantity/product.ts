import { type Listener, Listeners } from '../../engine/state/listeners';
import type { JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import type { Amount, DocumentAmount } from './amount';
import { toWholeNumber } from './amountLimits';

/** What a "productProvider" holds of its product. The pickers, prices and texts in it all go by one amount. */
export class Product {
  private shared: Amount | undefined;
  /** What its picker says by itself. */
  private readPickerAmount: () => DocumentAmount = () => ({ amount: 0, confirmed: 0 });
  private values: JsonMap;
  private readonly listeners = new Listeners();

  constructor(private documentValues: JsonMap = {}) {
    this.values = documentValues;
  }

  readonly current = (): JsonMap => ({ ...this.values, quantity: this.quantity });

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /** The first picker brings it. */
  get amount(): Amount | undefined {
    return this.shared;
  }

  get quantity(): number {
    return this.shared?.shownQuantity ?? toWholeNumber(this.documentValues.quantity) ?? 0;
  }

  /**
   * What the document says of the amount, if it does. The backend has as many, or only `confirmed` where it suggests them.
   * When the picker says just so itself, what it suggests besides stands.
   */
  readDocumentAmount(pickerAmount: DocumentAmount, confirmed = pickerAmount.confirmed): DocumentAmount | undefined {
    const amount = toWholeNumber(this.documentValues.quantity);
    if (amount === undefined) return undefined;
    if (amount === pickerAmount.confirmed) return pickerAmount;
    return { amount, confirmed: this.isOnlySuggestion ? confirmed : amount };
  }

  get isOnlySuggestion(): boolean {
    return String(this.values.suggested) === 'true';
  }

  /** A picker of it is on screen, and this is their amount. The result ends that. */
  connectPicker(amount: Amount, readPickerAmount: () => DocumentAmount): () => void {
    this.shared = amount;
    this.readPickerAmount = readPickerAmount;
    this.listeners.notify();
    return amount.subscribe(() => this.listeners.notify());
  }

  /** The document brings its values once more. What it said before changes nothing, unless the backend knows better. */
  updateFromDocument(values: JsonMap): void {
    if (values === this.documentValues) return;
    const before = this.documentValues;
    this.documentValues = values;
    this.mergeValues(
      Object.fromEntries(Object.entries(values).filter(([key, value]) => !deepEqual(value, before[key]))),
    );
    this.updateAmountFromDocument(before);
  }

  /** The pickers of the product have moved here, together with what the shopper has chosen. */
  updateAmountAfterMoveFrom(previousProduct: Product | undefined): void {
    if (previousProduct !== this) this.updateAmountFromDocument(previousProduct?.documentValues);
  }

  private updateAmountFromDocument({ quantity: before }: JsonMap = {}): void {
    const told = this.shared && this.readDocumentAmount(this.readPickerAmount(), this.shared.confirmedOrBeingAdded);
    if (told) this.shared?.updateFromDocument(this.documentValues, told, this.documentValues.quantity !== before);
  }

  mergeValues(changes: JsonMap): void {
    this.values = { ...this.values, ...changes };
    this.listeners.notify();
  }
}
