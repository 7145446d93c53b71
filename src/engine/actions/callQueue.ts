import { delay, reactionTimeMs } from '../../platform/timeLimits';
import type { ActionCall } from './actionCall';
import type { Control } from './actionEvent';
import {
  areSeparateSearches,
  areSettingsOfSameControl,
  type Caller,
  type ExplainObstacle,
  haveDifferentQueues,
  type Obstacle,
  QueueEntry,
} from './queueEntry';
import {
  type ActionResult,
  emptyResult,
  failedResult,
  isRefused,
  isUnansweredOrUnreadable,
  isUnreached,
  type Outcome,
} from './response';
import { roles } from './roles';

/** Sends calls to the backend, or runs app actions. Returns a result for each call. */
export type Execute = (calls: readonly ActionCall[]) => Promise<readonly ActionResult[]>;
/** Texts that identify the account and the shop. A text is undefined while it isn't known. */
type SessionKeys = readonly (string | undefined)[];

/** How long an order may wait before the console tells developers what it is waiting for. */
const explainWaitAfterMs = 3000;

/**
 * The app's queue of calls. A call stays in the queue from the tap until its response is drawn. Each change waits for
 * the response to the previous change, so that the backend receives changes in the right order. Pages and searches wait
 * for changes only briefly, and are requested again if a change is missing from their response. Calls never wait for
 * later calls.
 */
export class CallQueue {
  /** Debounced changes that are still waiting for a pause, such as the amount during several taps on "+". */
  readonly unsentChanges = new Set<{ send(): void }>();
  private entries: readonly QueueEntry[] = [];
  /**
   * Calls that were sent while earlier changes had no response. These changes may be missing from the responses to the
   * calls.
   */
  private entriesMissingChanges: readonly QueueEntry[] = [];
  /**
   * Changes that failed within the last half second. The shopper can't have noticed yet that the control has changed
   * back.
   */
  private unnoticedFailures: readonly QueueEntry[] = [];
  private isAppInBackground = false;
  /** Whether `sendReadyEntries` is running. */
  private isSendingReady = false;
  /** Whether `sendReadyEntries` was called again while it was running. */
  private mustCheckAgain = false;
  /** Whether a change is being sent by `runWithoutSendingOthers`. */
  private sendsNothingElse = false;
  /** Whether `sendLostAndPostponedChanges` has sent anything in the current microtask. */
  private hasSentInThisMicrotask = false;
  /** The caller of requests that the app makes itself, without a page. They aren't sent again when they get lost. */
  private readonly callerWithoutPage: Caller = { applyAnswerAndWaitUntilDrawn: async () => {}, retry() {} };
  /**
   * How many changes the shopper has made. Pages compare this number with an earlier one to find out whether they are
   * missing any changes.
   */
  userChangeCount = 0;

  constructor(
    private readonly execute: Execute,
    private readonly report: (error: unknown) => void,
    private readonly readSessionKeys: () => SessionKeys = () => [],
    readonly explain?: ExplainObstacle,
  ) {}

  /**
   * Returns a function that tells whether account and shop are still the same as when `createSessionCheck` was called.
   */
  readonly createSessionCheck = (): (() => boolean) => {
    const initialKeys = this.readSessionKeys();
    return () => {
      const currentKeys = this.readSessionKeys();
      // A key that was unknown at first counts as unchanged, because there is nothing to compare it with.
      return initialKeys.every((key, index) => key === undefined || key === currentKeys[index]);
    };
  };

  get hasUnansweredCalls(): boolean {
    return this.entries.some(({ isAnswered }) => !isAnswered);
  }

  /** The shopper's changes that the backend has neither accepted nor refused yet. */
  get unconfirmedChanges(): readonly QueueEntry[] {
    return this.entries.filter(
      (entry) => entry.isUserChange && !entry.isLatestSuccessorSettled && entry.isSameSession(),
    );
  }

  /** Returns the calls of a page that have no response yet. */
  unansweredCallsOf(caller: Caller): readonly QueueEntry[] {
    return this.entries.filter((entry) => entry.caller === caller && !entry.isAnswered && !entry.isReplaced);
  }

  /** Returns the latest call to the same URL that is still being processed, among the calls of matching pages. */
  findLatestCallToSameUrl(call: ActionCall, isCaller: (caller?: Caller) => boolean): ActionCall | undefined {
    const callsToSameUrl = this.entries.filter((entry) => isCaller(entry.caller) && haveSameUrl(entry.call, call));
    return callsToSameUrl.findLast((entry) => !entry.isReplaced && !entry.hasNewerSearch && !entry.needsRetry)?.call;
  }

