import { delay, reactionTimeMs } from '../../platform/timeLimits';
import { CauseChain } from './causeChain';

/**
 * The app's logical clock. It counts events: an edit is made, or a request is created, sent or answered. All pages
 * share the clock, because they share states.
 */
let latestLogicalTime = 0;
/**
 * The last two changes that the backend has answered, on any page. `mayMissRecentChange` compares a request with the
 * latest change. If the request is the latest change itself, it is compared with the change before.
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
   * `cause` is the previous change to the same component. `triggeredBy` and `cascadeDepth` are only set if an observer
   * makes this edit: `triggeredBy` is the change that started the observer, and `cascadeDepth` is the number of
   * observer runs in the chain that led to this edit.
   */
  constructor(
    cause?: Source,
    readonly triggeredBy?: Source,
    readonly cascadeDepth = 0,
  ) {
    this.chain = new CauseChain(cause?.chain);
  }

  /**
   * The shopper's edit that triggered this edit, directly or through other edits. If no edit triggered it, this is the
   * edit itself. Example: the shopper changes an amount, and an observer then updates the total. The original edit of
   * the total is the change of the amount.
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

  /** Whether the backend has refused the edit, or the request for it got lost. */
  get hasFailed(): boolean {
    return this.search === 'refused' || (!this.isPostponed && this.ownCall?.wasRefusedOrLost === true);
  }

  /** Whether the edit may still fail, because it has no response yet. */
  get mayStillFail(): boolean {
    const isUnanswered = this.ownCall !== undefined && this.ownCall.result === undefined;
    return this.search === 'running' || this.isPostponed || isUnanswered;
  }

  /**
   * Whether a document that repeats the old value may undo this edit. The document must be newer than the edit, which
   * `RoundTrip.reflects` tells. Example: the shopper selects two seats and books them. The next page shows no selected
   * seats, just like before the edit. That is correct, so the selection must be cleared.
   */
  get canBeOverwrittenByUnchangedDocument(): boolean {
    const firstEdit = this.firstTriggeringEditOrSelf;
    // An observer has calculated the value from a response, so the shopper hasn't chosen it.
    const wasTriggeredByResponse = firstEdit.triggeredBy !== undefined;
    if (wasTriggeredByResponse) return true;
    // A request was made just to save this edit. If a document still has the old value after that, the backend has
    // rejected the edit.
    if (firstEdit.ownCall) return true;
    // The edit was only sent together with an order. An accepted order doesn't prove that the backend has stored the
    // value of every control, so a value that a control still shows stays.
    const isShownByControl = firstEdit.isInputValue && !firstEdit.isReplaced;
    return !isShownByControl && firstEdit.includingCall?.result === 'accepted';
  }

  /**
   * Whether the control got a newer value before a request was made for this edit. Example: a slider passes $5 on its
   * way to $8.
   */
  get isReplacedWithoutOwnCall(): boolean {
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
   * Called when the edit starts a search or another read-only request. If the search is a repetition, `search` keeps
   * the earlier result until the new response arrives.
   */
  markSearchStarted(): void {
    this.search ??= 'running';
  }

  rollBack(): void {
    for (const holder of this.holders) holder.rollBack(this);
  }

  /** Called when the backend has answered a search that was made for this edit. */
  recordSearchResult(isRefused: boolean): void {
    // The search has succeeded before, and only its repetition was refused.
    if (isRefused && this.search === 'found') return;
    const wasRefused = this.search === 'refused';
    this.search = isRefused ? 'refused' : 'found';
    // `rollBack` notifies the search field. When a search is refused, the field keeps its text and marks it as wrong.
    // When the search succeeds later, the field must be notified again, so that it removes the mark.
    if (isRefused || wasRefused) this.rollBack();
  }

  /** Always true: the shopper saw the current value when making the edit, so the edit may replace it. */
  readonly reflects = () => true;
}

