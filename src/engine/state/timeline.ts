import { CauseChain } from './causeChain';

/** All pages count together, as they share states. */
let latestTime = 0;
/** The two calls to change something that the backend has answered last, on whichever page. */
let latestChanges: readonly RoundTrip[] = [];

/** The current position in the order of all that happens in the app, to compare with `Edit.createdAt`. */
export function positionNow(): number {
  return latestTime;
}

/** Something that holds what an edit has set. */
export interface ValueHolder {
  /** The edit counts as never done: what was there before holds again. */
  rollBack(edit: Edit): void;
}

/**
 * Something that the shopper has done on a page, or that its observers have done because of another change. All that was set
 * with it stays or goes back together, wherever it is held.
 */
export class Edit {
  readonly createdAt = ++latestTime;
  readonly chain: CauseChain;
  /** The latest call that has told the backend of it. */
  sentIn: RoundTrip | undefined;
  /** There was a call for it alone, so the backend has made up its mind about it. Others only take it along. */
  hasOwnCall = false;
  /** It is going to be told. No answer can know of it before. */
  isPostponed = false;
  /** The shopper has looked for something with it. That stays theirs, whatever other calls take it along. */
  isSearch = false;
  /** A control holds what was set with it. */
  isInputValue = false;
  /** That control says something else by now. */
  isReplaced = false;
  /** All that holds something that was set with it. */
  readonly holders = new Set<ValueHolder>();
  /** What was looked for with it has come at some time, or was last refused. */
  private searchResult: 'found' | 'refused' | undefined;

  /**
   * So many runs of observers in a row have led to it: none to what the shopper does. `cause` has brought what it happened
   * on. What observers have done of an edit is a part of that, their `partOf`.
   */
  constructor(
    readonly cascadeDepth = 0,
    cause?: Source,
    readonly partOf?: Source,
  ) {
    this.chain = new CauseChain(cause?.chain);
  }

  /** What observers have done is a part of what the shopper did. */
  get userEdit(): Edit {
    return this.partOf instanceof Edit ? this.partOf.userEdit : this;
  }

  /** The backend has not taken it, or there was no answer. */
  get isRefused(): boolean {
    return this.searchResult === 'refused' || (this.hasOwnCall && !this.isPostponed && this.sentIn?.hasFailed === true);
  }

  /** Its call may still fail. */
  get isPending(): boolean {
    const isSought = this.isSearch && !this.searchResult;
    return isSought || this.isPostponed || (this.hasOwnCall && this.sentIn?.hasFailed === undefined);
  }

  /**
   * The backend has made up its mind about it. Two seats that buttons have chosen, and that an order has taken along, are
   * booked by then. What a control has set stays as long as the control says so.
   */
  get canBeOverwritten(): boolean {
    const { partOf, hasOwnCall, isInputValue, isReplaced, sentIn } = this.userEdit;
    // Observers have calculated it from an answer, and the shopper had no part in that.
    return partOf !== undefined || hasOwnCall || ((!isInputValue || isReplaced) && sentIn?.hasFailed === false);
  }

  /** The control says something else by now, and no call was made for this: a finger has passed it on its way, say. */
  get isIntermediate(): boolean {
    return this.isReplaced && !this.hasOwnCall && !this.isSearch;
  }

  /** A call tells the backend of it, for itself or along with something else. */
  markSent(roundTrip: RoundTrip, isOwnCall: boolean): void {
    if (isOwnCall) this.isPostponed = false;
    if (isOwnCall || !this.hasOwnCall) this.sentIn = roundTrip;
    this.hasOwnCall ||= isOwnCall;
  }

  rollBack(): void {
    for (const setting of this.holders) setting.rollBack(this);
  }

  /** What was looked for with it has an answer. A refusal of what has come before is only late. */
  endSearch(isRefused: boolean): void {
    if (isRefused && this.searchResult === 'found') return;
    const isOther = isRefused || this.searchResult === 'refused';
    this.searchResult = isRefused ? 'refused' : 'found';
    if (isOther) this.rollBack();
  }

  /** The shopper has the page before their eyes. */
  readonly reflects = () => true;
}

/** Observers that ask the backend because of its own answer go in a circle sooner than those that only calculate. */
const roundTripDepth = 5;

/** A call that a page has sent. Its answer may come late, and then tells how things were. */
export class RoundTrip {
  readonly createdAt = ++latestTime;
  /** Identifies the HTTP request. Values keep their question for long, so it must not refer to calls, which hold their page. */
  private batch: symbol | undefined;
  private sentAt = this.createdAt;
  /** Only for one that was to change something. */
  private answeredAt: number | undefined;
  private isRefused = false;
  readonly cascadeDepth: number;
  readonly chain: CauseChain;
  /** It brings a page, which loads again when it lacks a change. All else gives way to the answer to that. */
  isPageLoad = false;
  /** Refused, or lost on the way; undefined until there is an answer. */
  hasFailed: boolean | undefined;
  /** When the shopper has looked for what it asks for, maybe once more. */
  searchedAt: number | undefined;
  /** Its answer decides about all that controls have looked for by then. */
  coversSearchesUntil = 0;

  /** `before`: the call whose answer came last, for one that the page sends by itself. */
  constructor(
    readonly isChange: boolean,
    cause?: Edit,
    before?: RoundTrip,
  ) {
    this.chain = cause?.chain ?? new CauseChain(before?.chain);
    this.cascadeDepth = cause?.cascadeDepth ? cause.cascadeDepth + roundTripDepth : 0;
  }

