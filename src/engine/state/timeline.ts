import { CauseChain } from './causeChain';

/** All pages count together, as they share states. */
let latestLogicalTime = 0;
/** The two calls to change something that the backend has answered last, on whichever page. */
let latestAnsweredChanges: readonly RoundTrip[] = [];

/** The current position in the order of all that happens in the app, to compare with `Edit.createdAt`. */
export function currentLogicalTime(): number {
  return latestLogicalTime;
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
  readonly createdAt = ++latestLogicalTime;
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
  get rootEdit(): Edit {
    return this.partOf instanceof Edit ? this.partOf.rootEdit : this;
  }

  /** The backend has not taken it, or there was no answer. */
  get hasFailed(): boolean {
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
  get canBeOverwrittenByRepeatedValue(): boolean {
    const { partOf, hasOwnCall, isInputValue, isReplaced, sentIn } = this.rootEdit;
    // Observers have calculated it from an answer, and the shopper had no part in that.
    return partOf !== undefined || hasOwnCall || ((!isInputValue || isReplaced) && sentIn?.hasFailed === false);
  }

  /** The control says something else by now, and no call was made for this: a finger has passed it on its way, say. */
  get isReplacedWithoutOwnCall(): boolean {
    return this.isReplaced && !this.hasOwnCall && !this.isSearch;
  }

  /** A call tells the backend of it, for itself or along with something else. */
  markSent(roundTrip: RoundTrip, isOwnCall: boolean): void {
    if (isOwnCall) this.isPostponed = false;
    if (isOwnCall || !this.hasOwnCall) this.sentIn = roundTrip;
    this.hasOwnCall ||= isOwnCall;
  }

  rollBack(): void {
    for (const holder of this.holders) holder.rollBack(this);
  }

  /** What was looked for with it has an answer. A refusal of what has come before is only late. */
  noteSearchResult(isRefused: boolean): void {
    if (isRefused && this.searchResult === 'found') return;
    const hasChanged = isRefused || this.searchResult === 'refused';
    this.searchResult = isRefused ? 'refused' : 'found';
    if (hasChanged) this.rollBack();
  }

  /** The shopper has the page before their eyes. */
  readonly reflects = () => true;
}

/** Observers that ask the backend because of its own answer go in a circle sooner than those that only calculate. */
const cascadeDepthOfRoundTrip = 5;

/** A call that a page has sent. Its answer may come late, and then tells how things were. */
export class RoundTrip {
  readonly createdAt = ++latestLogicalTime;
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
    this.cascadeDepth = cause?.cascadeDepth ? cause.cascadeDepth + cascadeDepthOfRoundTrip : 0;
  }

  /** It may have had to wait for earlier ones, or go with others in one `batch`. */
  markSent(batch?: symbol): void {
    this.batch = batch;
    this.sentAt = ++latestLogicalTime;
  }

  markAnswered(hasFailed: boolean, isRefused = hasFailed): void {
    this.hasFailed = hasFailed;
    this.isRefused = isRefused;
    if (this.isChange) this.answeredAt = ++latestLogicalTime;
  }

  /** The backend may have changed since it has written the answer. */
  get mayMissRecentChange(): boolean {
    return latestAnsweredChanges.some((other) => other !== this && this.sentAt < (other.answeredAt ?? 0));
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
  private unexpectedChanges: readonly { readonly visibleSince: number; readonly changedAt: number }[] = [];

  get currentLogicalTime(): number {
    return latestLogicalTime;
  }

  /** A document has come that may be drawn much later: in a tray that opens, or in a row that scrolls into view. */
  setDocumentSource(document: object, source: Source): void {
    this.sources.set(document, source);
  }

  sourceOrDrawnSource(document: object): Source | undefined {
    return this.sources.get(document) ?? this.drawnSource;
  }

  /** The page calls the backend, for a tap or by itself. What changes something tells of that and of these edits. */
  startRoundTrip(isChange: boolean, includedEdits: readonly Edit[], triggeringEdit?: Edit): RoundTrip {
    const roundTrip = new RoundTrip(isChange, triggeringEdit, this.latestAnswered);
    if (isChange) for (const edit of includedEdits) edit.markSent(roundTrip, false);
    if (isChange) triggeringEdit?.markSent(roundTrip, true);
    else if (triggeringEdit) triggeringEdit.isSearch = true;
    return roundTrip;
  }

  noteAnswer(roundTrip: RoundTrip): void {
    this.latestAnswered = roundTrip;
    if (roundTrip.isChange) latestAnsweredChanges = [roundTrip, ...latestAnsweredChanges.slice(0, 1)];
  }

  /** A control has come to say something that the shopper has not set. What stood there could be read from `visibleSince` on. */
  noteUnexpectedChange(visibleSince: number, changedAt = ++latestLogicalTime): void {
    this.unexpectedChanges = [
      ...this.unexpectedChanges.filter((other) => other.visibleSince < visibleSince || other.changedAt > changedAt),
      { visibleSince, changedAt },
    ];
  }

  /** What could be read at this time says something else by now. */
  hasChangedUnexpectedly(readAt: number): boolean {
    return this.unexpectedChanges.some(({ visibleSince, changedAt }) => visibleSince < readAt && readAt < changedAt);
  }

  /** `draw` has the page drawn with what `drawnSource` has brought. What is drawn later is as old as the page. */
  drawWithSource(source: Source | undefined, pageSource: Source | undefined, draw: () => void): void {
    this.drawnSource = source;
    draw();
    // React has drawn by then.
    queueMicrotask(() => {
      if (this.drawnSource === source) this.drawnSource = pageSource;
    });
  }

  /** Whether the document was written with this in mind. */
  documentReflects(document: object, change: Source): boolean {
    return this.sourceOrDrawnSource(document)?.reflects(change) ?? true;
  }

  /**
   * Whether a value in the document takes the place of what `currentSource` has made of it. `isNewValue`: documents have said something
   * else until now. A document that only repeats itself undoes nothing that the backend has not decided about, and neither
   * does an action of the page.
   */
  mayDocumentOverwrite(document: object, currentSource: Source | undefined, isNewValue: boolean): boolean {
    const source = this.sourceOrDrawnSource(document);
    if (!(source instanceof RoundTrip)) return isNewValue;
    if (!currentSource) return true;
    return (
      source.reflects(currentSource) &&
      (isNewValue || currentSource instanceof RoundTrip || currentSource.canBeOverwrittenByRepeatedValue)
    );
  }
}
