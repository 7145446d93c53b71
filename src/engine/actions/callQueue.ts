import { delay, reactionTimeMs } from '../../platform/timeLimits';
import { runOrReport } from '../state/runOrReport';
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
  readonly debouncedChanges = new Set<{ sendUnlessObsolete(): void }>();
  private entries: readonly QueueEntry[] = [];
  /** Calls that were sent before earlier changes had a response. Their own responses may lack these changes. */
  private entriesMissingChanges: readonly QueueEntry[] = [];
  /**
   * Changes that were refused within the last half second. The shopper can't have noticed yet that the control shows
   * its old value again.
   */
  private unnoticedFailures: readonly QueueEntry[] = [];
  private isAppInBackground = false;
  /** Whether `sendOrRefuseWaitingEntries` is running. */
  private isSendingReady = false;
  /** Whether `sendOrRefuseWaitingEntries` was called again while it was running. */
  private mustCheckAgain = false;
  /**
   * Whether earlier changes were sent just before the current action. If so, the action waits until components have
   * rendered the effects of these changes.
   */
  hasJustSentOtherChanges = false;
  /**
   * The caller of requests that the app makes itself, without a page. Such requests aren't sent again when they get
   * lost.
   */
  private readonly callerWithoutPage: Caller = { applyAnswerAndWaitUntilRead: async () => {}, retry() {} };
  /**
   * How many changes the shopper has made. Each page stores how many of these changes it reflects. If that number is
   * lower, the page lacks some changes.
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
    return this.entries.some(({ isAttemptOver }) => !isAttemptOver);
  }

  /** The shopper's changes that the backend has neither accepted nor refused yet. */
  get unconfirmedChanges(): readonly QueueEntry[] {
    return this.entries.filter(
      (entry) => entry.isUserChange && !entry.hasEndedIncludingSuccessors && entry.isSameSession(),
    );
  }

  /** Returns the calls of a page that have no response yet. */
  unansweredCallsOf(caller: Caller): readonly QueueEntry[] {
    return this.entries.filter((entry) => entry.caller === caller && !entry.isAttemptOver && !entry.isReplaced);
  }

  /**
   * Returns the latest call to the same URL that is still being processed. Only considers calls from pages that
   * `isCaller` accepts.
   */
  findLatestCallToSameUrl(call: ActionCall, isCaller: (caller?: Caller) => boolean): ActionCall | undefined {
    const callsToSameUrl = this.entries.filter((entry) => isCaller(entry.caller) && haveSameUrl(entry.call, call));
    return callsToSameUrl.findLast((entry) => !entry.isReplaced && !entry.hasNewerSearch && !entry.needsRetry)?.call;
  }

  /**
   * Called when the app goes to the background, and when it returns. The phone may end an app in the background at any
   * time, so most calls are then sent without waiting for the responses to earlier ones.
   */
  setAppInBackgroundAndSendReady(isInBackground: boolean): void {
    this.isAppInBackground = isInBackground;
    this.sendOrRefuseWaitingEntries();
  }

  /**
   * Called before each action, so that the backend gets earlier changes first. Sends lost changes again, and sends
   * debounced changes at once. Skips the lost change of the control `exceptLostChangesOf`, which is about to send a newer value.
   */
  sendLostAndDebouncedChanges(exceptLostChangesOf?: Control): void {
    const lostChanges = this.changesToRetry.filter(({ call }) => !call.control || call.control !== exceptLostChangesOf);
    const debouncedChanges = [...this.debouncedChanges];
    if (lostChanges.length + debouncedChanges.length > 0) this.markChangesJustSentUntilRendered();
    for (const lost of lostChanges) this.retryOrRollBackObsolete(lost);
    for (const change of debouncedChanges) change.sendUnlessObsolete();
  }

  /** Sets `hasJustSentOtherChanges` until components have rendered, which happens in the next microtask. */
  private markChangesJustSentUntilRendered(): void {
    this.hasJustSentOtherChanges = true;
    queueMicrotask(() => {
      this.hasJustSentOtherChanges = false;
    });
  }

  /**
   * Cancels earlier calls that the new call replaces, and sends lost changes again if the new call is an order. Then
   * adds the new call at the end of the queue, where it stays until its response is drawn.
   */
  addAndCancelOrRetryEarlierCalls(call: ActionCall, caller: Caller = this.callerWithoutPage): QueueEntry {
    const entry = new QueueEntry(call, this.createSessionCheck(), caller);
    const { role } = call;
    // At most one of these four conditions is true for a call, so their order doesn't matter.
    if (roles[role].isSearch) this.ignoreAnswersToOlderSearches(entry);
    if (roles[role].isIdempotent) this.cancelOlderValuesAndUnblockOrders(entry);
    if (role === 'sessionChange') this.allowChangesOfSameTapInNewSession(call);
    if (role === 'order') this.retryLostChangesAndDropOrderAfterUnnoticedFailure(entry);
    this.entries = [...this.entries, entry];
    if (entry.isUserChange) this.userChangeCount++;
    return entry;
  }

  /** Makes sure that the backend has all earlier changes when it gets a new order. */
  private retryLostChangesAndDropOrderAfterUnnoticedFailure(order: QueueEntry): void {
    // A change may have been lost while the order waited for its page to load. The change is sent again before the
    // order.
    for (const lost of this.changesToRetry) this.retryOrRollBackObsolete(lost);
    // The shopper may have pressed "Order" before they could notice that a choice was refused. The order isn't sent
    // then.
    for (const failed of this.unnoticedFailures) dropIfOrderBlockedBy(order, failed);
  }

  /** Adds a call directly before `next`. Example: a reload of the page before an order that is waiting in the queue. */
  insertBefore(next: QueueEntry, call: ActionCall, caller: Caller): QueueEntry {
    const entry = new QueueEntry(call, this.createSessionCheck(), caller);
    this.entries = this.entries.toSpliced(this.entries.indexOf(next), 0, entry);
    return entry;
  }

  /** Removes a lost call from the queue. `retry` is already in its place, and sends the change again. */
  removeLostEntryInFavorOfRetry(lost: QueueEntry, retry: QueueEntry): void {
    retry.isRetry = true;
    lost.successor = retry;
    this.remove(lost);
  }

  /**
   * Sends a call as soon as it no longer has to wait for others. `entry.done` resolves when everything that the
   * response asks for is done.
   */
  sendWhenReady(entry: QueueEntry): void {
    this.limitWaitForChanges(entry);
    if (entry.call.role === 'order') this.scheduleExplanationIfOrderStaysBlocked(entry);
    if (entry.call.queue === undefined) this.markReadyAndSend([entry]);
    // When the microtask runs, the current event handler has added all its calls, so that calls of the same queue can
    // be sent together.
    else queueMicrotask(() => this.markReadyAndSend(this.entries));
  }

  private markReadyAndSend(entries: readonly QueueEntry[]): void {
    for (const entry of entries) if (entry.state === 'gathered') entry.state = 'waiting';
    this.sendOrRefuseWaitingEntries();
  }

  /** Writes to the console why an order still hasn't been sent after 3 seconds. */
  private scheduleExplanationIfOrderStaysBlocked(order: QueueEntry): void {
    if (!this.explain) return;
    void delay(explainWaitAfterMs).then(() => {
      if (order.isUnsent && order.obstacle) this.explain?.(order.call.url, order.obstacle);
    });
  }

  /** Sends a call that the app makes itself, without a page. */
  async enqueueWithoutPage(call: ActionCall): Promise<ActionResult> {
    const entry = this.addAndCancelOrRetryEarlierCalls(call);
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

  private entriesAfter(entry: QueueEntry): readonly QueueEntry[] {
    return this.entries.slice(this.entries.indexOf(entry) + 1);
  }

  private get changesToRetry(): readonly QueueEntry[] {
    return this.entries.filter(({ needsRetry }) => needsRetry);
  }

  /** Called when the shopper searches again. The responses to earlier searches are then ignored, at least in part. */
  private ignoreAnswersToOlderSearches(newer: QueueEntry): void {
    for (const earlier of this.entries.filter((other) => isSearchReplacedBy(other, newer))) {
      // The search of another control may update another part of the page, so the nodes in the earlier response are
      // still used.
      if (earlier.call.control !== newer.call.control) earlier.hasNewerSearch = true;
      else earlier.ignoreAnswerAndEndWait();
    }
  }

  /**
   * Called when a control sends a new value. Cancels older values of the control that are unsent or lost. If an older
   * value was refused, it doesn't block orders any more.
   */
  private cancelOlderValuesAndUnblockOrders(newer: QueueEntry): void {
    this.unnoticedFailures = this.unnoticedFailures.filter(({ call }) => !areSettingsOfSameControl(call, newer.call));
    // An unsent order needs the values that were set before it, so these values must still be sent.
    const latestUnsentOrder = this.entries.findLast((other) => other.call.role === 'order' && other.isUnsent);
    const replaceableEntries = latestUnsentOrder ? this.entriesAfter(latestUnsentOrder) : this.entries;
    for (const older of replaceableEntries.filter((other) => isValueReplacedBy(other, newer))) {
      const wasUnsent = older.isUnsent;
      older.endAsReplacedBy(newer);
      // If the older call was never sent, the page is still waiting for it, and has to remove its placeholder. If the
      // call was lost, the page has already stopped waiting.
      if (wasUnsent) void this.applyAnswerAndContinueQueue(older);
      else this.remove(older);
    }
  }

  /**
   * A tap that switches to another shop may also send a change. Earlier changes are dropped after a switch, but a
   * change of the same tap is still sent.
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
      this.sendOrRefuseWaitingEntries();
    });
  }

  /** Sends all calls that no longer have to wait. */
  private sendOrRefuseWaitingEntries(): void {
    // Sending a request can run this function again. The inner run must not send anything, because its requests could
    // overtake the current one. It only tells the loop below to check all entries again.
    if (this.isSendingReady) {
      this.mustCheckAgain = true;
      return;
    }
    this.isSendingReady = true;
    try {
      do {
        this.mustCheckAgain = false;
        for (const entry of this.entries) if (entry.state === 'waiting') this.sendOrWaitOrRefuse(entry);
      } while (this.mustCheckAgain);
    } finally {
      this.isSendingReady = false;
    }
  }

  /**
   * Sends a waiting call, together with others from its queue. If there is an obstacle, the call keeps waiting, or ends
   * if it can never be sent.
   */
  private sendOrWaitOrRefuse(entry: QueueEntry): void {
    const obstacle = this.findObstacleToSending(entry);
    entry.obstacle = obstacle;
    if (!obstacle) {
      void this.sendBatch(this.collectBatchFrom(entry));
    } else if (obstacle.result) {
      // The call is never sent. The page gets a result as if the backend had refused it.
      if (entry.call.role === 'order') this.explain?.(entry.call.url, obstacle);
      this.applyBatchOfAnswersAndSendNext([entry], [obstacle.result]);
    } else {
      // The call keeps waiting. If an order waits because its page is outdated, the page is reloaded first.
      obstacle.reloadPage?.();
    }
  }

  /**
   * Returns why a call can't be sent now, or undefined if it can. Calls of the same `batch` don't wait for each other.
   */
  private findObstacleToSending(entry: QueueEntry, batch: readonly QueueEntry[] = []): Obstacle | undefined {
    if (entry.isBlockedForGood) return entry.obstacle;
    const awaited = this.entriesAheadOf(entry).find(
      (other) => !batch.includes(other) && entry.mustWaitFor(other, this.isAppInBackground),
    );
    if (awaited) return { rule: 'waits', other: awaited.call };
    // If the shopper has signed out or gone to another shop since the tap, the change isn't sent.
    if (roles[entry.call.role].changeBy && !entry.isSameSession())
      return { rule: 'otherShopper', result: failedResult };
    return entry.call.role === 'order' ? this.findObstacleIfPageOutdated(entry) : undefined;
  }

  private findObstacleIfPageOutdated(order: QueueEntry): Obstacle | undefined {
    try {
      return order.caller.findObstacleIfPageOutdatedOrChanged?.(order);
    } catch (error) {
      // An error on one page must not stop the calls of other pages.
      this.report(error);
      return { rule: 'fault', result: failedResult };
    }
  }

  /**
   * Returns the calls that can be sent together with `first`: those that follow it in its queue, have the same URL and
   * needn't wait for anything else.
   */
  private collectBatchFrom(first: QueueEntry): readonly QueueEntry[] {
    const { queue } = first.call;
    if (queue === undefined) return [first];
    const batch = [first];
    const waitingInQueue = this.entries.filter(({ call, state }) => call.queue === queue && state === 'waiting');
    for (const entry of waitingInQueue.filter((other) => other !== first)) {
      const canJoin = haveSameUrl(entry.call, first.call) && !this.findObstacleToSending(entry, batch);
      // Later calls of the queue can't be sent either, because they would overtake this call.
      if (!canJoin) break;
      batch.push(entry);
    }
    return batch;
  }

  private async sendBatch(batch: readonly QueueEntry[]): Promise<void> {
    this.markSentAndRecordUnansweredChanges(batch);
    let results: readonly ActionResult[] = [];
    try {
      results = await this.execute(batch.map(({ call }) => call));
    } catch (error) {
      this.report(error);
    }
    this.applyBatchOfAnswersAndSendNext(batch, results);
  }

  /** Marks calls as sent, and notes which earlier changes may be missing from their responses. */
  private markSentAndRecordUnansweredChanges(batch: readonly QueueEntry[]): void {
    const requestId = Symbol();
    for (const entry of batch) {
      entry.state = 'sent';
      entry.roundTrip.markSent(requestId);
      entry.unansweredBefore = this.findUnansweredChangesBefore(entry, batch);
      if (entry.unansweredBefore.length > 0) this.entriesMissingChanges = [...this.entriesMissingChanges, entry];
    }
  }

  /**
   * Returns the earlier changes that the backend may not know yet when it responds to a call that is being sent now.
   * Calls of the same `batch` don't count, because the backend handles them in order.
   */
  private findUnansweredChangesBefore(entry: QueueEntry, batch: readonly QueueEntry[]): readonly QueueEntry[] {
    return this.entriesAheadOf(entry).filter((other) => {
      if (batch.includes(other)) return false;
      // The response to a page load or a search may also lack a change that got lost and will be sent again later.
      if (other.needsRetry) return !entry.isUserChange;
      return other.isUserChange && !other.isAttemptOver;
    });
  }

  /**
   * Handles the results of calls that were sent together, and then sends the calls that waited for them. Each step is
   * done for all results before the next step begins. A call without a result has failed.
   */
  private applyBatchOfAnswersAndSendNext(entries: readonly QueueEntry[], results: readonly ActionResult[]): void {
    // All calls are marked as answered before any response is applied. Edits and requests that a response triggers then
    // count as newer than all these responses.
    for (const [index, entry] of entries.entries()) {
      const answer = results[index] ?? failedResult;
      // An error in one component must not stop the calls of others.
      runOrReport(() => entry.receiveAnswerAndTellControl(answer), this.report);
    }
    // If a change has failed, the orders that depend on it are dropped here, before `sendOrRefuseWaitingEntries` can send them.
    for (const entry of entries) this.retryOrDropOrdersIfFailed(entry);
    // The last call comes first, because each failed call restores what the page showed before that call. Pages apply a
    // response at once and then wait until it is drawn, but the next calls needn't wait for that.
    for (const entry of entries.toReversed()) void this.applyAnswerAndContinueQueue(entry);
    this.sendOrRefuseWaitingEntries();
    this.refetchResponsesIfMissingChangesSettled();
  }

  private retryOrDropOrdersIfFailed(entry: QueueEntry): void {
    if (entry.needsRetry) this.retryNowOrDropOrdersDependingOn(entry);
    else if (entry.answer?.outcome !== 'done') this.dropOrdersUntilFailureNoticed(entry);
  }

  /**
   * A response may lack changes that had no response yet when its request was sent. Once the backend has responded to
   * all these changes, this method lets the page request the data again.
   */
  private refetchResponsesIfMissingChangesSettled(): void {
    const readyEntries = this.entriesMissingChanges.filter((entry) => {
      // If the call itself is a lost change, it is sent again, and only the response to the last attempt counts.
      const willBeSentAgain = entry.isUserChange && !entry.hasEndedIncludingSuccessors;
      return !willBeSentAgain && entry.unansweredBefore.every((change) => change.hasEndedIncludingSuccessors);
    });
    this.entriesMissingChanges = this.entriesMissingChanges.filter((entry) => !readyEntries.includes(entry));
    for (const entry of readyEntries) entry.caller.reloadOrSearchAgainIfMissingEarlierChanges?.(entry);
  }

  /**
   * Lets the page apply the response to a call, removes the call from the queue, and sends calls that waited for it.
   */
  private async applyAnswerAndContinueQueue(entry: QueueEntry): Promise<void> {
    try {
      await entry.caller.applyAnswerAndWaitUntilRead(entry);
    } catch (error) {
      this.report(error);
    }
    // A lost change keeps its place in the queue until it is sent again, although the page no longer waits for it.
    if (!entry.needsRetry) this.remove(entry);
    entry.markDone();
    // If the response was a page, orders may have been waiting for the page to be drawn.
    this.sendOrRefuseWaitingEntries();
  }

  /**
   * Sends a lost change again immediately if a later call in the queue needs the change. Otherwise, or if the change
   * got lost a second time, it stays in the queue and is sent again with the shopper's next action.
   */
  private retryNowOrDropOrdersDependingOn(lost: QueueEntry): void {
    if (!lost.isRetry && this.mustBeRetriedBeforeLaterCall(lost)) {
      lost.caller.retry(lost);
      return;
    }
    // If an order depends on a lost change, the change is sent again at once. If there is still such an order here, the
    // second attempt was lost, too, and the order isn't sent.
    this.dropOrdersDependingOn(lost);
    // If the queue contains a newer value of the same control, the lost value isn't sent again, because it would arrive
    // after the newer one.
    const newerValue = this.findNextValueOfSameControl(lost);
    if (newerValue) lost.endAsReplacedBy(newerValue);
  }

  private mustBeRetriedBeforeLaterCall(lost: QueueEntry): boolean {
    // Another control, such as one in a tray, may change the same setting at the same URL. The lost value must not
    // arrive after the newer value of the other control.
    return this.findUnsentCallsBeforeNextValueOf(lost).some(
      (later) => isOrderBlockedBy(later, lost) || haveSameUrl(later.call, lost.call),
    );
  }

  /**
   * Drops the orders that wait for a failed change, and all new orders until the shopper has had time to notice the
   * failure. Example: the delivery day is Monday, and the shopper chooses Tuesday and presses "Order". If the backend
   * refuses Tuesday, the order isn't sent, because it would be delivered on Monday.
   */
  private dropOrdersUntilFailureNoticed(failed: QueueEntry): void {
    if (!failed.blocksOrdersWhenFailed) return;
    this.dropOrdersDependingOn(failed);
    // After an error of the server, such as the status 502, the change may have worked. The page then reloads, and new
    // orders wait for the reloaded page. Without a network, the page can't reload, so new orders are dropped.
    const { answer } = failed;
    const dropsNewOrders = answer !== undefined && (isRefused(answer) || isUnreached(answer));
    if (dropsNewOrders && !this.findNextValueOfSameControl(failed)) this.dropNewOrdersUntilNoticed(failed);
  }

  private dropOrdersDependingOn(failed: QueueEntry): void {
    for (const later of this.findUnsentCallsBeforeNextValueOf(failed)) dropIfOrderBlockedBy(later, failed);
  }

  /**
   * Called when a refused change has returned a control to its old value. New orders aren't sent until the shopper has
   * had time to notice the old value.
   */
  private dropNewOrdersUntilNoticed(failed: QueueEntry): void {
    this.unnoticedFailures = [...this.unnoticedFailures, failed];
    void delay(reactionTimeMs).then(() => {
      this.unnoticedFailures = this.unnoticedFailures.filter((other) => other !== failed);
    });
  }

  /**
   * Returns the unsent calls that need the value set by `change`. If the control sends another value later, the calls
   * after that need the newer value, and aren't included.
   */
  private findUnsentCallsBeforeNextValueOf(change: QueueEntry): readonly QueueEntry[] {
    const newerValue = this.findNextValueOfSameControl(change);
    const entriesBeforeNewerValue = newerValue ? this.entriesAheadOf(newerValue) : this.entries;
    const dependentEntries = this.entriesAfter(change).filter((later) => entriesBeforeNewerValue.includes(later));
    return dependentEntries.filter((later) => later.isUnsent && !haveDifferentQueues(change.call, later.call));
  }

  /** Returns the next call in the queue that sets a value with the same control. */
  private findNextValueOfSameControl(change: QueueEntry): QueueEntry | undefined {
    return this.entriesAfter(change).find((other) => areSettingsOfSameControl(change.call, other.call));
  }

  /**
   * Sends a lost change again. If the shopper has set a newer value, or changed the account or the shop, the change is
   * rolled back instead.
   */
  private retryOrRollBackObsolete(lost: QueueEntry): void {
    if (lost.hasNewerValueOrOtherSession) {
      lost.cancelAndRollBack();
      this.remove(lost);
    } else {
      lost.caller.retry(lost);
    }
  }
}

