import { delay, reactionTimeMs } from '../../platform/timeLimits';
import type { ActionCall } from './call';
import type { Control } from './event';
import {
  areSeparateSearches,
  type Caller,
  type ExplainObstacle,
  haveDifferentQueues,
  isSameControl,
  type Obstacle,
  QueueEntry,
} from './queueEntry';
import { type ActionResult, emptyResult, failedResult, isUnanswered, isUnreached } from './response';
import { roles } from './roles';

/**
 * Sends a call to the backend, or hands it to the app's own handler. Calls that have waited in a queue come together,
 * and each of them gets a result.
 */
export type Execute = (calls: readonly ActionCall[]) => Promise<readonly ActionResult[]>;
/** Who is signed in and where they shop, text by text; undefined for what nobody knows yet. */
type SessionKeys = readonly (string | undefined)[];

/** After this time developers are told what an order waits for. */
const longWaitMs = 3000;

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
  private incomplete: readonly QueueEntry[] = [];
  /** Changes that have failed so recently that the shopper can't have noticed it. */
  private readonly unnoticedFailures = new Set<QueueEntry>();
  private isAway = false;
  private isWorking = false;
  private hasWork = false;
  private sendsNothingElse = false;
  private hasJustSent = false;
  /** Makes the calls that no page has made. None of them is told again. */
  private readonly nobody: Caller = { handleAnswer: async () => {}, retry() {} };
  /** How many changes the shopper has made. */
  userChanges = 0;

  constructor(
    private readonly execute: Execute,
    private readonly report: (error: unknown) => void,
    private readonly shopper: () => SessionKeys = () => [],
    readonly explain?: ExplainObstacle,
  ) {}

  /** The result tells later whether the shopper is still the one of this moment, and in the same shop. */
  readonly sessionCheck = (): (() => boolean) => {
    const before = this.shopper();
    return () => {
      const now = this.shopper();
      return before.every((text, place) => text === undefined || text === now[place]);
    };
  };

  get isBusy(): boolean {
    return this.entries.some(({ isAnswered }) => !isAnswered);
  }

  /** What the shopper has told, and nobody knows yet whether the backend has it. */
  get unconfirmedChanges(): readonly QueueEntry[] {
    return this.entries.filter((entry) => entry.isUserChange && !entry.isSettled && entry.isSameSession());
  }

  /** What the page waits for. */
  pendingOn(page: Caller): readonly QueueEntry[] {
    return this.entries.filter((entry) => entry.caller === page && !entry.isAnswered && !entry.isReplaced);
  }

  /** The latest call of such a page to this address, until all is done that its answer asks for. */
  latest(call: ActionCall, isPage: (caller?: Caller) => boolean): ActionCall | undefined {
    const isSame = (entry: QueueEntry) => isPage(entry.caller) && haveSameAddress(entry.call, call);
    return this.entries.findLast(
      (entry) => isSame(entry) && !entry.isReplaced && !entry.hasNewerSearch && !entry.needsRetry,
    )?.call;
  }

  /** The app goes away or comes back. While it is away the phone may end it at any time, so all leaves at once, in order. */
  setAway(isAway: boolean): void {
    this.isAway = isAway;
    this.sendReady();
  }

  /**
   * Sends what got lost once more, and what has waited for the shopper to rest. `next` is about to say something newer. True
   * when something has been sent just now, and nobody has seen yet what that has changed on the page.
   */
  sendAll(next?: Control): boolean {
    if (this.sendsNothingElse) return false;
    const lost = this.entries.filter(
      ({ needsRetry, call: { control } }) => needsRetry && !(control && control === next),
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
  runAlone(run: () => void): void {
    const wasAlone = this.sendsNothingElse;
    this.sendsNothingElse = true;
    run();
    this.sendsNothingElse = wasAlone;
  }

  /** The call takes its place behind all that are open, or ahead of `next`. It keeps that until all is done. */
  add(call: ActionCall, caller: Caller = this.nobody, next?: QueueEntry): QueueEntry {
    const entry = new QueueEntry(call, this.sessionCheck(), caller);
    if (!next) this.replaceOlder(entry);
    if (call.role === 'order') for (const other of this.entries) if (other.needsRetry) this.retryOrCancel(other);
    const place = next ? this.entries.indexOf(next) : this.entries.length;
    this.entries = this.entries.toSpliced(place, 0, entry);
    if (entry.isUserChange && !next) this.userChanges++;
    for (const failed of this.unnoticedFailures) {
      if (isSameControl(failed.call, call)) this.unnoticedFailures.delete(failed);
      else if (failed.answer && isOrderAfter(failed, entry)) entry.refusal ??= refusalFor(failed, failed.answer);
    }
    if (next?.needsRetry) {
      entry.isRetry = true;
      next.successor = entry;
      this.remove(next);
    }
    return entry;
  }

  /** It goes out when its turn has come. The promise ends when all is done that the answer asks for. */
  send(entry: QueueEntry): Promise<void> {
    this.limitWaiting(entry);
    if (this.explain && entry.call.role === 'order') {
      void delay(longWaitMs).then(
        () => entry.isUnsent && entry.obstacle && this.explain?.(entry.call.url, entry.obstacle),
      );
    }
    const begin = (entries: readonly QueueEntry[]) => {
      for (const other of entries) if (other.state === 'gathered') other.state = 'waiting';
      this.sendReady();
    };
    if (entry.call.queue === undefined) begin([entry]);
    else queueMicrotask(() => begin(this.entries));
    return entry.done;
  }

  /** For a call that no page has made. */
  async run(call: ActionCall): Promise<ActionResult> {
    const entry = this.add(call);
    await this.send(entry);
    return entry.answer ?? failedResult;
  }

  private remove(entry: QueueEntry): void {
    this.entries = this.entries.filter((other) => other !== entry);
  }

  private aheadOf(entry: QueueEntry): readonly QueueEntry[] {
    return this.entries.slice(0, this.entries.indexOf(entry));
  }

  /** Those before it whose place it takes. */
  private replaceOlder(entry: QueueEntry): void {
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
      if (!isSameControl(other.call, call)) continue;
      // "Without cheese" doesn't take the place of "with onions".
      if (other.needsRetry || (other.isUnsent && haveSameAddress(other.call, call))) this.cancel(other, entry);
    }
  }

  private cancel(entry: QueueEntry, successor?: QueueEntry): void {
    const wasLost = entry.needsRetry;
    entry.cancel(successor);
    if (wasLost) this.remove(entry);
    else void this.finish(entry);
  }

  /** Pages and searches wait only so long for the changes before them. */
  private limitWaiting(entry: QueueEntry): void {
    if (!roles[entry.call.role].waitsForChanges) return;
    const changes = this.aheadOf(entry).filter((other) => entry.waitsFor(other, false));
    const longest = Math.max(0, ...changes.map(({ call }) => roles[call.role].delaysReadsMs ?? 0));
    if (longest === 0) return;
    void delay(longest).then(() => {
      entry.hasWaitedEnough = true;
      this.sendReady();
    });
  }

  /** Sends all that have nothing ahead of them that they must wait for. */
  private sendReady(): void {
    this.hasWork = true;
    if (this.isWorking) return;
    this.isWorking = true;
    while (this.hasWork) {
      this.hasWork = false;
      for (const entry of this.entries) {
        if (entry.state !== 'waiting') continue;
        entry.obstacle = this.obstacleTo(entry);
        const { obstacle } = entry;
        if (!obstacle) void this.sendBatch(this.batchOf(entry));
        if (!obstacle?.result) continue;
        if (entry.call.role === 'order') this.explain?.(entry.call.url, obstacle);
        this.handleAnswers([entry], [obstacle.result]);
      }
    }
    this.isWorking = false;
  }

  /** `batch`: those that it goes with. */
  private obstacleTo(entry: QueueEntry, batch: readonly QueueEntry[] = []): Obstacle | undefined {
    if (entry.refusal) return entry.refusal;
    const ahead = this.aheadOf(entry).filter((other) => !batch.includes(other));
    const awaited = ahead.find((other) => entry.waitsFor(other, this.isAway));
    if (awaited) return { rule: 'waits', other: awaited.call };
    // They have left the account or the shop that it was meant for.
    if (roles[entry.call.role].changeBy && !entry.isSameSession())
      return { rule: 'otherShopper', result: failedResult };
    if (entry.call.role !== 'order') return undefined;
    return this.attempt(() => entry.caller.reasonToWait?.(entry), { rule: 'fault', result: failedResult });
  }

  /** With it go those that follow it in its queue, as long as they are alike and have nothing else to wait for. */
  private batchOf(first: QueueEntry): readonly QueueEntry[] {
    const { queue } = first.call;
    const batch = [first];
    if (queue === undefined) return batch;
    for (const entry of this.entries) {
      if (entry.call.queue !== queue || entry.state !== 'waiting' || entry === first) continue;
      if (!haveSameAddress(entry.call, first.call) || this.obstacleTo(entry, batch)) break;
      batch.push(entry);
    }
    return batch;
  }

  private async sendBatch(batch: readonly QueueEntry[]): Promise<void> {
    const request = Symbol();
    for (const entry of batch) {
      entry.state = 'sent';
      entry.roundTrip.markSent(request);
      const ahead = this.aheadOf(entry).filter((other) => !batch.includes(other));
      entry.unansweredBefore = ahead.filter(
        ({ isUserChange, isAnswered, needsRetry }) =>
          (isUserChange && !isAnswered) || (needsRetry && !entry.isUserChange),
      );
      if (entry.unansweredBefore.length > 0) this.incomplete = [...this.incomplete, entry];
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
      this.attempt(() => entry.receive(results[index] ?? failedResult));
      this.holdBackOrders(entry);
    }
    // After a failure pages go back step by step, the latest change first.
    for (const entry of entries.toReversed()) void this.finish(entry);
    this.sendReady();
    const isComplete = (entry: QueueEntry) =>
      (entry.isSettled || !entry.isUserChange) && entry.unansweredBefore.every((other) => other.isSettled);
    const complete = this.incomplete.filter(isComplete);
    this.incomplete = this.incomplete.filter((entry) => !complete.includes(entry));
    for (const entry of complete) entry.caller.refetch?.(entry);
  }

  /** A fault on one page is no reason for the calls of all others to stay. */
  private attempt<T>(run: () => T, otherwise?: T): T | undefined {
    try {
      return run();
    } catch (error) {
      this.report(error);
      return otherwise;
    }
  }

  private async finish(entry: QueueEntry): Promise<void> {
    try {
      await entry.caller.handleAnswer(entry);
    } catch (error) {
      this.report(error);
    }
    if (!entry.needsRetry) this.remove(entry);
    entry.isDone = true;
    entry.markDone();
    // An order waits until the page can be read.
    this.sendReady();
  }

  /**
   * Nobody gets Monday who has chosen Tuesday: an order that waits for something stays here when that has failed. What got
   * lost is told once more before.
   */
  private holdBackOrders(entry: QueueEntry): void {
    const { call, answer, needsRetry, isRetry, caller } = entry;
    if (!answer || !(needsRetry || (entry.blocksOrders && answer.outcome !== 'done'))) return;
    const behind = this.entries.slice(this.entries.indexOf(entry) + 1);
    // They may have thought better of it in time. What comes behind that has nothing to do with this one.
    const newer = behind.find((other) => isSameControl(call, other.call));
    const waiting = behind
      .slice(0, newer && behind.indexOf(newer))
      .filter((other) => other.isUnsent && !haveDifferentQueues(call, other.call));
    const orders = waiting.filter((other) => isOrderAfter(entry, other));
    // A control in a sheet may tell the same as one on the page.
    const isWaitedFor = orders.length > 0 || waiting.some((other) => haveSameAddress(call, other.call));
    if (needsRetry && !isRetry && isWaitedFor) return void caller.retry(entry);
    // Nothing old is told after something newer.
    if (needsRetry && newer) entry.cancel(newer);
    for (const order of orders) order.refusal ??= refusalFor(entry, answer);
    if (newer || entry.needsRetry) return;
    this.unnoticedFailures.add(entry);
    void delay(reactionTimeMs).then(() => this.unnoticedFailures.delete(entry));
  }

  /** It is told once more, unless something newer holds by now. */
  private retryOrCancel(lost: QueueEntry): void {
    const { callbacks, edit } = lost.call;
    const isTheirs = lost.isSameSession();
    if (!isTheirs) callbacks?.onRefused?.();
    if (!isTheirs || (callbacks?.isReplaced?.() ?? edit?.isReplaced)) this.cancel(lost);
    else lost.caller.retry(lost);
  }
}

