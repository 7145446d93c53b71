import { delay, reactionTimeMs } from '../../platform/timeLimits';
import { CauseChain } from './causeChain';

/**
 * The app's logical clock: counts edits, and requests being created, sent and answered. All pages share the clock,
 * because they share states.
 */
let latestLogicalTime = 0;
/**
 * The last two changes that the backend has answered, on any page. Two are needed: if a change is the latest itself,
 * `mayMissRecentChange` compares it with the one before.
 */
let latestAnsweredChanges: readonly RoundTrip[] = [];

/** Returns the current time of the logical clock, to compare it with `Edit.createdAt`. */
export function currentLogicalTime(): number {
  return latestLogicalTime;
}

/** Something that stores the value of an edit, such as an input or the state of a page. */
export interface ValueHolder {
  /** Called when the edit has failed. Restores the value from before the edit. */
  rollBack(edit: Edit): void;
}

/**
 * One thing that the shopper has done, such as choosing a day, with everything that changed because of it: the control,
 * the page's state, and sums calculated from them. If the backend refuses the edit, all of that is rolled back
 * together. Observers create edits, too, when they recalculate something.
 */
export class Edit {
  readonly createdAt = ++latestLogicalTime;
  readonly chain: CauseChain;
  /**
   * The latest request that was made for this edit alone. Only its response tells whether the backend has accepted the
   * edit.
   */
  ownCall: RoundTrip | undefined;
  /** The latest request that contains the value of this edit but wasn't made for the edit, such as an order. */
  includingCall: RoundTrip | undefined;
  /** Whether the edit still has to be sent, or sent again. While this is true, no response can reflect the edit. */
  isPostponed = false;
  /** Whether a control stores the value of this edit. */
  isInputValue = false;
  /** Whether the control has a newer value than this edit. */
  isReplaced = false;
  /** All inputs and states that store a value of this edit. */
  readonly holders = new Set<ValueHolder>();
  /** The state of the search that was made for this edit. Undefined if there was none. */
  private search: 'running' | 'found' | 'refused' | undefined;

  /**
   * `cause` is the earlier edit or response that last changed the component on which this edit is made. If observers
   * make this edit, `triggeredBy` is the change that triggered them, and `cascadeDepth` is the number of observer runs
   * in a row that led to this edit.
   */
  constructor(
    cause?: Source,
    readonly triggeredBy?: Source,
    readonly cascadeDepth = 0,
  ) {
    this.chain = new CauseChain(cause?.chain);
  }

  /**
   * The edit that started the chain of observer runs leading to this edit, usually an edit by the shopper. An edit that
   * wasn't triggered by another edit is its own root.
   */
  get originalEdit(): Edit {
    return this.triggeredBy instanceof Edit ? this.triggeredBy.originalEdit : this;
  }

  /**
   * Whether the edit only changes what is shown, such as a search text or a filter. This stays true even if an order
   * includes the value later.
   */
  get hasStartedSearch(): boolean {
    return this.search !== undefined;
  }

  /** The request that has sent this edit to the backend. */
  get sentIn(): RoundTrip | undefined {
    return this.ownCall ?? this.includingCall;
  }

  /** Whether the backend has refused the edit, or the request for it got lost. */
  get hasFailed(): boolean {
    return this.search === 'refused' || (!this.isPostponed && this.ownCall?.hasFailed === true);
  }

  /** Whether the edit may still fail, because it has no response yet. */
  get mayStillFail(): boolean {
    const isUnanswered = this.ownCall !== undefined && this.ownCall.result === undefined;
    return this.search === 'running' || this.isPostponed || isUnanswered;
  }

  /**
   * Whether a response that repeats the value from before this edit may undo the edit. Example: a button selects two
   * seats, and an order books them. The next page says again that no seats are selected, and this is correct.
   */
  get canBeOverwrittenByUnchangedDocumentValue(): boolean {
    const { triggeredBy, ownCall, isInputValue, isReplaced, includingCall } = this.originalEdit;
    const isCalculatedFromResponse = triggeredBy !== undefined;
    if (isCalculatedFromResponse || ownCall) return true;
    // An accepted order doesn't prove that the backend has stored the value of each control. So a value that a control
    // still shows isn't overwritten.
    const isShownByControl = isInputValue && !isReplaced;
    return !isShownByControl && includingCall?.result === 'accepted';
  }

