import { equal } from '../../records/values';
import type { ActionCall } from '../actions/call';

/** A call that has no answer yet. */
export interface Request {
  readonly call: ActionCall;
  readonly lane: string;
  /** Later requests have higher numbers. */
  readonly order: number;
  /** Runs when the answer takes its time. */
  readonly timer: ReturnType<typeof setTimeout>;
  readonly stopClocks: () => void;
}

/** Calls of one lane answer for each other, except those that open pages: each of them gets its own answer. */
export function laneOf({ queue, type, url }: ActionCall): string {
  if (queue !== undefined) return `queue ${queue}`;
  return type === 'navigation' || url === 'action:load_page' ? 'pages' : 'plain';
}

/** What a page waits for. */
export class Requests {
  private open: readonly Request[] = [];

  has(request: Request | undefined): boolean {
    return this.open.some((other) => other === request);
  }

  get areOpen(): boolean {
    return this.open.length > 0;
  }

  /** A double tap sends the same call again while the first is on its way. Queued calls may well be equal. */
  isRepeated(call: ActionCall): boolean {
    const lane = laneOf(call);
    return call.queue === undefined && equal(this.open.findLast((request) => request.lane === lane)?.call, call);
  }

  add(request: Request): void {
    this.open = [...this.open, request];
  }

  /** The request has its answer, and so have those that it overtook or that went out together with it. */
  end(request: Request): void {
    const place = this.open.indexOf(request);
    const answered = ({ lane }: Request, index: number) =>
      index === place || (index < place && lane === request.lane && lane !== 'pages');
    this.remove(this.open.filter(answered));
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
