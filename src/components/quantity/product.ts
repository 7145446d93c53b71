import { type Listener, Listeners } from '../../engine/state/listeners';
import type { JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import type { Amount, DocumentAmount } from './amount';
import { isTrue, toWholeNumber } from './amountLimits';

/** The state of a "productProvider". All pickers, prices and texts inside share one amount. */
export class Product {
  private sharedAmount: Amount | undefined;
  /** Returns the amount in the document of the picker that appeared last. */
  private readPickerAmount: () => DocumentAmount = () => ({ amount: 0, confirmed: 0 });
  private values: JsonMap;
  private readonly listeners = new Listeners();

  constructor(private documentValues: JsonMap = {}) {
    this.values = documentValues;
  }

  /** The values that texts can show. */
  readonly current = (): JsonMap => ({ ...this.values, quantity: this.quantity });

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /** The amount that all pickers of the product share. Undefined until the first picker appears on the screen. */
  get amountOfPickers(): Amount | undefined {
    return this.sharedAmount;
  }

  get quantity(): number {
    return this.sharedAmount?.shownQuantity ?? toWholeNumber(this.documentValues.quantity) ?? 0;
  }

  /**
   * Returns the amount in the product's document, which takes precedence over the amount in the picker's document.
   * Returns undefined if the product's document has none.
   */
  findAmountOverridingPicker(pickerAmount: DocumentAmount, quantityInCart: number): DocumentAmount | undefined {
    const amount = toWholeNumber(this.documentValues.quantity);
    if (amount === undefined) return undefined;
    // Both documents agree about the cart, so the picker can show its own suggestion.
    if (amount === pickerAmount.confirmed) return pickerAmount;
    return { amount, confirmed: this.isAmountOnlySuggested ? quantityInCart : amount };
  }

  get isAmountOnlySuggested(): boolean {
    return isTrue(this.values.suggested);
  }

  /**
   * Called when a picker for this product appears on the screen, with the amount that all pickers share. The returned
   * function disconnects the picker.
   */
  connectPicker(amount: Amount, readPickerAmount: () => DocumentAmount): () => void {
    this.sharedAmount = amount;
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

  /**
   * Applies the amount in the product's document to all pickers. An amount that the previous document already had
   * doesn't overwrite one that the shopper is just sending.
   */
  private updateAmountFromDocument(previousValues: JsonMap = {}): void {
    const { sharedAmount: amount, documentValues } = this;
    if (!amount) return;
    const documentAmount = this.findAmountOverridingPicker(
      this.readPickerAmount(),
      amount.confirmedQuantityOrBeingAdded,
    );
    const isNew = documentValues.quantity !== previousValues.quantity;
    if (documentAmount) amount.updateFromDocument(documentValues, documentAmount, isNew);
  }

  mergeValues(changes: JsonMap): void {
    this.values = { ...this.values, ...changes };
    this.listeners.notify();
  }
}
