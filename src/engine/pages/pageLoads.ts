import { reactionTimeMs } from '../../platform/timeLimits';
import type { CallQueue } from '../actions/callQueue';
import type { QueueEntry } from '../actions/queueEntry';
import { roles } from '../actions/roles';
import type { RoundTrip } from '../state/timeline';

/**
 * How a page reloads. "visibly": the shopper waits for the page, and sees a message if the reload fails. "quietly": the
 * page reloads in the background, and the shopper sees no message if the reload fails.
 */
export type ReloadMode = 'quietly' | 'visibly';

/** Keeps track of whether a page is being loaded, and whether it must be loaded again. */
export class PageLoads {
  /** The latest request for the whole page. */
  latestLoad: QueueEntry | undefined;
  /**
   * Set while the page is outdated or could not be loaded. The page reloads when the shopper returns, or when the
   * network is back.
   */
  neededReload: ReloadMode | undefined;
  /**
   * The load that was already running when the page was marked as outdated. Its response may lack the changes that make
   * the reload necessary.
   */
  private loadRunningWhenMarked: QueueEntry | undefined;
  /** How many of the shopper's changes this page reflects. `queue.userChangeCount` is the number of all changes. */
  private reflectedChangeCount = 0;
  /**
   * The shopper needs a moment to notice that the page has been updated. This is the time when that moment is over, as
   * a value of `performance.now()`.
   */
  private updateNoticedAt = 0;

  constructor(private readonly queue: Pick<CallQueue, 'userChangeCount'>) {}

  /** Whether the whole page has been requested but isn't on the screen yet. */
  get isLoading(): boolean {
    return this.latestLoad?.isUnsent === false && !this.latestLoad.isDone;
  }

  /** Whether the page must be reloaded, or is reloading. */
  get isOutdatedOrReloading(): boolean {
    const { latestLoad, neededReload } = this;
    // A search doesn't count as a reload: while it is loading, shoppers may still order what the page shows.
    const isReloading = latestLoad !== undefined && !latestLoad.isDone && !roles[latestLoad.call.role].isSearch;
    return neededReload !== undefined || isReloading;
  }

  /** Whether the page was reloaded or updated so recently that the shopper can't have noticed. */
  get isUpdateStillUnnoticedByShopper(): boolean {
    return performance.now() < this.updateNoticedAt;
  }

  /** Whether the shopper has changed something on another page since this page was requested. */
  get lacksChangesMadeOnOtherPages(): boolean {
    return this.reflectedChangeCount < this.queue.userChangeCount;
  }

  /**
   * Remembers that the page must be reloaded. The shopper is only told about a failed reload if the mode is "visibly",
   * so "quietly" doesn't replace this mode before a reload has succeeded.
   */
  markForLaterReload(mode: ReloadMode): void {
    if (this.isLoading) this.loadRunningWhenMarked = this.latestLoad;
    if (this.neededReload !== 'visibly') this.neededReload = mode;
  }

  /**
   * Call this after adding a request to the end of the queue. Updates `reflectedChangeCount`: how many of the shopper's
   * changes the page will include once this request is answered.
   */
  recordRequest(entry: QueueEntry): void {
    if (roles[entry.call.role].loadsPage) this.reflectedChangeCount = this.queue.userChangeCount;
    // If the shopper makes a change on this page, the page already shows its effect, so the change counts as reflected.
    else if (entry.isUserChange) this.reflectedChangeCount++;
  }

  /**
   * Call this for each response. If the response belongs to the latest load of the page, the page then counts as up to
   * date, or as outdated if the load has failed.
   */
  updateNeededReloadIfLatestLoad(answeredEntry: QueueEntry): void {
    if (answeredEntry !== this.latestLoad) return;
    if (answeredEntry.answer?.outcome !== 'done') this.markForLaterReload('quietly');
    else if (answeredEntry !== this.loadRunningWhenMarked) this.markUpToDate();
  }

  /** Call this when a response replaces the page. `isOutdated` tells whether the response may lack recent changes. */
  updateFreshnessAfterPageShown(roundTrip: RoundTrip, isOutdated: boolean): void {
    if (isOutdated) this.markForLaterReload('quietly');
    else if (this.neededReload && this.containsMissingChanges(roundTrip)) this.markUpToDate();
  }

  /**
   * Whether the response to `roundTrip` contains the changes that made a reload necessary. This is only certain if the
   * page was requested after it was marked as outdated, and hasn't been requested again since.
   */
  private containsMissingChanges(roundTrip: RoundTrip): boolean {
    const isLatestLoad = !this.latestLoad || roundTrip.reflects(this.latestLoad.roundTrip);
    const wasRequestedAfterMarking = roundTrip !== this.loadRunningWhenMarked?.roundTrip;
    return isLatestLoad && wasRequestedAfterMarking;
  }

  /** Records that the page is up to date now. The shopper needs `reactionTimeMs` to notice the update. */
  private markUpToDate(): void {
    this.neededReload = undefined;
    this.updateNoticedAt = performance.now() + reactionTimeMs;
  }
}
