import type { Telling } from '../../engine/actions/event';
import { type Listener, Listeners } from '../../engine/state/listeners';
import { Deed, type Moment, type Timeline } from '../../engine/state/timeline';
import type { JsonMap } from '../../records/kinds';

/** How many a document shows, and how many the backend has. They differ where it only suggests some. */
export interface Told {
  readonly amount: number;
  readonly known: number;
}

/** Several amounts that go to the backend as one, once. */
export function asOne(tellings: readonly Telling[]): Telling {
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
  /** What has last changed it for all that show the product. */
  private sharedBy: Moment | undefined;
  private shownAt = 0;
  /** Those of the same product that are told to the backend in the same way, on all pages. */
  others: () => readonly Amount[] = () => [];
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

  readonly subscribe = (listener: Listener) => {
    if (this.listeners.areNone) this.shownAt = this.timeline.now;
    return this.listeners.add(listener);
  };

  get shown(): number {
    return this.wanted;
  }

  get known(): number {
    return this.promised ?? this.there;
  }

  /** What the shopper has set it with, wherever that was. */
  get deed(): Deed | undefined {
    return this.changedBy instanceof Deed ? this.changedBy : undefined;
  }

  /** What the shopper has set, unless the backend has taken that. */
  get unheard(): number | null {
    return this.deed?.isChoice && this.toldBy !== this.changedBy ? this.wanted : null;
  }

  countFor(list: Count): void {
    this.count = list;
  }

  /** The shopper wants so many. */
  set(quantity: number): void {
    const deed = new Deed();
    deed.isChoice = true;
    this.put(quantity, deed, false);
  }

  /**
   * The page's state says so many. What has yet to be told to the backend is newer. What it is told already, and the state
   * only repeats, holds when the backend says so.
   */
  follow({ amount, known }: Told): void {
    const by = this.changedBy;
    if (by instanceof Deed && (by.isPutOff || (by.toldBy && amount === this.wanted))) return;
    this.there = known;
    if (amount === this.wanted) this.listeners.notify();
    else this.put(amount, new Deed());
  }

  /** A document of the page says so many. `isNew`: it has said something else until now. */
  hear(document: JsonMap, { amount, known }: Told, isNew: boolean): void {
    const { timeline } = this;
    // What the shopper has told the backend themselves is no news to them.
    const isNews = isNew && !(known === this.there && amount === known);
    const holds = timeline.holds(document, this.changedBy, isNews);
    const source = timeline.sourceOf(document);
    const isNewest = holds || !this.toldBy || timeline.knows(document, this.toldBy);
    // What takes the place of a change does so wherever that is shown.
    const { changedBy } = this;
    if (amount !== this.wanted && (holds || amount !== this.there))
      timeline.surprise(this.shownAt, holds ? undefined : this.deed?.at);
    const alike = holds && changedBy ? [...this.all].filter((other) => other.changedBy === changedBy) : [this];
    for (const each of alike) {
      if (isNewest) {
        each.there = known;
        each.toldBy = source;
      }
      if (holds) each.put(amount, source);
      else each.listeners.notify();
    }
  }

  /** Another page has told the backend so many. That holds here, too, unless this one is newer or its document knew of it. */
  catchUp({ wanted, changedBy: by, toldBy }: Amount, document: JsonMap): void {
    // What all had has come to nothing while this one was off the screen.
    if (this.deed && this.deed === this.sharedBy && this.deed !== by) this.takeBack(this.deed);
    const last = this.changedBy ?? this.timeline.sourceOf(document);
    if (!by || !last || (last instanceof Deed ? last.at >= by.at : last.knows(by))) return;
    this.put(wanted, by);
    this.sharedBy = by;
    if (toldBy === by) this.agree(wanted, by);
  }

  /** For whoever tells the backend what is shown. All pages show it from then on, and none if it is refused. */
  telling(): Telling {
    const { wanted, changedBy } = this;
    const isSet = changedBy instanceof Deed;
    const concerned = () => (isSet ? [...this.all] : [this]);
    for (const each of concerned()) {
      if (each !== this) each.put(wanted, changedBy);
      each.sharedBy = changedBy;
    }
    return {
      deeds: isSet ? [changedBy] : [],
      // Maybe on another page, when this one has been left.
      isOver: () => concerned().some((other) => other.wanted !== wanted),
      onArrived: () => {
        for (const each of concerned()) each.agree(wanted, changedBy);
      },
      onRefused: () => {
        for (const each of concerned()) each.takeBack(changedBy);
      },
    };
  }

  /** The same for a shopper who puts it into the cart: there it is from now on, unless it is refused. */
  promising(): Telling {
    this.promised = this.wanted;
    this.set(this.wanted);
    return this.telling();
  }

  /** This one, and those of the same product on other pages. */
  private get all(): ReadonlySet<Amount> {
    return new Set([this, ...this.others()]);
  }

  /** The backend has so many, since it was told what has been done by then. */
  private agree(quantity: number, by: Moment | undefined): void {
    this.there = quantity;
    this.toldBy = by;
    if (quantity === this.promised) this.promised = undefined;
    this.listeners.notify();
  }

  private takeBack(by: Moment | undefined): void {
    this.promised = undefined;
    if (this.changedBy === by) this.put(this.there, this.toldBy);
    else this.listeners.notify();
  }

  private put(quantity: number, by: Moment | undefined, isTold = true): void {
    if (isTold) this.promised = undefined;
    const more = quantity - this.wanted;
    this.wanted = quantity;
    this.changedBy = by;
    this.count(more, isTold);
    this.listeners.notify();
  }
}
