import { isMap, type JsonMap } from '../../records/kinds';
import { equal } from '../../records/values';
import { outdatedResult, unansweredResult } from '../actions/response';
import type { Obstacle, Turn } from '../actions/turn';
import type { Timeline } from '../state/timeline';

/** The page on which an order was pressed. */
interface Page {
  readonly isUpToDate: boolean;
  readonly isLoading: boolean;
  readonly content: { readonly page?: unknown };
  readonly scope: { readonly timeline: Timeline };
}

/**
 * What the shopper had read when they pressed a button that changes something, on a page that did not show things as they
 * are. It may say something else by now.
 */
export class Reading {
  private readonly readAt: number;
  /** The button as the page had it. One that fills a template is in none. */
  private readonly button: JsonMap | undefined;
  private load: Turn | undefined;
  /** So many times the page is still loaded for the order when that gets lost. */
  private triesLeft = 3;

  constructor(
    private readonly page: Page,
    button: JsonMap | undefined,
  ) {
    this.readAt = page.scope.timeline.now;
    if (this.isThere(button)) this.button = button;
  }

  /** The order goes out when the page shows things as they are, and still says the same. `loadFirst` loads it ahead of the order. */
  holdBack(loadFirst: () => Turn): Obstacle | undefined {
    if (this.page.isLoading) return { rule: 'waits' };
    if (this.page.isUpToDate || this.load?.answer?.render) return this.verdict;
    if (this.triesLeft-- === 0) return { rule: 'lostPage', result: unansweredResult };
    this.load = loadFirst();
    return { rule: 'waits' };
  }

  /** Refuses the order when a control has come to say something else, or the button says or orders something else. */
  get verdict(): Obstacle | undefined {
    const { page, readAt, button } = this;
    const saysTheSame = !page.scope.timeline.hasSurprised(readAt) && (!button || this.isThere(button));
    return saysTheSame ? undefined : { rule: 'otherValues', result: outdatedResult };
  }

  private isThere(button: JsonMap | undefined): boolean {
    return has(withoutKeys(this.page.content.page), withoutKeys(button));
  }
}

function has(part: unknown, wanted: unknown): boolean {
  if (typeof part !== 'object' || part === null) return false;
  return equal(part, wanted) || Object.values(part).some((inner) => has(inner, wanted));
}

/** Each page has other ones, and nobody reads them. */
function withoutKeys(part: unknown): unknown {
  if (Array.isArray(part)) return part.map(withoutKeys);
  if (!isMap(part)) return part;
  const read = Object.entries(part).filter(([name]) => !names.has(name));
  return Object.fromEntries(read.map(([name, value]) => [name, withoutKeys(value)]));
}

const names: ReadonlySet<string> = new Set(['key', 'scrollKey', 'nodeId']);
