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
 * The app's one queue of calls. A call is in it from the tap until its response is drawn. Each change waits for the
 * response to the change before it, so that the backend receives changes in the right order. Pages and searches wait
 * for changes only a moment, and are requested again if their response misses one. No call waits for a later one.
 */
export class CallQueue {
  /** Changes that are sent when the shopper pauses, such as the amount after several taps on "+". */
  readonly unsentChanges = new Set<{ send(): void }>();
  private entries: readonly QueueEntry[] = [];
  /** Calls that were sent while earlier changes had no response. Their own responses may miss these changes. */
  private entriesMissingChanges: readonly QueueEntry[] = [];
  /**
   * Changes that failed within the last half second. The shopper can't have noticed yet that the control has changed
   * back.
   */
  private readonly unnoticedFailures = new Set<QueueEntry>();
  private isAppInBackground = false;
  /** Whether `sendReadyEntries` is running. If it is called again meanwhile, it only checks all calls once more. */
  private isSendingReady = false;
  private mustCheckAgain = false;
  /** Whether a change is being sent by `runWithoutSendingOthers`. */
  private sendsNothingElse = false;
  /** Whether lost or waiting changes have been sent in the current microtask. */
  private hasJustSent = false;
  /** Makes the calls of the app itself. These aren't repeated when they get lost. */
  private readonly callerWithoutPage: Caller = { handleAnswer: async () => {}, retry() {} };
  /** How many changes the shopper has made. Pages compare this number to find out whether they miss any. */
  userChangeCount = 0;

  constructor(
    private readonly execute: Execute,
    private readonly report: (error: unknown) => void,
    private readonly readSessionKeys: () => SessionKeys = () => [],
    readonly explain?: ExplainObstacle,
  ) {}

  /** Returns a function that tells whether account and shop are still the same as now. */
  readonly createSessionCheck = (): (() => boolean) => {
    const initialKeys = this.readSessionKeys();
    return () => {
      const currentKeys = this.readSessionKeys();
      return initialKeys.every((key, index) => key === undefined || key === currentKeys[index]);
    };
  };

  get hasUnansweredCalls(): boolean {
    return this.entries.some(({ isAnswered }) => !isAnswered);
  }

