import type { ActionCall } from './call';
import { type ActionResult, failedResult } from './response';

/** Sends a call to the backend, or hands it to the app's own handler. */
export type Execute = (call: ActionCall) => Promise<ActionResult>;
export type Deliver = (call: ActionCall, result: ActionResult) => void;

interface Entry {
  readonly call: ActionCall;
  readonly deliver: Deliver;
}

/**
 * The app's queues by name. A queue works on one batch at a time: the calls at its head that are of one type go out as
 * one call, and the last of them gets the result. What a page has queued is sent even when the page has gone.
 */
export class ActionQueues {
  /** A queue is in here as long as it has work. */
  private readonly waiting = new Map<string, Entry[]>();

  constructor(
    private readonly execute: Execute,
    private readonly report: (error: unknown) => void,
  ) {}

  add(name: string, call: ActionCall, deliver: Deliver): void {
    const waiting = this.waiting.get(name);
    if (waiting) {
      waiting.push({ call, deliver });
    } else {
      this.waiting.set(name, [{ call, deliver }]);
      void this.work(name);
    }
  }

  /** Runs a call outside all queues. A handler that breaks counts as a failed call; the promise never fails. */
  async run(call: ActionCall, deliver: Deliver): Promise<void> {
    let result = failedResult;
    try {
      result = await this.execute(call);
    } catch (error) {
      this.report(error);
    }
    try {
      deliver(call, result);
    } catch (error) {
      this.report(error);
    }
  }

  private async work(name: string): Promise<void> {
    // Calls that come in the same moment go out together.
    await undefined;
    const waiting = this.waiting.get(name) ?? [];
    while (waiting[0]) {
      const { type } = waiting[0].call;
      const end = waiting.findIndex(({ call }) => call.type !== type);
      const batch = waiting.splice(0, end < 0 ? waiting.length : end);
      const { call, deliver } = gather(batch);
      await this.run(call, deliver);
    }
    this.waiting.delete(name);
  }
}

/** The calls of one page. Of plain calls that overlap, only the newest delivers its result. */
export class PageCalls {
  private newest: ActionCall | undefined;

  constructor(private readonly queues: ActionQueues) {}

  run(call: ActionCall, deliver: Deliver): void {
    if (call.queue !== undefined) {
      this.queues.add(call.queue, call, deliver);
    } else if (givesWay(call)) {
      this.newest = call;
      void this.queues.run(call, (_, result) => {
        if (this.newest === call) deliver(call, result);
      });
    } else {
      void this.queues.run(call, deliver);
    }
  }
}

/** Its answer no longer counts once the shopper has made another such call: a search by its first letters, say. */
export function givesWay({ type, url, inBackground }: ActionCall): boolean {
  return type !== 'navigation' && url !== 'action:load_page' && !inBackground;
}

/** One call for all: the backend expects a list of their parameters under "agregated". */
function gather(batch: readonly Entry[]): Entry {
  const calls = batch.map(({ call }) => call);
  const secretKeys = calls.flatMap((call) => call.secretKeys);
  const undoing = calls.toReversed();
  const [first, last] = [batch[0] as Entry, batch.at(-1) as Entry];
  return {
    deliver: last.deliver,
    call: {
      ...first.call,
      parameters: { agregated: JSON.stringify(calls.map(({ parameters }) => parameters)) },
      secretKeys: secretKeys.length > 0 ? ['agregated', ...secretKeys] : [],
      // When the call fails, the page goes back step by step, the latest change first.
      reactions: undoing.flatMap(({ reactions }) => reactions),
      partialUpdates: undoing.flatMap(({ partialUpdates }) => partialUpdates),
    },
  };
}
