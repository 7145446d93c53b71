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
/** Texts that identify the account and the shop. A text is undefined while the app doesn't know it yet. */
type SessionKeys = readonly (string | undefined)[];

/** The time after which the console tells developers what an unsent order is waiting for. */
const explainWaitAfterMs = 3000;

/**
 * The app's queue of calls. A call stays in the queue from the tap until its response is drawn. A change is only sent
 * after the response to the previous change, so that the backend receives changes in the right order. Pages and
 * searches wait for changes only briefly. If their responses lack a change, they are requested again.
 */
export class CallQueue {
  /**
   * Debounced changes that haven't been sent yet. Example: during several taps on "+", the amount is only sent after a
   * pause.
   */
  readonly debouncedChanges = new Set<{ sendPendingOrDropIfObsolete(): void }>();
  private entries: readonly QueueEntry[] = [];
  /**
   * Calls that were sent while earlier changes had no response yet. The responses to these calls may lack the changes,
   * so the data may have to be requested again.
   */
  private entriesMissingChanges: readonly QueueEntry[] = [];
  /**
   * Changes that failed within the last half second. The shopper can't have noticed yet that the control shows its old
   * value again, so new orders are blocked.
   */
  private unnoticedFailures: readonly QueueEntry[] = [];
  private isAppInBackground = false;
  /** Whether `sendOrRefuseWaitingEntries` is running. */
  private isSendingReady = false;
  /** Whether `sendOrRefuseWaitingEntries` was called again while it was running. It then checks all calls once more. */
  private mustCheckAgain = false;
  /**
   * Whether earlier changes were sent just before the current action. If so, the action waits until the components have
   * rendered these changes.
   */
  hasJustSentOtherChanges = false;
  /**
   * Stands in for the page when the app itself sends a request. Its `retry` does nothing, so such requests aren't sent
   * again when they get lost.
   */
  private readonly callerWithoutPage: Caller = { applyAnswerAndWaitUntilSeen: async () => {}, retry() {} };
  /**
   * How many changes the shopper has made. Each page stores how many of them it contains. If a page's number is lower
   * than `userChangeCount`, the page lacks the latest changes.
   */
  userChangeCount = 0;

  constructor(
    private readonly execute: Execute,
    private readonly report: (error: unknown) => void,
    private readonly readSessionKeys: () => SessionKeys = () => [],
    readonly explain?: ExplainObstacle,
  ) {}

  /** Remembers the current account and shop. Returns a function that checks whether both are still the same. */
  readonly createSessionCheck = (): (() => boolean) => {
    const initialKeys = this.readSessionKeys();
    return () => {
      const currentKeys = this.readSessionKeys();
      // A key that was unknown at first can't be compared, so it counts as unchanged.
      return initialKeys.every((key, index) => key === undefined || key === currentKeys[index]);
    };
  };

  get hasUnsentOrUnansweredCalls(): boolean {
    return this.entries.some(({ isAttemptOver }) => !isAttemptOver);
  }

  /** The shopper's changes that the backend has neither accepted nor refused yet. */
  get unfinishedUserChangesOfSession(): readonly QueueEntry[] {
    return this.entries.filter(
      (entry) => entry.isUserChange && !entry.hasEndedIncludingRetries && entry.isSameSession(),
    );
  }

  /** Returns the calls of a page that have no response yet. */
  pendingCallsOf(caller: Caller): readonly QueueEntry[] {
    return this.entries.filter((entry) => entry.caller === caller && !entry.isAttemptOver && !entry.isReplaced);
  }

  /**
   * Returns the latest unfinished call to the same URL as `call`. Only considers calls from pages for which `isCaller`
   * returns true.
   */
  findLatestCallToSameUrl(call: ActionCall, isCaller: (caller?: Caller) => boolean): ActionCall | undefined {
    const callsToSameUrl = this.entries.filter((entry) => isCaller(entry.caller) && haveSameUrl(entry.call, call));
    return callsToSameUrl.findLast((entry) => !entry.isReplaced && !entry.hasNewerSearch && !entry.needsRetry)?.call;
  }

  /**
   * Called when the app goes to the background, and when it returns. The phone may end a background app at any time, so
   * most calls are then sent without waiting for the responses to earlier calls.
   */
  setAppInBackgroundAndSendReady(isInBackground: boolean): void {
    this.isAppInBackground = isInBackground;
    this.sendOrRefuseWaitingEntries();
  }

