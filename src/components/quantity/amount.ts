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
 * Merges the callbacks of several changes that one tap on a button sends in a single request. If there is no response,
 * the request counts as refused and isn't repeated, because the shopper can tap again.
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
  /** The shopper's last edit that was shown on all pages. */
  private sharedEdit: Edit | undefined;
  /** The logical time at which the quantity appeared on the screen. */
  private visibleSince = 0;
  /** Returns the amounts of all pickers, on any page, that have the same product and run the same action. */
  findAmountsElsewhere: () => readonly Amount[] = () => [];
  /** Called when the quantity changes, so that the product list can update its totals. */
  private onQuantityChange: QuantityListener = () => {};
  private readonly listeners = new Listeners();

  constructor(
    private readonly timeline: Timeline,
    { amount, confirmed }: DocumentAmount,
  ) {
    this.shown = { quantity: amount };
    this.confirmed = { quantity: confirmed };
  }

  readonly subscribe = (listener: Listener) => {
    if (this.listeners.isEmpty) this.visibleSince = this.timeline.currentLogicalTime;
    return this.listeners.add(listener);
  };

  get shownQuantity(): number {
    return this.shown.quantity;
  }

  get quantityBeingAddedOrLastConfirmed(): number {
    return this.quantityBeingAdded ?? this.confirmed.quantity;
  }

  /** The shopper's edit that has set the quantity, on this page or on another one. */
  get editThatSetQuantity(): Edit | undefined {
    return this.shown.source instanceof Edit ? this.shown.source : undefined;
  }

  /** The quantity that the shopper has set, or null if there is none or the backend has already accepted it. */
  get unconfirmedQuantity(): number | null {
    const isConfirmed = this.confirmed.source === this.shown.source;
    return this.editThatSetQuantity?.isInputValue && !isConfirmed ? this.shown.quantity : null;
  }

  setQuantityListener(listener: QuantityListener): void {
    this.onQuantityChange = listener;
  }

  /** Sets a quantity that the backend doesn't know yet. */
  setWithNewEdit(quantity: number): void {
    const edit = new Edit();
    edit.isInputValue = true;
    this.setShownAndNotify({ quantity, source: edit }, false);
  }

  /**
   * Applies the quantity from the page's state, which an action has changed. A new quantity counts as an edit, so that
   * the late response to an older request doesn't replace it.
   */
  adoptPageStateAmount({ amount, confirmed }: DocumentAmount): void {
    const edit = this.editThatSetQuantity;
    // Ignore the state while the shopper's latest change isn't sent yet. Example: the shopper taps "+" twice. The
    // response to the first tap sets the state to 1, although the shopper already sees 2.
    if (edit?.isPostponed) return;
    const isNewQuantity = amount !== this.shown.quantity;
    // The state may already contain the shopper's quantity although the backend hasn't accepted this quantity yet. Only
    // the response to the request confirms the quantity.
    if (edit?.sentIn && !isNewQuantity) return;
    this.confirmed = { ...this.confirmed, quantity: confirmed };
    if (isNewQuantity) this.setShownAndNotify({ quantity: amount, source: new Edit() });
    else this.listeners.notify();
  }

  /**
   * Shows the quantity from a document, unless the shopper has changed the quantity since the document was requested.
   * The document's cart quantity is stored even then, because it is shown if the backend refuses the shopper's
   * quantity. `isNew` is false if the previous document had the same quantity.
   */
  adoptNewerDocumentAmountAndBlockOutdatedOrders(
    document: JsonMap,
    { amount, confirmed }: DocumentAmount,
    isNew: boolean,
  ): void {
    const { timeline } = this;
    const inCart = { quantity: confirmed, source: timeline.sourceOrCurrentlyDrawnSource(document) };
    // A document that only confirms the quantity that the shopper has sent doesn't count as new.
    const onlyConfirms = amount === confirmed && confirmed === this.confirmed.quantity;
    if (timeline.mayDocumentOverwrite(document, this.shown.source, isNew && !onlyConfirms)) {
      // The shopper may be about to order the quantity that was on the screen until now.
      if (amount !== this.shown.quantity) timeline.addOutdatedPeriodUntilChangeNoticed(this.visibleSince);
      this.showHereAndOnPagesWithSameEdit(amount, inCart);
    } else {
      this.blockOrdersPressedBeforeEditIfOutdated(amount);
      this.setConfirmedIfNewer(document, inCart);
    }
  }

  /**
   * Called when a document has another quantity, but the shopper's edit stays. Example: the screen showed 1, the
   * shopper selected 2, and the document says 5. So the 1 was outdated, and orders that the shopper placed while it was
   * shown are blocked.
   */
  private blockOrdersPressedBeforeEditIfOutdated(documentQuantity: number): void {
    const { shown, confirmed, editThatSetQuantity: edit } = this;
    const wasOutdated = documentQuantity !== confirmed.quantity && documentQuantity !== shown.quantity;
    if (edit && wasOutdated) this.timeline.addOutdatedPeriod(this.visibleSince, edit.createdAt);
  }

  /**
   * Shows the quantity from a document. Other pages that show the same edit get the document's quantity, too, because
   * the document is newer than the edit.
   */
  private showHereAndOnPagesWithSameEdit(quantity: number, inCart: SourcedQuantity): void {
    const { source } = this.shown;
    const affected = source ? this.amountsOnAllPages.filter(({ shown }) => shown.source === source) : [this];
    for (const amount of affected) {
      amount.confirmed = inCart;
      amount.setShownAndNotify({ ...inCart, quantity });
    }
  }

  /** Responses can arrive in the wrong order. A document that is older than the confirmed quantity changes nothing. */
  private setConfirmedIfNewer(document: JsonMap, inCart: SourcedQuantity): void {
    const { source } = this.confirmed;
    if (!source || this.timeline.documentReflects(document, source)) this.confirmed = inCart;
    this.listeners.notify();
  }

  /**
   * Called when this amount appears on the screen again. `latest` is the amount on the other pages. If `latest` no
   * longer has this amount's edit, the backend has refused the edit, so the edit is undone here, too.
   */
  rollBackSharedEditIfMissingIn(latest: Amount): void {
    const edit = this.editThatSetQuantity;
    const wasOnAllPages = edit !== undefined && edit === this.sharedEdit;
    if (wasOnAllPages && edit !== latest.shown.source) this.rollBackUnlessChangedSince(edit);
  }

  /**
   * Applies the quantity that was last sent on another page, unless the quantity or the document of this page is newer.
   */
  adoptShownQuantityIfNewerThanOwn(other: Amount, ownDocument: JsonMap): void {
    const { shown: latest, confirmed } = other;
    const source = this.shown.source ?? this.timeline.sourceOrCurrentlyDrawnSource(ownDocument);
    const isNewer = latest.source && source && !isMadeAfter(source, latest.source);
    if (!isNewer) return;
    this.setShownAndNotify(latest);
    this.sharedEdit = this.editThatSetQuantity;
    if (confirmed.source === latest.source) this.setConfirmed(latest);
  }

  /** Called before the shopper's quantity is sent, so that all pages with this product show the same quantity. */
  showEditOnAllPages(): void {
    const { shown, editThatSetQuantity: edit } = this;
    if (!edit) return;
    for (const amount of this.amountsOnAllPages) {
      if (amount !== this) amount.setShownAndNotify(shown);
      amount.sharedEdit = edit;
    }
  }

  /**
   * Returns the callbacks for a request that sends the quantity. If the backend refuses the shopper's quantity, all
   * pages show the confirmed quantity again.
   */
  createRequestCallbacks(): ChangeCallbacks {
    const sent = this.shown;
    const edit = this.editThatSetQuantity;
    // All pages show the shopper's edit. A quantity without an edit comes from the document of this page alone. Pages
    // may open and close before the response arrives, so their amounts are only looked up at that moment.
    const findAmounts = () => (edit ? this.amountsOnAllPages : [this]);
    return {
      edits: edit ? [edit] : [],
      // The shopper may have changed the quantity on another page since the request was sent.
      isReplaced: () => findAmounts().some(({ shown }) => shown.quantity !== sent.quantity),
      onAccepted() {
        for (const amount of findAmounts()) amount.setConfirmed(sent);
      },
      onRefused() {
        for (const amount of findAmounts()) amount.rollBackUnlessChangedSince(sent.source);
      },
    };
  }

  /**
   * Called before a request puts the quantity into the cart. From now on, the quantity counts as being in the cart,
   * unless the backend refuses it.
   */
  markAsBeingAdded(): void {
    this.quantityBeingAdded = this.shown.quantity;
    this.setWithNewEdit(this.shown.quantity);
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
    if (this.shown.source === refusedChange) this.setShownAndNotify(this.confirmed);
    else this.listeners.notify();
  }

  private setShownAndNotify(next: SourcedQuantity, isKnownToBackend = true): void {
    if (isKnownToBackend) this.quantityBeingAdded = undefined;
    const difference = next.quantity - this.shown.quantity;
    this.shown = next;
    this.onQuantityChange(difference, isKnownToBackend);
    this.listeners.notify();
  }
}

/** Whether the source of a quantity, which is an edit or a document, is newer than a change. */
function isMadeAfter(source: Source, change: Source): boolean {
  return source instanceof Edit ? source.createdAt >= change.createdAt : source.reflects(change);
}
