import { delay, reactionTimeMs } from '../../platform/timeLimits';
import { CauseChain } from './causeChain';

/**
 * The app's logical clock. It advances by 1 whenever an edit is made, or a request is created, sent or answered. All
 * pages share the clock, because they share states.
 */
let latestLogicalTime = 0;
/**
 * The last two changes that the backend has answered, on any page. `mayMissRecentChange` compares a request with the
 * latest change. A request that is itself the latest change is compared with the change before.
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
 * One thing that the shopper has done, such as choosing a day. An edit can set the value of a control and change the
 * page's state. If the backend refuses the edit, all these values are rolled back together. Observers create edits,
 * too, when they recalculate something.
 */
export class Edit {
  readonly createdAt = ++latestLogicalTime;
  readonly chain: CauseChain;
  /**
   * The latest request that was made for this edit alone. Only the response to this request tells whether the backend
   * has accepted the edit.
   */
  ownCall: RoundTrip | undefined;
  /** The latest request, such as an order, that contains the value of this edit but was sent for another reason. */
  includingCall: RoundTrip | undefined;
  /**
   * Whether the edit is still waiting to be sent, or to be sent again. While it waits, no response can replace the
   * edit.
   */
  isPostponed = false;
  /** Whether the value set by this edit is held by a control (and not only by a state). */
  isInputValue = false;
  /** Whether the control that stored the value of this edit has a newer value now. */
  isReplaced = false;
  /** All inputs and states that hold a value set by this edit. */
  readonly holders = new Set<ValueHolder>();
  /** The state of the search that this edit has started. Undefined if the edit hasn't started a search. */
  private search: 'running' | 'found' | 'refused' | undefined;

  /**
   * `cause` is the latest change to the component in which the edit is made. `triggeredBy` and `cascadeDepth` are only
   * set if an observer makes the edit: `triggeredBy` is the change that started the observer, and `cascadeDepth` is the
   * number of observer runs that led to the edit.
   */
  constructor(
    cause?: Source,
    readonly triggeredBy?: Source,
    readonly cascadeDepth = 0,
  ) {
    this.chain = new CauseChain(cause?.chain);
  }

  /**
   * The edit that started the chain leading to this edit, or this edit itself if no other edit triggered it. Example:
   * the shopper changes an amount, and an observer then updates the total. The total's edit returns the amount's edit
   * here.
   */
  get firstTriggeringEditOrSelf(): Edit {
    return this.triggeredBy instanceof Edit ? this.triggeredBy.firstTriggeringEditOrSelf : this;
  }

  /**
   * Whether the edit has started a search, for example by changing a search text or a filter. Stays true even if the
   * same value is later sent with an order, too.
   */
  get hasStartedSearch(): boolean {
    return this.search !== undefined;
  }

  /** The request that has sent this edit to the backend. */
  get sentIn(): RoundTrip | undefined {
    return this.ownCall ?? this.includingCall;
  }

  /** Whether an observer has made this edit, for example to update a total. */
  get isMadeByObserver(): boolean {
    return this.cascadeDepth > 0;
  }

  /** Whether an observer has made this edit in reaction to a response, not to another edit. */
  get isCalculatedFromResponse(): boolean {
    return this.triggeredBy instanceof RoundTrip;
  }

  /** Whether the backend has refused the edit, or the request for the edit was lost. */
  get isRefusedOrLost(): boolean {
    return this.search === 'refused' || (!this.isPostponed && this.ownCall?.wasRefusedOrLost === true);
  }

  /** Whether the edit may still fail, because the backend hasn't answered yet. */
  get mayStillFail(): boolean {
    const isUnanswered = this.ownCall !== undefined && this.ownCall.result === undefined;
    return this.search === 'running' || this.isPostponed || isUnanswered;
  }

  /**
   * Whether a document that still has the old value may undo this edit. First check with `RoundTrip.reflects` that the
   * document is newer than the edit. Example: the shopper selects two seats and books them. The next page shows no
   * selected seats, just like before the edit. That is correct, so the selection must be cleared.
   */
  get canBeOverwrittenByUnchangedDocument(): boolean {
    const { isCalculatedFromResponse, ownCall, isAcceptedWithoutControlShowingIt } = this.firstTriggeringEditOrSelf;
    // A request was made just to save this edit. If a later document has the old value, the backend has rejected the
    // edit.
    const wasSentAlone = ownCall !== undefined;
    return isCalculatedFromResponse || wasSentAlone || isAcceptedWithoutControlShowingIt;
  }