  /**
   * Called when the app goes to the background, and when it returns. The phone may end an app in the background at any
   * time, so all calls are sent at once, in order.
   */
  setAppInBackgroundAndSendReady(isInBackground: boolean): void {
    this.isAppInBackground = isInBackground;
    this.sendReadyEntries();
  }

  /**
   * Sends lost changes again, and debounced changes without waiting for their pause. Skips the lost change of
   * `nextControl`, whose newer value is about to be sent.
   */
  sendLostAndPostponedChanges(nextControl?: Control): void {
    if (this.sendsNothingElse) return;
    const lostChanges = this.lostChanges.filter(
      ({ call }) => call.control === undefined || call.control !== nextControl,
    );
    const unsentChanges = [...this.unsentChanges];
    if (lostChanges.length + unsentChanges.length > 0) this.noteSendingInThisMicrotask();
    for (const lost of lostChanges) this.retryOrCancelLost(lost);
    for (const change of unsentChanges) change.send();
  }

  private noteSendingInThisMicrotask(): void {
    this.hasSentInThisMicrotask = true;
    queueMicrotask(() => {
      this.hasSentInThisMicrotask = false;
    });
  }

  /**
   * Whether other changes were sent just now. The next action has to wait until components have rendered the effects of
   * these changes.
   */
  get hasJustSentOtherChanges(): boolean {
    // The action that sends a change doesn't wait for the other changes.
    return this.hasSentInThisMicrotask && !this.sendsNothingElse;
  }

  /** Runs a function that sends a change. Lost and debounced changes aren't sent along with it. */
  runWithoutSendingOthers(run: () => void): void {
    const sentNothingElse = this.sendsNothingElse;
    this.sendsNothingElse = true;
    run();
    this.sendsNothingElse = sentNothingElse;
  }

  /**
   * Adds a call at the end of the queue, where it stays until its response is drawn. Cancels earlier searches and unsent
   * values that the new call replaces.
   */
  addAndCancelReplaced(call: ActionCall, caller: Caller = this.callerWithoutPage): QueueEntry {
    const entry = new QueueEntry(call, this.createSessionCheck(), caller);
    this.ignoreReplacedSearches(entry);
    this.replaceOlderValues(entry);
    if (call.role === 'sessionChange') this.allowChangesOfSameTapInNewSession(call);
    // While the order waited for its page to load, the request for an amount may have been lost. The amount is sent
    // again before the order.
    if (call.role === 'order') for (const lost of this.lostChanges) this.retryOrCancelLost(lost);
    this.entries = [...this.entries, entry];
    if (entry.isUserChange) this.userChangeCount++;
    for (const failed of this.unnoticedFailures) holdBackIfBlocked(entry, failed);
    return entry;
  }

  /** Adds a call directly before `next`. Example: a reload of the page before an order that is waiting in the queue. */
  insertBefore(next: QueueEntry, call: ActionCall, caller: Caller): QueueEntry {
    const entry = new QueueEntry(call, this.createSessionCheck(), caller);
    this.entries = this.entries.toSpliced(this.entries.indexOf(next), 0, entry);
    return entry;
  }

  /** Removes a lost call. `retry` has taken its place in the queue and sends it again. */
  removeLostEntryAfterRetry(lost: QueueEntry, retry: QueueEntry): void {
    retry.isRetry = true;
    lost.successor = retry;
    this.remove(lost);
  }

  /**
   * Sends a call as soon as it no longer has to wait for others. `entry.done` resolves when everything that the response
   * asks for is done.
   */
  sendWhenReady(entry: QueueEntry): void {
    this.limitWaitForChanges(entry);
    if (entry.call.role === 'order') this.explainAfterLongWait(entry);
    if (entry.call.queue === undefined) this.markReadyAndSend([entry]);
    // When the microtask runs, the current event handler has added all its calls, so that they can be sent together.
    else queueMicrotask(() => this.markReadyAndSend(this.entries));
  }

  private markReadyAndSend(entries: readonly QueueEntry[]): void {
    for (const entry of entries) if (entry.state === 'gathered') entry.state = 'waiting';
    this.sendReadyEntries();
  }

