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
 * Merges the callbacks of several amounts that are sent with one request, after a tap on a button. If there is no
 * response, the request isn't repeated: it counts as refused, so that the shopper can tap again.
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

  get confirmedQuantityOrBeingAdded(): number {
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
    this.setShown({ quantity, source: edit }, false);
  }

  /**
   * Applies the quantity from the page's state, unless the shopper has a newer edit that wasn't sent yet. If an edit
   * was sent and the state only repeats its quantity, the edit stays unconfirmed until there is a response.
   */
  updateFromStateUnlessPending({ amount, confirmed }: DocumentAmount): void {
    const edit = this.editThatSetQuantity;
    const isSame = amount === this.shown.quantity;
    const isUnsent = edit?.isPostponed === true;
    const isRepeated = edit?.sentIn !== undefined && isSame;
    if (isUnsent || isRepeated) return;
    this.confirmed = { ...this.confirmed, quantity: confirmed };
    if (isSame) this.listeners.notify();
    else this.setShown({ quantity: amount, source: new Edit() });
  }

  /**
   * Applies the quantity of a document, unless the shopper has changed the quantity since. `isNew` says whether the
   * previous document had another quantity.
   */
  updateFromDocument(document: JsonMap, documentAmount: DocumentAmount, isNew: boolean): void {
    const { amount, confirmed } = documentAmount;
    // A document that only confirms the quantity that the shopper has sent doesn't count as new.
    const onlyConfirms = amount === confirmed && confirmed === this.confirmed.quantity;
    if (this.timeline.mayDocumentOverwrite(document, this.shown.source, isNew && !onlyConfirms))
      this.replaceWhereSameEditIsShown(document, documentAmount);
    else this.keepQuantityAndUpdateConfirmed(document, documentAmount);
  }

  private replaceWhereSameEditIsShown(document: JsonMap, { amount, confirmed }: DocumentAmount): void {
    const { source: replacedSource, quantity } = this.shown;
    // An order that the shopper pressed while the screen showed the old quantity isn't sent, because they may not want
    // the new one.
    if (amount !== quantity) this.timeline.blockOrdersUntilChangeNoticed(this.visibleSince);
    // If the document replaces an edit of the shopper, it does so on all pages that show this edit.
    const affectedAmounts = replacedSource
      ? [...this.amountsOnAllPages].filter(({ shown }) => shown.source === replacedSource)
      : [this];
    const source = this.timeline.sourceOrDrawnSource(document);
    for (const affected of affectedAmounts) {
      affected.confirmed = { quantity: confirmed, source };
      affected.setShown({ quantity: amount, source });
    }
  }

  private keepQuantityAndUpdateConfirmed(document: JsonMap, { amount, confirmed }: DocumentAmount): void {
    const { timeline, confirmed: previous } = this;
    // Before the shopper's edit, the screen showed a quantity that is outdated now. An order that was pressed then isn't
    // sent.
    if (amount !== this.shown.quantity && amount !== previous.quantity)
      timeline.blockOrdersUntilChangeNoticed(this.visibleSince, this.editThatSetQuantity?.createdAt);
    // The response to an older request can arrive later, with a quantity from before the last confirmation.
    const reflectsLastConfirmation = !previous.source || timeline.documentReflects(document, previous.source);
    if (reflectsLastConfirmation)
      this.confirmed = { quantity: confirmed, source: timeline.sourceOrDrawnSource(document) };
    this.listeners.notify();
  }

  /**
   * Called when this amount appears on the screen again. `latest` is the amount on the other pages. If the backend has
   * refused the edit of this amount in the meantime, the other pages no longer show that edit.
   */
  rollBackIfRefusedElsewhere(latest: Amount): void {
    const edit = this.editThatSetQuantity;
    const wasOnAllPages = edit !== undefined && edit === this.sharedSource;
    if (wasOnAllPages && edit !== latest.shown.source) this.rollBackUnlessChangedSince(edit);
  }

  /**
   * Applies the quantity that was last sent on another page, unless the quantity or the document of this page is newer.
   */
  adoptIfNewer(other: Amount, document: JsonMap): void {
    const { shown: latest, confirmed } = other;
    const source = this.shown.source ?? this.timeline.sourceOrDrawnSource(document);
    const isNewer = latest.source && source && !isMadeAfter(source, latest.source);
    if (!isNewer) return;
    this.setShown(latest);
    this.sharedSource = latest.source;
    if (confirmed.source === latest.source) this.confirm(latest);
  }

  /** Called before the quantity is sent, so that all pages with this product show the same quantity. */
  showOnAllPages(): void {
    const { shown } = this;
    for (const amount of this.findAmountsToUpdate(shown.source)) {
      if (amount !== this) amount.setShown(shown);
      amount.sharedSource = shown.source;
    }
  }

  /**
   * Returns the callbacks for a request that sends the quantity. If the backend refuses the quantity, all pages go back
   * to the previous one.
   */
  createRequestCallbacks(): ChangeCallbacks {
    const { shown: sent, editThatSetQuantity: edit } = this;
    // Pages may open and close before the response comes, so their amounts are only looked up then.
    const findAmounts = () => this.findAmountsToUpdate(sent.source);
    return {
      edits: edit ? [edit] : [],
      // The shopper may have changed the quantity on another page since.
      isReplaced: () => findAmounts().some(({ shown }) => shown.quantity !== sent.quantity),
      onAccepted() {
        for (const amount of findAmounts()) amount.confirm(sent);
      },
      onRefused() {
        for (const amount of findAmounts()) amount.rollBackUnlessChangedSince(sent.source);
      },
    };
  }

  /**
   * Called before a request puts the quantity into the cart. The quantity counts as being in the cart at once, unless
   * the backend refuses it.
   */
  startAddingToCart(): void {
    this.quantityBeingAdded = this.shown.quantity;
    this.setWithNewEdit(this.shown.quantity);
    this.showOnAllPages();
  }

  /** Returns the amounts that follow a sent quantity. A quantity that the shopper hasn't set stays on its own page. */
  private findAmountsToUpdate(source: Source | undefined): readonly Amount[] {
    return source instanceof Edit ? [...this.amountsOnAllPages] : [this];
  }

  /** This amount, and those of the same product on other pages. */
  private get amountsOnAllPages(): ReadonlySet<Amount> {
    return new Set([this, ...this.findAmountsElsewhere()]);
  }

  /** Called when the backend has accepted a quantity. */
  private confirm(accepted: SourcedQuantity): void {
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

/** Whether an edit was made after a change, or a document was created after it. */
function isMadeAfter(source: Source, change: Source): boolean {
  return source instanceof Edit ? source.createdAt >= change.createdAt : source.reflects(change);
}
