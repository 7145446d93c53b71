import { Listeners } from '../state/listeners';
import type { Deed, Question } from '../state/timeline';
import type { ActionEvent, Actor, AmountOnPage } from './event';
import type { ActionQueues } from './queue';
import { type ActionResult, isRefused, isUnanswered } from './response';

/** What a component tells the backend. */
export interface Message {
  /** Runs the action. Its event takes `more` along: the amount that it tells, and what the shopper has done. */
  run(more: Pick<ActionEvent, 'amount' | 'deed'>): void;
  /** What the shopper has done, where the backend hears of it by this. */
  readonly deeds?: readonly Deed[];
  /** Something newer holds by now, so nobody needs to hear of it. */
  readonly isOver?: (() => boolean) | undefined;
  readonly onArrived?: () => void;
  /** The backend has not taken it, and is not told again. */
  readonly onRefused?: (() => void) | undefined;
  /** Without an answer it counts as refused. */
  readonly isOnce?: boolean;
}

/**
 * What the components of a page have still to tell. Nothing that the shopper does next overtakes it: it is sent before
 * another action runs, and when the page or the app is left.
 */
export class UnsentChanges {
  /** Those who have something to tell only when the shopper leaves, such as a field that they are still in. */
  readonly leaving = new Listeners();
  private isSending = false;
  private isNews = false;
  private isElsewhere = false;

  /** `askAgain` is for when nobody can know what has arrived: it loads the page once more. */
  constructor(
    readonly askAgain: () => void = () => {},
    readonly app: Pick<ActionQueues, 'unsent' | 'belonging'> = { unsent: new Set(), belonging: () => () => true },
  ) {}

  /** The shopper is on another page. */
  get isLeft(): boolean {
    return this.isElsewhere;
  }

  leave(): void {
    this.isElsewhere = true;
    this.leaving.notify();
    this.sendAll();
  }

  comeBack(): void {
    this.isElsewhere = false;
  }

  /**
   * Also for the pages before this one, where something had no answer. True when something has been sent just now, and
   * nobody has seen yet what that has changed on the page. `next` may be about to say something newer.
   */
  sendAll(next?: Actor): boolean {
    const { unsent } = this.app;
    // What a change runs sends no other ones.
    if (this.isSending) return false;
    const old = [...unsent].filter(({ call }) => !call?.by || call.by !== next);
    if (old.length > 0) {
      this.isNews = true;
      queueMicrotask(() => {
        this.isNews = false;
      });
    }
    for (const change of old) change.send();
    return this.isNews;
  }

  run(message: Message, amount: AmountOnPage): void {
    const wasSending = this.isSending;
    this.isSending = true;
    message.run({ amount, deed: message.deeds?.[0] });
    this.isSending = wasSending;
  }
}

/**
 * One thing that the shopper may change several times in a row. Only the latest is told, after a pause and the answer to
 * the one before it. What had no answer is told again ahead of whatever is sent next, also from another page.
 */
export class UnsentChange implements AmountOnPage {
  private next: Message | undefined;
  private onItsWay: Message | undefined;
  private openCalls = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** Its pause is over, but not the call before it. */
  private isDue = false;
  /** A call had no answer, or a strange one. The backend may have done what it said. */
  private isUnsure = false;
  /** It had no answer, and the shopper has not set another one since. */
  private isToldAgain = false;
  /** The page lacks the answer to an earlier one. */
  private hasOverruled = false;
  /** The shopper is still who they were when they set it, in the same shop. */
  private isTheirs = () => true;

  constructor(private readonly page: UnsentChanges) {}

  put(message: Message, pause = 0): void {
    this.isTheirs = this.page.app.belonging();
    this.isToldAgain = false;
    this.keep(message);
    if (this.page.isLeft) this.send();
    else if (pause > 0) this.timer = setTimeout(() => this.sendInTurn(), pause);
    else this.sendInTurn();
  }

  /** Tells what waits at once. On their way such calls keep their order, as all of them tell the same amount. */
  send(): void {
    const message = this.next;
    this.keep(undefined);
    if (!message || message.isOver?.()) return;
    if (!this.isTheirs()) {
      message.onRefused?.();
      return;
    }
    this.onItsWay = message;
    this.page.run(message, this);
  }

  private sendInTurn(): void {
    this.isDue = this.openCalls > 0;
    if (!this.isDue) this.send();
  }

  ask(question: Question, again: () => void): ReturnType<AmountOnPage['ask']> {
    const message = this.onItsWay;
    const { isToldAgain } = this;
    this.openCalls++;
    for (const deed of message?.deeds ?? []) deed.markSent(question, true);
    return (result) => {
      this.openCalls--;
      this.end(message, result, again);
      if (isToldAgain && isUnanswered(result)) return 'known';
      this.hasOverruled = this.next !== undefined && !this.isToldAgain && !this.next.isOver?.();
      return this.hasOverruled ? 'old' : undefined;
    };
  }

  /** Until it is told, no answer can know of what the shopper has done. */
  private keep(message: Message | undefined): void {
    clearTimeout(this.timer);
    this.isDue = false;
    for (const deed of this.next?.deeds ?? []) deed.markSent();
    for (const deed of message?.deeds ?? []) deed.isPutOff = true;
    this.next = message;
    const { unsent } = this.page.app;
    if (message) unsent.add(this);
    else unsent.delete(this);
  }

  private end(message: Message | undefined, result: ActionResult, again: () => void): void {
    const isDone = result.outcome === 'done';
    this.isUnsure = !isDone && (this.isUnsure || !isRefused(result));
    if (isDone) message?.onArrived?.();
    else if (message && message === this.onItsWay && (!this.next || this.isToldAgain))
      this.fail(message, isUnanswered(result), again);
    // The answer comes first: it may say more.
    if (this.isDue) this.timer = setTimeout(() => this.sendInTurn());
  }

  private fail(message: Message, unanswered: boolean, again: () => void): void {
    if (unanswered && !message.isOnce) {
      const { next } = this;
      this.isToldAgain = true;
      // The action has done on the page what it was to do. Only its calls are made once more.
      const run: Message['run'] = (more) => {
        next?.run(more);
        again();
      };
      this.keep({ ...message, run });
      return;
    }
    message.onRefused?.();
    if (this.isUnsure || this.hasOverruled) this.page.askAgain();
    this.isUnsure = false;
  }
}
