import type { ChangeCallbacks } from '../../engine/actions/actionEvent';
import { type Listener, Listeners } from '../../engine/state/listeners';
import { Edit, type Source, type Timeline } from '../../engine/state/timeline';
import type { JsonMap } from '../../records/codecs';

/**
 * An amount in a document, and the amount that the backend has stored. They differ if the document only suggests an
 * amount.
 */
export interface DocumentAmount {
  readonly amount: number;
  readonly confirmed: number;
}

/**
 * Merges the callbacks of several amounts that are sent with one request. The request isn't repeated if there is no
 * response.
 */
export function mergeCallbacksAndForbidRetry(allCallbacks: readonly ChangeCallbacks[]): ChangeCallbacks {
  return {
    edits: allCallbacks.flatMap(({ edits = [] }) => edits),
    neverRetry: true,
    onAccepted() {
      for (const { onAccepted } of allCallbacks) onAccepted?.();
    },
    onRefused() {
      for (const { onRefused } of allCallbacks) onRefused?.();
    },
  };
}

/**
 * Called when the quantity changes, with the difference from the previous quantity. `isKnownToBackend` is false if the
 * shopper has just selected the new quantity.
 */
type QuantityListener = (difference: number, isKnownToBackend: boolean) => void;

/**
 * How many pieces of a product the shopper wants, and how many the backend has stored. All pickers, prices and texts
 * inside a "productProvider" share one `Amount`.
 */
export class Amount {
  private quantity: number;
  private confirmed: number;
  /** The quantity that a running request is putting into the cart. */
  private quantityBeingAdded: number | undefined;
  /** The edit or request that last changed `quantity`. */
  private source: Source | undefined;
  /** The edit or request that last changed `confirmed`. */
  private confirmedBy: Source | undefined;
  /** The edit or request that last changed the quantity on all pages. */
  private sharedSource: Source | undefined;
  /** The logical time at which the quantity appeared on the screen. */
  private visibleSince = 0;
  /** Returns the amounts for the same product on all pages that send them with the same action. */
  findAmountsElsewhere: () => readonly Amount[] = () => [];
  /** Called when the quantity changes, so that the product list can update its totals. */
  private onQuantityChange: QuantityListener = () => {};
  private readonly listeners = new Listeners();

  constructor(
    private readonly timeline: Timeline,
    { amount, confirmed }: DocumentAmount,
  ) {
    this.quantity = amount;
    this.confirmed = confirmed;
  }

  readonly subscribe = (listener: Listener) => {
    if (this.listeners.isEmpty) this.visibleSince = this.timeline.currentLogicalTime;
    return this.listeners.add(listener);
  };

  get shownQuantity(): number {
    return this.quantity;
  }

  get confirmedQuantityOrBeingAdded(): number {
    return this.quantityBeingAdded ?? this.confirmed;
  }

  /** The shopper's edit that has set the quantity, on this page or on another one. */
  get editThatSetQuantity(): Edit | undefined {
    return this.source instanceof Edit ? this.source : undefined;
  }

  /** The quantity that the shopper has set, or null if there is none or the backend has already accepted it. */
  get unconfirmedQuantity(): number | null {
    return this.editThatSetQuantity?.isInputValue && this.confirmedBy !== this.source ? this.quantity : null;
  }

  setQuantityListener(listener: QuantityListener): void {
    this.onQuantityChange = listener;
  }

  /** Sets a quantity that the backend doesn't know yet. */
  setWithNewEdit(quantity: number): void {
    const edit = new Edit();
    edit.isInputValue = true;
    this.setQuantity(quantity, edit, { isKnownToBackend: false });
  }

  /**
   * Applies the quantity from the page's state, unless the shopper has a newer edit that wasn't sent yet. If an edit
   * was sent and the state only repeats its quantity, the edit stays unconfirmed until there is a response.
   */
  updateFromStateUnlessPending({ amount, confirmed }: DocumentAmount): void {
    const edit = this.editThatSetQuantity;
    const isUnsent = edit?.isPostponed === true;
    const isRepeated = edit?.sentIn !== undefined && amount === this.quantity;
    if (isUnsent || isRepeated) return;
    this.confirmed = confirmed;
    if (amount === this.quantity) this.listeners.notify();
    else this.setQuantity(amount, new Edit());
  }

  /**
   * Applies the quantity of a document, unless the shopper has changed the quantity since. `isNew` says whether the
   * previous document had another quantity.
   */
  updateFromDocument(document: JsonMap, { amount, confirmed }: DocumentAmount, isNew: boolean): void {
    const { timeline, source: previousSource } = this;
    const documentSource = timeline.sourceOrDrawnSource(document);
    // A document that only confirms the quantity that the shopper has sent doesn't count as new.
    const onlyConfirms = amount === confirmed && confirmed === this.confirmed;
    const replacesQuantity = timeline.mayDocumentOverwrite(document, previousSource, isNew && !onlyConfirms);
    // The response to an older request can arrive later, with a quantity from before the last confirmation.
    const knowsLastConfirmation = !this.confirmedBy || timeline.documentReflects(document, this.confirmedBy);

    this.noteUnexpectedQuantity(amount, replacesQuantity);
    if (!replacesQuantity) {
      if (knowsLastConfirmation) this.setConfirmed(confirmed, documentSource);
      this.listeners.notify();
      return;
    }
    // If the document replaces an edit of the shopper, it does so on all pages that show this edit.
    const affectedAmounts = previousSource
      ? [...this.amountsOnAllPages].filter(({ source }) => source === previousSource)
      : [this];
    for (const affected of affectedAmounts) {
      affected.setConfirmed(confirmed, documentSource);
      affected.setQuantity(amount, documentSource);
    }
  }