  /**
   * Sends all changes that the backend doesn't have yet: debounced changes, and changes whose first request got lost.
   * Called before each action, so that the backend gets earlier changes first. A change is dropped if its control has a
   * newer value, or if the shopper has switched to another account or shop.
   *
   * The control `exceptLostChangesOf` is about to send a newer value, so its lost change isn't sent again.
   */
  sendOrDropPendingChanges(exceptLostChangesOf?: Control): void {
    const lostChanges = this.changesToRetry.filter(({ call }) => !call.control || call.control !== exceptLostChangesOf);
    const debouncedChanges = [...this.debouncedChanges];
    if (lostChanges.length + debouncedChanges.length > 0) this.letActionsOfThisEventWait();
    this.retryOrRollBackObsolete(lostChanges);
    for (const change of debouncedChanges) change.sendPendingOrDropIfObsolete();
  }

  /**
   * Called when the current event has just sent other changes. Makes the event's actions wait for one microtask, until
   * the components have rendered these changes.
   */
  private letActionsOfThisEventWait(): void {
    this.hasJustSentOtherChanges = true;
    queueMicrotask(() => {
      this.hasJustSentOtherChanges = false;
    });
  }

  /**
   * Adds a call at the end of the queue. Call `sendWhenReady` to send it. The new call may affect earlier calls:
   * - After a new search, the responses to earlier searches are ignored, or used only in part.
   * - A new value of a control replaces older values that the backend hasn't received.
   * - When the shopper changes the account or the shop, changes made by the same tap are still sent.
   * - Before an order, changes that got lost are sent again.
   */
  addAndCancelOrRetryEarlierCalls(call: ActionCall, caller: Caller = this.callerWithoutPage): QueueEntry {
    const entry = new QueueEntry(call, this.createSessionCheck(), caller);
    const { isSearch, isIdempotent: setsValue } = roles[call.role];
    if (isSearch) this.ignoreOrLimitOlderAnswers(entry);
    else if (setsValue) this.cancelOlderValuesAndForgetFailures(entry);
    else if (call.role === 'sessionChange') this.keepChangesOfSameTap(call);
    else if (call.role === 'order') this.prepareOrder(entry);
    this.entries = [...this.entries, entry];
    if (entry.isUserChange) this.userChangeCount++;
    return entry;
  }

  private prepareOrder(order: QueueEntry): void {
    // Changes may have got lost while the order was waiting for its page to load. Send them again before the order.
    this.retryOrRollBackObsolete(this.changesToRetry);
    // If an earlier choice was refused a moment ago, the shopper can't have noticed yet, so the order must not be sent.
    const failed = this.unnoticedFailures.find((other) => isOrderBlockedBy(order, other));
    if (failed) order.obstacle = createObstacleAfterFailure(failed);
  }

  /**
   * Adds a call directly before the call `next`. Example: a reload of the page is added before an order that is waiting
   * in the queue.
   */
  insertBefore(next: QueueEntry, call: ActionCall, caller: Caller): QueueEntry {
    const entry = new QueueEntry(call, this.createSessionCheck(), caller);
    this.entries = this.entries.toSpliced(this.entries.indexOf(next), 0, entry);
    return entry;
  }

  /**
   * Removes the lost call from the queue, because the call `retry` sends the same change again. `retry` is already in
   * the queue.
   */
  removeLostEntryAndLinkRetry(lost: QueueEntry, retry: QueueEntry): void {
    retry.isRetry = true;
    lost.successor = retry;
    this.remove(lost);
  }

  /**
   * Sends a call as soon as it no longer has to wait for earlier calls. `entry.done` resolves when all effects of the
   * response are finished, such as page updates.
   */
  sendWhenReady(entry: QueueEntry): void {
    this.limitWaitForChanges(entry);
    if (entry.call.role === 'order') this.scheduleExplanationIfOrderStaysBlocked(entry);
    if (entry.call.queue === undefined) this.stopGatheringAndSendReadyEntries([entry]);
    // Wait one microtask. By then, the current event handler has added all its calls, and calls of the same queue can
    // be sent together.
    else queueMicrotask(() => this.stopGatheringAndSendReadyEntries(this.entries));
  }