  /**
   * Whether the control got a newer value before a request was made for this edit. Example: a slider passes $5 on its
   * way to $8.
   */
  get isReplacedWithoutOwnCall(): boolean {
    return this.isReplaced && !this.ownCall && !this.hasStartedSearch;
  }

  /** Called when a control stores the value of this edit. */
  markAsValueOfInput(input: ValueHolder): void {
    this.holders.add(input);
    this.isInputValue = true;
    this.isReplaced = false;
  }

  /** Called when a request was made for this edit alone. */
  markSentInOwnCall(roundTrip: RoundTrip): void {
    this.isPostponed = false;
    this.ownCall = roundTrip;
  }

  /**
   * Called when a search, or another request that changes nothing at the backend, is made for this edit. If an earlier
   * search was already accepted or refused, `search` keeps that result.
   */
  markSearchStarted(): void {
    this.search ??= 'running';
  }

  rollBack(): void {
    for (const holder of this.holders) holder.rollBack(this);
  }

  /** Called when the backend has answered a search that was made for this edit. */
  finishSearchOrRollBack(isRefused: boolean): void {
    // The search has succeeded before, and only its repetition was refused.
    if (isRefused && this.search === 'found') return;
    const wasRefused = this.search === 'refused';
    this.search = isRefused ? 'refused' : 'found';
    // A refused text stays in its search field, marked as wrong. If the repeated search succeeds, the field has to be
    // notified again, to remove the mark.
    if (isRefused || wasRefused) this.rollBack();
  }

  /** An edit may replace any value, because the shopper saw the current value when making the edit. */
  readonly reflects = () => true;
}

/**
 * How much a request adds to the depth of a cascade of observers. Observers that send a request because of the previous
 * response are stopped sooner than observers that only calculate.
 */
const cascadeDepthOfRoundTrip = 5;

/**
 * The times at which a request was created, sent and answered. They tell which edits the backend knew when it wrote the
 * response.
 */
export class RoundTrip {
  readonly createdAt = ++latestLogicalTime;
  /**
   * Identifies the HTTP request, which may combine several calls. A symbol, because values keep their round trip for a
   * long time: a reference to the calls would keep their pages in memory.
   */
  private batch: symbol | undefined;
  sentAt = this.createdAt;
  /** When the response came. Only set for requests that change something at the backend. */
  private answeredAt: number | undefined;
  /** How the request has ended. Undefined until there is a response. */
  result: 'accepted' | 'refused' | 'lost' | undefined;
  readonly cascadeDepth: number;
  readonly chain: CauseChain;
  /** Whether the request loads a whole page. If the response may miss a change, the page is loaded again. */
  isPageLoad = false;
  /**
   * When the shopper started the search for which this request was made. A repeated request keeps the time of the
   * first.
   */
  searchedAt: number | undefined;
  /**
   * The request contains all search texts and filters that the shopper had chosen by this time, so its response
   * reflects them.
   */
  reflectsSearchesUntil = 0;

  /**
   * `before` is the request that was answered last. It counts as the cause of a request that the page makes by itself.
   */
  constructor(
    readonly isChange: boolean,
    cause?: Edit,
    before?: RoundTrip,
  ) {
    this.chain = cause?.chain ?? new CauseChain(before?.chain);
    this.cascadeDepth = cause?.cascadeDepth ? cause.cascadeDepth + cascadeDepthOfRoundTrip : 0;
  }

  /**
   * Notes when the request is really sent, which may be later than its creation, because requests wait in the queue.
   * Requests that are sent together have the same `batch`.
   */
  markSent(batch?: symbol): void {
    this.batch = batch;
    this.sentAt = ++latestLogicalTime;
  }

  /** Notes how the request has ended. */
  recordResult(result: NonNullable<RoundTrip['result']>): void {
    this.result = result;
    if (this.isChange) this.answeredAt = ++latestLogicalTime;
  }

  get hasFailed(): boolean {
    return this.result === 'refused' || this.result === 'lost';
  }

  /**
   * Whether the backend answered another change after this request was sent. This response may then have been written
   * without that change.
   */
  get mayMissRecentChange(): boolean {
    return latestAnsweredChanges.some((other) => other !== this && !other.isAnsweredBeforeSending(this));
  }

  /**
   * Whether the backend knew the other edit or response when it wrote this response. Only then may this response
   * replace values that come from the other source.
   */
  reflects(other: Source): boolean {
    if (other === this) return true;
    return other instanceof Edit ? this.isResponseNewerThanEdit(other) : this.isResponseNewerThan(other);
  }

