import type { Message } from '../../engine/actions/unsentChanges';
import { type Listener, Listeners } from '../../engine/state/listeners';
import { Deed, type Moment, type Timeline } from '../../engine/state/timeline';
import type { JsonMap } from '../../records/kinds';

/** How many a document shows, and how many the backend has. They differ where it only suggests some. */
export interface Told {
  readonly amount: number;
  readonly known: number;
}

/** What is told to the backend, but not yet how. */
export type Telling = Omit<Message, 'run'>;

/** Several amounts that go to the backend as one, once. */
export function together(tellings: readonly Telling[]): Telling {
  return {
    deeds: tellings.flatMap(({ deeds = [] }) => deeds),
    isOnce: true,
    onArrived() {
      for (const { onArrived } of tellings) onArrived?.();
    },
    onRefused() {
      for (const { onRefused } of tellings) onRefused?.();
    },
  };
}

/** Is told how many more there are, and whether the backend has said so. */
type Count = (more: number, isTold: boolean) => void;

/**
 * How many of a product the shopper wants, and how many the backend has of it. All that shows or changes the product goes
 * by this one, wherever it stands.
 */
export class Amount {
  private wanted: number;
  private there: number;
  /** What the backend gets at this moment. */
  private promised: number | undefined;
  /** What has last changed each of the two. */
  private changedBy: Moment | undefined;
  private toldBy: Moment | undefined;
  /** The list that the product stands in. */
  private count: Count = () => {};
  private readonly listeners = new Listeners();

  constructor(
    private readonly timeline: Timeline,
    { amount, known }: Told,
  ) {
    this.wanted = amount;
    this.there = known;
  }

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  get shown(): number {
    return this.wanted;
  }

  get known(): number {
    return this.promised ?? this.there;
  }

  countFor(list: Count): void {
    this.count = list;
  }

  /** The shopper wants so many. */
  set(quantity: number): void {
    this.put(quantity, new Deed(), false);
  }

  /** The page's state says so many. What has yet to be told to the backend is newer. */
  follow({ amount, known }: Told): void {
    if (this.changedBy instanceof Deed && this.changedBy.isWaiting) return;
    this.there = known;
    this.put(amount, new Deed());
  }

  /** A document of the page says so many. `isNew`: it has said something else until now. */
  hear(document: JsonMap, { amount, known }: Told, isNew: boolean): void {
    const { timeline } = this;
    // What the shopper has told the backend themselves is no news to them.
    const isNews = isNew && !(known === this.there && amount === known);
    const holds = timeline.holds(document, this.changedBy, isNews);
    const source = timeline.sourceOf(document);
    if (holds || !this.toldBy || timeline.knows(document, this.toldBy)) {
      this.there = known;
      this.toldBy = source;
    }
    if (holds) this.put(amount, source);
    else this.listeners.tell();
  }

  /** For whoever tells the backend what is shown. If that is refused, nobody goes on seeing it. */
  telling(): Telling {
    const { wanted, changedBy } = this;
    return {
      deeds: changedBy instanceof Deed ? [changedBy] : [],
      isOver: () => this.wanted !== wanted,
      onArrived: () => this.agree(wanted, changedBy),
      onRefused: () => this.goBack(changedBy),
    };
  }

  /** The same for a shopper who puts it into the cart: there it is from now on, unless it is refused. */
  promising(): Telling {
    this.promised = this.wanted;
    this.set(this.wanted);
    return this.telling();
  }

  /** The backend has so many, since it was told what has been done by then. */
  private agree(quantity: number, by: Moment | undefined): void {
    this.there = quantity;
    this.toldBy = by;
    if (quantity === this.promised) this.promised = undefined;
    this.listeners.tell();
  }

  private goBack(by: Moment | undefined): void {
    this.promised = undefined;
    if (this.changedBy === by) this.put(this.there, this.toldBy);
    else this.listeners.tell();
  }

  private put(quantity: number, by: Moment | undefined, isTold = true): void {
    if (isTold) this.promised = undefined;
    const more = quantity - this.wanted;
    this.wanted = quantity;
    this.changedBy = by;
    this.count(more, isTold);
    this.listeners.tell();
  }
}