/** The shopper has looked for something else on the page since. */
function markNewerSearch(earlier: QueueEntry, { call, caller }: QueueEntry): void {
  const { role, edit, control, queue } = earlier.call;
  const isLook = roles[role].isSearch && queue === undefined && call.queue === undefined && earlier.caller === caller;
  const isOlder = call.edit !== undefined && edit !== undefined && call.edit.createdAt < edit.createdAt;
  if (!isLook || earlier.isAnswered || isOlder || areSeparateSearches(earlier.call, call)) return;
  earlier.isReplaced ||= control === call.control;
  earlier.hasNewerSearch = !earlier.isReplaced;
  if (earlier.isReplaced) earlier.stopWaiting();
}

/** Whether the other call is an order that must not go out after this change has failed. */
function isOrderAfter({ call }: QueueEntry, { call: other }: QueueEntry): boolean {
  // One product that can't be added keeps nobody from adding the next.
  const isSamePress = other.role === call.role && other.url === call.url;
  return other.role === 'order' && !isSamePress && !haveDifferentQueues(call, other);
}

function haveSameAddress({ type, url }: ActionCall, other: ActionCall): boolean {
  return type === other.type && url === other.url;
}

/** Why it was refused is also why nothing is ordered. */
function refusalFor({ call }: QueueEntry, answer: ActionResult): Obstacle {
  const { message, overlayMessage } = answer;
  const outcome = isUnreached(answer) ? 'unreached' : isUnanswered(answer) ? 'unanswered' : 'refused';
  return { rule: 'failedChange', other: call, result: { ...emptyResult, outcome, message, overlayMessage } };
}