  /**
   * Whether the backend knew the edit when it wrote this response. An edit can reach the backend in several ways. The
   * first one that applies to the edit decides.
   */
  private isResponseNewerThanEdit(edit: Edit): boolean {
    // The backend can't know an edit that still has to be sent.
    if (edit.isPostponed) return false;
    // A request was made for this edit alone, such as for the choice of a day.
    if (edit.ownCall) return this.reflectsOrWasRefused(edit.ownCall);
    // The backend doesn't store search texts and filters. A response only reflects them if its request contained them.
    if (edit.hasStartedSearch) return this.reflectsSearchesUntil >= edit.createdAt;
    // Observers run one frame after the change that triggered them. A value that they calculate is treated as if it had
    // been set together with that change. Example: a price changes, the page is requested 5 ms later, and observers
    // calculate the sum after 16 ms. The response to the page request replaces that sum, too.
    if (edit.triggeredBy) return this.reflects(edit.triggeredBy);
    // An order contained the value, such as the comment in a text field.
    if (edit.includingCall) return this.reflectsOrWasRefused(edit.includingCall);
    // The edit was never sent, so the backend needn't know it. The response to any later request may replace its value.
    return this.createdAt > edit.createdAt;
  }

  /** Whether this response replaces the values of the other one. The response that arrives last may be older. */
  private isResponseNewerThan(other: RoundTrip): boolean {
    // Of two searches, the one that the shopper started later wins, even if the earlier search was repeated since.
    if (this.searchedAt && other.searchedAt && this.searchedAt !== other.searchedAt)
      return this.searchedAt > other.searchedAt;
    // The backend handles calls of the same HTTP request in the order in which they were created.
    if (this.batch && this.batch === other.batch) return this.createdAt > other.createdAt;
    // The other request has made a change. If this request was sent while the change was still unanswered, the backend
    // may have handled this request first. Example: "Add" is sent at 0 ms, a search at 100 ms, and the response to
    // "Add" arrives at 200 ms. This response contains the new product, but the results of the search may not.
    if (other.isChange) return other.isAnsweredBeforeSending(this);
    // This request has made a change, and the backend may have written the other response before that change. So this
    // response replaces the other's values. That doesn't apply if the other response is a whole page: a page that may
    // lack a change is loaded again, and its values stay until then.
    if (this.isChange && !other.isPageLoad) return !this.isAnsweredBeforeSending(other);
    return this.sentAt > other.sentAt;
  }

  private isAnsweredBeforeSending(later: RoundTrip): boolean {
    return this.answeredAt !== undefined && this.answeredAt < later.sentAt;
  }

  /**
   * Whether this response reflects a change. Also true if the backend has refused the change, because there is nothing
   * to reflect then.
   */
  reflectsOrWasRefused(change: RoundTrip): boolean {
    return change.result === 'refused' || this.reflects(change);
  }
}

/** A period in which the shopper saw an outdated value, in the app's logical time. */
interface OutdatedPeriod {
  /** When the old value appeared on the screen. */
  readonly start: number;
  /** The time by which the shopper can have noticed the new value. Undefined until then. */
  end?: number;
}

/** Where a value comes from: an edit, or the response to a request. */
export type Source = Edit | RoundTrip;

/**
 * Decides whether a new value replaces the current one, by comparing their sources. The shopper's edit wins until the
 * backend has answered it. After that, the newest response wins, even if responses arrive late or in the wrong order.
 */
export class Timeline {
  /** The source of the document that is being drawn. */
  drawnSource: Source | undefined;
  /**
   * For each part that arrived after the page itself, such as a replaced node: the edit or response that it comes from.
   */
  private readonly sources = new WeakMap<object, Source>();
  private latestAnswered: RoundTrip | undefined;
  /** The periods in which a control showed a value that the page has since replaced. */
  private outdatedPeriods: readonly OutdatedPeriod[] = [];

  get currentLogicalTime(): number {
    return latestLogicalTime;
  }

  /**
   * Stores the source of a document that may be drawn much later: in a tray that opens, or in a row that scrolls into
   * view.
   */
  setDocumentSource(document: object, source: Source): void {
    this.sources.set(document, source);
  }

  sourceOrCurrentlyDrawnSource(document: object): Source | undefined {
    return this.sources.get(document) ?? this.drawnSource;
  }

