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
  private readonly unnoticedFailures = new Set<QueueEntry>();
  private isAppInBackground = false;
  /** Whether `sendReadyEntries` is running. */
  private isSendingReady = false;
  /** Whether `sendReadyEntries` was called again while it was running. */
  private mustCheckAgain = false;
  /** Whether a change is being sent by `runWithoutSendingOthers`. */
  private sendsNothingElse = false;
  /** Whether `sendLostAndPostponedChanges` has sent anything in the current microtask. */
  private hasJustSentChanges = false;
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
    const lostEntries = this.entries.filter(
      ({ needsRetry, call }) => needsRetry && (call.control === undefined || call.control !== nextControl),
    );
    const unsentChanges = [...this.unsentChanges];
    if (lostEntries.length + unsentChanges.length > 0) this.markChangesAsJustSent();
    for (const entry of lostEntries) this.retryLostUnlessOutdated(entry);
    for (const change of unsentChanges) change.send();
  }

  private markChangesAsJustSent(): void {
    this.hasJustSentChanges = true;
    queueMicrotask(() => {
      this.hasJustSentChanges = false;
    });
  }

  /** Whether an action has to wait until components have rendered the effects of changes that were sent just now. */
  get hasUnrenderedChanges(): boolean {
    // The action that sends a change doesn't wait for the other changes.
    return this.hasJustSentChanges && !this.sendsNothingElse;
  }

  /** Runs a function that sends a change. Lost and debounced changes aren't sent along with it. */
  runWithoutSendingOthers(run: () => void): void {
    const sentNothingElse = this.sendsNothingElse;
    this.sendsNothingElse = true;
    run();
    this.sendsNothingElse = sentNothingElse;
  }

  /** Adds a call at the end of the queue. It stays there until its response is drawn. */
  addAndCancelReplaced(call: ActionCall, caller: Caller = this.callerWithoutPage): QueueEntry {
    const entry = new QueueEntry(call, this.createSessionCheck(), caller);
    this.cancelOrRepeatEarlierEntries(entry);
    this.entries = [...this.entries, entry];
    if (entry.isUserChange) this.userChangeCount++;
    this.holdBackAfterUnnoticedFailure(entry);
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

  /** Cancels, marks or repeats calls in the queue because of a new call, which isn't in the queue yet. */
  private cancelOrRepeatEarlierEntries(entry: QueueEntry): void {
    const { role } = entry.call;
    if (roles[role].isSearch) for (const other of this.entries) markNewerSearch(other, entry);
    if (role === 'sessionChange') this.allowDespiteSessionChange(entry.call);
    this.cancelOlderValues(entry);
    // While the order waited for its page to load, the request for an amount may have been lost. The amount is sent
    // again before the order.
    if (role === 'order') for (const other of this.entries) if (other.needsRetry) this.retryLostUnlessOutdated(other);
  }

  /** Holds back an order if a change has failed so recently that the shopper can't have noticed. */
  private holdBackAfterUnnoticedFailure(entry: QueueEntry): void {
    for (const failed of this.unnoticedFailures) {
      // The shopper has already replaced the refused value with this new one, so the failure no longer matters.
      if (areSettingsOfSameControl(failed.call, entry.call)) this.unnoticedFailures.delete(failed);
      else holdBackIfBlocked(entry, failed);
    }
  }

  /**
   * Sends a call when it no longer has to wait for others. The promise resolves when everything that the response asks
   * for is done.
   */
  sendWhenReady(entry: QueueEntry): Promise<void> {
    this.limitWaitForChanges(entry);
    if (entry.call.role === 'order') this.explainLongWait(entry);
    if (entry.call.queue === undefined) this.markReadyAndSend([entry]);
    // When the microtask runs, the current event handler has added all its calls, so that they can be sent together.
    else queueMicrotask(() => this.markReadyAndSend(this.entries));
    return entry.done;
  }

  private markReadyAndSend(entries: readonly QueueEntry[]): void {
    for (const entry of entries) if (entry.state === 'gathered') entry.state = 'waiting';
    this.sendReadyEntries();
  }

  private explainLongWait(order: QueueEntry): void {
    if (!this.explain) return;
    void delay(explainWaitAfterMs).then(() => {
      if (order.isUnsent && order.obstacle) this.explain?.(order.call.url, order.obstacle);
    });
  }

  /** Sends a call that the app makes itself, without a page. */
  async sendWithoutPage(call: ActionCall): Promise<ActionResult> {
    const entry = this.addAndCancelReplaced(call);
    await this.sendWhenReady(entry);
    return entry.answer ?? failedResult;
  }

  private remove(entry: QueueEntry): void {
    this.entries = this.entries.filter((other) => other !== entry);
  }

  private entriesAheadOf(entry: QueueEntry): readonly QueueEntry[] {
    return this.entries.slice(0, this.entries.indexOf(entry));
  }

  /** Cancels unsent and lost calls with an older value of the same control. */
  private cancelOlderValues(entry: QueueEntry): void {
    const { call } = entry;
    // Only values that were set after the latest unsent order can be cancelled. The order needs the values that were
    // set before it, so they must still be sent.
    const latestOrder = this.entries.findLastIndex((other) => other.call.role === 'order' && other.isUnsent);
    const olderValues = this.entries
      .slice(latestOrder + 1)
      .filter((other) => areSettingsOfSameControl(other.call, call));
    for (const other of olderValues.toReversed()) {
      // The same control may send different changes to different URLs: "with onions" must still be sent when "without
      // cheese" follows.
      const isUnsentValue = other.isUnsent && haveSameUrl(other.call, call);
      if (isUnsentValue || other.needsRetry) this.cancel(other, entry);
    }
  }

  /**
   * A tap that switches to another shop may also send a change. Changes are normally dropped after a switch, but this
   * one is still sent, because it belongs to the same tap.
   */
  private allowDespiteSessionChange({ edit }: ActionCall): void {
    if (!edit) return;
    for (const other of this.entries) if (other.call.edit === edit) other.isSameSession = () => true;
  }

  private cancel(entry: QueueEntry, successor?: QueueEntry): void {
    const wasLost = entry.needsRetry;
    entry.cancel(successor);
    if (wasLost) this.remove(entry);
    else void this.applyAnswerAndRemove(entry);
  }

  /** Limits the time that pages and searches wait for earlier changes. */
  private limitWaitForChanges(entry: QueueEntry): void {
    if (!roles[entry.call.role].waitsForChanges) return;
    const changes = this.entriesAheadOf(entry).filter((other) => entry.mustWaitFor(other, false));
    const maxWaitMs = Math.max(0, ...changes.map(({ call }) => roles[call.role].delaysReadsMs ?? 0));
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
        for (const entry of this.entries) if (entry.state === 'waiting') this.sendOrDropIfReady(entry);
      }
    } finally {
      this.isSendingReady = false;
    }
  }

  private sendOrDropIfReady(entry: QueueEntry): void {
    const obstacle = this.findObstacleToSending(entry);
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
   * Returns why a call can't be sent now, or undefined if it can. Calls of the same `batch` don't wait for each other.
   */
  private findObstacleToSending(entry: QueueEntry, batch: readonly QueueEntry[] = []): Obstacle | undefined {
    if (entry.permanentObstacle) return entry.permanentObstacle;
    const ahead = this.entriesAheadOf(entry).filter((other) => !batch.includes(other));
    const awaited = ahead.find((other) => entry.mustWaitFor(other, this.isAppInBackground));
    if (awaited) return { rule: 'waits', other: awaited.call };
    // If the shopper has signed out or gone to another shop since the tap, the change isn't sent.
    if (roles[entry.call.role].changeBy && !entry.isSameSession())
      return { rule: 'otherShopper', result: failedResult };
    if (entry.call.role !== 'order') return undefined;
    return this.runOrReport(() => entry.caller.reloadOrFindObstacleToOrder?.(entry), {
      rule: 'fault',
      result: failedResult,
    });
  }

  /**
   * Returns the calls that can be sent together with the first one: those that follow it in its queue, have the same
   * URL and needn't wait for anything else.
   */
  private collectBatchFrom(first: QueueEntry): readonly QueueEntry[] {
    const { queue } = first.call;
    const batch = [first];
    if (queue === undefined) return batch;
    for (const entry of this.entries) {
      if (entry.call.queue !== queue || entry.state !== 'waiting' || entry === first) continue;
      if (!haveSameUrl(entry.call, first.call) || this.findObstacleToSending(entry, batch)) break;
      batch.push(entry);
    }
    return batch;
  }

  private async sendBatch(batch: readonly QueueEntry[]): Promise<void> {
    const request = Symbol();
    for (const entry of batch) {
      entry.state = 'sent';
      entry.roundTrip.markSent(request);
      this.noteUnansweredChanges(entry, batch);
    }
    let results: readonly ActionResult[] = [];
    try {
      results = await this.execute(batch.map(({ call }) => call));
    } catch (error) {
      this.report(error);
    }
    this.handleAnswers(batch, results);
  }

  /**
   * Stores which earlier changes may be missing from the response to a call, because they have no response yet. Calls
   * of the same `batch` don't count, because the backend handles them in order.
   */
  private noteUnansweredChanges(entry: QueueEntry, batch: readonly QueueEntry[]): void {
    const entriesAhead = this.entriesAheadOf(entry).filter((other) => !batch.includes(other));
    entry.unansweredBefore = entriesAhead.filter((other) => {
      const isPending = other.isUserChange && !other.isAnswered;
      // The response to a page load or search may also be missing a change that got lost and will be sent again later.
      const isMissingInRead = other.needsRetry && !entry.isUserChange;
      return isPending || isMissingInRead;
    });
    if (entry.unansweredBefore.length > 0) this.entriesMissingChanges = [...this.entriesMissingChanges, entry];
  }

  private handleAnswers(entries: readonly QueueEntry[], results: readonly ActionResult[]): void {
    // All calls are marked as answered before any response is applied. Edits and requests that a response triggers then
    // count as newer than all these responses.
    for (const [index, entry] of entries.entries()) {
      this.runOrReport(() => entry.receiveAnswerAndNotifyControl(results[index] ?? failedResult));
      if (entry.needsRetry) this.retryIfLaterCallsDepend(entry);
      else if (entry.blocksOrdersWhenFailed && entry.answer?.outcome !== 'done') this.holdBackOrdersAfterFailure(entry);
    }
    // Failed changes are rolled back in reverse order, the latest first.
    for (const entry of entries.toReversed()) void this.applyAnswerAndRemove(entry);
    this.sendReadyEntries();
    this.refetchAfterMissedChanges();
  }

  /**
   * Lets pages repeat calls that were sent while earlier changes had no response, because the responses to these calls
   * may be missing the changes. Waits until the backend has responded to all the changes.
   */
  private refetchAfterMissedChanges(): void {
    const readyEntries = this.entriesMissingChanges.filter((entry) => {
      const willBeSentAgain = entry.isUserChange && !entry.isLatestSuccessorSettled;
      return !willBeSentAgain && entry.unansweredBefore.every((other) => other.isLatestSuccessorSettled);
    });
    this.entriesMissingChanges = this.entriesMissingChanges.filter((entry) => !readyEntries.includes(entry));
    for (const entry of readyEntries) entry.caller.reloadOrRefetchIfStale?.(entry);
  }

  /** Runs a function and reports errors. An error on one page must not stop the calls of other pages. */
  private runOrReport<T>(run: () => T, resultAfterError?: T): T | undefined {
    try {
      return run();
    } catch (error) {
      this.report(error);
      return resultAfterError;
    }
  }

  private async applyAnswerAndRemove(entry: QueueEntry): Promise<void> {
    try {
      await entry.caller.applyAnswerAndWaitUntilDrawn(entry);
    } catch (error) {
      this.report(error);
    }
    if (!entry.needsRetry) this.remove(entry);
    entry.isDone = true;
    entry.markDone();
    // If the response was a page, orders may have been waiting for the page to be drawn.
    this.sendReadyEntries();
  }

  /**
   * Sends a lost change again immediately if a later call in the queue needs the change. If no call needs it, it is
   * sent again with the shopper's next action. If it got lost a second time, orders that depend on it are held back.
   */
  private retryIfLaterCallsDepend(lost: QueueEntry): void {
    const dependentEntries = this.findEntriesDependingOn(lost);
    // Another control, such as one in a tray, may set the same value. The lost value must not arrive after the value of
    // the other control.
    const isNeededNow = dependentEntries.some(
      (other) => isOrderBlockedBy(lost, other) || haveSameUrl(lost.call, other.call),
    );
    if (isNeededNow && !lost.isRetry) {
      lost.caller.retry(lost);
      return;
    }
    // If the queue contains a newer value of the same control, the lost value isn't sent again, because it would arrive
    // after the newer one.
    const newerSetting = this.findNewerSetting(lost);
    if (newerSetting) lost.cancel(newerSetting);
    for (const other of dependentEntries) holdBackIfBlocked(other, lost);
  }

  /**
   * Holds back orders after an earlier change has failed. Example: the delivery day is Monday, and the shopper chooses
   * Tuesday and presses "Order". If the backend refuses Tuesday, the order isn't sent, because it would be delivered on
   * Monday.
   */
  private holdBackOrdersAfterFailure(failed: QueueEntry): void {
    for (const other of this.findEntriesDependingOn(failed)) holdBackIfBlocked(other, failed);
    // If the response can't be read, the change may have worked. The page then reloads, and orders wait for that.
    const isRefusal = failed.answer !== undefined && isRefused(failed.answer);
    if (isRefusal && !this.findNewerSetting(failed)) this.noteUnnoticedFailure(failed);
  }

  /** Returns the unsent calls after a change, up to the next change of the same control. */
  private findEntriesDependingOn(change: QueueEntry): readonly QueueEntry[] {
    const newerSetting = this.findNewerSetting(change);
    const start = this.entries.indexOf(change) + 1;
    const end = newerSetting && this.entries.indexOf(newerSetting);
    return this.entries
      .slice(start, end)
      .filter((other) => other.isUnsent && !haveDifferentQueues(change.call, other.call));
  }

  /** Returns the next change of the same control. Orders after that newer change no longer depend on the given one. */
  private findNewerSetting(change: QueueEntry): QueueEntry | undefined {
    const laterEntries = this.entries.slice(this.entries.indexOf(change) + 1);
    return laterEntries.find((other) => areSettingsOfSameControl(change.call, other.call));
  }

  private noteUnnoticedFailure(failed: QueueEntry): void {
    this.unnoticedFailures.add(failed);
    void delay(reactionTimeMs).then(() => this.unnoticedFailures.delete(failed));
  }

  /**
   * Sends a lost change again, unless its control has a newer value, or the shopper has switched to another account or
   * shop.
   */
  private retryLostUnlessOutdated(lost: QueueEntry): void {
    const { callbacks, edit } = lost.call;
    if (!lost.isSameSession()) {
      callbacks?.onRefused?.();
      this.cancel(lost);
      return;
    }
    const hasNewerValue = callbacks?.isReplaced?.() ?? edit?.isReplaced;
    if (hasNewerValue) this.cancel(lost);
    else lost.caller.retry(lost);
  }
}

