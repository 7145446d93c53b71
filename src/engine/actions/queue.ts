import { after, glance } from '../../platform/timeLimits';
import type { ActionCall } from './call';
import type { Control } from './event';
import { type ActionResult, emptyResult, failedResult, isUnanswered, isUnreached } from './response';
import { roles } from './roles';
import {
  areApart,
  areInOwnQueues,
  type Caller,
  type ExplainObstacle,
  isSameControl,
  type Obstacle,
  Turn,
} from './turn';

/**
 * Sends a call to the backend, or hands it to the app's own handler. Calls that have waited in a queue come together,
 * and each of them gets a result.
 */
export type Execute = (calls: readonly ActionCall[]) => Promise<readonly ActionResult[]>;
/** Who is signed in and where they shop, text by text; undefined for what nobody knows yet. */
type Shopper = readonly (string | undefined)[];

/** After this time developers are told what an order waits for. */
const longWaitMs = 3000;

/**
 * All calls of the app that are not done yet, in the order in which things were done, on whichever page. What the shopper
 * changes goes out after the answer to the change before it, so that no two answers cross. Pages and searches wait for that
 * only a moment, and ask again. Nothing ever waits for what is behind it.
 */
export class ActionQueues {
  /** What is told as soon as the shopper rests. */
  readonly drafts = new Set<{ send(): void }>();
  private open: readonly Turn[] = [];
  /** Those whose answer lacks something that has no answer yet. */
  private lacking: readonly Turn[] = [];
  /** Changes that have failed so recently that the shopper can't have noticed it. */
  private readonly unnoticedFailures = new Set<Turn>();
  private isAway = false;
  private isWorking = false;
  private hasWork = false;
  private isAlone = false;
  private isNews = false;
  /** Makes the calls that no page has made. None of them is told again. */
  private readonly nobody: Caller = { take: async () => {}, tellAgain() {} };
  /** How many changes the shopper has made. */
  changes = 0;

  constructor(
    private readonly execute: Execute,
    private readonly report: (error: unknown) => void,
    private readonly shopper: () => Shopper = () => [],
    readonly explain?: ExplainObstacle,
  ) {}

  /** The result tells later whether the shopper is still the one of this moment, and in the same shop. */
  readonly belonging = (): (() => boolean) => {
    const before = this.shopper();
    return () => {
      const now = this.shopper();
      return before.every((text, place) => text === undefined || text === now[place]);
    };
  };

  get areBusy(): boolean {
    return this.open.some(({ isAnswered }) => !isAnswered);
  }

  /** What the shopper has told, and nobody knows yet whether the backend has it. */
  get unsettled(): readonly Turn[] {
    return this.open.filter((turn) => turn.isChange && !turn.isSettled && turn.isTheirs());
  }

  /** What the page waits for. */
  openOn(page: Caller): readonly Turn[] {
    return this.open.filter((turn) => turn.caller === page && !turn.isAnswered && !turn.isReplaced);
  }

  /** The latest call of such a page to this address, until all is done that its answer asks for. */
  latest(call: ActionCall, isPage: (caller?: Caller) => boolean): ActionCall | undefined {
    const isSame = (turn: Turn) => isPage(turn.caller) && haveSameAddress(turn.call, call);
    return this.open.findLast((turn) => isSame(turn) && !turn.isReplaced && !turn.isPassed && !turn.isLost)?.call;
  }

  /** The app goes away or comes back. While it is away the phone may end it at any time, so all leaves at once, in order. */
  hurry(isAway: boolean): void {
    this.isAway = isAway;
    this.work();
  }

  /**
   * Sends what got lost once more, and what has waited for the shopper to rest. `next` is about to say something newer. True
   * when something has been sent just now, and nobody has seen yet what that has changed on the page.
   */
  sendAll(next?: Control): boolean {
    if (this.isAlone) return false;
    const lost = this.open.filter(({ isLost, call: { control } }) => isLost && !(control && control === next));
    const drafts = [...this.drafts];
    if (lost.length + drafts.length > 0) {
      this.isNews = true;
      queueMicrotask(() => {
        this.isNews = false;
      });
    }
    for (const turn of lost) this.makeUpFor(turn);
    for (const draft of drafts) draft.send();
    return this.isNews;
  }

  /** Whatever it runs sends nothing else. */
  runAlone(run: () => void): void {
    const wasAlone = this.isAlone;
    this.isAlone = true;
    run();
    this.isAlone = wasAlone;
  }

  /** The call takes its place behind all that are open, or ahead of `next`. It keeps that until all is done. */
  enter(call: ActionCall, caller: Caller = this.nobody, next?: Turn): Turn {
    const turn = new Turn(call, this.belonging(), caller);
    if (!next) this.makeWay(turn);
    if (call.role === 'order') for (const other of this.open) if (other.isLost) this.makeUpFor(other);
    const place = next ? this.open.indexOf(next) : this.open.length;
    this.open = this.open.toSpliced(place, 0, turn);
    if (turn.isChange && !next) this.changes++;
    for (const failed of this.unnoticedFailures) {
      if (isSameControl(failed.call, call)) this.unnoticedFailures.delete(failed);
      else if (failed.answer && isOrderAfter(failed, turn)) turn.refusal ??= refusalFor(failed, failed.answer);
    }
    if (next?.isLost) {
      turn.isToldAgain = true;
      next.successor = turn;
      this.remove(next);
    }
    return turn;
  }