  private explainAfterLongWait(order: QueueEntry): void {
    if (!this.explain) return;
    void delay(explainWaitAfterMs).then(() => {
      if (order.isUnsent && order.obstacle) this.explain?.(order.call.url, order.obstacle);
    });
  }

  /** Sends a call that the app makes itself, without a page. */
  async sendWithoutPage(call: ActionCall): Promise<ActionResult> {
    const entry = this.addAndCancelReplaced(call);
    this.sendWhenReady(entry);
    await entry.done;
    return entry.answer ?? failedResult;
  }

  private remove(entry: QueueEntry): void {
    this.entries = this.entries.filter((other) => other !== entry);
  }

  private entriesAheadOf(entry: QueueEntry): readonly QueueEntry[] {
    return this.entries.slice(0, this.entries.indexOf(entry));
  }

  /** The changes that got lost, and that have to be sent again. */
  private get lostChanges(): readonly QueueEntry[] {
    return this.entries.filter(({ needsRetry }) => needsRetry);
  }

  /** Marks the responses to earlier searches as outdated if the new call is a search that replaces them. */
  private ignoreReplacedSearches(newer: QueueEntry): void {
    for (const earlier of this.entries.filter((other) => isSearchReplacedBy(other, newer))) {
      // The search of another control may update another part of the page, so the nodes in the earlier response are
      // still used.
      if (earlier.call.control !== newer.call.control) earlier.hasNewerSearch = true;
      else earlier.ignoreAnswer();
    }
  }

  /**
   * Lets the new value of a control replace older ones. Unsent and lost values are cancelled, and a refused value no
   * longer holds back orders.
   */
  private replaceOlderValues(newer: QueueEntry): void {
    this.unnoticedFailures = this.unnoticedFailures.filter(({ call }) => !areSettingsOfSameControl(call, newer.call));
    // An unsent order needs the values that were set before it, so they must still be sent.
    const latestUnsentOrder = this.entries.findLastIndex((other) => other.call.role === 'order' && other.isUnsent);
    const entriesSinceOrder = this.entries.slice(latestUnsentOrder + 1);
    for (const older of entriesSinceOrder.filter((other) => isValueReplacedBy(other, newer))) {
      const wasLost = older.needsRetry;
      older.cancelInFavorOf(newer);
      // The page has already handled the loss.
      if (wasLost) this.remove(older);
      else void this.applyAnswerAndSendNext(older);
    }
  }

  /**
   * A tap that switches to another shop may also send a change. Changes are normally dropped after a switch, but this
   * one is still sent, because it belongs to the same tap.
   */
  private allowChangesOfSameTapInNewSession({ edit }: ActionCall): void {
    if (edit === undefined) return;
    for (const other of this.entries) if (other.call.edit === edit) other.isSameSession = () => true;
  }

  /**
   * Limits the time that a page or search waits for earlier changes. The limit depends on the changes: it is 5 seconds
   * for an amount, and 1 second for an order.
   */
  private limitWaitForChanges(entry: QueueEntry): void {
    if (!roles[entry.call.role].waitsForChanges) return;
    const awaitedCalls = this.entriesAheadOf(entry).filter((other) => entry.mustWaitFor(other));
    const maxWaitMs = Math.max(0, ...awaitedCalls.map(({ call }) => roles[call.role].delaysReadsMs ?? 0));
    if (maxWaitMs === 0) return;
    void delay(maxWaitMs).then(() => {
      entry.hasWaitedEnough = true;
      this.sendReadyEntries();
    });
  }

  /** Sends all calls that no longer have to wait. */
  private sendReadyEntries(): void {
    // Sending a call can lead to another call of this function. The inner call only sets `mustCheckAgain`, so that the
    // loop below checks all entries again. If the inner call sent requests itself, they could overtake the one that is
    // just being sent.
    this.mustCheckAgain = true;
    if (this.isSendingReady) return;
    this.isSendingReady = true;
    try {
      while (this.mustCheckAgain) {
        this.mustCheckAgain = false;
        for (const entry of this.entries) if (entry.state === 'waiting') this.sendBatchOrRefuse(entry);
      }
    } finally {
      this.isSendingReady = false;
    }
  }

  /** Sends a waiting call with others of its queue, or drops it if it can never be sent. Otherwise the call waits on. */
  private sendBatchOrRefuse(entry: QueueEntry): void {
    const obstacle = this.findObstacleOrReloadPage(entry);
    entry.obstacle = obstacle;
    if (!obstacle) {
      void this.sendBatch(this.collectBatchFrom(entry));
      return;
    }
    const mayBeSentLater = obstacle.result === undefined;
    if (mayBeSentLater) return;
    if (entry.call.role === 'order') this.explain?.(entry.call.url, obstacle);
    this.handleAnswers([entry], [obstacle.result]);
  }