  private stopGatheringAndSendReadyEntries(gatheredEntries: readonly QueueEntry[]): void {
    for (const entry of gatheredEntries) if (entry.state === 'gathered') entry.state = 'waiting';
    this.sendOrRefuseWaitingEntries();
  }

  /** If an order still hasn't been sent after 3 seconds, tells developers the reason in the console. */
  private scheduleExplanationIfOrderStaysBlocked(order: QueueEntry): void {
    if (!this.explain) return;
    void delay(explainWaitAfterMs).then(() => {
      if (order.isUnsent && order.obstacle) this.explain?.(order.call.url, order.obstacle);
    });
  }

  /**
   * Sends a call that belongs to no page, and returns its result. The call first waits for earlier calls, like any
   * other call in the queue.
   */
  async enqueueWithoutPage(call: ActionCall): Promise<ActionResult> {
    const entry = this.addAndCancelOrRetryEarlierCalls(call);
    this.sendWhenReady(entry);
    await entry.done;
    return entry.answer ?? failedResult;
  }

  private remove(entry: QueueEntry): void {
    this.entries = this.entries.filter((other) => other !== entry);
  }

  private entriesBefore(entry: QueueEntry): readonly QueueEntry[] {
    return this.entries.slice(0, this.entries.indexOf(entry));
  }

  private entriesAfter(entry: QueueEntry): readonly QueueEntry[] {
    return this.entries.slice(this.entries.indexOf(entry) + 1);
  }

  private get changesToRetry(): readonly QueueEntry[] {
    return this.entries.filter(({ needsRetry }) => needsRetry);
  }

  /**
   * Called when the shopper searches again. If the earlier search was made with the same control, its response is
   * ignored. If it was made with another control, it may update another part of the page, so the nodes in its response
   * are still shown.
   */
  private ignoreOrLimitOlderAnswers(newerSearch: QueueEntry): void {
    for (const earlier of this.entries.filter((other) => isSearchReplacedBy(other, newerSearch))) {
      if (earlier.call.control === newerSearch.call.control) earlier.ignoreAnswerAndEndWait();
      else earlier.hasNewerSearch = true;
    }
  }

  /**
   * Called when a control sends a new value. Cancels older values of the control that are unsent or got lost. If the
   * backend has just refused an older value, this refusal no longer blocks orders.
   */
  private cancelOlderValuesAndForgetFailures(newer: QueueEntry): void {
    this.unnoticedFailures = this.unnoticedFailures.filter(({ call }) => !areSettingsOfSameControl(call, newer.call));
    for (const older of this.findCallsReplacedBy(newer)) this.cancelInFavorOf(older, newer);
  }

  /** Cancels the call `older`, because `newer` replaces it. `older` was either never sent, or got no response. */
  private cancelInFavorOf(older: QueueEntry, newer: QueueEntry): void {
    const wasLost = older.needsRetry;
    older.cancelAsRefusedInFavorOf(newer);
    // If `older` was sent and got lost, the page no longer waits for it, so just remove it. If `older` was never sent,
    // the page may still show its placeholder. Finish the call without an answer to remove the placeholder.
    if (wasLost) this.remove(older);
    else void this.applyAnswerAndContinueQueue(older);
  }

  private findCallsReplacedBy(newer: QueueEntry): readonly QueueEntry[] {
    // An unsent order needs the values that the shopper set before it, so calls ahead of the order must not be
    // cancelled.
    const latestUnsentOrder = this.entries.findLast((other) => other.call.role === 'order' && other.isUnsent);
    const replaceableEntries = latestUnsentOrder ? this.entriesAfter(latestUnsentOrder) : this.entries;
    return replaceableEntries.filter((older) => isValueReplacedBy(older, newer));
  }

  /**
   * Called when the shopper switches to another account or shop. Changes from before the switch are dropped if they are
   * still unsent. But a change made by the same tap as the switch is still sent.
   */
  private keepChangesOfSameTap({ edit }: ActionCall): void {
    if (edit === undefined) return;
    for (const other of this.entries) if (other.call.edit === edit) other.isSameSession = () => true;
  }

