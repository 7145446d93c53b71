import { equal } from '../../records/values';
import type { ActionCall } from '../actions/call';
import { givesWay } from '../actions/queue';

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

/** In the lane "single" each call gets its own answer; in all others the latest answer ends the calls before it. */
export function laneOf(call: ActionCall): string {
  if (call.queue !== undefined) return `queue ${call.queue}`;
  return givesWay(call) ? 'plain' : 'single';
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
      index === place || (index < place && lane === request.lane && lane !== 'single');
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