  /**
   * Returns why a call can't be sent now, or undefined if it can. If the call is an order and its page is outdated, the
   * page is reloaded first, and the order has to wait for that. Calls of the same `batch` don't wait for each other.
   */
  private findObstacleOrReloadPage(entry: QueueEntry, batch: readonly QueueEntry[] = []): Obstacle | undefined {
    if (entry.permanentObstacle) return entry.permanentObstacle;
    const awaited = this.findCallToWaitFor(entry, batch);
    if (awaited) return { rule: 'waits', other: awaited.call };
    // If the shopper has signed out or gone to another shop since the tap, the change isn't sent.
    if (roles[entry.call.role].changeBy && !entry.isSameSession())
      return { rule: 'otherShopper', result: failedResult };
    return entry.call.role === 'order' ? this.reloadPageOrFindObstacle(entry) : undefined;
  }

  private findCallToWaitFor(entry: QueueEntry, batch: readonly QueueEntry[]): QueueEntry | undefined {
    const entriesAhead = this.entriesAheadOf(entry).filter((other) => !batch.includes(other));
    return entriesAhead.find((other) =>
      this.isAppInBackground ? entry.mustWaitInBackgroundFor(other) : entry.mustWaitFor(other),
    );
  }

  /** Asks the page whether an order may be sent. An outdated page reloads first. */
  private reloadPageOrFindObstacle(order: QueueEntry): Obstacle | undefined {
    try {
      return order.caller.reloadOrFindObstacleToOrder?.(order);
    } catch (error) {
      // An error on one page must not stop the calls of other pages.
      this.report(error);
      return { rule: 'fault', result: failedResult };
    }
  }

  /**
   * Returns the calls that can be sent together with the first one: those that follow it in its queue, have the same
   * URL and needn't wait for anything else.
   */
  private collectBatchFrom(first: QueueEntry): readonly QueueEntry[] {
    const { queue } = first.call;
    if (queue === undefined) return [first];
    const batch = [first];
    const waitingInQueue = this.entries.filter(({ call, state }) => call.queue === queue && state === 'waiting');
    for (const entry of waitingInQueue.filter((other) => other !== first)) {
      // Calls after this one can't be sent either, because they would overtake it.
      if (!haveSameUrl(entry.call, first.call) || this.findObstacleOrReloadPage(entry, batch)) break;
      batch.push(entry);
    }
    return batch;
  }

  private async sendBatch(batch: readonly QueueEntry[]): Promise<void> {
    this.markSent(batch);
    let results: readonly ActionResult[] = [];
    try {
      results = await this.execute(batch.map(({ call }) => call));
    } catch (error) {
      this.report(error);
    }
    this.handleAnswers(batch, results);
  }

  /** Marks calls as sent, and notes which earlier changes may be missing from their responses. */
  private markSent(batch: readonly QueueEntry[]): void {
    const requestId = Symbol();
    for (const entry of batch) {
      entry.state = 'sent';
      entry.roundTrip.markSent(requestId);
      entry.unansweredBefore = this.findChangesMissingInResponse(entry, batch);
      if (entry.unansweredBefore.length > 0) this.entriesMissingChanges = [...this.entriesMissingChanges, entry];
    }
  }

  /**
   * Returns the earlier changes that the backend may not know yet when it responds to a call that is being sent now.
   * Calls of the same `batch` don't count, because the backend handles them in order.
   */
  private findChangesMissingInResponse(entry: QueueEntry, batch: readonly QueueEntry[]): readonly QueueEntry[] {
    return this.entriesAheadOf(entry).filter((other) => {
      if (batch.includes(other)) return false;
      // A page or search may also be missing a change that got lost and will be sent again later.
      if (other.needsRetry) return !entry.isUserChange;
      return other.isUserChange && !other.isAnswered;
    });
  }