  /**
   * Whether the backend has accepted an order that contains this edit, and no control shows the edit's value any more.
   * While a control still shows the value, the edit is kept, because the backend may not store the values of all
   * controls with an order.
   */
  get isAcceptedWithoutControlShowingIt(): boolean {
    const isShownByControl = this.isInputValue && !this.isReplaced;
    return this.includingCall?.result === 'accepted' && !isShownByControl;
  }

  /**
   * Whether the control got a newer value before a request was made for this edit. Example: a slider passes $5 on its
   * way to $8, so no request is made for $5.
   */
  get wasReplacedBeforeOwnRequest(): boolean {
    return this.isReplaced && !this.ownCall && !this.hasStartedSearch;
  }

  /** Called when a control stores the value of this edit. */
  linkToInputHoldingThisValue(input: ValueHolder): void {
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
   * Called when the edit starts a search or another read-only request. If a search is repeated, its earlier result is
   * kept until the new response arrives.
   */
  markFirstSearchStarted(): void {
    this.search ??= 'running';
  }

  rollBack(): void {
    for (const holder of this.holders) holder.rollBack(this);
  }

  /** Called when the backend has answered a search that was made for this edit. */
  recordSearchResult(isRefused: boolean): void {
    // If the search has succeeded before, keep that result, even if the backend refuses to repeat the search.
    if (isRefused && this.search === 'found') return;
    const wasRefused = this.search === 'refused';
    this.search = isRefused ? 'refused' : 'found';
    // `rollBack` notifies the search field. If the search was refused, the field keeps its text and marks the text as
    // wrong. If a repeated search then succeeds, the field removes the mark.
    if (isRefused || wasRefused) this.rollBack();
  }

  /**
   * Whether this edit may replace a value from another source. Always true, because the shopper saw that value when
   * making the edit.
   */
  readonly reflects = () => true;
}

/**
 * In a chain of observers that trigger each other, a request counts as this many steps. The length of a chain is
 * limited, so an endless loop that sends requests is stopped sooner than one that doesn't.
 */
const cascadeDepthOfRoundTrip = 5;

/**
 * The times at which a request was created, sent and answered. From these times, `reflects` decides which edits the
 * backend knew when it wrote the response.
 */
export class RoundTrip {
  readonly createdAt = ++latestLogicalTime;
  /**
   * Identifies the HTTP request, which may combine several calls. This is a symbol rather than a reference to the
   * calls: round trips are kept for a long time, and a reference would keep the pages of the calls in memory.
   */
  private batch: symbol | undefined;
  sentAt = this.createdAt;
  /** When the response arrived. Only set for requests that change something at the backend. */
  private answeredAt: number | undefined;
  /** How the request has ended. Undefined until there is a response. */
  result: 'accepted' | 'refused' | 'lost' | undefined;
  readonly cascadeDepth: number;
  readonly chain: CauseChain;
  /**
   * Whether the request loads a whole page. If the response may lack the shopper's latest change, the page is loaded
   * again.
   */
  isPageLoad = false;
  /**
   * When the shopper entered the search text or filter for which this request was made. A repeated search keeps the
   * time of the first one. Undefined if the request isn't a search.
   */
  searchedAt: number | undefined;
  /**
   * The time up to which this request contains the shopper's search texts and filters. Texts and filters that were
   * chosen later can't have influenced the response.
   */
  reflectsSearchesUntil = 0;

  /**
   * `cause` is the shopper's edit that led to this request. If there is none, because the page sends the request by
   * itself, the most recently answered request (`latestAnswered`) counts as the cause.
   */
  constructor(
    readonly isChange: boolean,
    cause?: Edit,
    latestAnswered?: RoundTrip,
  ) {
    this.chain = cause?.chain ?? new CauseChain(latestAnswered?.chain);
    this.cascadeDepth = cause?.cascadeDepth ? cause.cascadeDepth + cascadeDepthOfRoundTrip : 0;
  }

  /**
   * Called when the request is sent. Requests wait in a queue, so this may be long after `createdAt`. Requests that are
   * sent together have the same `batch`.
   */
  markSent(batch?: symbol): void {
    this.batch = batch;
    this.sentAt = ++latestLogicalTime;
  }

  recordResult(result: NonNullable<RoundTrip['result']>): void {
    this.result = result;
    if (this.isChange) this.answeredAt = ++latestLogicalTime;
  }

  get wasRefusedOrLost(): boolean {
    return this.result === 'refused' || this.result === 'lost';
  }

  /**
   * Whether the backend answered another change only after this request was sent. The response to this request may then
   * lack that change.
   */
  get mayMissRecentChange(): boolean {
    return latestAnsweredChanges.some((change) => change !== this && this.mayMissChange(change));
  }