  /** It may have had to wait for earlier ones, or go with others in one `batch`. */
  markSent(request?: symbol): void {
    this.batch = request;
    this.sentAt = ++latestTime;
  }

  markAnswered(hasFailed: boolean, isRefused = hasFailed): void {
    this.hasFailed = hasFailed;
    this.isRefused = isRefused;
    if (this.isChange) this.answeredAt = ++latestTime;
  }

  /** The backend may have changed since it has written the answer. */
  get isOutdated(): boolean {
    return latestChanges.some((other) => other !== this && this.sentAt < (other.answeredAt ?? 0));
  }

  /** Whether its answer has been written with this in mind, so that it may take the place of what came of it. */
  reflects(other: Source): boolean {
    if (other === this) return true;
    if (other instanceof Edit) {
      if (other.isPostponed) return false;
      // What they have only looked for is known to what was asked for with it, whoever else takes it along.
      if (other.isSearch && !other.hasOwnCall) return this.coversSearchesUntil >= other.createdAt;
      // Observers run a frame later than the change that they calculate with, but their result is no newer than that.
      if (other.partOf && !other.hasOwnCall) return this.reflects(other.partOf);
      return other.sentIn ? this.isUpToDateWith(other.sentIn) : other.createdAt < this.createdAt;
    }
    // Of what they have looked for the latest counts, however often the rest is asked for again.
    if (this.searchedAt && other.searchedAt && this.searchedAt !== other.searchedAt)
      return this.searchedAt > other.searchedAt;
    if (other.batch && other.batch === this.batch) return other.createdAt < this.createdAt;
    const { isChange, sentAt, answeredAt = Number.POSITIVE_INFINITY, isPageLoad } = other;
    if (isChange) return answeredAt <= this.sentAt;
    return sentAt <= (isPageLoad ? this.sentAt : (this.answeredAt ?? this.sentAt));
  }

  /** What was refused has changed nothing. */
  isUpToDateWith(change: RoundTrip): boolean {
    return change.isRefused || this.reflects(change);
  }
}

/** What the shopper has done, or an answer has brought. */
export type Source = Edit | RoundTrip;

/**
 * The order in which things happen on a page. What the shopper did last counts, then what the newest answer says,
 * whatever comes late, twice or never. Who holds something that both may change remembers the moment that changed it last.
 */
export class Timeline {
  /** What has brought what is being drawn. */
  drawnSource: Source | undefined;
  /** What has brought the parts that came after the page. */
  private readonly sources = new WeakMap<object, Source>();
  private latestAnswered: RoundTrip | undefined;
  /** When controls have come to say something that the shopper has not set, and since when they had been on screen. */
  private unexpectedChanges: readonly { readonly since: number; readonly at: number }[] = [];

  get now(): number {
    return latestTime;
  }

  /** A document has come that may be drawn much later: in a tray that opens, or in a row that scrolls into view. */
  setSource(document: object, by: Source): void {
    this.sources.set(document, by);
  }

  sourceOf(document: object): Source | undefined {
    return this.sources.get(document) ?? this.drawnSource;
  }

  /** The page calls the backend, for a tap or by itself. What changes something tells of that and of these edits. */
  startRoundTrip(isChange: boolean, edits: readonly Edit[], tap?: Edit): RoundTrip {
    const roundTrip = new RoundTrip(isChange, tap, this.latestAnswered);
    if (isChange) for (const edit of edits) edit.markSent(roundTrip, false);
    if (isChange) tap?.markSent(roundTrip, true);
    else if (tap) tap.isSearch = true;
    return roundTrip;
  }

  noteAnswer(roundTrip: RoundTrip): void {
    this.latestAnswered = roundTrip;
    if (roundTrip.isChange) latestChanges = [roundTrip, ...latestChanges.slice(0, 1)];
  }

  /** A control has come to say something that the shopper has not set. What stood there could be read from `since` on. */
  noteUnexpectedChange(since: number, at = ++latestTime): void {
    this.unexpectedChanges = [
      ...this.unexpectedChanges.filter((other) => other.since < since || other.at > at),
      { since, at },
    ];
  }

  /** What could be read at this time says something else by now. */
  hasChangedUnexpectedly(readAt: number): boolean {
    return this.unexpectedChanges.some(({ since, at }) => since < readAt && readAt < at);
  }

  /** `notify` has the page drawn with what `drawnSource` has brought. What is drawn later is as old as the page. */
  drawFrom(source: Source | undefined, page: Source | undefined, notify: () => void): void {
    this.drawnSource = source;
    notify();
    // React has drawn by then.
    queueMicrotask(() => {
      if (this.drawnSource === source) this.drawnSource = page;
    });
  }

  /** Whether the document was written with this in mind. */
  reflects(document: object, last: Source): boolean {
    return this.sourceOf(document)?.reflects(last) ?? true;
  }

  /**
   * Whether a value in the document takes the place of what `last` has made of it. `isNew`: documents have said something
   * else until now. A document that only repeats itself undoes nothing that the backend has not decided about, and neither
   * does an action of the page.
   */
  mayOverwrite(document: object, last: Source | undefined, isNew: boolean): boolean {
    const source = this.sourceOf(document);
    if (!(source instanceof RoundTrip)) return isNew;
    if (!last) return true;
    return source.reflects(last) && (isNew || last instanceof RoundTrip || last.canBeOverwritten);
  }
}
