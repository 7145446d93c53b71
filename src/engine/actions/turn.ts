import { after } from '../../platform/timeLimits';
import type { ActionCall } from './call';
import {
  type ActionResult,
  emptyResult,
  failedResult,
  isUnanswered,
  isUnreached,
  unansweredResult,
  unreachedResult,
} from './response';
import { roles } from './roles';

/**
 * A call's place among all others, from the tap until all is done that its answer asks for. What the shopper changes goes
 * out in turn, and ahead of what they ask for next, on whichever page: else a cart would open without the last bottle, an
 * order would leave it out, and of two answers nobody could tell the newer one.
 */
export class Turn {
  /** Called once, when the page no longer waits for its answer. */
  whenOver = () => {};
  private readonly earlier: readonly Turn[];
  private readonly hasLeft: Promise<void>;
  /** Its answer. */
  readonly result: Promise<ActionResult>;
  /** Ends when the app goes away. */
  readonly isUrgent: Promise<void>;
  /** Something newer has taken its place: nobody is to see its answer. */
  isReplaced = false;
  /** Another component has looked for something since, maybe for another part of the page: all else of its answer is old. */
  isPassed = false;
  /** The shopper has set the same control to something else since. So the answer to this changes nothing. */
  overruledBy: Turn | undefined;
  /** It has taken the place of such a one, whose answer the page lacks. */
  hasOverruled = false;
  /** It waits for the page to come anew, so that one doesn't wait for it. */
  waitsForPage = false;
  answer: ActionResult | undefined;
  private isSent = false;
  /** An order that comes later is to reach the backend after it. */
  private isTakenAlong = false;
  /** What the same tap tells the backend may be where the shopper goes. */
  private goesAlong = false;
  private markLeft = () => {};
  private deliver = (_: ActionResult) => {};
  /** It goes out as soon as the ones before it have. What needs their answers waits for those all the same. */
  hurry = () => {};

  /** `open` are all that are not done yet, and `page` has sent it. */
  constructor(
    readonly call: ActionCall,
    open: readonly Turn[],
    /** The shopper is still who they were when they set it off, in the same shop. */
    readonly isTheirs: () => boolean,
    readonly page?: object,
  ) {
    for (const other of open) other.giveWay(this);
    const unanswered = open.filter(({ isAnswered }) => !isAnswered);
    this.earlier = roles[call.role].waits > 0 ? unanswered.filter((other) => other.goesAhead(call)) : [];
    if (call.role === 'order') for (const other of this.earlier) other.isTakenAlong = true;
    this.hasLeft = new Promise((resolve) => {
      this.markLeft = resolve;
    });
    this.result = new Promise((resolve) => {
      this.deliver = resolve;
    });
    this.isUrgent = new Promise((resolve) => {
      this.hurry = resolve;
    });
  }

  /** Its answer has come, or something newer has been asked for, or the page has gone. */
  stopWaiting(): void {
    const end = this.whenOver;
    this.whenOver = () => {};
    end();
  }

  /** The shopper has left the account or the shop that it was meant for: it must not go out any more. */
  get isTooLate(): boolean {
    return roles[this.call.role].tells !== undefined && !this.goesAlong && !this.isTheirs();
  }

  get isAnswered(): boolean {
    return this.answer !== undefined;
  }

  get mustWait(): boolean {
    return this.earlier.length > 0;
  }

  /** Ends when there is an answer to all that was set before it. */
  async answersToSettings(): Promise<void> {
    await Promise.all(this.earlierSettings.map((other) => other.result));
  }

  private get earlierSettings(): readonly Turn[] {
    return this.earlier.filter((other) => other.isSettingFor(this.call));
  }

  /** The call goes out, maybe together with others. */
  leave(first?: Turn): void {
    this.isSent = true;
    this.call.question?.leave(first?.call.question);
    this.markLeft();
  }

  end(result: ActionResult): void {
    this.answer = result;
    this.deliver(result);
    this.stopWaiting();
  }

  /**
   * Whether it can go out together with the first one of its queue. What was set after an order must not reach the backend
   * before that.
   */
  goesWith(first: Turn): boolean {
    const { type, url, queue, role } = this.call;
    const between = this.earlier.filter((other) => !other.isAnswered && !first.earlier.includes(other));
    const hasOrderBetween = between.some(({ call }) => call.role !== 'amount' && call.queue !== queue);
    const isAlike = type === first.call.type && url === first.call.url && this.isTooLate === first.isTooLate;
    return isAlike && !(roles[role].tells && hasOrderBetween);
  }