  /**
   * Limits how long a page or search waits for earlier changes. The limit depends on the role of these changes: 5
   * seconds for an amount, and 1 second for an order.
   */
  private limitWaitForChanges(entry: QueueEntry): void {
    if (!roles[entry.call.role].waitsForChanges) return;
    const awaitedCalls = this.entriesBefore(entry).filter((other) => entry.mustWaitFor(other));
    const maxWaitMs = Math.max(0, ...awaitedCalls.map(({ call }) => roles[call.role].delaysReadsMs ?? 0));
    if (maxWaitMs === 0) return;
    void delay(maxWaitMs).then(() => {
      entry.hasWaitedEnough = true;
      this.sendOrRefuseWaitingEntries();
    });
  }

  /** Sends all calls that no longer have to wait. Calls that can never be sent end with a failure. */
  private sendOrRefuseWaitingEntries(): void {
    // Sending a request can call this method again, before the first run has finished. The second run must not send
    // anything, because its requests could overtake the current one. Instead, the first run checks all entries once
    // more.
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
   * Sends a waiting call, together with other calls of its queue that can join the request. If there is an obstacle,
   * the call keeps waiting. If the obstacle is permanent, the call ends without being sent.
   */
  private sendOrWaitOrRefuse(entry: QueueEntry): void {
    const obstacle = this.findObstacleToSending(entry);
    entry.obstacle = obstacle;
    if (!obstacle) {
      void this.sendBatch(this.collectBatchFrom(entry));
    } else if (obstacle.result) {
      // The call will never be sent. The page gets the obstacle's result, as if the backend had refused the call.
      if (entry.call.role === 'order') this.explain?.(entry.call.url, obstacle);
      this.applyAnswersAndContinueQueue([entry], [obstacle.result]);
    } else {
      // The call keeps waiting. If it is an order on an outdated page, the page is reloaded first.
      obstacle.reloadPage?.();
    }
  }

  /**
   * Returns why a call can't be sent now, or undefined if it can. The call doesn't wait for the calls in
   * `sentTogether`, because they are part of the same request.
   */
  private findObstacleToSending(entry: QueueEntry, sentTogether: readonly QueueEntry[] = []): Obstacle | undefined {
    if (entry.isBlockedForGood) return entry.obstacle;
    const awaited = this.findCallToWaitFor(entry, sentTogether);
    if (awaited) return { rule: 'waits', other: awaited.call };
    const { role } = entry.call;
    const isChange = roles[role].changeBy !== undefined;
    // If the shopper has signed out or switched to another shop since the tap, the change is never sent.
    if (isChange && !entry.isSameSession()) return { rule: 'otherShopper', result: failedResult };
    return role === 'order' ? this.findReasonPageBlocksOrder(entry) : undefined;
  }

  private findCallToWaitFor(entry: QueueEntry, sentTogether: readonly QueueEntry[]): QueueEntry | undefined {
    const earlierEntries = this.entriesBefore(entry).filter((other) => !sentTogether.includes(other));
    return earlierEntries.find((other) => entry.mustWaitFor(other, this.isAppInBackground));
  }

  private findReasonPageBlocksOrder(order: QueueEntry): Obstacle | undefined {
    try {
      return order.caller.findOrderObstacleAndRemedy?.(order);
    } catch (error) {
      // If the page throws an error, only this order fails. The calls of other pages are still sent.
      this.report(error);
      return { rule: 'fault', result: failedResult };
    }
  }

  /**
   * Returns the calls that can be sent in one request with `first`, including `first`. They follow it in the same named
   * queue, have the same URL, and don't have to wait for any other call.
   */
  private collectBatchFrom(first: QueueEntry): readonly QueueEntry[] {
    const { queue } = first.call;
    if (queue === undefined) return [first];
    const batch = [first];
    const waitingInQueue = this.entries.filter(({ call, state }) => call.queue === queue && state === 'waiting');
    for (const entry of waitingInQueue.filter((other) => other !== first)) {
      const canJoin = haveSameUrl(entry.call, first.call) && !this.findObstacleToSending(entry, batch);
      // If one call can't join the request, the later calls of the queue can't either, because they would overtake this
      // call.
      if (!canJoin) break;
      batch.push(entry);
    }
    return batch;
  }

  private async sendBatch(batch: readonly QueueEntry[]): Promise<void> {
    const requestId = Symbol();
    for (const entry of batch) entry.markSent(requestId);
    // Earlier changes may not have reached the backend yet, so the responses to this batch may lack them.
    this.rememberEarlierChangesAnswersMayLack(batch);
    // If `execute` throws an error, the list of results stays empty, and all calls of the batch count as failed.
    let results: readonly ActionResult[] = [];
    try {
      results = await this.execute(batch.map(({ call }) => call));
    } catch (error) {
      this.report(error);
    }
    this.applyAnswersAndContinueQueue(batch, results);
  }

  /** Records which earlier changes may be missing from the responses to the calls in `batch`. */
  private rememberEarlierChangesAnswersMayLack(batch: readonly QueueEntry[]): void {
    for (const entry of batch) {
      entry.unansweredBefore = this.findEarlierChangesAnswerMayLack(entry, batch);
      if (entry.unansweredBefore.length > 0) this.entriesMissingChanges = [...this.entriesMissingChanges, entry];
    }
  }

  /**
   * Returns the earlier changes that the response to `entry` may lack, because the backend may process `entry` before
   * these changes. Calls in `exceptSentTogether` are part of the same request, which the backend processes in order.
   */
  private findEarlierChangesAnswerMayLack(
    entry: QueueEntry,
    exceptSentTogether: readonly QueueEntry[],
  ): readonly QueueEntry[] {
    return this.entriesBefore(entry).filter((other) => {
      if (exceptSentTogether.includes(other)) return false;
      // The lost change `other` is sent again later. Until then, the response to a page load or search may lack it.
      if (other.needsRetry) return !entry.isUserChange;
      return other.isUserChange && !other.isAttemptOver;
    });
  }

  /**
   * Handles the results of calls that were sent in one request. Then sends the calls that were waiting for these
   * results.
   */
  private applyAnswersAndContinueQueue(entries: readonly QueueEntry[], results: readonly ActionResult[]): void {
    // Store all answers before the page applies the first one. Applying an answer may cause new edits and requests,
    // which must count as newer than all these answers.
    this.storeAnswersAndNotifyControls(entries, results);
    // Block the orders that depend on a failed change before the next calls are sent.
    for (const entry of entries) this.retryLostChangeOrBlockOrders(entry);
    this.startApplyingAnswersLatestFirst(entries);
    // Most queued calls only wait for the responses to earlier calls, not for the page to be redrawn, so they can be
    // sent now.
    this.sendOrRefuseWaitingEntries();
    // The backend may have answered some page loads and searches before it had processed the changes that are now
    // finished. Request those pages and searches again, because they may show old values.
    this.refetchResponsesIfMissingChangesSettled();
  }

  /**
   * Lets the pages apply the answers, without waiting until the pages are drawn. A failed call is undone at once, by
   * restoring the values from before that call. If several calls have failed, the latest must be undone first.
   */
  private startApplyingAnswersLatestFirst(entries: readonly QueueEntry[]): void {
    for (const entry of entries.toReversed()) void this.applyAnswerAndContinueQueue(entry);
  }

  /** If a call has failed, sends it again or blocks the orders that depend on it. */
  private retryLostChangeOrBlockOrders(entry: QueueEntry): void {
    if (entry.needsRetry) this.handleLostChange(entry);
    else if (entry.answer?.outcome !== 'done') this.blockOrdersAfterFailure(entry);
  }

  /**
   * Stores the result of each call, and tells the call's control whether its change was accepted. A call without a
   * result counts as failed.
   */
  private storeAnswersAndNotifyControls(entries: readonly QueueEntry[], results: readonly ActionResult[]): void {
    for (const [index, entry] of entries.entries()) {
      // If the control of one call throws an error, the other calls must still be completed.
      runOrReport(() => entry.endWithAnswer(results[index] ?? failedResult), this.report);
    }
  }

  /**
   * If a request was sent before earlier changes had been answered, its response may lack these changes. Sends each
   * such request again as soon as all of these changes have been answered.
   */
  private refetchResponsesIfMissingChangesSettled(): void {
    const readyEntries = this.entriesMissingChanges.filter(isReadyToBeRefetched);
    this.entriesMissingChanges = this.entriesMissingChanges.filter((entry) => !readyEntries.includes(entry));
    for (const entry of readyEntries) entry.caller.refetchContentOf?.(entry);
  }

  /**
   * Waits until the page has applied the response to a call. Then removes the call from the queue, and sends the calls
   * that were waiting for it.
   */
  private async applyAnswerAndContinueQueue(entry: QueueEntry): Promise<void> {
    try {
      await entry.caller.applyAnswerAndWaitUntilSeen(entry);
    } catch (error) {
      this.report(error);
    }
    // If the request of a change got lost, the change keeps its place in the queue until it is sent again.
    if (!entry.needsRetry) this.remove(entry);
    entry.markDoneAndResolvePromise();
    // Orders may have been waiting for this response to be drawn. They can be sent now.
    this.sendOrRefuseWaitingEntries();
  }

  /**
   * Called when the request for a change was lost. If a later call depends on the change, sends the change again at
   * once. If the second attempt is lost, too, blocks the orders that depend on the change.
   */
  private handleLostChange(lost: QueueEntry): void {
    const isNeeded = this.mustArriveBeforeLaterCall(lost);
    if (isNeeded && !lost.isRetry) {
      lost.caller.retry(lost);
      return;
    }
    if (isNeeded) this.blockOrdersDependingOn(lost);
    this.cancelLostChangeIfReplaced(lost);
  }

  /**
   * Cancels a lost change if its control has sent a newer value since, because sending the change again would overwrite
   * the newer value. Otherwise, the change stays in the queue until the shopper's next action, when
   * `sendOrDropPendingChanges` sends it.
   */
  private cancelLostChangeIfReplaced(lost: QueueEntry): void {
    const newerValue = this.findNextValueOfSameControl(lost);
    if (newerValue) lost.cancelAsRefusedInFavorOf(newerValue);
  }

  /** Whether a lost change must be sent again before one of the calls that wait behind it in the queue. */
  private mustArriveBeforeLaterCall(lost: QueueEntry): boolean {
    // Two controls may change the same setting through the same URL, such as a control on the page and its copy in a
    // tray. The lost change of one control must not be sent after a newer change of the other control.
    return this.findUnsentCallsDependingOn(lost).some(
      (later) => isOrderBlockedBy(later, lost) || haveSameUrl(later.call, lost.call),
    );
  }

  /**
   * Blocks the orders that wait for a failed change, and all new orders until the shopper has had time to notice the
   * failure. Example: the delivery day is Monday, and the shopper chooses Tuesday and presses "Order". If the backend
   * refuses Tuesday, the order isn't sent, because it would be delivered on Monday.
   */
  private blockOrdersAfterFailure(failed: QueueEntry): void {
    if (!failed.blocksOrdersWhenFailed) return;
    this.blockOrdersDependingOn(failed);
    const hasNewerValue = this.findNextValueOfSameControl(failed) !== undefined;
    if (!hasNewerValue && mustBlockNewOrdersAfter(failed.answer)) this.blockNewOrdersForReactionTime(failed);
  }

  private blockOrdersDependingOn(failed: QueueEntry): void {
    for (const later of this.findUnsentCallsDependingOn(failed)) {
      // If several changes have failed, an order keeps its first obstacle. The shopper then reads the message of the
      // first failed change.
      if (!later.isBlockedForGood && isOrderBlockedBy(later, failed))
        later.obstacle = createObstacleAfterFailure(failed);
    }
  }

  /**
   * Called when a control returns to its old value, because the new value was refused. Orders placed before the shopper
   * could have noticed this are dropped, not postponed.
   */
  private blockNewOrdersForReactionTime(failed: QueueEntry): void {
    this.unnoticedFailures = [...this.unnoticedFailures, failed];
    void delay(reactionTimeMs).then(() => {
      this.unnoticedFailures = this.unnoticedFailures.filter((other) => other !== failed);
    });
  }

  /**
   * Returns the unsent calls that depend on the value of `change`. These are the calls in the queue between `change`
   * and the next value that the same control sends.
   */
  private findUnsentCallsDependingOn(change: QueueEntry): readonly QueueEntry[] {
    const newerValue = this.findNextValueOfSameControl(change);
    const entriesBeforeNewerValue = newerValue ? this.entriesBefore(newerValue) : this.entries;
    const dependentEntries = this.entriesAfter(change).filter((later) => entriesBeforeNewerValue.includes(later));
    return dependentEntries.filter((later) => later.isUnsent && !haveDifferentQueues(change.call, later.call));
  }

  /** Returns the next call in the queue that sets a value of the same control as `change`. */
  private findNextValueOfSameControl(change: QueueEntry): QueueEntry | undefined {
    return this.entriesAfter(change).find((other) => areSettingsOfSameControl(change.call, other.call));
  }

  /**
   * Resends changes whose first request was lost. Rolls a change back instead if the shopper has since set a newer
   * value, or switched to another account or shop.
   */
  private retryOrRollBackObsolete(lostChanges: readonly QueueEntry[]): void {
    for (const lost of lostChanges) {
      if (lost.hasNewerValueOrOtherSession) {
        lost.cancelAsIfRefusedAndRollBack();
        this.remove(lost);
      } else {
        lost.caller.retry(lost);
      }
    }
  }
}

/**
 * The response to `entry` may lack earlier changes, so its data must be requested again. Returns whether this is
 * possible now: the backend must have responded to all of these changes first.
 */
function isReadyToBeRefetched(entry: QueueEntry): boolean {
  // If `entry` is a lost change, it will be sent again, so it only counts as finished once the final attempt has been
  // answered.
  const willBeSentAgain = entry.isUserChange && !entry.hasEndedIncludingRetries;
  return !willBeSentAgain && entry.unansweredBefore.every((change) => change.hasEndedIncludingRetries);
}

/**
 * Whether orders that the shopper places right after a failed change must be rejected, instead of waiting until the
 * page has reloaded.
 */
function mustBlockNewOrdersAfter(answer: ActionResult | undefined): boolean {
  // After a server error such as 502, the change may have succeeded. New orders then wait until the page has reloaded
  // and shows the saved value, so this function returns false. Without a network, the page can't reload, so new orders
  // are blocked.
  return answer !== undefined && (isRefused(answer) || isUnreached(answer));
}

/**
 * Whether the search `newer` replaces the search `earlier` on the same page. The response to `earlier` is then ignored,
 * or used only in part.
 */
function isSearchReplacedBy(earlier: QueueEntry, newer: QueueEntry): boolean {
  const { call } = earlier;
  const { call: newerCall } = newer;
  if (earlier.isAttemptOver || earlier.caller !== newer.caller) return false;
  if (!isReplaceableSearch(call) || !isReplaceableSearch(newerCall)) return false;
  if (areSeparateSearches(call, newerCall)) return false;
  // The page may repeat a lost search for "tea" after the shopper has searched for "coffee". The repeated search is
  // then last in the queue, but it must not replace the newer search for "coffee".
  const wasEnteredBefore = call.edit && newerCall.edit && newerCall.edit.createdAt < call.edit.createdAt;
  return !wasEnteredBefore;
}

/** Whether a newer search can replace this call. Searches in a named queue are never replaced: all of them are sent. */
function isReplaceableSearch({ role, queue }: ActionCall): boolean {
  return roles[role].isSearch === true && queue === undefined;
}

/** Whether the call `older` is no longer needed, because `newer` sends a newer value from the same control. */
function isValueReplacedBy(older: QueueEntry, newer: QueueEntry): boolean {
  if (!areSettingsOfSameControl(older.call, newer.call)) return false;
  // One control may send different changes to different URLs: "without cheese" must not replace "with onions". So an
  // unsent call is only replaced by a call to the same URL.
  return older.needsRetry || (older.isUnsent && haveSameUrl(older.call, newer.call));
}

/** Whether `call` is an order that must not be sent because an earlier call (`failed`) didn't succeed. */
function isOrderBlockedBy({ call }: QueueEntry, { call: failed }: QueueEntry): boolean {
  // If one product can't be added, a tap on "Add" at the next product must still be sent. So a failed tap on a button
  // doesn't block other taps that use the same URL.
  const isSamePress = failed.role === 'order' && failed.url === call.url;
  return call.role === 'order' && !isSamePress && !haveDifferentQueues(failed, call);
}

function haveSameUrl({ type, url }: ActionCall, other: ActionCall): boolean {
  return type === other.type && url === other.url;
}

/**
 * Returns the obstacle that blocks an order after a change has failed. The obstacle contains the message about this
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