/** Marks an earlier call as outdated if it is a search that the new search replaces. */
function markNewerSearch(earlier: QueueEntry, newer: QueueEntry): void {
  const isSamePage = earlier.caller === newer.caller;
  if (!isSamePage || earlier.isAnswered || !isSearchReplacedBy(earlier.call, newer.call)) return;
  // The search of another control may update another part of the page, so the nodes in the earlier response are still
  // used.
  if (earlier.call.control !== newer.call.control) {
    earlier.hasNewerSearch = true;
    return;
  }
  earlier.isReplaced = true;
  earlier.stopWaitTimers();
}

/** Whether `newer` is a later search by the shopper that replaces the earlier search. */
function isSearchReplacedBy(earlier: ActionCall, newer: ActionCall): boolean {
  // Searches in a named queue never replace each other: all of them are sent.
  const hasNamedQueue = earlier.queue !== undefined || newer.queue !== undefined;
  if (!roles[earlier.role].isSearch || hasNamedQueue || areSeparateSearches(earlier, newer)) return false;
  // When the page repeats a search by itself, the repeated search may belong to an older edit than the search that is
  // already in the queue.
  const isForOlderEdit = earlier.edit && newer.edit && newer.edit.createdAt < earlier.edit.createdAt;
  return !isForOlderEdit;
}

/** Makes sure that an entry is never sent if it is an order that the failed change blocks. */
function holdBackIfBlocked(entry: QueueEntry, failed: QueueEntry): void {
  if (isOrderBlockedBy(failed, entry)) entry.permanentObstacle ??= createObstacleAfterFailure(failed);
}

/** Whether the second call is an order that must not be sent after the first call has failed. */
function isOrderBlockedBy({ call }: QueueEntry, { call: other }: QueueEntry): boolean {
  // A failed tap doesn't block taps on the same kind of button. Example: if one product can't be added, a tap on "Add"
  // at the next product is still sent.
  const isSamePress = other.role === call.role && other.url === call.url;
  return other.role === 'order' && !isSamePress && !haveDifferentQueues(call, other);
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