  /**
   * Whether the backend had already processed `other`, an edit or another request, when it wrote this response. If not,
   * this response must not replace the values from `other`.
   */
  reflects(other: Source): boolean {
    if (other === this) return true;
    return other instanceof Edit ? this.mayResponseReplaceEdit(other) : this.supersedesResponseOf(other);
  }

  /**
   * Whether this response may replace the value of an edit. If a request was made for this edit alone, the backend must
   * have received that request before writing this response. Other requests that contained the edit are then ignored.
   */
  private mayResponseReplaceEdit(edit: Edit): boolean {
    // If the edit is still waiting to be sent, the backend can't know the edit yet.
    if (edit.isPostponed) return false;
    return edit.ownCall ? this.reflectsOrWasRefused(edit.ownCall) : this.mayReplaceEditWithoutOwnCall(edit);
  }

  /**
   * Whether this response may replace the value of an edit that no request of its own has saved. The backend may still
   * know the value, for example from an order that contained it.
   */
  private mayReplaceEditWithoutOwnCall(edit: Edit): boolean {
    // The backend doesn't store search texts and filters, even if an order contains them. So this response only
    // reflects the edit if the request that it answers contained the new search text or filter.
    if (edit.hasStartedSearch) return this.reflectsSearchesUntil >= edit.createdAt;
    // If an observer has calculated the value, check the change from which the value was calculated. Example: if the
    // response contains the new amount, it also contains the new total.
    if (edit.triggeredBy) return this.reflects(edit.triggeredBy);
    if (edit.includingCall) return this.reflectsOrWasRefused(edit.includingCall);
    // The edit was never sent, so compare when the two were created.
    return this.createdAt > edit.createdAt;
  }

  /**
   * Whether the values in this response count as newer than those in `other`. First checks searches, and calls in the
   * same HTTP request, because their send and response times don't show their order.
   */
  private supersedesResponseOf(other: RoundTrip): boolean {
    // A search can be sent again later, without new input. So compare when the shopper entered the two searches, not
    // when they were sent.
    if (this.searchedAt && other.searchedAt && this.searchedAt !== other.searchedAt)
      return this.searchedAt > other.searchedAt;
    // If both calls were sent in the same HTTP request, the backend has handled them in the order in which they were
    // created.
    if (this.batch && this.batch === other.batch) return this.createdAt > other.createdAt;
    return this.reflectsLaterBackendStateThan(other);
  }

  /**
   * Whether this response is newer than `other`, judged by when both requests were sent and answered. Usually, the
   * response to the later request is newer, even if it arrives first. Exception: a response that may lack a change,
   * such as a new product in the cart, counts as older than the response to that change.
   */
  private reflectsLaterBackendStateThan(other: RoundTrip): boolean {
    if (other.isChange) return !this.mayMissChange(other);
    // If `other` may lack the change that this request made, this response is the newer one. Page loads are compared
    // only by the time at which they were sent, because a page that may lack a change is loaded again anyway.
    if (this.isChange && !other.isPageLoad) return other.mayMissChange(this);
    return this.sentAt > other.sentAt;
  }

  /**
   * Whether this response may lack the effect of `change`. If the change was answered before this request was sent, the
   * response includes the effect. Otherwise, the backend may have handled this request first.
   */
  private mayMissChange(change: RoundTrip): boolean {
    return change.answeredAt === undefined || change.answeredAt >= this.sentAt;
  }

  /**
   * Whether this response includes the effect of `change`. Also true if the backend refused the change, because then
   * there is no effect to include.
   */
  reflectsOrWasRefused(change: RoundTrip): boolean {
    return change.result === 'refused' || this.reflects(change);
  }
}

/** A period in which the shopper saw an outdated value, in the app's logical time. */
interface OutdatedPeriod {
  /**
   * The start of the period in which the shopper may still rely on the old value: the time at which the old value
   * appeared on the screen.
   */
  readonly start: number;
  /**
   * The end of the period: the time by which the shopper has had a chance to notice the new value. Undefined until
   * then.
   */
  end: number | undefined;
}

/** Where a value comes from: an edit, or the response to a request. */
export type Source = Edit | RoundTrip;

/**
 * Decides whether a new value replaces the current one, by comparing their sources. The shopper's edit wins until the
 * backend has answered it. After that, the newest response wins, even if responses arrive late or in the wrong order.
 */
export class Timeline {
  /** The edit or response that the currently drawn document came from. */
  drawnSource: Source | undefined;
  /**
   * For each node or other part that was put into the page after the page was loaded: the edit or response that this
   * part came from.
   */
  private readonly sources = new WeakMap<object, Source>();
  private latestAnswered: RoundTrip | undefined;
  /**
   * The periods in which a control showed an outdated value. Orders that the shopper placed in such a period aren't
   * sent.
   */
  private outdatedPeriods: readonly OutdatedPeriod[] = [];

