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
import { type ActionResult, emptyResult, failedResult, isUnansweredOrUnreadable, isUnreached } from './response';
import { roles } from './roles';

/**
 * Sends a call to the backend, or hands it to the app's own handler. Calls that have waited in a queue come together,
 * and each of them gets a result.
 */
export type Execute = (calls: readonly ActionCall[]) => Promise<readonly ActionResult[]>;
/** Who is signed in and where they shop, text by text; undefined for what nobody knows yet. */
type SessionKeys = readonly (string | undefined)[];

/** After this time developers are told what an order waits for. */
const explainWaitAfterMs = 3000;

/**
 * All calls of the app that are not done yet, in the order in which things were done, on whichever page. What the shopper
 * changes goes out after the answer to the change before it, so that no two answers cross. Pages and searches wait for that
 * only a moment, and ask again. Nothing ever waits for what is behind it.
 */
export class CallQueue {
  /** What is told as soon as the shopper rests. */
  readonly unsentChanges = new Set<{ send(): void }>();
  private entries: readonly QueueEntry[] = [];
  /** Those whose answer lacks something that has no answer yet. */
  private entriesMissingChanges: readonly QueueEntry[] = [];
  /** Changes that have failed so recently that the shopper can't have noticed it. */
  private readonly unnoticedFailures = new Set<QueueEntry>();
  private isAppInBackground = false;
  private isSendingReady = false;
  private mustCheckAgain = false;
  private sendsNothingElse = false;
  private hasJustSent = false;
  /** Makes the calls that no page has made. None of them is told again. */
  private readonly callerWithoutPage: Caller = { handleAnswer: async () => {}, retry() {} };
  /** How many changes the shopper has made. */
  userChangeCount = 0;

  constructor(
    private readonly execute: Execute,
    private readonly report: (error: unknown) => void,
    private readonly readSessionKeys: () => SessionKeys = () => [],
    readonly explain?: ExplainObstacle,
  ) {}

  /** The result tells later whether the shopper is still the one of this moment, and in the same shop. */
  readonly createSessionCheck = (): (() => boolean) => {
    const before = this.readSessionKeys();
    return () => {
      const now = this.readSessionKeys();
      return before.every((text, place) => text === undefined || text === now[place]);
    };
  };

  get hasUnansweredCalls(): boolean {
    return this.entries.some(({ isAnswered }) => !isAnswered);
  }

  /** What the shopper has told, and nobody knows yet whether the backend has it. */
  get unconfirmedChanges(): readonly QueueEntry[] {
    return this.entries.filter((entry) => entry.isUserChange && !entry.hasFinalAnswer && entry.isSameSession());
  }

  /** What the page waits for. */
  unansweredCallsOf(caller: Caller): readonly QueueEntry[] {
    return this.entries.filter((entry) => entry.caller === caller && !entry.isAnswered && !entry.isReplaced);
  }

  /** The latest call of such a page to this address, until all is done that its answer asks for. */
  findLatestCallToSameUrl(call: ActionCall, isCaller: (caller?: Caller) => boolean): ActionCall | undefined {
    const isSame = (entry: QueueEntry) => isCaller(entry.caller) && haveSameUrl(entry.call, call);
    return this.entries.findLast(
      (entry) => isSame(entry) && !entry.isReplaced && !entry.hasNewerSearch && !entry.needsRetry,
    )?.call;
  }

  /** The app goes away or comes back. While it is away the phone may end it at any time, so all leaves at once, in order. */
  setAppInBackground(isInBackground: boolean): void {
    this.isAppInBackground = isInBackground;
    this.sendReadyEntries();
  }