  /** It goes out when its turn has come. The promise ends when all is done that the answer asks for. */
  send(turn: Turn): Promise<void> {
    this.limitWaiting(turn);
    if (this.explain && turn.call.role === 'order') {
      void after(longWaitMs).then(() => turn.isUnsent && turn.obstacle && this.explain?.(turn.call.url, turn.obstacle));
    }
    const begin = (turns: readonly Turn[]) => {
      for (const other of turns) if (other.state === 'gathered') other.state = 'waiting';
      this.work();
    };
    if (turn.call.queue === undefined) begin([turn]);
    else queueMicrotask(() => begin(this.open));
    return turn.done;
  }

  /** For a call that no page has made. */
  async run(call: ActionCall): Promise<ActionResult> {
    const turn = this.enter(call);
    await this.send(turn);
    return turn.answer ?? failedResult;
  }

  private remove(turn: Turn): void {
    this.open = this.open.filter((other) => other !== turn);
  }

  private aheadOf(turn: Turn): readonly Turn[] {
    return this.open.slice(0, this.open.indexOf(turn));
  }

  /** Those before it whose place it takes. */
  private makeWay(turn: Turn): void {
    const { call } = turn;
    if (roles[call.role].looks) for (const other of this.open) passBy(other, turn);
    if (call.role === 'farewell') {
      // The tap that leads to another shop may also tell the backend of that: it goes out, though they have left by then.
      for (const other of this.open) if (call.tap && other.call.tap === call.tap) other.isTheirs = () => true;
    }
    for (const other of this.open.toReversed()) {
      // It takes along all that was set before it.
      if (other.call.role === 'order' && other.isUnsent) return;
      if (!isSameControl(other.call, call)) continue;
      // "Without cheese" doesn't take the place of "with onions".
      if (other.isLost || (other.isUnsent && haveSameAddress(other.call, call))) this.giveUp(other, turn);
    }
  }

  private giveUp(turn: Turn, successor?: Turn): void {
    const wasLost = turn.isLost;
    turn.giveUp(successor);
    if (wasLost) this.remove(turn);
    else void this.finish(turn);
  }

  /** Pages and searches wait only so long for the changes before them. */
  private limitWaiting(turn: Turn): void {
    if (!roles[turn.call.role].waits) return;
    const changes = this.aheadOf(turn).filter((other) => turn.waitsFor(other, false));
    const longest = Math.max(0, ...changes.map(({ call }) => roles[call.role].holdsUp ?? 0));
    if (longest === 0) return;
    void after(longest).then(() => {
      turn.isImpatient = true;
      this.work();
    });
  }

  /** Sends all that have nothing ahead of them that they must wait for. */
  private work(): void {
    this.hasWork = true;
    if (this.isWorking) return;
    this.isWorking = true;
    while (this.hasWork) {
      this.hasWork = false;
      for (const turn of this.open) {
        if (turn.state !== 'waiting') continue;
        turn.obstacle = this.obstacleTo(turn);
        const { obstacle } = turn;
        if (!obstacle) void this.sendTogether(this.batchOf(turn));
        if (!obstacle?.result) continue;
        if (turn.call.role === 'order') this.explain?.(turn.call.url, obstacle);
        this.handOut([turn], [obstacle.result]);
      }
    }
    this.isWorking = false;
  }

  /** `batch`: those that it goes with. */
  private obstacleTo(turn: Turn, batch: readonly Turn[] = []): Obstacle | undefined {
    if (turn.refusal) return turn.refusal;
    const ahead = this.aheadOf(turn).filter((other) => !batch.includes(other));
    const awaited = ahead.find((other) => turn.waitsFor(other, this.isAway));
    if (awaited) return { rule: 'waits', other: awaited.call };
    // They have left the account or the shop that it was meant for.
    if (roles[turn.call.role].tells && !turn.isTheirs()) return { rule: 'otherShopper', result: failedResult };
    if (turn.call.role !== 'order') return undefined;
    return this.attempt(() => turn.caller.holdBack?.(turn), { rule: 'fault', result: failedResult });
  }

  /** With it go those that follow it in its queue, as long as they are alike and have nothing else to wait for. */
  private batchOf(first: Turn): readonly Turn[] {
    const { queue } = first.call;
    const batch = [first];
    if (queue === undefined) return batch;
    for (const turn of this.open) {
      if (turn.call.queue !== queue || turn.state !== 'waiting' || turn === first) continue;
      if (!haveSameAddress(turn.call, first.call) || this.obstacleTo(turn, batch)) break;
      batch.push(turn);
    }
    return batch;
  }