  get currentLogicalTime(): number {
    return latestLogicalTime;
  }

  /**
   * Remembers which edit or response a document came from. `drawnSource` can't tell this later: a document in a tray,
   * or in a row that the shopper hasn't scrolled to, may be drawn after `drawnSource` has changed.
   */
  setDocumentSource(document: object, source: Source): void {
    this.sources.set(document, source);
  }

  sourceOrCurrentlyDrawnSource(document: object): Source | undefined {
    return this.sources.get(document) ?? this.drawnSource;
  }

  /**
   * Creates the `RoundTrip` of a request that changes data at the backend, and links it to the edits that the request
   * contains. `trigger` is the edit for which the request is made. `includedEdits` are earlier edits that are sent
   * along.
   */
  createRoundTripForChange(includedEdits: readonly Edit[], trigger?: Edit): RoundTrip {
    const roundTrip = new RoundTrip(true, trigger, this.latestAnswered);
    for (const edit of includedEdits) edit.includingCall = roundTrip;
    trigger?.markSentInOwnCall(roundTrip);
    return roundTrip;
  }

  /** Creates the `RoundTrip` of a request that only reads data from the backend, such as a page load or a search. */
  createRoundTripForRead(editToMarkAsSearch?: Edit): RoundTrip {
    editToMarkAsSearch?.markFirstSearchStarted();
    return new RoundTrip(false, editToMarkAsSearch, this.latestAnswered);
  }

  recordAnswer(roundTrip: RoundTrip): void {
    this.latestAnswered = roundTrip;
    if (roundTrip.isChange) latestAnsweredChanges = [roundTrip, ...latestAnsweredChanges.slice(0, 1)];
  }

  /**
   * Records that the shopper saw an outdated value between two logical times. Orders that the shopper placed in this
   * period aren't sent.
   */
  addOutdatedPeriod(start: number, end: number): void {
    this.outdatedPeriods = [...this.outdatedPeriods, { start, end }];
  }

  /** Like `addOutdatedPeriod`, for an outdated value that was on the screen until now. */
  addOutdatedPeriodUntilNow(start: number): void {
    // A period doesn't include its end time. Add 1, so that an order sent at the current logical time still belongs to
    // the period.
    this.addOutdatedPeriod(start, this.currentLogicalTime + 1);
  }

  /**
   * Records that the shopper has seen an outdated value, which is being replaced now. The recorded period ends half a
   * second later, when the shopper has had time to notice the new value.
   */
  addOutdatedPeriodUntilNoticed(start: number): void {
    const period: OutdatedPeriod = { start, end: undefined };
    this.outdatedPeriods = [...this.outdatedPeriods, period];
    void delay(reactionTimeMs).then(() => {
      period.end = ++latestLogicalTime;
    });
  }

  /** Whether the shopper may have seen an outdated value at this logical time. */
  wasPageOutdatedAt(time: number): boolean {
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
   * Whether a document was requested while the edit was still on its way to the backend. If so, a new value in the
   * document may be newer than the edit. Example: the shopper orders 4 bottles. Before the response arrives, a document
   * says 6, because the number was changed on another phone. The response to the order decides which value wins.
   */
  wasRequestedWhileEditPending(document: object, edit: Source | undefined): boolean {
    const source = this.sourceOrCurrentlyDrawnSource(document);
    if (!(edit instanceof Edit && source instanceof RoundTrip)) return false;
    return source.sentAt > edit.firstTriggeringEditOrSelf.createdAt && !source.reflects(edit);
  }

  /**
   * Whether the value in `document` may replace the current value, which was set by `currentSource`. Usually, the
   * document wins if the backend already knew the current value when it created the document.
   * `hasValueChangedInDocuments` is true if earlier documents had another value.
   */
  mayDocumentReplaceCurrentValue(
    document: object,
    currentSource: Source | undefined,
    hasValueChangedInDocuments: boolean,
  ): boolean {
    const source = this.sourceOrCurrentlyDrawnSource(document);
    // If the document comes from an action instead of a response, it may be outdated. So only a changed value replaces
    // the current one.
    if (!(source instanceof RoundTrip)) return hasValueChangedInDocuments;
    // If the current value is only a default, any response may replace it.
    if (!currentSource) return true;
    // If the backend didn't know the current value when it wrote the document, the current value stays.
    if (!source.reflects(currentSource)) return false;
    if (hasValueChangedInDocuments || currentSource instanceof RoundTrip) return true;
    // The document still has the value from before the edit. This doesn't prove that the backend has refused the edit:
    // some values are sent with an order, but the backend never stores them.
    return currentSource.canBeOverwrittenByUnchangedDocument;
  }
}
