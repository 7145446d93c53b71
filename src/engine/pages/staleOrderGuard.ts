import { isMap, type JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import type { Obstacle, QueueEntry } from '../actions/queueEntry';
import { outdatedResult, unansweredResult } from '../actions/response';
import type { Timeline } from '../state/timeline';

/** The page on which the button was pressed. */
interface Page {
  readonly isUpToDate: boolean;
  readonly isLoading: boolean;
  readonly content: { readonly latestPage?: unknown };
  readonly scope: { readonly timeline: Timeline };
}

/**
 * Protects shoppers who press "Order" on an outdated page. The order waits until the page has reloaded. If the page now
 * shows another total, for example, the order isn't sent.
 */
export class StaleOrderGuard {
  private readonly pressedAt: number;
  /**
   * The parameters of the pressed button, as they were in the page's document. Undefined if the button isn't in the
   * document, because it is part of a template.
   */
  private readonly button: JsonMap | undefined;
  private latestReload: QueueEntry | undefined;
  /** How often the page is still reloaded if the reload fails. */
  private reloadsLeft = 3;

  constructor(
    private readonly page: Page,
    button: JsonMap | undefined,
  ) {
    this.pressedAt = page.scope.timeline.currentLogicalTime;
    if (this.isStillOnPage(button)) this.button = button;
  }

  /**
   * Returns why the order can't be sent yet, or undefined if it can. If the page is outdated, `reloadFirst` reloads it
   * ahead of the order.
   */
  reloadOrFindObstacle(reloadFirst: () => QueueEntry): Obstacle | undefined {
    if (this.page.isLoading) return { rule: 'waits' };
    // After a successful reload the page may be outdated again, because a change of another queue is still pending. The
    // order doesn't wait for that.
    if (this.page.isUpToDate || this.latestReload?.answer?.render) return this.obstacleIfChanged;
    if (this.reloadsLeft-- === 0) return { rule: 'lostPage', result: unansweredResult };
    this.latestReload = reloadFirst();
    return { rule: 'waits' };
  }

  /**
   * Returns an obstacle if something has changed since the tap: the value of a control, or the text or action of the
   * button.
   */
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

/** Removes the keys, which differ in each version of the page but aren't visible to the shopper. */
function withoutKeys(part: unknown): unknown {
  if (Array.isArray(part)) return part.map(withoutKeys);
  if (!isMap(part)) return part;
  const read = Object.entries(part).filter(([name]) => !ignoredKeys.has(name));
  return Object.fromEntries(read.map(([name, value]) => [name, withoutKeys(value)]));
}

const ignoredKeys: ReadonlySet<string> = new Set(['key', 'scrollKey', 'nodeId']);
