import type { ActionCall } from './call';
import { type ActionResult, failedResult } from './response';
import { roles } from './roles';
import { isSameControl, Turn } from './turn';

/**
 * Sends a call to the backend, or hands it to the app's own handler. Calls that have waited in a queue come together,
 * and each of them gets a result.
 */
export type Execute = (calls: readonly ActionCall[]) => Promise<readonly ActionResult[]>;
/** Who is signed in and where they shop, text by text; undefined for what nobody knows yet. */
type Shopper = readonly (string | undefined)[];

interface Unsent {
  /** The call that has not got through. */
  readonly call?: ActionCall;
  send(): void;
}

interface Entry {
  readonly turn: Turn;
  readonly deliver: (result: ActionResult) => void;
  loadAgain(): void;
}

/**
 * All calls of the app that are not done yet. Each is sent in its turn, and whatever is asked about several of them is
 * asked here. A queue works on one batch at a time: the calls at its head that can go together. What a page has queued is
 * sent even when the page has gone.
 */
export class ActionQueues {
  /** What was set on any page, and the backend has still to be told. It goes ahead of whatever comes next. */
  readonly unsent = new Set<Unsent>();
  /** A queue is in here as long as it has work. */
  private readonly waiting = new Map<string, Entry[]>();
  private open: readonly Turn[] = [];
  private isAway = false;
  private changes = 0;

  constructor(
    private readonly execute: Execute,
    private readonly report: (error: unknown) => void,
    private readonly shopper: () => Shopper = () => [],
  ) {}

  /** The result tells later whether the shopper is still the one of this moment, and in the same shop. */
  readonly belonging = (): (() => boolean) => {
    const before = this.shopper();
    return () => {
      const now = this.shopper();
      return before.every((text, place) => text === undefined || text === now[place]);
    };
  };

  /** How many times the shopper has told the backend something. */
  get told(): number {
    return this.changes;
  }

  get areBusy(): boolean {
    return this.open.some(({ isAnswered }) => !isAnswered);
  }

  /** Ends when there is an answer to all that the shopper has told by now. */
  async answers(): Promise<void> {
    await Promise.all(this.open.flatMap(({ call, result }) => (roles[call.role].tells === 'shopper' ? result : [])));
  }

  /** What the page waits for. */
  openOn(page: object): readonly Turn[] {
    return this.open.filter((turn) => turn.page === page && !turn.isAnswered && !turn.isReplaced);
  }

  /**
   * The latest call to this address, until all is done that its answer asks for: that of the page, or an order from the same
   * page before it was opened anew.
   */
  latest({ type, url, role }: ActionCall, page: object, path: string): ActionCall | undefined {
    const latest = this.open.findLast((turn) => {
      const { call, isReplaced, isPassed } = turn;
      const isTheirs = turn.page === page || (role === 'order' && call.from === path);
      return isTheirs && !isReplaced && !isPassed && call.type === type && call.url === url;
    });
    return latest?.call;
  }

  /** The app goes away or comes back. While it is away the phone may end it at any time. */
  hurry(isAway: boolean): void {
    this.isAway = isAway;
    if (isAway) for (const turn of this.open) turn.hurry();
  }

  /**
   * What the call was to set has not got through. It is told again, unless the same control is set to something else. True when
   * that is no news to the shopper.
   */
  keep({ call, isTheirs }: Turn, again: () => void): boolean {
    const lost: Unsent = {
      call,
      send: () => {
        if (isTheirs() && this.unsent.delete(lost)) again();
      },
    };
    this.unsent.add(lost);
    const isKnown = call.tap?.isKnownAsLost ?? false;
    if (call.tap) Object.assign(call.tap, { isPutOff: true, isKnownAsLost: true });
    return isKnown;
  }

  /** The call takes its place behind all that are open. It keeps that until `leave`. */
  enter(call: ActionCall, page?: object): Turn {
    for (const lost of this.unsent) {
      if (!lost.call || lost.call.tap === call.tap || !isSameControl(lost.call, call)) continue;
      lost.call.tap?.markSent();
      this.unsent.delete(lost);
    }
    if (roles[call.role].tells === 'shopper') this.changes++;
    const turn = new Turn(call, this.open, this.belonging(), page);
    this.open = [...this.open, turn];
    if (this.isAway) turn.hurry();
    return turn;
  }

  leave(turn: Turn): void {
    this.open = this.open.filter((other) => other !== turn);
  }

  /**
   * Sends a call, at once or when its queue has come to it, and gives its answer. One that breaks counts as failed.
   * `loadAgain` is called after the answer when that has been written without a change that the shopper had made before.
   */
  send(turn: Turn, loadAgain = () => {}): Promise<ActionResult> {
    return new Promise((deliver) => {
      const { queue } = turn.call;
      const entry = { turn, deliver, loadAgain };
      const waiting = this.waiting.get(queue ?? '');
      if (queue === undefined) {
        void this.sendTogether([entry]);
      } else if (waiting) {
        waiting.push(entry);
      } else {
        this.waiting.set(queue, [entry]);
        void this.work(queue);
      }
    });
  }

  /** For a call that no page has made. */
  async run(call: ActionCall): Promise<ActionResult> {
    const turn = this.enter(call);
    const result = await this.send(turn);
    this.leave(turn);
    return result;
  }

  private async work(name: string): Promise<void> {
    // Calls that come in the same moment go out together.
    await undefined;
    const waiting = this.waiting.get(name) ?? [];
    while (waiting[0]) {
      const [first] = waiting;
      const end = waiting.findIndex(({ turn }) => !turn.goesWith(first.turn));
      const sent = this.sendTogether(waiting.splice(0, end < 0 ? waiting.length : end));
      await Promise.race([sent, first.turn.isUrgent]);
    }
    this.waiting.delete(name);
  }

  private async sendTogether(batch: readonly Entry[]): Promise<void> {
    const results = await this.answersTo(batch);
    // After a failure pages go back step by step, the latest change first.
    for (const [index, { deliver, turn }] of [...batch.entries()].reverse()) {
      const result = results[index] ?? failedResult;
      turn.end(result);
      deliver(result);
    }
  }

  private async answersTo(batch: readonly Entry[]): Promise<readonly ActionResult[]> {
    const [first] = batch;
    const refusal = first?.turn.mustWait ? await first.turn.wait(first.loadAgain) : undefined;
    if (first?.turn.isTooLate) return [];
    if (refusal) return batch.map(() => refusal);
    for (const { turn } of batch) turn.leave(first?.turn);
    try {
      return await this.execute(batch.map(({ turn }) => turn.call));
    } catch (error) {
      this.report(error);
      return [];
    }
  }
}