  /**
   * Sends what got lost once more, and what has waited for the shopper to rest. `nextControl` is about to say something newer. True
   * when something has been sent just now, and nobody has seen yet what that has changed on the page.
   */
  sendLostAndPostponedChanges(nextControl?: Control): boolean {
    if (this.sendsNothingElse) return false;
    const lost = this.entries.filter(
      ({ needsRetry, call: { control } }) => needsRetry && !(control && control === nextControl),
    );
    const drafts = [...this.unsentChanges];
    if (lost.length + drafts.length > 0) {
      this.hasJustSent = true;
      queueMicrotask(() => {
        this.hasJustSent = false;
      });
    }
    for (const entry of lost) this.retryOrCancel(entry);
    for (const draft of drafts) draft.send();
    return this.hasJustSent;
  }

  /** Whatever it runs sends nothing else. */
  runWithoutSendingOthers(run: () => void): void {
    const wasAlone = this.sendsNothingElse;
    this.sendsNothingElse = true;
    run();
    this.sendsNothingElse = wasAlone;
  }

  /** The call takes its place behind all that are open, or ahead of `insertBefore`. It keeps that until all is done. */
  add(call: ActionCall, caller: Caller = this.callerWithoutPage, insertBefore?: QueueEntry): QueueEntry {
    const entry = new QueueEntry(call, this.createSessionCheck(), caller);
    if (!insertBefore) this.replaceEntriesOlderThan(entry);
    if (call.role === 'order') for (const other of this.entries) if (other.needsRetry) this.retryOrCancel(other);
    const index = insertBefore ? this.entries.indexOf(insertBefore) : this.entries.length;
    this.entries = this.entries.toSpliced(index, 0, entry);
    if (entry.isUserChange && !insertBefore) this.userChangeCount++;
    for (const failed of this.unnoticedFailures) {
      if (areSettingsOfSameControl(failed.call, call)) this.unnoticedFailures.delete(failed);
      else if (failed.answer && isOrderBlockedBy(failed, entry))
        entry.permanentObstacle ??= createObstacleAfterFailure(failed, failed.answer);
    }
    if (insertBefore?.needsRetry) {
      entry.isRetry = true;
      insertBefore.successor = entry;
      this.remove(insertBefore);
    }
    return entry;
  }

  /** It goes out when its turn has come. The promise ends when all is done that the answer asks for. */
  sendWhenReady(entry: QueueEntry): Promise<void> {
    this.limitWaitForChanges(entry);
    if (this.explain && entry.call.role === 'order') {
      void delay(explainWaitAfterMs).then(
        () => entry.isUnsent && entry.obstacle && this.explain?.(entry.call.url, entry.obstacle),
      );
    }
    const markWaiting = (entries: readonly QueueEntry[]) => {
      for (const other of entries) if (other.state === 'gathered') other.state = 'waiting';
      this.sendReadyEntries();
    };
    if (entry.call.queue === undefined) markWaiting([entry]);
    else queueMicrotask(() => markWaiting(this.entries));
    return entry.done;
  }

  /** For a call that no page has made. */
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

  /** Those before it whose place it takes. */
  private replaceEntriesOlderThan(entry: QueueEntry): void {
    const { call } = entry;
    if (roles[call.role].isSearch) for (const other of this.entries) markNewerSearch(other, entry);
    if (call.role === 'sessionChange') {
      // The tap that leads to another shop may also tell the backend of that: it goes out, though they have left by then.
      for (const other of this.entries)
        if (call.edit && other.call.edit === call.edit) other.isSameSession = () => true;
    }
    for (const other of this.entries.toReversed()) {
      // It takes along all that was set before it.
      if (other.call.role === 'order' && other.isUnsent) return;
      if (!areSettingsOfSameControl(other.call, call)) continue;
      // "Without cheese" doesn't take the place of "with onions".
      if (other.needsRetry || (other.isUnsent && haveSameUrl(other.call, call))) this.cancel(other, entry);
    }
  }

  private cancel(entry: QueueEntry, successor?: QueueEntry): void {
    const wasLost = entry.needsRetry;
    entry.cancel(successor);
    if (wasLost) this.remove(entry);
    else void this.applyAnswerAndRemove(entry);
  }