/** Whether `newer` replaces an earlier search on the same page, so that the response to the earlier one is ignored. */
function isSearchReplacedBy(earlier: QueueEntry, newer: QueueEntry): boolean {
  const [call, newerCall] = [earlier.call, newer.call];
  if (earlier.isAttemptOver || earlier.caller !== newer.caller) return false;
  if (!isReplaceableSearch(call) || !isReplaceableSearch(newerCall)) return false;
  if (areSeparateSearches(call, newerCall)) return false;
  // The page may repeat a lost search for "tea" when the shopper has already searched for "coffee". The repeated search
  // comes last in the queue, but "coffee" was entered later, so it isn't replaced.
  const wasEnteredBefore = call.edit && newerCall.edit && newerCall.edit.createdAt < call.edit.createdAt;
  return !wasEnteredBefore;
}

/** Searches in a named queue never replace each other: all of them are sent. */
function isReplaceableSearch({ role, queue }: ActionCall): boolean {
  return roles[role].isSearch === true && queue === undefined;
}

/** Whether a call needn't be sent any more, because the newer call sends another value of the same control. */
function isValueReplacedBy(older: QueueEntry, newer: QueueEntry): boolean {
  if (!areSettingsOfSameControl(older.call, newer.call)) return false;
  // The same control may send different changes to different URLs: "with onions" must still be sent when "without
  // cheese" follows.
  return older.needsRetry || (older.isUnsent && haveSameUrl(older.call, newer.call));
}

/** Blocks a call if it is an order that must not be sent after the failed change. */
function dropIfOrderBlockedBy(entry: QueueEntry, failed: QueueEntry): void {
  // An order that is already blocked keeps its first obstacle, so that the shopper reads the message of the first
  // failed change.
  if (!entry.isBlockedForGood && isOrderBlockedBy(entry, failed)) entry.obstacle = createObstacleAfterFailure(failed);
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
 * Returns the obstacle for an order that depends on a failed change. The obstacle contains the message about the
 * failure, so that the shopper reads why the order isn't sent.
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
