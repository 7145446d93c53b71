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
 * for changes only briefly. If their responses lack a change, they are requested again.
 */
export class CallQueue {
  /** Debounced changes that are still waiting for a pause, such as the amount during several taps on "+". */
  readonly debouncedChanges = new Set<{ sendOrDropPending(): void }>();
  private entries: readonly QueueEntry[] = [];
  /**
   * Calls that were sent while earlier changes had no response yet. The responses to these calls may lack the changes.
   */
  private entriesMissingChanges: readonly QueueEntry[] = [];
  /**
   * Changes that were refused within the last half second. The shopper can't have noticed yet that the control shows
   * its old value again.
   */
  private unnoticedFailures: readonly QueueEntry[] = [];
  private isAppInBackground = false;
  /** Whether `sendReadyEntries` is running. */
  private isSendingReady = false;
  /** Whether `sendReadyEntries` was called again while it was running. */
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
  private readonly callerWithoutPage: Caller = { applyAnswerAndWaitUntilSeen: async () => {}, retry() {} };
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
  get unconfirmedUserChanges(): readonly QueueEntry[] {
    return this.entries.filter(
      (entry) => entry.isUserChange && !entry.hasEndedIncludingRetries && entry.isSameSession(),
    );
  }

  /** Returns the calls of a page that have no response yet. */
  callsAwaitedBy(caller: Caller): readonly QueueEntry[] {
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
    this.sendReadyEntries();
  }

  /**
   * Sends changes that are still waiting: changes that got lost, and debounced changes. Called before each action, so
   * that the backend gets earlier changes first. Drops a change if its control has a newer value, or if the shopper has
   * changed the account or the shop. The control `exceptLostChangesOf` is about to send a newer value, so its lost
   * change is skipped.
   */
  sendOrDropPendingChanges(exceptLostChangesOf?: Control): void {
    const lostChanges = this.changesToRetry.filter(({ call }) => !call.control || call.control !== exceptLostChangesOf);
    const debouncedChanges = [...this.debouncedChanges];
    if (lostChanges.length + debouncedChanges.length > 0) this.letActionsOfThisEventWait();
    this.retryOrRollBackObsolete(lostChanges);
    for (const change of debouncedChanges) change.sendOrDropPending();
  }

  /**
   * Lets all actions of the current event wait until the components have rendered the changes that are sent before.
   * That takes one microtask.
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
    else if (setsValue) this.replaceOlderValues(entry);
    else if (call.role === 'sessionChange') this.keepChangesOfSameTap(call);
    else if (call.role === 'order') this.prepareOrder(entry);
    this.entries = [...this.entries, entry];
    if (entry.isUserChange) this.userChangeCount++;
    return entry;
  }

  private prepareOrder(order: QueueEntry): void {
    // A change may have got lost while the order waited for its page to load. The backend needs the change first.
    this.retryOrRollBackObsolete(this.changesToRetry);
    // The shopper can't have noticed yet that an earlier choice was refused, so the order must not be sent.
    const failed = this.unnoticedFailures.find((other) => isOrderBlockedBy(order, other));
    if (failed) order.obstacle = createObstacleAfterFailure(failed);
  }

  /** Adds a call directly before `next`. Example: a reload of the page before an order that is waiting in the queue. */
  insertBefore(next: QueueEntry, call: ActionCall, caller: Caller): QueueEntry {
    const entry = new QueueEntry(call, this.createSessionCheck(), caller);
    this.entries = this.entries.toSpliced(this.entries.indexOf(next), 0, entry);
    return entry;
  }

  /** Removes a lost call from the queue. The queue already contains `retry`, which sends the same change again. */
  removeLostEntryAndLinkRetry(lost: QueueEntry, retry: QueueEntry): void {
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
    this.sendReadyEntries();
  }

  /** Tells developers in the console why an order still hasn't been sent after 3 seconds. */
  private scheduleExplanationIfOrderStaysBlocked(order: QueueEntry): void {
    if (!this.explain) return;
    void delay(explainWaitAfterMs).then(() => {
      if (order.isUnsent && order.obstacle) this.explain?.(order.call.url, order.obstacle);
    });
  }

  /**
   * Sends a call that belongs to no page, as soon as the calls that it has to wait for are finished. Returns its
   * result.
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
   * Called when the shopper searches again. Ignores the response to an earlier search made with the same control. A
   * search made with another control may update another part of the page, so the nodes in its response are still used.
   */
  private ignoreOrLimitOlderAnswers(newerSearch: QueueEntry): void {
    for (const earlier of this.entries.filter((other) => isSearchReplacedBy(other, newerSearch))) {
      if (earlier.call.control === newerSearch.call.control) earlier.ignoreAnswerAndEndWait();
      else earlier.hasNewerSearch = true;
    }
  }