  /** Pages and searches wait only so long for the changes before them. */
  private limitWaitForChanges(entry: QueueEntry): void {
    if (!roles[entry.call.role].waitsForChanges) return;
    const changes = this.entriesAheadOf(entry).filter((other) => entry.mustWaitFor(other, false));
    const longest = Math.max(0, ...changes.map(({ call }) => roles[call.role].delaysReadsMs ?? 0));
    if (longest === 0) return;
    void delay(longest).then(() => {
      entry.hasWaitedEnough = true;
      this.sendReadyEntries();
    });
  }

  /** Sends all that have nothing ahead of them that they must wait for. */
  private sendReadyEntries(): void {
    this.mustCheckAgain = true;
    if (this.isSendingReady) return;
    this.isSendingReady = true;
    while (this.mustCheckAgain) {
      this.mustCheckAgain = false;
      for (const entry of this.entries) {
        if (entry.state !== 'waiting') continue;
        entry.obstacle = this.findObstacleToSending(entry);
        const { obstacle } = entry;
        if (!obstacle) void this.sendBatch(this.collectBatchFrom(entry));
        if (!obstacle?.result) continue;
        if (entry.call.role === 'order') this.explain?.(entry.call.url, obstacle);
        this.handleAnswers([entry], [obstacle.result]);
      }
    }
    this.isSendingReady = false;
  }

  /** `batch`: those that it goes with. */
  private findObstacleToSending(entry: QueueEntry, batch: readonly QueueEntry[] = []): Obstacle | undefined {
    if (entry.permanentObstacle) return entry.permanentObstacle;
    const ahead = this.entriesAheadOf(entry).filter((other) => !batch.includes(other));
    const awaited = ahead.find((other) => entry.mustWaitFor(other, this.isAppInBackground));
    if (awaited) return { rule: 'waits', other: awaited.call };
    // They have left the account or the shop that it was meant for.
    if (roles[entry.call.role].changeBy && !entry.isSameSession())
      return { rule: 'otherShopper', result: failedResult };
    if (entry.call.role !== 'order') return undefined;
    return this.runOrReport(() => entry.caller.findObstacleToOrder?.(entry), { rule: 'fault', result: failedResult });
  }