  private async sendTogether(batch: readonly Turn[]): Promise<void> {
    const request = Symbol();
    for (const turn of batch) {
      turn.state = 'sent';
      turn.question.send(request);
      const ahead = this.aheadOf(turn).filter((other) => !batch.includes(other));
      turn.lacks = ahead.filter(
        ({ isChange, isAnswered, isLost }) => (isChange && !isAnswered) || (isLost && !turn.isChange),
      );
      if (turn.lacks.length > 0) this.lacking = [...this.lacking, turn];
    }
    let results: readonly ActionResult[] = [];
    try {
      results = await this.execute(batch.map(({ call }) => call));
    } catch (error) {
      this.report(error);
    }
    this.handOut(batch, results);
  }

  private handOut(turns: readonly Turn[], results: readonly ActionResult[]): void {
    // What leaves next, and what comes of the answers, is newer than all of them.
    for (const [index, turn] of turns.entries()) {
      this.attempt(() => turn.receive(results[index] ?? failedResult));
      this.followFailure(turn);
    }
    // After a failure pages go back step by step, the latest change first.
    for (const turn of turns.toReversed()) void this.finish(turn);
    this.work();
    const isComplete = (turn: Turn) =>
      (turn.isSettled || !turn.isChange) && turn.lacks.every((other) => other.isSettled);
    const complete = this.lacking.filter(isComplete);
    this.lacking = this.lacking.filter((turn) => !complete.includes(turn));
    for (const turn of complete) turn.caller.lookAgain?.(turn);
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

  private async finish(turn: Turn): Promise<void> {
    try {
      await turn.caller.take(turn);
    } catch (error) {
      this.report(error);
    }
    if (!turn.isLost) this.remove(turn);
    turn.isDone = true;
    turn.markDone();
    // An order waits until the page can be read.
    this.work();
  }

  /**
   * Nobody gets Monday who has chosen Tuesday: an order that waits for something stays here when that has failed. What got
   * lost is told once more before.
   */
  private followFailure(turn: Turn): void {
    const { call, answer, isLost, isToldAgain, caller } = turn;
    if (!answer || !(isLost || (turn.isNeeded && answer.outcome !== 'done'))) return;
    const behind = this.open.slice(this.open.indexOf(turn) + 1);
    // They may have thought better of it in time. What comes behind that has nothing to do with this one.
    const newer = behind.find((other) => isSameControl(call, other.call));
    const waiting = behind
      .slice(0, newer && behind.indexOf(newer))
      .filter((other) => other.isUnsent && !areInOwnQueues(call, other.call));
    const orders = waiting.filter((other) => isOrderAfter(turn, other));
    // A control in a sheet may tell the same as one on the page.
    const isWaitedFor = orders.length > 0 || waiting.some((other) => haveSameAddress(call, other.call));
    if (isLost && !isToldAgain && isWaitedFor) return void caller.tellAgain(turn);
    // Nothing old is told after something newer.
    if (isLost && newer) turn.giveUp(newer);
    for (const order of orders) order.refusal ??= refusalFor(turn, answer);
    if (newer || turn.isLost) return;
    this.unnoticedFailures.add(turn);
    void after(glance).then(() => this.unnoticedFailures.delete(turn));
  }

  /** It is told once more, unless something newer holds by now. */
  private makeUpFor(lost: Turn): void {
    const { telling, tap } = lost.call;
    const isTheirs = lost.isTheirs();
    if (!isTheirs) telling?.onRefused?.();
    if (!isTheirs || (telling?.isOver?.() ?? tap?.isOver)) this.giveUp(lost);
    else lost.caller.tellAgain(lost);
  }
}

/** The shopper has looked for something else on the page since. */
function passBy(earlier: Turn, { call, caller }: Turn): void {
  const { role, tap, control, queue } = earlier.call;
  const isLook = roles[role].looks && queue === undefined && call.queue === undefined && earlier.caller === caller;
  const isOlder = call.tap !== undefined && tap !== undefined && call.tap.at < tap.at;
  if (!isLook || earlier.isAnswered || isOlder || areApart(earlier.call, call)) return;
  earlier.isReplaced ||= control === call.control;
  earlier.isPassed = !earlier.isReplaced;
  if (earlier.isReplaced) earlier.stopWaiting();
}

/** Whether the other call is an order that must not go out after this change has failed. */
function isOrderAfter({ call }: Turn, { call: other }: Turn): boolean {
  // One product that can't be added keeps nobody from adding the next.
  const isSamePress = other.role === call.role && other.url === call.url;
  return other.role === 'order' && !isSamePress && !areInOwnQueues(call, other);
}

function haveSameAddress({ type, url }: ActionCall, other: ActionCall): boolean {
  return type === other.type && url === other.url;
}

/** Why it was refused is also why nothing is ordered. */
function refusalFor({ call }: Turn, answer: ActionResult): Obstacle {
  const { message, overlayMessage } = answer;
  const outcome = isUnreached(answer) ? 'unreached' : isUnanswered(answer) ? 'unanswered' : 'refused';
  return { rule: 'failedChange', other: call, result: { ...emptyResult, outcome, message, overlayMessage } };
}