/**
 * Observers can trigger each other in an endless loop, so the number of steps in such a chain is limited. A request
 * counts as this many steps, so that a loop that sends requests is stopped early.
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
  /** Whether the request loads a whole page. If the response may miss a change, the page is loaded again. */
  isPageLoad = false;
  /**
   * When the shopper started the search for which this request was made. A repeated request keeps the time of the
   * first.
   */
  searchedAt: number | undefined;
  /**
   * This request contains every search text and filter that the shopper had chosen by this time, so its response
   * reflects them.
   */
  reflectsSearchesUntil = 0;

  /**
   * `cause` is the shopper's edit that led to this request. If the page sends the request by itself, the most recently
   * answered request, `latestAnswered`, counts as the cause.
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
   * Called when the request is sent. That may be long after it was created, because requests wait in the queue.
   * Requests that are sent together have the same `batch`.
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
   * Whether the backend answered another change after this request was sent. The response to this request may then lack
   * that change.
   */
  get mayMissRecentChange(): boolean {
    return latestAnsweredChanges.some((change) => change !== this && this.mayMissChange(change));
  }

  /**
   * Whether the backend had already processed `other` when it wrote this response. `other` is an edit or another
   * response. Only then may this response replace the values from `other`.
   */
  reflects(other: Source): boolean {
    if (other === this) return true;
    return other instanceof Edit ? this.mayResponseReplaceEdit(other) : this.supersedesResponseOf(other);
  }

  /**
   * Whether the backend knew the edit when it wrote this response. That depends on how the edit is sent: with a request
   * of its own, with a search, with an order, or not at all.
   */
  private mayResponseReplaceEdit(edit: Edit): boolean {
    // The edit still has to be sent.
    if (edit.isPostponed) return false;
    if (edit.ownCall) return this.reflectsOrWasRefused(edit.ownCall);
    // The backend doesn't store search texts and filters, so each request has to contain them.
    if (edit.hasStartedSearch) return this.reflectsSearchesUntil >= edit.createdAt;
    // An observer calculated this value, such as a total, from an earlier change. A response that reflects the earlier
    // change also reflects this value.
    if (edit.triggeredBy) return this.reflects(edit.triggeredBy);
    if (edit.includingCall) return this.reflectsOrWasRefused(edit.includingCall);
    // The edit was never sent, so no response can contain its value. Any later response may replace the value.
    return this.createdAt > edit.createdAt;
  }

  /**
   * Whether the values in this response count as newer than those in the other one. Usually, the response to the
   * request that was sent later is newer, even if it arrives first. But a response that may lack a change, such as a
   * new product in the cart, is older than the response to that change.
   */
  private supersedesResponseOf(other: RoundTrip): boolean {
    // A repeated search is sent later, but it is only as new as the text that the shopper has searched for.
    if (this.searchedAt && other.searchedAt && this.searchedAt !== other.searchedAt)
      return this.searchedAt > other.searchedAt;
    // The backend handles calls of the same HTTP request in the order in which they were created.
    if (this.batch && this.batch === other.batch) return this.createdAt > other.createdAt;
    if (other.isChange) return !this.mayMissChange(other);
    // A page that may lack this change is loaded again anyway, and its values are kept until then.
    if (this.isChange && !other.isPageLoad) return other.mayMissChange(this);
    return this.sentAt > other.sentAt;
  }

  /**
   * Whether a change may be missing from this response. It can't be if it was answered before this request was sent.
   * Otherwise, the backend may have handled this request before the change.
   */
  private mayMissChange(change: RoundTrip): boolean {
    return change.answeredAt === undefined || change.answeredAt >= this.sentAt;
  }

  /**
   * Whether this response contains the result of a change. If the backend has refused the change, there is no result
   * that could be missing, so this is true as well.
   */
  reflectsOrWasRefused(change: RoundTrip): boolean {
    return change.result === 'refused' || this.reflects(change);
  }
}

/** A period in which the shopper saw an outdated value, in the app's logical time. */
interface OutdatedPeriod {
  /** When the old value appeared on the screen. */
  readonly start: number;
  /**
   * The time at which the new value had been on the screen long enough for the shopper to notice it. Undefined until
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
  /** The source of the document that is being drawn. */
  drawnSource: Source | undefined;
  /**
   * For each part of the page that has changed since the page was loaded, such as a replaced node: the edit or response
   * from which the part comes.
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

  recordAnswer(roundTrip: RoundTrip): void {
    this.latestAnswered = roundTrip;
    if (roundTrip.isChange) latestAnsweredChanges = [roundTrip, ...latestAnsweredChanges.slice(0, 1)];
  }

  /**
   * Called when the app finds out that the shopper saw an outdated value between `start` and `knownEnd`. Orders that
   * were pressed in this period aren't sent. Without a `knownEnd`, the value is being replaced now. The period then
   * lasts for another half second, until the shopper has had time to notice the new value.
   */
  addOutdatedPeriodUntilNoticed(start: number, knownEnd?: number): void {
    const period: OutdatedPeriod = { start, end: knownEnd };
    this.outdatedPeriods = [...this.outdatedPeriods, period];
    if (knownEnd !== undefined) return;
    void delay(reactionTimeMs).then(() => {
      period.end = ++latestLogicalTime;
    });
  }

  /** Whether the shopper may have seen an outdated value at this time. */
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
   * Whether a document was requested while the edit was still on its way to the backend. A new value in the document
   * may then be newer than the edit. Example: an order with size 4 is on its way, and the document says 6, which was
   * chosen on another phone. The response to the order decides which value wins.
   */
  wasRequestedWhileEditPending(document: object, edit: Source | undefined): boolean {
    const source = this.sourceOrCurrentlyDrawnSource(document);
    if (!(edit instanceof Edit && source instanceof RoundTrip)) return false;
    return source.sentAt > edit.firstTriggeringEditOrSelf.createdAt && !source.reflects(edit);
  }

  /**
   * Whether a value in a document may replace the current value, which `currentSource` has set. Usually, it may if the
   * backend already knew the current value when it wrote the document. `hasValueChangedInDocuments` tells whether the
   * value differs from that in earlier documents.
   */
  mayDocumentReplaceCurrentValue(
    document: object,
    currentSource: Source | undefined,
    hasValueChangedInDocuments: boolean,
  ): boolean {
    const source = this.sourceOrCurrentlyDrawnSource(document);
    // If the node comes from an action and not from a response, it may be older than the latest response. So an
    // unchanged value in it doesn't prove that the backend still has this value.
    if (!(source instanceof RoundTrip)) return hasValueChangedInDocuments;
    // The current value is only a default.
    if (!currentSource) return true;
    // The backend didn't know the current value yet when it wrote the document.
    if (!source.reflects(currentSource)) return false;
    if (hasValueChangedInDocuments || currentSource instanceof RoundTrip) return true;
    // The document still has the value from before the edit. That doesn't always mean that the backend has refused the
    // edit, because the backend doesn't store every value that an order contains.
    return currentSource.canBeOverwrittenByUnchangedDocument;
  }
}
