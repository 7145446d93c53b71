import { isMap, type JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import type { Obstacle, QueueEntry } from '../actions/queueEntry';
import { outdatedResult, unansweredResult } from '../actions/response';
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
export class StaleOrderGuard {
  private readonly pressedAt: number;
  /** The button as the page had it. One that fills a template is in none. */
  private readonly button: JsonMap | undefined;
  private load: QueueEntry | undefined;
  /** So many times the page is still loaded for the order when that gets lost. */
  private triesLeft = 3;

  constructor(
    private readonly page: Page,
    button: JsonMap | undefined,
  ) {
    this.pressedAt = page.scope.timeline.now;
    if (this.isOnPage(button)) this.button = button;
  }

  /** The order goes out when the page shows things as they are, and still says the same. `reloadFirst` loads it ahead of the order. */
  reasonToWait(reloadFirst: () => QueueEntry): Obstacle | undefined {
    if (this.page.isLoading) return { rule: 'waits' };
    if (this.page.isUpToDate || this.load?.answer?.render) return this.verdict;
    if (this.triesLeft-- === 0) return { rule: 'lostPage', result: unansweredResult };
    this.load = reloadFirst();
    return { rule: 'waits' };
  }

  /** Refuses the order when a control has come to say something else, or the button says or orders something else. */
  get verdict(): Obstacle | undefined {
    const { page, pressedAt, button } = this;
    const isUnchanged = !page.scope.timeline.hasChangedUnexpectedly(pressedAt) && (!button || this.isOnPage(button));
    return isUnchanged ? undefined : { rule: 'otherValues', result: outdatedResult };
  }

  private isOnPage(button: JsonMap | undefined): boolean {
    return contains(withoutKeys(this.page.content.page), withoutKeys(button));
  }
}

function contains(part: unknown, wanted: unknown): boolean {
  if (typeof part !== 'object' || part === null) return false;
  return deepEqual(part, wanted) || Object.values(part).some((inner) => contains(inner, wanted));
}

/** Each page has other ones, and nobody reads them. */
function withoutKeys(part: unknown): unknown {
  if (Array.isArray(part)) return part.map(withoutKeys);
  if (!isMap(part)) return part;
  const read = Object.entries(part).filter(([name]) => !names.has(name));
  return Object.fromEntries(read.map(([name, value]) => [name, withoutKeys(value)]));
}

const names: ReadonlySet<string> = new Set(['key', 'scrollKey', 'nodeId']);