  /**
   * Called when a control sends a new value. Older values aren't sent any more, and no longer block orders if refused.
   */
  private replaceOlderValues(newer: QueueEntry): void {
    this.unnoticedFailures = this.unnoticedFailures.filter(({ call }) => !areSettingsOfSameControl(call, newer.call));
    for (const older of this.findCallsReplacedBy(newer)) this.cancelInFavorOf(older, newer);
  }

  /** Cancels an unsent or lost call, and removes it from the queue. */
  private cancelInFavorOf(older: QueueEntry, newer: QueueEntry): void {
    const wasLost = older.needsRetry;
    older.cancelAsRefusedInFavorOf(newer);
    // The page still waits for an unsent call, and may show a placeholder. There is no answer to apply, so the page
    // only removes the placeholder. It no longer waits for a lost call.
    if (wasLost) this.remove(older);
    else void this.applyAnswerAndContinueQueue(older);
  }

  private findCallsReplacedBy(newer: QueueEntry): readonly QueueEntry[] {
    // An unsent order needs the values that were set before it, so these values must still be sent.
    const latestUnsentOrder = this.entries.findLast((other) => other.call.role === 'order' && other.isUnsent);
    const replaceableEntries = latestUnsentOrder ? this.entriesAfter(latestUnsentOrder) : this.entries;
    return replaceableEntries.filter((older) => isValueReplacedBy(older, newer));
  }

  /**
   * Called when the shopper switches to another account or shop. Earlier changes are dropped after the switch, but a
   * change that was made by the same tap is still sent.
   */
  private keepChangesOfSameTap({ edit }: ActionCall): void {
    if (edit === undefined) return;
    for (const other of this.entries) if (other.call.edit === edit) other.isSameSession = () => true;
  }

  /**
   * Limits the time that a page or search waits for earlier changes. The limit depends on the changes: it is 5 seconds
   * for an amount, and 1 second for an order.
   */
  private limitWaitForChanges(entry: QueueEntry): void {
    if (!roles[entry.call.role].waitsForChanges) return;
    const awaitedCalls = this.entriesBefore(entry).filter((other) => entry.mustWaitFor(other));
    const maxWaitMs = Math.max(0, ...awaitedCalls.map(({ call }) => roles[call.role].delaysReadsMs ?? 0));
    if (maxWaitMs === 0) return;
    void delay(maxWaitMs).then(() => {
      entry.hasWaitedEnough = true;
      this.sendReadyEntries();
    });
  }

