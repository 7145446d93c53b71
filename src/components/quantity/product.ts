import { type Listener, Listeners } from '../../engine/state/listeners';
import type { JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import type { Amount, DocumentAmount } from './amount';
import { toWholeNumber } from './amountLimits';

/** The state of a "productProvider". All pickers, prices and texts inside share one amount. */
export class Product {
  private currentAmount: Amount | undefined;
  /** Returns the amount in the parameters of the picker. */
  private readPickerAmount: () => DocumentAmount = () => ({ amount: 0, confirmed: 0 });
  private values: JsonMap;
  private readonly listeners = new Listeners();

  constructor(private documentValues: JsonMap = {}) {
    this.values = documentValues;
  }

  /** The values that texts can show. */
  readonly current = (): JsonMap => ({ ...this.values, quantity: this.quantity });

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /** Undefined until the first picker appears on the screen. */
  get amount(): Amount | undefined {
    return this.currentAmount;
  }

  get quantity(): number {
    return this.currentAmount?.shownQuantity ?? toWholeNumber(this.documentValues.quantity) ?? 0;
  }

  /**
   * Returns the product's amount in the document, or undefined if there is none. If this amount is only a suggestion,
   * the cart still contains the `confirmed` amount. If it equals the confirmed amount of the picker, the picker shows
   * its own suggestion.
   */
  findAmountOverridingPicker(
    pickerAmount: DocumentAmount,
    confirmed = pickerAmount.confirmed,
  ): DocumentAmount | undefined {
    const amount = toWholeNumber(this.documentValues.quantity);
    if (amount === undefined) return undefined;
    if (amount === pickerAmount.confirmed) return pickerAmount;
    return { amount, confirmed: this.isAmountOnlySuggested ? confirmed : amount };
  }

  get isAmountOnlySuggested(): boolean {
    return String(this.values.suggested) === 'true';
  }

  /**
   * Called when a picker for this product appears on the screen, with the amount that all pickers share. The returned
   * function disconnects the picker.
   */
  connectPicker(amount: Amount, readPickerAmount: () => DocumentAmount): () => void {
    this.currentAmount = amount;
    this.readPickerAmount = readPickerAmount;
    this.listeners.notify();
    return amount.subscribe(() => this.listeners.notify());
  }

  /**
   * Applies the values of a new document. A value that is the same as in the previous document doesn't overwrite later
   * changes.
   */
  updateFromDocument(values: JsonMap): void {
    if (values === this.documentValues) return;
    const previousValues = this.documentValues;
    this.documentValues = values;
    const changes = Object.entries(values).filter(([key, value]) => !deepEqual(value, previousValues[key]));
    this.mergeValues(Object.fromEntries(changes));
    this.updateAmountFromDocument(previousValues);
  }

  /**
   * Called when a picker has moved here from another product, together with the amount that the shopper has selected.
   */
  applyDocumentAmountIfPickerChangedProduct(previousProduct: Product | undefined): void {
    if (previousProduct !== this) this.updateAmountFromDocument(previousProduct?.documentValues);
  }

  private updateAmountFromDocument(previousValues: JsonMap = {}): void {
    const { currentAmount, documentValues } = this;
    if (!currentAmount) return;
    const documentAmount = this.findAmountOverridingPicker(
      this.readPickerAmount(),
      currentAmount.confirmedQuantityOrBeingAdded,
    );
    if (!documentAmount) return;
    const isNew = documentValues.quantity !== previousValues.quantity;
    currentAmount.updateFromDocument(documentValues, documentAmount, isNew);
  }

  mergeValues(changes: JsonMap): void {
    this.values = { ...this.values, ...changes };
    this.listeners.notify();
  }
}