  /** Handles the results of calls that were sent together. A call without a result has failed. */
  private handleAnswers(entries: readonly QueueEntry[], results: readonly ActionResult[]): void {
    // All calls are marked as answered before any response is applied. Edits and requests that a response triggers then
    // count as newer than all these responses.
    for (const [index, entry] of entries.entries())
      this.storeAnswerAndNotifyControl(entry, results[index] ?? failedResult);
    // Orders are held back before `sendReadyEntries` could send them.
    for (const entry of entries) {
      if (entry.needsRetry) this.retryNowOrHoldBackOrders(entry);
      else if (entry.blocksOrdersWhenFailed && entry.answer?.outcome !== 'done') this.holdBackOrdersAfterFailure(entry);
    }
    // Failed changes are rolled back in reverse order, the latest first.
    for (const entry of entries.toReversed()) void this.applyAnswerAndSendNext(entry);
    this.sendReadyEntries();
    this.refetchResponsesMissingChanges();
  }

  private storeAnswerAndNotifyControl(entry: QueueEntry, answer: ActionResult): void {
    try {
      entry.receiveAnswerAndNotifyUnlessRetrying(answer);
    } catch (error) {
      // An error in one component must not stop the calls of others.
      this.report(error);
    }
  }

  /**
   * Lets pages repeat calls that were sent while earlier changes had no response, because the responses to these calls
   * may be missing the changes. Waits until the backend has responded to all the changes.
   */
  private refetchResponsesMissingChanges(): void {
    const readyEntries = this.entriesMissingChanges.filter((entry) => {
      const willBeSentAgain = entry.isUserChange && !entry.isLatestSuccessorSettled;
      return !willBeSentAgain && entry.unansweredBefore.every((change) => change.isLatestSuccessorSettled);
    });
    this.entriesMissingChanges = this.entriesMissingChanges.filter((entry) => !readyEntries.includes(entry));
    for (const entry of readyEntries) entry.caller.reloadOrRefetchIfStale?.(entry);
  }

  /** Lets the page apply the response to a call, removes the call from the queue, and sends calls that waited for it. */
  private async applyAnswerAndSendNext(entry: QueueEntry): Promise<void> {
    try {
      await entry.caller.applyAnswerAndWaitUntilDrawn(entry);
    } catch (error) {
      this.report(error);
    }
    // A lost change keeps its place in the queue until it is sent again. For the page, this attempt is over.
    if (!entry.needsRetry) this.remove(entry);
    entry.markDone();
    // If the response was a page, orders may have been waiting for the page to be drawn.
    this.sendReadyEntries();
  }

  /**
   * Sends a lost change again immediately if a later call in the queue needs the change. Otherwise it is sent again with
   * the shopper's next action. If it got lost a second time, orders that need it aren't sent.
   */
  private retryNowOrHoldBackOrders(lost: QueueEntry): void {
    if (!lost.isRetry && this.isNeededByLaterCall(lost)) {
      lost.caller.retry(lost);
      return;
    }
    if (lost.isRetry) this.holdBackOrdersDependingOn(lost);
    // If the queue contains a newer value of the same control, the lost value isn't sent again, because it would arrive
    // after the newer one.
    const newerValue = this.findNextValueOfSameControl(lost);
    if (newerValue) lost.cancelInFavorOf(newerValue);
  }

  private isNeededByLaterCall(lost: QueueEntry): boolean {
    // Another control, such as one in a tray, may set the same value at the same URL. The lost value must not arrive
    // after the value of the other control.
    return this.findUnsentCallsDependingOn(lost).some(
      (later) => isOrderBlockedBy(later, lost) || haveSameUrl(later.call, lost.call),
    );
  }

  /**
   * Holds back orders after an earlier change has failed. Example: the delivery day is Monday, and the shopper chooses
   * Tuesday and presses "Order". If the backend refuses Tuesday, the order isn't sent, because it would be delivered on
   * Monday.
   */
  private holdBackOrdersAfterFailure(failed: QueueEntry): void {
    this.holdBackOrdersDependingOn(failed);
    // If the response can't be read, the change may have worked. The page then reloads, and orders wait for that.
    const isRefusal = failed.answer !== undefined && isRefused(failed.answer);
    if (isRefusal && !this.findNextValueOfSameControl(failed)) this.holdBackOrdersUntilNoticed(failed);
  }

  private holdBackOrdersDependingOn(failed: QueueEntry): void {
    for (const later of this.findUnsentCallsDependingOn(failed)) holdBackIfBlocked(later, failed);
  }

  /** Holds back orders that the shopper presses before they notice that a control has changed back. */
  private holdBackOrdersUntilNoticed(failed: QueueEntry): void {
    this.unnoticedFailures = [...this.unnoticedFailures, failed];
    void delay(reactionTimeMs).then(() => {
      this.unnoticedFailures = this.unnoticedFailures.filter((other) => other !== failed);
    });
  }

