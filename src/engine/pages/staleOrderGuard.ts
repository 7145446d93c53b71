import { isMap, type JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import type { Obstacle, QueueEntry } from '../actions/queueEntry';
import { outdatedResult, unansweredResult } from '../actions/response';
import type { Timeline } from '../state/timeline';

/** The page on which an order was pressed. */
interface Page {
  readonly isUpToDate: boolean;
  readonly isLoading: boolean;
  readonly content: { readonly latestPage?: unknown };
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
  private latestReload: QueueEntry | undefined;
  /** So many times the page is still loaded for the order when that gets lost. */
  private triesLeft = 3;

  constructor(
    private readonly page: Page,
    button: JsonMap | undefined,
  ) {
    this.pressedAt = page.scope.timeline.currentLogicalTime;
    if (this.isStillOnPage(button)) this.button = button;
  }

  /** The order goes out when the page shows things as they are, and still says the same. `reloadFirst` loads it ahead of the order. */
  reloadOrFindObstacle(reloadFirst: () => QueueEntry): Obstacle | undefined {
    if (this.page.isLoading) return { rule: 'waits' };
    if (this.page.isUpToDate || this.latestReload?.answer?.render) return this.obstacleIfChanged;
    if (this.triesLeft-- === 0) return { rule: 'lostPage', result: unansweredResult };
    this.latestReload = reloadFirst();
    return { rule: 'waits' };
  }

  /** Refuses the order when a control has come to say something else, or the button says or orders something else. */
  get obstacleIfChanged(): Obstacle | undefined {
    const { page, pressedAt, button } = this;
    const isUnchanged =
      !page.scope.timeline.hasChangedUnexpectedly(pressedAt) && (!button || this.isStillOnPage(button));
    return isUnchanged ? undefined : { rule: 'otherValues', result: outdatedResult };
  }

  private isStillOnPage(button: JsonMap | undefined): boolean {
    return contains(withoutKeys(this.page.content.latestPage), withoutKeys(button));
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
  const read = Object.entries(part).filter(([name]) => !ignoredKeys.has(name));
  return Object.fromEntries(read.map(([name, value]) => [name, withoutKeys(value)]));
}

const ignoredKeys: ReadonlySet<string> = new Set(['key', 'scrollKey', 'nodeId']);
