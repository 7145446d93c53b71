import { after } from '../../platform/timeLimits';
import { type ActionCall, changesSomething, isInternal } from './call';
import { type ActionResult, emptyResult, failedResult } from './response';

/** So many milliseconds a change waits for one that has gone out before it. Nobody orders without the amounts, though. */
const patience = 5000;
/** So long whatever only fetches waits for a change; for an amount as long as others. */
const shortPatience = 1000;

/**
 * A call's place among all others. What the shopper changes goes out in turn, and ahead of what they ask for next, on
 * whichever page: else a cart would open without the last bottle, an order would leave it out, and of two answers nobody
 * could tell the newer one.
 */
export class Turn {
  private readonly earlier: readonly Turn[];
  private readonly hasLeft: Promise<void>;
  private readonly result: Promise<ActionResult>;
  private readonly isUrgent: Promise<void>;
  private isReplaced = false;
  private isOver = false;
  /** The shopper has left the shop that it was meant for: it must not go out any more. */
  isTooLate = false;
  private tellLeft = () => {};
  private tellResult = (_: ActionResult) => {};
  /** It goes out as soon as the ones before it have. What needs their answers waits for those all the same. */
  hurry = () => {};

  /** `open` are those that have no answer yet. */
  constructor(
    private readonly call: ActionCall,
    open: readonly Turn[],
  ) {
    for (const other of open) other.giveWay(call);
    this.earlier = asksBackend(call) || leavesShop(call) ? open.filter((other) => other.goesAhead(call)) : [];
    this.hasLeft = new Promise((resolve) => {
      this.tellLeft = resolve;
    });
    this.result = new Promise((resolve) => {
      this.tellResult = resolve;
    });
    this.isUrgent = new Promise((resolve) => {
      this.hurry = resolve;
    });
  }

  get mustWait(): boolean {
    return this.earlier.length > 0;
  }

  /** The call goes out, maybe together with others. */
  leave(first?: Turn): void {
    this.call.question?.leave(first?.call.question);
    this.tellLeft();
  }

  end(result: ActionResult): void {
    this.isOver = true;
    this.tellResult(result);
  }

  /**
   * Whether it can go out together with the first one of its queue. What was set after an order must not reach the backend
   * before that.
   */
  goesWith(first: Turn): boolean {
    const { type, url, queue } = this.call;
    const between = this.earlier.filter((other) => !other.isOver && !first.earlier.includes(other));
    const hasOrderBetween = isChange(this.call) && between.some(({ call }) => !call.onCall && call.queue !== queue);
    const isAlike = type === first.call.type && url === first.call.url && this.isTooLate === first.isTooLate;
    return isAlike && !hasOrderBetween;
  }

  /**
   * Ends when the call can go out. The result is for one that must not: an amount that was set before has not arrived, or
   * the shopper has typed on. `loadAgain` is for a page that will come without a change that was made before it.
   */
  async wait(loadAgain: () => void): Promise<ActionResult | undefined> {
    const { call, earlier } = this;
    const amounts = earlier.filter((other) => other.isNeededBy(call)).map((other) => other.result);
    if (isChange(call)) {
      const others = earlier.map((other) =>
        Promise.race([other.result, other.hasLeft.then(() => this.pause(patience))]),
      );
      await Promise.all([...amounts, ...others]);
      if (this.isReplaced) return emptyResult;
      // What the page asks by itself is no order, and may be what shows how things are now.
      if (call.onCall || call.inBackground) return undefined;
      const failure = (await Promise.all(amounts)).find(({ failed }) => failed);
      return failure && { ...failedResult, unanswered: failure.unanswered, unreached: failure.unreached };
    }
    const results = Promise.all(earlier.map((other) => other.result));
    const limit = amounts.length > 0 ? patience : shortPatience;
    const isLate = await Promise.race([results.then(() => false), this.pause(limit).then(() => true)]);
    if (isLate && bringsPage(call)) {
      if (call.question) call.question.lacksAmount = amounts.length > 0;
      void results.then(loadAgain);
    }
    // What the same tap tells the backend may be where the shopper goes.
    const isLeft = ({ call: { tap } }: Turn) => tap === undefined || tap !== call.tap;
    if (leavesShop(call)) for (const other of earlier.filter(isLeft)) other.isTooLate = true;
    return undefined;
  }

  private pause(milliseconds: number): Promise<void> {
    return Promise.race([after(milliseconds), this.isUrgent]);
  }

  /**
   * An order needs all amounts, and an amount the one before it of the same product, maybe on another page. What is typed
   * needs none, nor does whoever leaves.
   */
  private isNeededBy(call: ActionCall): boolean {
    const { onCall, page, typedIn } = call;
    if (typedIn !== undefined || leavesShop(call)) return false;
    const isSame = !onCall || this.call.onCall === onCall || this.call.page !== page;
    return this.call.onCall !== undefined && isSame;
  }

  /** Nobody has to hear of a few letters when the next ones are there. */
  private giveWay(next: ActionCall): void {
    const { typedIn, queue, page, type, url } = this.call;
    const isSame = typedIn === next.typedIn && page === next.page && type === next.type && url === next.url;
    if (typedIn && queue === undefined && isSame) this.isReplaced = true;
  }

  /** What happens in the background keeps nobody waiting, and queues of their own are for what need not wait. */
  private goesAhead(call: ActionCall): boolean {
    const { queue, inBackground } = this.call;
    const isApart = isChange(call) && queue !== undefined && call.queue !== undefined && queue !== call.queue;
    return isChange(this.call) && !inBackground && !isApart;
  }
}

/** At the backend. */
function isChange(call: ActionCall): boolean {
  return call.onCall !== undefined || (changesSomething(call) && asksBackend(call));
}

function asksBackend(call: ActionCall): boolean {
  return bringsPage(call) || !(isInternal(call.url) || call.type === 'navigation');
}

/**
 * Everything that is sent from then on is for another account, country or point of contact. What the shopper has changed
 * before is not, but may still wait in a queue.
 */
function leavesShop({ url }: ActionCall): boolean {
  return /^action:(logout|change_locale|change_country|save_selected_poc)$/.test(url);
}

function bringsPage({ url }: ActionCall): boolean {
  return /^action:(load_page|reload_page|fetch_or_reload|update_page_parameters)$/.test(url);
}
