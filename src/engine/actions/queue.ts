import type { ActionCall } from './call';
import { type ActionResult, failedResult } from './response';

/**
 * Sends a call to the backend, or hands it to the app's own handler. Calls that have waited in a queue come together,
 * and each of them gets a result.
 */
export type Execute = (calls: readonly ActionCall[]) => Promise<readonly ActionResult[]>;
export type Deliver = (result: ActionResult) => void;

interface Entry {
  readonly call: ActionCall;
  readonly deliver: Deliver;
}

/**
 * The app's queues by name. A queue works on one batch at a time: the calls at its head that are of one type and go to
 * one address. What a page has queued is sent even when the page has gone.
 */
export class ActionQueues {
  /** A queue is in here as long as it has work. */
  private readonly waiting = new Map<string, Entry[]>();

  constructor(
    private readonly execute: Execute,
    private readonly report: (error: unknown) => void,
  ) {}

  /** Runs a call, at once or when its queue has come to it. One that breaks counts as failed. */
  run(call: ActionCall, deliver: Deliver): void {
    const { queue } = call;
    const waiting = this.waiting.get(queue ?? '');
    if (queue === undefined) {
      void this.send([{ call, deliver }]);
    } else if (waiting) {
      waiting.push({ call, deliver });
    } else {
      this.waiting.set(queue, [{ call, deliver }]);
      void this.work(queue);
    }
  }

  private async work(name: string): Promise<void> {
    // Calls that come in the same moment go out together.
    await undefined;
    const waiting = this.waiting.get(name) ?? [];
    while (waiting[0]) {
      const { type, url } = waiting[0].call;
      const end = waiting.findIndex(({ call }) => call.type !== type || call.url !== url);
      await this.send(waiting.splice(0, end < 0 ? waiting.length : end));
    }
    this.waiting.delete(name);
  }

  private async send(batch: readonly Entry[]): Promise<void> {
    let results: readonly ActionResult[] = [];
    try {
      results = await this.execute(batch.map(({ call }) => call));
    } catch (error) {
      this.report(error);
    }
    // After a failure pages go back step by step, the latest change first.
    for (const [index, { deliver }] of [...batch.entries()].reverse()) {
      try {
        deliver(results[index] ?? failedResult);
      } catch (error) {
        this.report(error);
      }
    }
  }
}
