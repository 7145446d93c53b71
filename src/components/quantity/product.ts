import { type Listener, Listeners } from '../../engine/state/listeners';
import type { JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import type { Amount, DocumentAmount } from './amount';
import { isTrue, readWholeNumber } from './amountLimits';

/** The state of a "productProvider". All pickers, prices and texts inside share one amount. */
export class Product {
  private sharedAmount: Amount | undefined;
  /** Returns the amount that the document contains for the latest mounted picker. */
  private readPickerAmount: () => DocumentAmount = () => ({ amount: 0, amountInCart: 0 });
  private values: JsonMap;
  private readonly listeners = new Listeners();

  constructor(private documentValues: JsonMap = {}) {
    this.values = documentValues;
  }

  /** The values of the product, including its amount. Texts and prices on the page can show these values. */
  readonly current = (): JsonMap => ({ ...this.values, quantity: this.shownQuantity });

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  /** The amount that all pickers of the product share. Undefined until the first picker appears on the screen. */
  get amountOfPickers(): Amount | undefined {
    return this.sharedAmount;
  }

  /** The amount as it stands in the product's document: a number, or a text such as "3". */
  get documentQuantity(): unknown {
    return this.documentValues.quantity;
  }

  get shownQuantity(): number {
    return this.sharedAmount?.shownQuantity ?? readWholeNumber(this.documentQuantity) ?? 0;
  }

  /**
   * Returns the amount to show, or undefined if the product's document has no amount. `pickerAmount` is the amount in
   * the picker's own document. `pickerAmount` is preferred if both documents agree on how many pieces are in the cart.
   */
  readDocumentAmountPreferringMatchingPicker(
    pickerAmount: DocumentAmount,
    cartQuantityIfOnlySuggested: number,
  ): DocumentAmount | undefined {
    const amount = readWholeNumber(this.documentQuantity);
    if (amount === undefined) return undefined;
    // If the product's document and the picker's document agree on how many pieces are in the cart, show the picker's
    // amount. That amount may be a suggestion that isn't in the cart yet.
    if (amount === pickerAmount.amountInCart) return pickerAmount;
    return { amount, amountInCart: this.isAmountOnlySuggested ? cartQuantityIfOnlySuggested : amount };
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
  mergeDocumentChangesAndUpdateAmount(documentValues: JsonMap): void {
    if (documentValues === this.documentValues) return;
    const previousValues = this.documentValues;
    this.documentValues = documentValues;
    const changes = Object.entries(documentValues).filter(([key, value]) => !deepEqual(value, previousValues[key]));
    this.mergeValues(Object.fromEntries(changes));
    this.updateSharedAmountFromDocument(previousValues.quantity);
  }

  /**
   * Sets all pickers to the amount in the product's document. `previousDocumentQuantity` is the document's amount at
   * the last update. If the document's amount hasn't changed since then, an amount that is still being sent is kept.
   */
  updateSharedAmountFromDocument(previousDocumentQuantity: unknown): void {
    const { sharedAmount, documentValues, documentQuantity } = this;
    if (!sharedAmount) return;
    const documentAmount = this.readDocumentAmountPreferringMatchingPicker(
      this.readPickerAmount(),
      sharedAmount.quantityBeingAddedOrLastConfirmed,
    );
    if (documentAmount)
      sharedAmount.takeNewerAmountAndBlockOutdatedOrders(
        documentValues,
        documentAmount,
        documentQuantity !== previousDocumentQuantity,
      );
  }

  mergeValues(changes: JsonMap): void {
    this.values = { ...this.values, ...changes };
    this.listeners.notify();
  }
}