  /** Sends all calls that no longer have to wait, and ends those that can never be sent. */
  private sendReadyEntries(): void {
    // Sending a request can call this method again. The inner call must not send anything, because its requests could
    // overtake the current one. Instead, it makes the loop below check all entries once more.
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
      this.handleAnswers([entry], [obstacle.result]);
    } else {
      // The call keeps waiting. If an order waits because its page is outdated, the page is reloaded first.
      obstacle.reloadPage?.();
    }
  }

  /**
   * Returns why a call can't be sent now, or undefined if it can. The calls in `sentTogether` are part of the same
   * request, so this call needn't wait for them.
   */
  private findObstacleToSending(entry: QueueEntry, sentTogether: readonly QueueEntry[] = []): Obstacle | undefined {
    if (entry.isBlockedForGood) return entry.obstacle;
    const awaited = this.findCallToWaitFor(entry, sentTogether);
    if (awaited) return { rule: 'waits', other: awaited.call };
    const { role } = entry.call;
    const isChange = roles[role].changeBy !== undefined;
    // The shopper has signed out or gone to another shop since the tap.
    if (isChange && !entry.isSameSession()) return { rule: 'otherShopper', result: failedResult };
    return role === 'order' ? this.askPageForObstacle(entry) : undefined;
  }

  private findCallToWaitFor(entry: QueueEntry, sentTogether: readonly QueueEntry[]): QueueEntry | undefined {
    const earlierEntries = this.entriesBefore(entry).filter((other) => !sentTogether.includes(other));
    return earlierEntries.find((other) => entry.mustWaitFor(other, this.isAppInBackground));
  }

  private askPageForObstacle(order: QueueEntry): Obstacle | undefined {
    try {
      return order.caller.findOrderObstacleAndRemedy?.(order);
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
    const requestId = Symbol();
    for (const entry of batch) entry.markSent(requestId);
    // Earlier changes may still be on their way to the backend. The responses to these calls may then lack the changes.
    this.rememberEarlierChangesAnswersMayLack(batch);
    // If an error occurs, there are no results, and all calls count as failed.
    let results: readonly ActionResult[] = [];
    try {
      results = await this.execute(batch.map(({ call }) => call));
    } catch (error) {
      this.report(error);
    }
    this.handleAnswers(batch, results);
  }

  /** Records which earlier changes may be missing from the responses to the calls in `batch`. */
  private rememberEarlierChangesAnswersMayLack(batch: readonly QueueEntry[]): void {
    for (const entry of batch) {
      entry.unansweredBefore = this.findEarlierChangesAnswerMayLack(entry, batch);
      if (entry.unansweredBefore.length > 0) this.entriesMissingChanges = [...this.entriesMissingChanges, entry];
    }
  }

  /**
   * Returns the earlier changes that may be missing in the response to `entry`, because the backend may handle `entry`
   * before them. Calls in `exceptSentTogether` are part of the same request, so the backend handles them in order.
   */
  private findEarlierChangesAnswerMayLack(
    entry: QueueEntry,
    exceptSentTogether: readonly QueueEntry[],
  ): readonly QueueEntry[] {
    return this.entriesBefore(entry).filter((other) => {
      if (exceptSentTogether.includes(other)) return false;
      // If another change got lost and will be sent again, the response to a page load or a search may lack that
      // change.
      if (other.needsRetry) return !entry.isUserChange;
      return other.isUserChange && !other.isAttemptOver;
    });
  }

  /** Handles the results of calls that were sent together, and then sends the calls that waited for them. */
  private handleAnswers(entries: readonly QueueEntry[], results: readonly ActionResult[]): void {
    // All answers are stored before the first one is applied. An answer may cause new edits and requests, which then
    // count as newer than all answers.
    this.storeAnswersAndNotifyControls(entries, results);
    // Orders that depend on a failed change must be blocked before the next calls are sent.
    for (const entry of entries) {
      if (entry.needsRetry) this.handleLostChange(entry);
      else if (entry.answer?.outcome !== 'done') this.blockOrdersAfterFailure(entry);
    }
    // A failed call restores what the page showed before that call, so the latest call has to be undone first.
    for (const entry of entries.toReversed()) void this.applyAnswerAndContinueQueue(entry);
    // Most waiting calls only wait for the responses, not until the page is drawn, so they are sent now.
    this.sendReadyEntries();
    // Pages and searches that were answered before these changes may lack them, and are requested again.
    this.refetchResponsesIfMissingChangesSettled();
  }

  /** Stores the result of each call. A call without a result has failed. */
  private storeAnswersAndNotifyControls(entries: readonly QueueEntry[], results: readonly ActionResult[]): void {
    for (const [index, entry] of entries.entries()) {
      // If one control throws an error, the other calls must still be completed.
      runOrReport(() => entry.endWithAnswer(results[index] ?? failedResult), this.report);
    }
  }

  /**
   * Requests data again if its first response may lack changes that had no response yet when the request was sent.
   * Waits until the backend has responded to all these changes.
   */
  private refetchResponsesIfMissingChangesSettled(): void {
    const readyEntries = this.entriesMissingChanges.filter(isReadyToBeRefetched);
    this.entriesMissingChanges = this.entriesMissingChanges.filter((entry) => !readyEntries.includes(entry));
    for (const entry of readyEntries) entry.caller.refetchContentOf?.(entry);
  }

  /**
   * Lets the page apply the response to a call. Then removes the call from the queue, and sends the calls that waited
   * for it.
   */
  private async applyAnswerAndContinueQueue(entry: QueueEntry): Promise<void> {
    try {
      await entry.caller.applyAnswerAndWaitUntilSeen(entry);
    } catch (error) {
      this.report(error);
    }
    // A lost change keeps its place in the queue until it is sent again, although the page no longer waits for it.
    if (!entry.needsRetry) this.remove(entry);
    entry.markDoneAndResolvePromise();
    // If the response was a page, orders may have been waiting for the page to be drawn.
    this.sendReadyEntries();
  }

  /**
   * Called when a change got lost on the way to the backend. Sends the change again at once if a later call needs it.
   * Otherwise, the change stays in the queue, and `sendOrDropPendingChanges` sends it before the shopper's next action.
   */
  private handleLostChange(lost: QueueEntry): void {
    const isNeeded = this.mustArriveBeforeLaterCall(lost);
    if (isNeeded && !lost.isRetry) {
      lost.caller.retry(lost);
      return;
    }
    // The second attempt got lost, too, so the orders that need the change aren't sent.
    if (isNeeded) this.blockOrdersDependingOn(lost);
    // If the control has sent a newer value, the lost value must not be sent again: it would replace the newer one.
    const newerValue = this.findNextValueOfSameControl(lost);
    if (newerValue) lost.cancelAsRefusedInFavorOf(newerValue);
  }

  /** Whether a later call in the queue may only be sent after the lost change. */
  private mustArriveBeforeLaterCall(lost: QueueEntry): boolean {
    // Two controls may change the same setting, such as a control on the page and its copy in a tray. They use the same
    // URL. The lost value of one control must not arrive after the newer value of the other.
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
      // An order that is already blocked keeps its first obstacle, so that the shopper reads the message of the first
      // failed change.
      if (!later.isBlockedForGood && isOrderBlockedBy(later, failed))
        later.obstacle = createObstacleAfterFailure(failed);
    }
  }

  /**
   * Called when a control shows its old value again, because the new value was refused. Orders that the shopper places
   * before they have had time to notice this are dropped, not postponed.
   */
  private blockNewOrdersForReactionTime(failed: QueueEntry): void {
    this.unnoticedFailures = [...this.unnoticedFailures, failed];
    void delay(reactionTimeMs).then(() => {
      this.unnoticedFailures = this.unnoticedFailures.filter((other) => other !== failed);
    });
  }

  /**
   * Returns the unsent calls that need the value of `change`. These are the calls between `change` and the next value
   * that the same control sends.
   */
  private findUnsentCallsDependingOn(change: QueueEntry): readonly QueueEntry[] {
    const newerValue = this.findNextValueOfSameControl(change);
    const entriesBeforeNewerValue = newerValue ? this.entriesBefore(newerValue) : this.entries;
    const dependentEntries = this.entriesAfter(change).filter((later) => entriesBeforeNewerValue.includes(later));
    return dependentEntries.filter((later) => later.isUnsent && !haveDifferentQueues(change.call, later.call));
  }

  /** Returns the next call in the queue that sets a value with the same control. */
  private findNextValueOfSameControl(change: QueueEntry): QueueEntry | undefined {
    return this.entriesAfter(change).find((other) => areSettingsOfSameControl(change.call, other.call));
  }

  /**
   * Sends lost changes again. If the shopper has set a newer value, or changed the account or the shop, a change is
   * rolled back instead.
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
 * Whether the backend has responded to all changes that may be missing from the response to `entry`. Only then is it
 * worth requesting the data again.
 */
