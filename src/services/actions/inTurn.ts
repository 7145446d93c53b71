import { type ActionCall, changesSomething, isInternal } from '../../engine/actions/call';
import { type ActionResult, failedResult } from '../../engine/actions/response';
import type { AppParts } from './handler';

/** So many milliseconds after a change has gone out, the next one does, too. Nobody orders without the amounts, though. */
const patience = 5000;
/** So long whatever only fetches waits, for an amount as long as others. */
const shortPatience = 1000;

interface Sent {
  readonly call: ActionCall;
  readonly result: Promise<ActionResult | undefined>;
  /** The next one may go out. */
  readonly isOver: Promise<unknown>;
}

/**
 * What the shopper changes goes out in turn, and ahead of what they ask for next, on whichever page: else a cart would
 * open without the last bottle, an order would leave it out, and of two answers nobody could tell the newer one. Whoever
 * waits, waits for earlier calls only.
 */
export class InTurn {
  private open: readonly Sent[] = [];

  constructor(private readonly app: Pick<AppParts, 'navigation' | 'runOnPage'>) {}

  run(call: ActionCall, send: () => Promise<ActionResult | undefined>): Promise<ActionResult | undefined> {
    const turn = this.turnOf(call);
    const result = turn.then((refusal) => {
      call.question?.leave();
      return refusal ?? send();
    });
    if (changes(call) && !call.inBackground) {
      const isOver = call.onCall ? result : turn.then(() => Promise.race([result, pause(patience)]));
      const sent = { call, result, isOver: isOver.catch(() => {}) };
      this.open = [...this.open, sent];
      const end = () => {
        this.open = this.open.filter((other) => other !== sent);
      };
      result.then(end, end);
    }
    return result;
  }

  /** Ends when the call can go out. The result is for one that must not, because what was set before has not arrived. */
  private async turnOf(call: ActionCall): Promise<ActionResult | undefined> {
    const earlier = this.open;
    if (earlier.length === 0 || !asksBackend(call)) return undefined;
    if (changes(call)) {
      await Promise.all(earlier.map(({ isOver }) => isOver));
      if (call.onCall) return undefined;
      const amounts = await Promise.all(earlier.filter((sent) => sent.call.onCall).map(({ result }) => result));
      const failure = amounts.find((result) => result?.failed);
      return failure && { ...failedResult, unanswered: failure.unanswered };
    }
    const results = Promise.allSettled(earlier.map(({ result }) => result));
    const limit = earlier.some((sent) => sent.call.onCall) ? patience : shortPatience;
    const isLate = await Promise.race([results.then(() => false), pause(limit)]);
    if (isLate) void results.then(() => this.loadAgain(call.page));
    return undefined;
  }

  /** The page has come without what was set before it. */
  private loadAgain(id = ''): void {
    const { navigation, runOnPage } = this.app;
    if (navigation.current?.id === id) runOnPage({ action: 'action:reload_page', type: 'get', parameters: {} });
    else navigation.update(id, { valid: false });
  }
}

function changes(call: ActionCall): boolean {
  return call.onCall !== undefined || (changesSomething(call) && asksBackend(call));
}

function asksBackend({ url, type }: ActionCall): boolean {
  const isOwn = isInternal(url) || type === 'navigation';
  return !isOwn || /^action:(load_page|reload_page|fetch_or_reload|update_page_parameters)$/.test(url);
}

function pause(milliseconds: number): Promise<true> {
  return new Promise((resolve) => setTimeout(() => resolve(true), milliseconds));
}
