import { type ActionCall, changesSomething, isInternal } from '../../engine/actions/call';
import { type ActionResult, failedResult } from '../../engine/actions/response';
import type { AppParts } from './handler';

/** A page that opens waits so many milliseconds at most. */
const patience = 5000;

interface Sent {
  readonly call: ActionCall;
  readonly results: Promise<readonly ActionResult[]>;
}

/**
 * What the shopper has set goes ahead of what they ask for next, on whichever page: else a cart would open without the
 * last bottle, and an order would leave it out. Whoever waits, waits for earlier calls only.
 */
export class Reported {
  private open: readonly Sent[] = [];

  constructor(private readonly app: Pick<AppParts, 'navigation' | 'runOnPage'>) {}

  add(call: ActionCall, results: Sent['results']): void {
    const sent = { call, results };
    this.open = [...this.open, sent];
    void results.finally(() => {
      this.open = this.open.filter((other) => other !== sent);
    });
  }

  /** Ends when the call can go out. The result is for one that must not, because what was set before has not arrived. */
  async before(call: ActionCall): Promise<ActionResult | undefined> {
    const earlier = this.open.filter((sent) => comesFirst(sent.call, call)).map(({ results }) => results);
    if (earlier.length === 0) return undefined;
    const results = Promise.all(earlier).then((all) => all.flat());
    if (changesSomething(call)) {
      const failure = (await results).find(({ failed }) => failed);
      return failure && !call.onCall ? { ...failedResult, unanswered: failure.unanswered } : undefined;
    }
    const isLate = await Promise.race([results.then(() => false), pause(patience)]);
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

/** Two products of a page can be told at the same time, but not twice the same, nor the same on two pages. */
function comesFirst(report: ActionCall, { onCall, page, inBackground, url, type }: ActionCall): boolean {
  if (onCall) return report.onCall === onCall || report.page !== page;
  if (inBackground) return false;
  const isOwn = isInternal(url) || type === 'navigation';
  return !isOwn || /^action:(load_page|reload_page|fetch_or_reload|update_page_parameters)$/.test(url);
}

function pause(milliseconds: number): Promise<true> {
  return new Promise((resolve) => setTimeout(() => resolve(true), milliseconds));
}