  /** The shopper's changes of which nobody knows yet whether the backend has them. */
  get unconfirmedChanges(): readonly QueueEntry[] {
    return this.entries.filter((entry) => entry.isUserChange && !entry.hasFinalAnswer && entry.isSameSession());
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
  setAppInBackground(isInBackground: boolean): void {
    this.isAppInBackground = isInBackground;
    this.sendReadyEntries();
  }

  /**
   * Sends lost changes again, and changes that are waiting for a pause. The lost change of `nextControl` is left out,
   * because a newer value follows. Returns true if something was sent just now, so that components haven't rendered the
   * effects yet.
   */
  sendLostAndPostponedChanges(nextControl?: Control): boolean {
    if (this.sendsNothingElse) return false;
    const lostEntries = this.entries.filter(({ needsRetry, call: { control } }) => {
      const isReplacedNext = control !== undefined && control === nextControl;
      return needsRetry && !isReplacedNext;
    });
    const unsentChanges = [...this.unsentChanges];
    if (lostEntries.length + unsentChanges.length > 0) {
      this.hasJustSent = true;
      queueMicrotask(() => {
        this.hasJustSent = false;
      });
    }
    for (const entry of lostEntries) this.retryOrCancel(entry);
    for (const change of unsentChanges) change.send();
    return this.hasJustSent;
  }

  /** Runs a function that sends a change. Other changes that are lost or waiting aren't sent along. */
  runWithoutSendingOthers(run: () => void): void {
    const sentNothingElse = this.sendsNothingElse;
    this.sendsNothingElse = true;
    run();
    this.sendsNothingElse = sentNothingElse;
  }

  /** Adds a call at the end of the queue, or ahead of `insertBefore`. It stays there until its response is drawn. */
  add(call: ActionCall, caller: Caller = this.callerWithoutPage, insertBefore?: QueueEntry): QueueEntry {
    const entry = new QueueEntry(call, this.createSessionCheck(), caller);
    if (!insertBefore) this.replaceEntriesOlderThan(entry);
    // An amount may have got lost since the tap, while the order was waiting for its page to load.
    if (call.role === 'order') for (const other of this.entries) if (other.needsRetry) this.retryOrCancel(other);
    const index = insertBefore ? this.entries.indexOf(insertBefore) : this.entries.length;
    this.entries = this.entries.toSpliced(index, 0, entry);
    if (entry.isUserChange && !insertBefore) this.userChangeCount++;
    this.holdBackAfterUnnoticedFailure(entry);
    if (insertBefore?.needsRetry) {
      entry.isRetry = true;
      insertBefore.successor = entry;
      this.remove(insertBefore);
    }
    return entry;
  }

  /** Keeps an order back if a change has failed so recently that the shopper can't have noticed. */
  private holdBackAfterUnnoticedFailure(entry: QueueEntry): void {
    for (const failed of this.unnoticedFailures) {
      // The shopper has chosen something else instead of the refused value.
      if (areSettingsOfSameControl(failed.call, entry.call)) this.unnoticedFailures.delete(failed);
      else if (failed.answer && isOrderBlockedBy(failed, entry))
        entry.permanentObstacle ??= createObstacleAfterFailure(failed, failed.answer);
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
    // By then the current event handler has added all its calls, so that they can be sent together.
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

  /** Sends a call of the app itself. */
  async sendWithoutPage(call: ActionCall): Promise<ActionResult> {
    const entry = this.add(call);
    await this.sendWhenReady(entry);
    return entry.answer ?? failedResult;
  }

  private remove(entry: QueueEntry): void {
    this.entries = this.entries.filter((other) => other !== entry);
  }

  private entriesAheadOf(entry: QueueEntry): readonly QueueEntry[] {
    return this.entries.slice(0, this.entries.indexOf(entry));
  }

  /** Cancels earlier calls that a new call makes unnecessary. */
  private replaceEntriesOlderThan(entry: QueueEntry): void {
    const { call } = entry;
    if (roles[call.role].isSearch) for (const other of this.entries) markNewerSearch(other, entry);
    if (call.role === 'sessionChange') this.allowChangesOfSameTap(call);
    for (const other of this.entries.toReversed()) {
      // The order includes everything that was set before it, so these values still have to be sent.
      if (other.call.role === 'order' && other.isUnsent) return;
      if (!areSettingsOfSameControl(other.call, call)) continue;
      // The same control may send different changes to different URLs: "with onions" must still be sent when "without
      // cheese" follows.
      if (other.needsRetry || (other.isUnsent && haveSameUrl(other.call, call))) this.cancel(other, entry);
    }
  }

  /** The tap that leads to another shop may also send a change. That change is still sent after the shop has changed. */
  private allowChangesOfSameTap({ edit }: ActionCall): void {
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
    this.mustCheckAgain = true;
    if (this.isSendingReady) return;
    this.isSendingReady = true;
    while (this.mustCheckAgain) {
      this.mustCheckAgain = false;
      for (const entry of this.entries) if (entry.state === 'waiting') this.sendOrDropIfReady(entry);
    }
    this.isSendingReady = false;
  }

  private sendOrDropIfReady(entry: QueueEntry): void {
    const obstacle = this.findObstacleToSending(entry);
    entry.obstacle = obstacle;
    if (!obstacle) void this.sendBatch(this.collectBatchFrom(entry));
    if (!obstacle?.result) return;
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
    // The shopper has signed out or gone to another shop since the tap.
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

  private noteUnansweredChanges(entry: QueueEntry, batch: readonly QueueEntry[]): void {
    const entriesAhead = this.entriesAheadOf(entry).filter((other) => !batch.includes(other));
    entry.unansweredBefore = entriesAhead.filter(
      ({ isUserChange, isAnswered, needsRetry }) =>
        (isUserChange && !isAnswered) || (needsRetry && !entry.isUserChange),
    );
    if (entry.unansweredBefore.length > 0) this.entriesMissingChanges = [...this.entriesMissingChanges, entry];
  }

  private handleAnswers(entries: readonly QueueEntry[], results: readonly ActionResult[]): void {
    // All calls are marked as answered before any response is applied, so that whatever the responses cause counts as
    // newer.
    for (const [index, entry] of entries.entries()) {
      this.runOrReport(() => entry.receive(results[index] ?? failedResult));
      this.retryOrHoldBackOrders(entry);
    }
    // Failed changes are rolled back in reverse order, the latest first.
    for (const entry of entries.toReversed()) void this.applyAnswerAndRemove(entry);
    this.sendReadyEntries();
    this.refetchAfterMissedChanges();
  }

  /** Lets pages repeat calls that may have missed a change, once all these changes have a response. */
  private refetchAfterMissedChanges(): void {
    const readyEntries = this.entriesMissingChanges.filter(
      (entry) =>
        (entry.hasFinalAnswer || !entry.isUserChange) && entry.unansweredBefore.every((other) => other.hasFinalAnswer),
    );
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
      await entry.caller.handleAnswer(entry);
    } catch (error) {
      this.report(error);
    }
    if (!entry.needsRetry) this.remove(entry);
    entry.isDone = true;
    entry.markDone();
    // Orders wait until this response is drawn.
    this.sendReadyEntries();
  }

  /**
   * Keeps orders back after a change before them has failed. Example: the shopper chooses Tuesday and presses "Order".
   * If the backend refuses Tuesday, the order isn't sent: it would come on Monday. A change that only got lost is sent
   * again first.
   */
  private retryOrHoldBackOrders(answered: QueueEntry): void {
    const { call, answer, needsRetry, isRetry, caller } = answered;
    const hasFailed = answered.blocksOrdersWhenFailed && answer?.outcome !== 'done';
    if (!answer || !(needsRetry || hasFailed)) return;
    const laterEntries = this.entries.slice(this.entries.indexOf(answered) + 1);
    // If the shopper has chosen something else since, that choice decides about the orders after it.
    const newerSetting = laterEntries.find((other) => areSettingsOfSameControl(call, other.call));
    const waitingEntries = laterEntries
      .slice(0, newerSetting && laterEntries.indexOf(newerSetting))
      .filter((other) => other.isUnsent && !haveDifferentQueues(call, other.call));
    const orders = waitingEntries.filter((other) => isOrderBlockedBy(answered, other));
    // A control in a tray may set the same value as one on the page.
    const isSetAgain = waitingEntries.some((other) => haveSameUrl(call, other.call));
    if (needsRetry && !isRetry && (orders.length > 0 || isSetAgain)) {
      caller.retry(answered);
      return;
    }
    // An old value is never sent after a newer one.
    if (needsRetry && newerSetting) answered.cancel(newerSetting);
    for (const order of orders) order.permanentObstacle ??= createObstacleAfterFailure(answered, answer);
    if (!newerSetting && !answered.needsRetry) this.noteUnnoticedFailure(answered);
  }

  private noteUnnoticedFailure(failed: QueueEntry): void {
    this.unnoticedFailures.add(failed);
    void delay(reactionTimeMs).then(() => this.unnoticedFailures.delete(failed));
  }

  /** Sends a lost change again, unless its control has a newer value. */
  private retryOrCancel(lost: QueueEntry): void {
    const { callbacks, edit } = lost.call;
    const isSameSession = lost.isSameSession();
    const isReplaced = callbacks?.isReplaced?.() ?? edit?.isReplaced;
    if (!isSameSession) callbacks?.onRefused?.();
    if (isSameSession && !isReplaced) lost.caller.retry(lost);
    else this.cancel(lost);
  }
}

/** Marks an earlier search as outdated because the shopper has started another one on the same page. */
function markNewerSearch(earlier: QueueEntry, { call, caller }: QueueEntry): void {
  const { role, edit, control, queue } = earlier.call;
  const areSearchesOfPage =
    roles[role].isSearch && queue === undefined && call.queue === undefined && earlier.caller === caller;
  if (!areSearchesOfPage || earlier.isAnswered || areSeparateSearches(earlier.call, call)) return;
  // A search that the page repeats by itself can be for an older edit than the earlier search in the queue.
  const isForOlderEdit = call.edit !== undefined && edit !== undefined && call.edit.createdAt < edit.createdAt;
  if (isForOlderEdit) return;
  if (control === call.control) earlier.isReplaced = true;
  earlier.hasNewerSearch = !earlier.isReplaced;
  if (earlier.isReplaced) earlier.stopWaitingForAnswer();
}

/** Whether the second call is an order that must not be sent after the first call has failed. */
function isOrderBlockedBy({ call }: QueueEntry, { call: other }: QueueEntry): boolean {
  // If one product can't be added, a tap on "Add" at the next product is still sent.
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
function createObstacleAfterFailure({ call }: QueueEntry, answer: ActionResult): Obstacle {
  const { message, overlayMessage } = answer;
  const result = { ...emptyResult, outcome: outcomeOfDroppedOrder(answer), message, overlayMessage };
  return { rule: 'failedChange', other: call, result };
}

function outcomeOfDroppedOrder(answer: ActionResult): Outcome {
  if (isUnreached(answer)) return 'unreached';
  return isUnansweredOrUnreadable(answer) ? 'unanswered' : 'refused';
}