  /** Returns the unsent calls after a change, up to the next change of the same control. */
  private findUnsentCallsDependingOn(change: QueueEntry): readonly QueueEntry[] {
    const newerValue = this.findNextValueOfSameControl(change);
    const entriesUntilNewerSetting = newerValue ? this.entriesAheadOf(newerValue) : this.entries;
    return entriesUntilNewerSetting
      .slice(this.entries.indexOf(change) + 1)
      .filter((later) => later.isUnsent && !haveDifferentQueues(change.call, later.call));
  }

  /** Returns the next change of the same control. Orders after that newer change no longer depend on the given one. */
  private findNextValueOfSameControl(change: QueueEntry): QueueEntry | undefined {
    const laterEntries = this.entries.slice(this.entries.indexOf(change) + 1);
    return laterEntries.find((other) => areSettingsOfSameControl(change.call, other.call));
  }

  /**
   * Sends a lost change again, unless its control has a newer value, or the shopper has switched to another account or
   * shop.
   */
  private retryOrCancelLost(lost: QueueEntry): void {
    const { callbacks, edit } = lost.call;
    const isSameSession = lost.isSameSession();
    const hasNewerValue = callbacks?.isReplaced?.() ?? edit?.isReplaced;
    if (isSameSession && !hasNewerValue) {
      lost.caller.retry(lost);
      return;
    }
    if (!isSameSession) callbacks?.onRefused?.();
    lost.cancelAndRollBack();
    this.remove(lost);
  }
}

/** Whether `newer` is a later search on the same page that replaces the earlier search, which has no response yet. */
function isSearchReplacedBy(earlier: QueueEntry, newer: QueueEntry): boolean {
  const [call, newerCall] = [earlier.call, newer.call];
  if (earlier.isAnswered || earlier.caller !== newer.caller) return false;
  if (!roles[call.role].isSearch || !roles[newerCall.role].isSearch || areSeparateSearches(call, newerCall))
    return false;
  // Searches in a named queue never replace each other: all of them are sent.
  if (call.queue !== undefined || newerCall.queue !== undefined) return false;
  // When the page repeats a search by itself, the repeated search may belong to an older edit than the search that is
  // already in the queue.
  const isForOlderEdit = call.edit && newerCall.edit && newerCall.edit.createdAt < call.edit.createdAt;
  return !isForOlderEdit;
}

/** Whether a call needn't be sent any more, because the newer call sends another value of the same control. */
function isValueReplacedBy(older: QueueEntry, newer: QueueEntry): boolean {
  if (!areSettingsOfSameControl(older.call, newer.call)) return false;
  // The same control may send different changes to different URLs: "with onions" must still be sent when "without
  // cheese" follows.
  return older.needsRetry || (older.isUnsent && haveSameUrl(older.call, newer.call));
}

/** Makes sure that a call is never sent if it is an order that the failed change blocks. */
function holdBackIfBlocked(entry: QueueEntry, failed: QueueEntry): void {
  if (isOrderBlockedBy(entry, failed)) entry.permanentObstacle ??= createObstacleAfterFailure(failed);
}

/** Whether a call is an order that must not be sent after an earlier call has failed. */
function isOrderBlockedBy({ call }: QueueEntry, { call: failed }: QueueEntry): boolean {
  // A failed tap doesn't block taps on the same kind of button. Example: if one product can't be added, a tap on "Add"
  // at the next product is still sent.
  const isSamePress = failed.role === 'order' && failed.url === call.url;
  return call.role === 'order' && !isSamePress && !haveDifferentQueues(failed, call);
}

function haveSameUrl({ type, url }: ActionCall, other: ActionCall): boolean {
  return type === other.type && url === other.url;
}

/**
 * Creates the reason why an order isn't sent. It contains the message of the failed change, which the shopper then
 * reads.
 */
function createObstacleAfterFailure({ call, answer = failedResult }: QueueEntry): Obstacle {
  const { message, overlayMessage } = answer;
  const result = { ...emptyResult, outcome: outcomeOfDroppedOrder(answer), message, overlayMessage };
  return { rule: 'failedChange', other: call, result };
}

function outcomeOfDroppedOrder(answer: ActionResult): Outcome {
  if (isUnreached(answer)) return 'unreached';
  return isUnansweredOrUnreadable(answer) ? 'unanswered' : 'refused';
}
