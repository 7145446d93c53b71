import type { ChangeCallbacks } from '../../engine/actions/actionEvent';
import { type Listener, Listeners } from '../../engine/state/listeners';
import { Edit, type Source, type Timeline } from '../../engine/state/timeline';
import type { JsonMap } from '../../records/codecs';

/** How many a document shows, and how many the backend has. They differ where it only suggests some. */
export interface DocumentAmount {
  readonly amount: number;
  readonly confirmed: number;
}

/** Several amounts that go to the backend as one, once. */
export function mergeCallbacksWithoutRetry(callbacksOfAll: readonly ChangeCallbacks[]): ChangeCallbacks {
  return {
    edits: callbacksOfAll.flatMap(({ edits = [] }) => edits),
    neverRetry: true,
    onAccepted() {
      for (const { onAccepted } of callbacksOfAll) onAccepted?.();
    },
    onRefused() {
      for (const { onRefused } of callbacksOfAll) onRefused?.();
    },
  };
}

/** Is told how many more there are, and whether the backend has said so. */
type QuantityListener = (difference: number, isKnownToBackend: boolean) => void;

/**
 * How many of a product the shopper wants, and how many the backend has of it. All that shows or changes the product goes
 * by this one, wherever it stands.
 */
export class Amount {
  private chosen: number;
  private confirmed: number;
  /** What the backend gets at this moment. */
  private beingAdded: number | undefined;
  /** What has last changed each of the two. */
  private source: Source | undefined;
  private confirmedBy: Source | undefined;
  /** What has last changed it for all that show the product. */
  private sharedSource: Source | undefined;
  private shownAt = 0;
  /** Those of the same product that are told to the backend in the same way, on all pages. */
  findAmountsElsewhere: () => readonly Amount[] = () => [];
  /** The list that the product stands in. */
  private onQuantityChange: QuantityListener = () => {};
  private readonly listeners = new Listeners();

  constructor(
    private readonly timeline: Timeline,
    { amount, confirmed }: DocumentAmount,
  ) {
    this.chosen = amount;
    this.confirmed = confirmed;
  }

  readonly subscribe = (listener: Listener) => {
    if (this.listeners.isEmpty) this.shownAt = this.timeline.currentLogicalTime;
    return this.listeners.add(listener);
  };

  get shownQuantity(): number {
    return this.chosen;
  }

  get confirmedOrBeingAdded(): number {
    return this.beingAdded ?? this.confirmed;
  }

  /** What the shopper has set it with, wherever that was. */
  get edit(): Edit | undefined {
    return this.source instanceof Edit ? this.source : undefined;
  }

  /** What the shopper has set, unless the backend has taken that. */
  get unconfirmed(): number | null {
    return this.edit?.isInputValue && this.confirmedBy !== this.source ? this.chosen : null;
  }

  setQuantityListener(listener: QuantityListener): void {
    this.onQuantityChange = listener;
  }

  /** The shopper wants so many. */
  setByShopper(quantity: number): void {
    const edit = new Edit();
    edit.isInputValue = true;
    this.setQuantity(quantity, edit, false);
  }

  /**
   * The page's state says so many. What has yet to be told to the backend is newer. What it is told already, and the state
   * only repeats, holds when the backend says so.
   */
  updateFromState({ amount, confirmed }: DocumentAmount): void {
    const by = this.source;
    if (by instanceof Edit && (by.isPostponed || (by.sentIn && amount === this.chosen))) return;
    this.confirmed = confirmed;
    if (amount === this.chosen) this.listeners.notify();
    else this.setQuantity(amount, new Edit());
  }

  /** A document of the page says so many. `isNew`: it has said something else until now. */
  updateFromDocument(document: JsonMap, { amount, confirmed }: DocumentAmount, isNew: boolean): void {
    const { timeline } = this;
    // What the shopper has told the backend themselves is no news to them.
    const isNews = isNew && !(confirmed === this.confirmed && amount === confirmed);
    const holds = timeline.mayDocumentOverwrite(document, this.source, isNews);
    const source = timeline.sourceOrDrawnSource(document);
    const isNewest = holds || !this.confirmedBy || timeline.documentReflects(document, this.confirmedBy);
    // What takes the place of a change does so wherever that is shown.
    const { source: changedBy } = this;
    if (amount !== this.chosen && (holds || amount !== this.confirmed))
      timeline.noteUnexpectedChange(this.shownAt, holds ? undefined : this.edit?.createdAt);
    const alike =
      holds && changedBy ? [...this.amountsOnAllPages].filter((other) => other.source === changedBy) : [this];
    for (const each of alike) {
      if (isNewest) {
        each.confirmed = confirmed;
        each.confirmedBy = source;
      }
      if (holds) each.setQuantity(amount, source);
      else each.listeners.notify();
    }
  }

  /** Another page has told the backend so many. That holds here, too, unless this one is newer or its document knew of it. */
  adoptFromOtherPageIfNewer({ chosen, source: by, confirmedBy }: Amount, document: JsonMap): void {
    // What all had has come to nothing while this one was off the screen.
    if (this.edit && this.edit === this.sharedSource && this.edit !== by) this.rollBack(this.edit);
    const last = this.source ?? this.timeline.sourceOrDrawnSource(document);
    if (!by || !last || (last instanceof Edit ? last.createdAt >= by.createdAt : last.reflects(by))) return;
    this.setQuantity(chosen, by);
    this.sharedSource = by;
    if (confirmedBy === by) this.confirm(chosen, by);
  }

  /** For whoever tells the backend what is shown. All pages show it from then on, and none if it is refused. */
  callbacks(): ChangeCallbacks {
    const { chosen, source } = this;
    const isSet = source instanceof Edit;
    const concerned = () => (isSet ? [...this.amountsOnAllPages] : [this]);
    for (const each of concerned()) {
      if (each !== this) each.setQuantity(chosen, source);
      each.sharedSource = source;
    }
    return {
      edits: isSet ? [source] : [],
      // Maybe on another page, when this one has been left.
      isReplaced: () => concerned().some((other) => other.chosen !== chosen),
      onAccepted: () => {
        for (const each of concerned()) each.confirm(chosen, source);
      },
      onRefused: () => {
        for (const each of concerned()) each.rollBack(source);
      },
    };
  }

  /** The same for a shopper who puts it into the cart: there it is from now on, unless it is refused. */
  callbacksForAdding(): ChangeCallbacks {
    this.beingAdded = this.chosen;
    this.setByShopper(this.chosen);
    return this.callbacks();
  }

  /** This one, and those of the same product on other pages. */
  private get amountsOnAllPages(): ReadonlySet<Amount> {
    return new Set([this, ...this.findAmountsElsewhere()]);
  }

  /** The backend has so many, since it was told what has been done by then. */
  private confirm(quantity: number, by: Source | undefined): void {
    this.confirmed = quantity;
    this.confirmedBy = by;
    if (quantity === this.beingAdded) this.beingAdded = undefined;
    this.listeners.notify();
  }

  private rollBack(by: Source | undefined): void {
    this.beingAdded = undefined;
    if (this.source === by) this.setQuantity(this.confirmed, this.confirmedBy);
    else this.listeners.notify();
  }

  private setQuantity(quantity: number, by: Source | undefined, isKnownToBackend = true): void {
    if (isKnownToBackend) this.beingAdded = undefined;
    const more = quantity - this.chosen;
    this.chosen = quantity;
    this.source = by;
    this.onQuantityChange(more, isKnownToBackend);
    this.listeners.notify();
  }
}