  /**
   * Ends when the call can go out. The result is for one that must not: an amount that was set before has not arrived, or
   * something newer has taken its place. `loadAgain` is for a page or a search that will come without something that was set
   * before it.
   */
  async wait(loadAgain: () => void): Promise<ActionResult | undefined> {
    const { call, earlier } = this;
    const { tells, waits, waitsForSettings, needsAmounts, bringsPage } = roles[call.role];
    const settings = this.earlierSettings;
    if (tells) {
      await Promise.all(earlier.map((other) => this.until(other, settings.includes(other) ? waitsForSettings : waits)));
      if (this.isReplaced) return emptyResult;
      if (!needsAmounts) return undefined;
      const amounts = settings.filter((other) => other.call.role === 'amount');
      const results = await Promise.all(amounts.map((other) => other.result));
      const failure = results.find(({ outcome }) => outcome !== 'done');
      if (!failure) return undefined;
      // Why the amount was refused is also why nothing is ordered.
      const { message, overlayMessage } = failure;
      const unsent = isUnreached(failure) ? unreachedResult : isUnanswered(failure) ? unansweredResult : failedResult;
      return { ...unsent, message, overlayMessage };
    }
    const answers = Promise.all(earlier.map((other) => other.result));
    const hasAmounts = settings.some((other) => other.call.role === 'amount');
    const limit = this.pause(hasAmounts ? waitsForSettings : waits);
    const results = await Promise.race([answers, limit]);
    if (this.isReplaced) return emptyResult;
    if (bringsPage) {
      const isMissing = ({ answer }: Turn) => !results || !answer || isUnanswered(answer);
      if (call.question) call.question.lacksSettings = settings.some(isMissing);
    }
    if (!results && (bringsPage || call.role === 'look')) void answers.then(loadAgain);
    if (call.role === 'farewell')
      for (const other of earlier) other.goesAlong = call.tap !== undefined && other.call.tap === call.tap;
    return undefined;
  }

  /** The other one has its answer, or has been gone for so long. */
  private async until(other: Turn, milliseconds: number): Promise<void> {
    await Promise.race([other.result, other.hasLeft.then(() => this.pause(milliseconds))]);
  }

  private pause(milliseconds: number): Promise<void> {
    return milliseconds === Number.POSITIVE_INFINITY
      ? this.isUrgent
      : Promise.race([after(milliseconds), this.isUrgent]);
  }

  /** For something else that is set, that is only what was set before it with the same control, maybe on another page. */
  private isSettingFor(next: ActionCall): boolean {
    const { role, amount, page } = this.call;
    if (!roles[role].sets || !roles[next.role].sets) return roles[role].sets === true;
    const isSameAmount = role === 'amount' && next.role === 'amount' && (amount === next.amount || page !== next.page);
    return isSameAmount || isSameControl(this.call, next);
  }

  private giveWay(later: Turn): void {
    const { call: next, page } = later;
    const { role, queue, by, type, url, tap } = this.call;
    if (this.isAnswered || queue !== undefined) return;
    if (isSameControl(this.call, next) && tap !== next.tap) {
      this.overruledBy = later;
      later.hasOverruled = true;
    }
    const { givesWay } = roles[role];
    const isSame = by === next.by && type === next.type && url === next.url;
    const isCorrected = givesWay === 'unsent' && isSame && !this.isSent && !this.isTakenAlong;
    const isLook = givesWay === 'unanswered' && next.role === role && next.queue === undefined;
    const isOlder = next.tap && this.call.tap && next.tap.at < this.call.tap.at;
    const isLookedPast = isLook && !isOlder && page === this.page && !areApart(this.call, next);
    if (isLookedPast && by !== next.by) this.isPassed = true;
    else if (isCorrected || isLookedPast) {
      this.isReplaced = true;
      this.stopWaiting();
    }
  }

  /** Queues of their own are for what need not wait. */
  private goesAhead({ role, queue }: ActionCall): boolean {
    const own = this.call;
    if (this.waitsForPage && roles[role].bringsPage) return false;
    const isApart = roles[role].tells && own.queue !== undefined && queue !== undefined && queue !== own.queue;
    return roles[own.role].tells === 'shopper' && !isApart;
  }
}

/** Both set something, with the same control. */
export function isSameControl({ role, by }: ActionCall, next: ActionCall): boolean {
  return roles[role].sets === true && roles[next.role].sets === true && by !== undefined && by === next.by;
}

/** One tap may look for several things. What is looked for once more is the same as before. */
export function areApart({ tap, own }: ActionCall, other: ActionCall): boolean {
  return tap !== undefined && tap === other.tap && own !== other.own;
}