  /** With it go those that follow it in its queue, as long as they are alike and have nothing else to wait for. */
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
      const ahead = this.entriesAheadOf(entry).filter((other) => !batch.includes(other));
      entry.unansweredBefore = ahead.filter(
        ({ isUserChange, isAnswered, needsRetry }) =>
          (isUserChange && !isAnswered) || (needsRetry && !entry.isUserChange),
      );
      if (entry.unansweredBefore.length > 0) this.entriesMissingChanges = [...this.entriesMissingChanges, entry];
    }
    let results: readonly ActionResult[] = [];
    try {
      results = await this.execute(batch.map(({ call }) => call));
    } catch (error) {
      this.report(error);
    }
    this.handleAnswers(batch, results);
  }

  private handleAnswers(entries: readonly QueueEntry[], results: readonly ActionResult[]): void {
    // What leaves next, and what comes of the answers, is newer than all of them.
    for (const [index, entry] of entries.entries()) {
      this.runOrReport(() => entry.receive(results[index] ?? failedResult));
      this.retryOrHoldBackOrders(entry);
    }
    // After a failure pages go back step by step, the latest change first.
    for (const entry of entries.toReversed()) void this.applyAnswerAndRemove(entry);
    this.sendReadyEntries();
    const isComplete = (entry: QueueEntry) =>
      (entry.hasFinalAnswer || !entry.isUserChange) && entry.unansweredBefore.every((other) => other.hasFinalAnswer);
    const complete = this.entriesMissingChanges.filter(isComplete);
    this.entriesMissingChanges = this.entriesMissingChanges.filter((entry) => !complete.includes(entry));
    for (const entry of complete) entry.caller.refetchIfStale?.(entry);
  }

  /** A fault on one page is no reason for the calls of all others to stay. */
  private runOrReport<T>(run: () => T, otherwise?: T): T | undefined {
    try {
      return run();
    } catch (error) {
      this.report(error);
      return otherwise;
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
    // An order waits until the page can be read.
    this.sendReadyEntries();
  }

  /**
   * Nobody gets Monday who has chosen Tuesday: an order that waits for something stays here when that has failed. What got
   * lost is told once more before.
   */
  private retryOrHoldBackOrders(answered: QueueEntry): void {
    const { call, answer, needsRetry, isRetry, caller } = answered;
    if (!answer || !(needsRetry || (answered.blocksOrdersWhenFailed && answer.outcome !== 'done'))) return;
    const behind = this.entries.slice(this.entries.indexOf(answered) + 1);
    // They may have thought better of it in time. What comes behind that has nothing to do with this one.
    const newer = behind.find((other) => areSettingsOfSameControl(call, other.call));
    const waiting = behind
      .slice(0, newer && behind.indexOf(newer))
      .filter((other) => other.isUnsent && !haveDifferentQueues(call, other.call));
    const orders = waiting.filter((other) => isOrderBlockedBy(answered, other));
    // A control in a sheet may tell the same as one on the page.
    const isWaitedFor = orders.length > 0 || waiting.some((other) => haveSameUrl(call, other.call));
    if (needsRetry && !isRetry && isWaitedFor) return void caller.retry(answered);
    // Nothing old is told after something newer.
    if (needsRetry && newer) answered.cancel(newer);
    for (const order of orders) order.permanentObstacle ??= createObstacleAfterFailure(answered, answer);
    if (newer || answered.needsRetry) return;
    this.unnoticedFailures.add(answered);
    void delay(reactionTimeMs).then(() => this.unnoticedFailures.delete(answered));
  }

  /** It is told once more, unless something newer holds by now. */
  private retryOrCancel(lost: QueueEntry): void {
    const { callbacks, edit } = lost.call;
    const isSameSession = lost.isSameSession();
    if (!isSameSession) callbacks?.onRefused?.();
    if (!isSameSession || (callbacks?.isReplaced?.() ?? edit?.isReplaced)) this.cancel(lost);
    else lost.caller.retry(lost);
  }
}

/** The shopper has looked for something else on the page since. */
function markNewerSearch(earlier: QueueEntry, { call, caller }: QueueEntry): void {
  const { role, edit, control, queue } = earlier.call;
  const isPageSearch =
    roles[role].isSearch && queue === undefined && call.queue === undefined && earlier.caller === caller;
  const isOlder = call.edit !== undefined && edit !== undefined && call.edit.createdAt < edit.createdAt;
  if (!isPageSearch || earlier.isAnswered || isOlder || areSeparateSearches(earlier.call, call)) return;
  earlier.isReplaced ||= control === call.control;
  earlier.hasNewerSearch = !earlier.isReplaced;
  if (earlier.isReplaced) earlier.stopWaitingForAnswer();
}

/** Whether the other call is an order that must not go out after this change has failed. */
function isOrderBlockedBy({ call }: QueueEntry, { call: other }: QueueEntry): boolean {
  // One product that can't be added keeps nobody from adding the next.
  const isSamePress = other.role === call.role && other.url === call.url;
  return other.role === 'order' && !isSamePress && !haveDifferentQueues(call, other);
}

function haveSameUrl({ type, url }: ActionCall, other: ActionCall): boolean {
  return type === other.type && url === other.url;
}

/** Why it was refused is also why nothing is ordered. */
function createObstacleAfterFailure({ call }: QueueEntry, answer: ActionResult): Obstacle {
  const { message, overlayMessage } = answer;
  const outcome = isUnreached(answer) ? 'unreached' : isUnansweredOrUnreadable(answer) ? 'unanswered' : 'refused';
  return { rule: 'failedChange', other: call, result: { ...emptyResult, outcome, message, overlayMessage } };
}