  /**
   * Notes that a document has another quantity than the screen. An order that the shopper pressed while the screen
   * showed the old quantity isn't sent, because they may not want the new one.
   */
  private noteUnexpectedQuantity(amount: number, replacesQuantity: boolean): void {
    if (amount === this.quantity) return;
    if (replacesQuantity) this.timeline.noteChangeUnseenByShopper(this.visibleSince);
    else if (amount !== this.confirmed)
      this.timeline.noteChangeUnseenByShopper(this.visibleSince, this.editThatSetQuantity?.createdAt);
  }

  /**
   * Applies the quantity that was last sent on another page, unless the quantity or the document of this page is newer.
   */
  adoptNewerOrRollBackRefused(other: Amount, document: JsonMap): void {
    const edit = this.editThatSetQuantity;
    // The edit was refused while this product was off the screen. The other pages have already rolled it back.
    const wasRefusedElsewhere = edit !== undefined && edit === this.sharedSource && edit !== other.source;
    if (wasRefusedElsewhere) this.rollBack(edit);

    const latestSource = this.source ?? this.timeline.sourceOrDrawnSource(document);
    const isOtherNewer = other.source && latestSource && !isMadeAfter(latestSource, other.source);
    if (!isOtherNewer) return;
    this.setQuantity(other.quantity, other.source);
    this.sharedSource = other.source;
    const isOtherConfirmed = other.confirmedBy === other.source;
    if (isOtherConfirmed) this.confirm(other.quantity, other.source);
  }

  /**
   * Returns the callbacks for a request that sends the quantity. From now on all pages show this quantity, and if the
   * backend refuses it, all of them go back to the previous one.
   */
  shareAndCreateCallbacks(): ChangeCallbacks {
    const { quantity, source, editThatSetQuantity: edit } = this;
    const findAffectedAmounts = () => (edit ? [...this.amountsOnAllPages] : [this]);
    for (const affected of findAffectedAmounts()) {
      if (affected !== this) affected.setQuantity(quantity, source);
      affected.sharedSource = source;
    }
    return {
      edits: edit ? [edit] : [],
      // The shopper may have changed the quantity on another page since.
      isReplaced: () => findAffectedAmounts().some((affected) => affected.quantity !== quantity),
      onAccepted: () => {
        for (const affected of findAffectedAmounts()) affected.confirm(quantity, source);
      },
      onRefused: () => {
        for (const affected of findAffectedAmounts()) affected.rollBack(source);
      },
    };
  }

  /**
   * Like `shareAndCreateCallbacks`, for a request that puts the quantity into the cart. The quantity counts as being in
   * the cart at once, unless the backend refuses it.
   */
  startAddingToCart(): ChangeCallbacks {
    this.quantityBeingAdded = this.quantity;
    this.setWithNewEdit(this.quantity);
    return this.shareAndCreateCallbacks();
  }

  /** This amount, and those of the same product on other pages. */
  private get amountsOnAllPages(): ReadonlySet<Amount> {
    return new Set([this, ...this.findAmountsElsewhere()]);
  }

  /** Called when the backend has accepted the quantity that was set by this edit or request. */
  private confirm(quantity: number, source: Source | undefined): void {
    this.setConfirmed(quantity, source);
    if (quantity === this.quantityBeingAdded) this.quantityBeingAdded = undefined;
    this.listeners.notify();
  }

  /** Goes back to the confirmed quantity, unless the quantity has changed again since this edit or request. */
  private rollBack(source: Source | undefined): void {
    this.quantityBeingAdded = undefined;
    if (this.source === source) this.setQuantity(this.confirmed, this.confirmedBy);
    else this.listeners.notify();
  }

  private setConfirmed(quantity: number, source: Source | undefined): void {
    this.confirmed = quantity;
    this.confirmedBy = source;
  }

  private setQuantity(quantity: number, source: Source | undefined, { isKnownToBackend = true } = {}): void {
    if (isKnownToBackend) this.quantityBeingAdded = undefined;
    const difference = quantity - this.quantity;
    this.quantity = quantity;
    this.source = source;
    this.onQuantityChange(difference, isKnownToBackend);
    this.listeners.notify();
  }
}

/** Whether an edit was made after a change, or a document was created after it. */
function isMadeAfter(source: Source, change: Source): boolean {
  return source instanceof Edit ? source.createdAt >= change.createdAt : source.reflects(change);
}
