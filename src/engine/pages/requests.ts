import type { ActionCall } from '../actions/call';
import type { AmountOnPage } from '../actions/event';
import { roles } from '../actions/roles';
import type { Question } from '../state/timeline';

/** A call that has no answer yet. */
export interface Request {
  readonly call: ActionCall;
  readonly question: Question;
  /** Runs when the answer takes its time. */
  readonly timer: ReturnType<typeof setTimeout>;
  readonly stopClocks: () => void;
  readonly onAnswer: ReturnType<AmountOnPage['ask']> | undefined;
}

/** What a page waits for. */
export class Requests {
  private open: readonly Request[] = [];
  private latestFetch: Request | undefined;

  has(request: Request | undefined): boolean {
    return this.open.some((other) => other === request);
  }

  get areOpen(): boolean {
    return this.open.length > 0;
  }

  /** Something that the shopper has changed is on its way. */
  get haveChange(): boolean {
    return this.open.some(({ question }) => question.isChange);
  }

  /** The shopper takes whatever is said for the answer to it. */
  get haveOrder(): boolean {
    return this.open.some(({ call }) => call.role === 'order');
  }

  /** The latest call that names a placeholder. */
  get withPlaceholder(): Request | undefined {
    return this.open.findLast(({ call }) => call.skeleton !== '');
  }

  add(request: Request): void {
    this.open = [...this.open, request];
    if (givesWay(request.call)) this.latestFetch = request;
  }

  /** The shopper has asked for something newer: a search by more letters, say. One tap may ask for several things. */
  isOvertaken(request: Request): boolean {
    const { latestFetch: latest = request } = this;
    const isEarlier = request !== latest && request.question.at < latest.question.at;
    return givesWay(request.call) && isEarlier && (!latest.call.tap || request.call.tap !== latest.call.tap);
  }

  /** The request has its answer. Nobody waits any longer for those that it has overtaken. */
  end(request: Request): void {
    const isLatest = request === this.latestFetch;
    this.remove(this.open.filter((other) => other === request || (isLatest && this.isOvertaken(other))));
  }

  endAll(): void {
    this.remove(this.open);
  }

  private remove(ended: readonly Request[]): void {
    this.open = this.open.filter((request) => !ended.includes(request));
    for (const { timer, stopClocks } of ended) {
      clearTimeout(timer);
      stopClocks();
    }
  }
}

function givesWay({ role, queue }: ActionCall): boolean {
  return roles[role].givesWay === 'unanswered' && queue === undefined;
}
