import { type ActionCall, changesSomething, isInternal } from '../../engine/actions/call';
import { type ActionResult, failedResult } from '../../engine/actions/response';

/** A page that opens waits so many milliseconds at most. */
const patience = 5000;

/**
 * What the shopper has set goes ahead of what they ask for next, on whichever page: else a cart would open without the
 * last bottle, and an order would leave it out.
 */
export class Reported {
  private readonly open = new Set<Promise<readonly ActionResult[]>>();

  add(results: Promise<readonly ActionResult[]>): void {
    this.open.add(results);
    void results.finally(() => this.open.delete(results));
  }

  /** Ends when the call can go out. The result is for one that must not, because what was set before has not arrived. */
  async before(call: ActionCall): Promise<ActionResult | undefined> {
    if (call.onCall || call.inBackground || this.open.size === 0 || !asksBackend(call)) return undefined;
    const failure = this.end();
    if (changesSomething(call)) return failure;
    await Promise.race([failure, pause(patience)]);
    return undefined;
  }

  private async end(): Promise<ActionResult | undefined> {
    let failure: ActionResult | undefined;
    while (this.open.size > 0) {
      const results = await Promise.all(this.open);
      failure ??= results.flat().find(({ failed }) => failed);
      // The next of a queue goes out now.
      await pause(0);
    }
    return failure && { ...failedResult, unanswered: failure.unanswered };
  }
}

function asksBackend({ url, type }: ActionCall): boolean {
  const isOwn = isInternal(url) || type === 'navigation';
  return isOwn ? /^action:(load_page|reload_page|fetch_or_reload|update_page_parameters)$/.test(url) : true;
}

function pause(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}