  /**
   * Creates the round trip of a request that changes something at the backend, and marks the edits that it sends.
   * `trigger` is the edit for which the request is made. `includedEdits` are earlier edits whose values the request
   * also contains.
   */
  createRoundTripForChange(includedEdits: readonly Edit[], trigger?: Edit): RoundTrip {
    const roundTrip = new RoundTrip(true, trigger, this.latestAnswered);
    for (const edit of includedEdits) edit.includingCall = roundTrip;
    trigger?.markSentInOwnCall(roundTrip);
    return roundTrip;
  }

  /** Creates the round trip of a request that changes nothing at the backend, such as a page load or a search. */
  createRoundTripForRead(editToMarkAsSearch?: Edit): RoundTrip {
    editToMarkAsSearch?.markSearchStarted();
    return new RoundTrip(false, editToMarkAsSearch, this.latestAnswered);
  }

  setLatestAnswer(roundTrip: RoundTrip): void {
    this.latestAnswered = roundTrip;
    if (roundTrip.isChange) latestAnsweredChanges = [roundTrip, ...latestAnsweredChanges.slice(0, 1)];
  }

  /**
   * Called when the page has replaced a value that was on the screen since `oldValueShownAt`. Orders that the shopper
   * pressed since then aren't sent, and neither are those of the next half second: until then, the shopper may not have
   * noticed the new value.
   */
  addOutdatedPeriodUntilChangeNoticed(oldValueShownAt: number): void {
    const period: OutdatedPeriod = { start: oldValueShownAt };
    this.outdatedPeriods = [...this.outdatedPeriods, period];
    void delay(reactionTimeMs).then(() => {
      period.end = ++latestLogicalTime;
    });
  }

  /**
   * Called when the shopper turns out to have seen an outdated value between `start` and `end`. Orders that were
   * pressed in that time aren't sent.
   */
  addOutdatedPeriod(start: number, end: number): void {
    this.outdatedPeriods = [...this.outdatedPeriods, { start, end }];
  }

  /** Whether the screen showed an outdated value at this time, or a new one that the shopper can't have noticed yet. */
  isInOutdatedPeriod(time: number): boolean {
    return this.outdatedPeriods.some(({ start, end = Number.POSITIVE_INFINITY }) => start < time && time < end);
  }

  /**
   * Runs `draw`, and records `source` as the origin of everything that it draws. Everything that is drawn later has the
   * origin `pageSource`.
   */
  drawWithSource(source: Source | undefined, pageSource: Source | undefined, draw: () => void): void {
    this.drawnSource = source;
    draw();
    // When the microtask runs, React has drawn the page, so `source` no longer applies.
    queueMicrotask(() => {
      if (this.drawnSource === source) this.drawnSource = pageSource;
    });
  }

  /** Whether the backend knew the change when it wrote the document. */
  documentReflects(document: object, change: Source): boolean {
    return this.sourceOrCurrentlyDrawnSource(document)?.reflects(change) ?? true;
  }

  /**
   * Whether a document was requested while the edit was still on its way to the backend. A new value in the document
   * may then be newer than the edit. Example: an order with size 4 is on its way, and the document says 6, which was
   * chosen on another phone. The response to the order decides which value wins.
   */
  wasRequestedWhileEditPending(document: object, edit: Source | undefined): boolean {
    const source = this.sourceOrCurrentlyDrawnSource(document);
    if (!(edit instanceof Edit && source instanceof RoundTrip)) return false;
    return source.sentAt > edit.originalEdit.createdAt && !source.reflects(edit);
  }

  /**
   * Whether a value in a document may replace the current value, which comes from `currentSource`. A document that only
   * repeats the value of earlier documents doesn't undo an edit that the backend has neither accepted nor refused yet.
   */
  mayDocumentOverwrite(document: object, currentSource: Source | undefined, isNewInDocuments: boolean): boolean {
    const source = this.sourceOrCurrentlyDrawnSource(document);
    // Some nodes come from an action instead of a response. If they repeat an old value, that doesn't mean that the
    // backend still has this value.
    if (!(source instanceof RoundTrip)) return isNewInDocuments;
    // The current value is only a default.
    if (!currentSource) return true;
    // The document was written before the backend knew the current value.
    if (!source.reflects(currentSource)) return false;
    // The document may still have the value from before an edit, because the backend doesn't store every value that an
    // order contains. Such a document only undoes the edit if `canBeOverwrittenByUnchangedDocumentValue` allows that.
    const isRepeatedAfterEdit = !isNewInDocuments && currentSource instanceof Edit;
    return !isRepeatedAfterEdit || currentSource.canBeOverwrittenByUnchangedDocumentValue;
  }
}
