import type { ChangeCallbacks } from '../../engine/actions/actionEvent';
import { type Listener, Listeners } from '../../engine/state/listeners';
import { Edit, type Source, type Timeline } from '../../engine/state/timeline';
import type { JsonMap } from '../../records/codecs';

export interface DocumentAmount {
  /** The amount to show. */
  readonly amount: number;
  /** The amount that the backend has stored. It differs from `amount` if the document only suggests `amount`. */
  readonly amountInCart: number;
}

/** Merges the callbacks of several changes that are sent in a single request. */
export function mergeEditsAndCallbacks(allCallbacks: readonly ChangeCallbacks[]): ChangeCallbacks {
  return {
    edits: allCallbacks.flatMap(({ edits = [] }) => edits),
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

/** A quantity, with the edit or request that has set it. */
interface SourcedQuantity {
  readonly quantity: number;
  readonly source?: Source | undefined;
}

/**
 * How many pieces of a product the shopper wants, and how many the backend has stored. All pickers, prices and texts
 * inside a "productProvider" share one `Amount`.
 */
export class Amount {
  /** The quantity on the screen. */
  private shown: SourcedQuantity;
  /** The quantity that the backend has stored, as far as the app knows. */
  private confirmed: SourcedQuantity;
  /** The quantity that a running request is putting into the cart. */
  private quantityBeingAdded: number | undefined;
  /** The shopper's latest edit that was also shown on all other pages with this product. */
  private sharedEdit: Edit | undefined;
  /** The logical time at which the quantity appeared on the screen. */
  private visibleSince = 0;
  /** Returns the amounts of all pickers, on any page, that have the same product and action as this one. */
  findAmountsElsewhere: () => readonly Amount[] = () => [];
  /** Called when the quantity changes, so that the product list can update its totals. */
  private onQuantityChange: QuantityListener = () => {};
  private readonly listeners = new Listeners();

  constructor(
    private readonly timeline: Timeline,
    { amount, amountInCart }: DocumentAmount,
  ) {
    this.shown = { quantity: amount };
    this.confirmed = { quantity: amountInCart };
  }

  readonly subscribe = (listener: Listener) => {
    if (this.listeners.isEmpty) this.visibleSince = this.timeline.currentLogicalTime;
    return this.listeners.add(listener);
  };

  get shownQuantity(): number {
    return this.shown.quantity;
  }

  /** The quantity that is in the cart, or that will be there when the running request has succeeded. */
  get quantityBeingAddedOrLastConfirmed(): number {
    return this.quantityBeingAdded ?? this.confirmed.quantity;
  }

  /**
   * The shopper's edit that set the shown quantity. The edit may have been made on another page. Undefined if the
   * quantity doesn't come from an edit.
   */
  get editThatSetShownQuantity(): Edit | undefined {
    return this.shown.source instanceof Edit ? this.shown.source : undefined;
  }

  /** Whether the shopper's latest edit still waits to be sent, because the shopper may tap again. */
  get hasPostponedEdit(): boolean {
    return this.editThatSetShownQuantity?.isPostponed === true;
  }

  /** The quantity that the shopper has set and the backend hasn't accepted yet. Null if there is no such quantity. */
  get unconfirmedQuantity(): number | null {
    const isConfirmed = this.confirmed.source === this.shown.source;
    return this.editThatSetShownQuantity?.isInputValue && !isConfirmed ? this.shown.quantity : null;
  }

  setQuantityListener(listener: QuantityListener): void {
    this.onQuantityChange = listener;
  }

  /** Sets a quantity that the backend doesn't know yet. */
  set(quantity: number): void {
    const edit = new Edit();
    edit.isInputValue = true;
    this.setShown({ quantity, source: edit }, false);
  }

  /** Called after an action has changed the page's state. Applies the new amount from that state. */
  updateFromPageState({ amount, amountInCart }: DocumentAmount): void {
    const inCart = { ...this.confirmed, quantity: amountInCart };
    if (amount !== this.shown.quantity) {
      this.confirmed = inCart;
      // A new quantity counts as an edit, so that a late response to an older request doesn't replace the quantity.
      this.setShown({ quantity: amount, source: new Edit() });
      return;
    }
    // The state now contains the same quantity as the screen. This doesn't prove that the backend has accepted the
    // quantity: if the shopper has sent the quantity, an action may have written it into the state early. In this case,
    // wait for the response.
    const isSentByShopper = this.editThatSetShownQuantity?.sentIn !== undefined;
    if (isSentByShopper) return;
    this.confirmed = inCart;
    this.listeners.notify();
  }

  /**
   * Applies the quantity from a document. If the shopper has changed the quantity since the document was requested, the
   * shopper's quantity stays on the screen. The document's quantity is then only shown if the backend refuses the
   * shopper's. `isNewAmount` is false if the previous document had the same quantity.
   */
  takeNewerAmountAndBlockOutdatedOrders(
    document: JsonMap,
    { amount, amountInCart }: DocumentAmount,
    isNewAmount: boolean,
  ): void {
    const { timeline, shown, confirmed } = this;
    // If a document only confirms the quantity that the shopper has sent, the quantity doesn't count as new.
    const onlyConfirms = amount === amountInCart && amountInCart === confirmed.quantity;
    const isNewQuantity = isNewAmount && !onlyConfirms;
    const inCart = { quantity: amountInCart, source: timeline.sourceOrCurrentlyDrawnSource(document) };
    if (timeline.mayDocumentReplaceCurrentValue(document, shown.source, isNewQuantity)) {
      this.showDocumentQuantity(amount, inCart);
      return;
    }
    const wasOutdatedBeforeEdit = amount !== shown.quantity && amount !== confirmed.quantity;
    if (wasOutdatedBeforeEdit) this.blockOrdersPlacedBeforeEdit();
    // Responses can arrive in the wrong order. So a document that is older than the confirmed quantity is ignored.
    const isNewerThanConfirmed = !confirmed.source || timeline.documentReflects(document, confirmed.source);
    if (isNewerThanConfirmed) this.confirmed = inCart;
    this.listeners.notify();
  }

  /**
   * Shows the quantity from a new document. Other pages may still show the old quantity, from the same edit or response
   * as this page. These pages are updated, too.
   */
  private showDocumentQuantity(quantity: number, inCart: SourcedQuantity): void {
    // The shopper may place an order without having noticed that the quantity has changed. Remember how long the old
    // quantity was visible, so that such an order is blocked.
    if (quantity !== this.shown.quantity) this.timeline.addOutdatedPeriodUntilNoticed(this.visibleSince);
    for (const affected of this.selfAndAmountsFromSameSource) {
      affected.confirmed = inCart;
      affected.setShown({ ...inCart, quantity });
    }
  }

  /**
   * Blocks the orders that the shopper placed while the screen showed an outdated quantity. Example: the screen shows
   * 1, but the backend already has 5. The shopper places an order, and then changes the 1 to 2. When the document with
   * the 5 arrives, the order is blocked, because the shopper saw the wrong quantity when they placed it.
   */
  private blockOrdersPlacedBeforeEdit(): void {
    const edit = this.editThatSetShownQuantity;
    if (edit) this.timeline.addOutdatedPeriod(this.visibleSince, edit.createdAt);
  }

  /** This amount, and the amounts on other pages that were set by the same edit or response. */
  private get selfAndAmountsFromSameSource(): readonly Amount[] {
    const { source } = this.shown;
    return source ? this.amountsOnAllPages.filter(({ shown }) => shown.source === source) : [this];
  }

  /**
   * Called when this amount appears on the screen again. Applies the changes that were made on other pages in the
   * meantime. `amountOnOtherPages` is the amount on those pages, and `ownDocument` is the document that contains this
   * amount.
   */
  undoRefusedEditAndTakeNewer(amountOnOtherPages: Amount, ownDocument: JsonMap): void {
    const edit = this.editThatSetShownQuantity;
    // If all pages have shown this edit, and the other pages no longer show it, the backend must have refused the edit.
    const isRefused = edit !== undefined && edit === this.sharedEdit && edit !== amountOnOtherPages.shown.source;
    if (isRefused) this.setShown(this.confirmed);

    // An amount without a `source` hasn't changed since it was read from its document. Its source is then the response
    // that contained the document.
    const ownSource = this.shown.source ?? this.timeline.sourceOrCurrentlyDrawnSource(ownDocument);
    const { shown, confirmed } = amountOnOtherPages;
    const isOutdated = ownSource && shown.source && !isMadeAfter(ownSource, shown.source);
    if (!isOutdated) return;
    this.setShown(shown);
    this.sharedEdit = this.editThatSetShownQuantity;
    // The shown quantity now comes from the other pages. If the backend has already accepted the quantity there, the
    // quantity is confirmed on this page, too.
    if (confirmed.source === shown.source) this.setConfirmed(shown);
  }

  /** Called before the shopper's quantity is sent, so that all pages with this product show the same quantity. */
  showEditedQuantityOnAllPages(): void {
    const { shown, editThatSetShownQuantity: edit } = this;
    if (!edit) return;
    for (const amount of this.amountsOnAllPages) {
      if (amount !== this) amount.setShown(shown);
      amount.sharedEdit = edit;
    }
  }

  /**
   * Returns the callbacks for a request that sends the quantity. If the backend refuses the shopper's quantity, all
   * pages show the confirmed quantity again.
   */
  createRequestCallbacks(): ChangeCallbacks {
    const sent = this.shown;
    const edit = this.editThatSetShownQuantity;
    // An edit by the shopper is shown on all pages, so the response affects all of them. Without an edit, the quantity
    // comes from this page's document, so only this page is affected. Pages may open and close before the response
    // arrives, so the affected amounts are only looked up then.
    const findAffectedAmounts = () => (edit ? this.amountsOnAllPages : [this]);
    return {
      edits: edit ? [edit] : [],
      // If the shopper has selected another quantity in the meantime, this request is outdated and isn't sent any more.
      isReplaced: () => findAffectedAmounts().some(({ shown }) => shown.quantity !== sent.quantity),
      onAccepted() {
        for (const amount of findAffectedAmounts()) amount.setConfirmed(sent);
      },
      onRefused() {
        for (const amount of findAffectedAmounts()) amount.rollBackUnlessChangedSince(sent.source);
      },
    };
  }

  /**
   * Treats the shown quantity as already in the cart, before the backend has confirmed the request. This is undone if
   * the backend refuses the request.
   */
  markAsInCart(): void {
    this.quantityBeingAdded = this.shown.quantity;
    this.set(this.shown.quantity);
  }

  /** This amount, and those of the same product on other pages. */
  private get amountsOnAllPages(): readonly Amount[] {
    return [...new Set([this, ...this.findAmountsElsewhere()])];
  }

  /** Called when the backend has accepted a quantity. */
  private setConfirmed(accepted: SourcedQuantity): void {
    this.confirmed = accepted;
    if (accepted.quantity === this.quantityBeingAdded) this.quantityBeingAdded = undefined;
    this.listeners.notify();
  }

  /** Goes back to the confirmed quantity, unless the quantity has changed again since the refused change. */
  private rollBackUnlessChangedSince(refusedChange: Source | undefined): void {
    this.quantityBeingAdded = undefined;
    if (this.shown.source === refusedChange) this.setShown(this.confirmed);
    else this.listeners.notify();
  }

  private setShown(next: SourcedQuantity, isKnownToBackend = true): void {
    if (isKnownToBackend) this.quantityBeingAdded = undefined;
    const difference = next.quantity - this.shown.quantity;
    this.shown = next;
    this.onQuantityChange(difference, isKnownToBackend);
    this.listeners.notify();
  }
}

/**
 * Whether the source of a quantity already takes `change` into account. This is true for the same edit, a later edit,
 * and a response that reflects the change.
 */
function isMadeAfter(source: Source, change: Source): boolean {
  return source instanceof Edit ? source.createdAt >= change.createdAt : source.reflects(change);
}