function isReadyToBeRefetched(entry: QueueEntry): boolean {
  // A change that got lost is sent again, so its response is only final after the last attempt.
  const willBeSentAgain = entry.isUserChange && !entry.hasEndedIncludingRetries;
  return !willBeSentAgain && entry.unansweredBefore.every((change) => change.hasEndedIncludingRetries);
}

/** Whether the failure of a change also blocks orders that the shopper makes right after the failure. */
function mustBlockNewOrdersAfter(answer: ActionResult | undefined): boolean {
  // After a server error such as 502, the change may have succeeded. New orders then wait until the page has reloaded.
  // Without a network, the page can't reload, so new orders are blocked.
  return answer !== undefined && (isRefused(answer) || isUnreached(answer));
}

/**
 * Whether a newer search on the same page replaces an earlier one, so that the response to the earlier one is ignored.
 */
function isSearchReplacedBy(earlier: QueueEntry, newer: QueueEntry): boolean {
  const { call } = earlier;
  const { call: newerCall } = newer;
  if (earlier.isAttemptOver || earlier.caller !== newer.caller) return false;
  if (!isReplaceableSearch(call) || !isReplaceableSearch(newerCall)) return false;
  if (areSeparateSearches(call, newerCall)) return false;
  // The page may repeat a lost search for "tea" after the shopper has searched for "coffee". The repeated search is
  // then last in the queue, but it must not replace the search for "coffee", which the shopper entered later.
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
  // A newer call replaces an unsent older call only if both have the same URL. One control may send different changes
  // to different URLs, and "without cheese" must not replace "with onions".
  return older.needsRetry || (older.isUnsent && haveSameUrl(older.call, newer.call));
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
