import type { ActionCall } from '../actions/actionCall';
import type { CallQueue } from '../actions/callQueue';
import type { Caller, Obstacle, QueueEntry } from '../actions/queueEntry';
import { roles } from '../actions/roles';
import type { NodeScope } from '../nodes/nodeScope';
import type { RoundTrip } from '../state/timeline';
import type { PageContent } from './PageContent';
import type { PageLoads } from './pageLoads';
import type { Placeholder } from './placeholder';
import { isSearch, type Refetcher } from './refetcher';
import { StaleOrderGuard } from './staleOrderGuard';

export interface RequestOptions {
  readonly id: string;
  /** The path with which the page was opened. */
  readonly path: string;
  readonly queue: CallQueue;
  /** Starts a timer for performance monitoring. Returns a function that stops the timer. */
  measure(call: ActionCall): () => void;
}

/** The page that makes the requests. */
interface RequestingPage extends Caller {
  readonly scope: NodeScope;
  readonly content: PageContent;
  readonly loads: PageLoads;
  readonly refetcher: Refetcher;
  readonly placeholder: Placeholder;
  readonly isClosed: boolean;
  /**
   * The page to reload if this page is outdated: this page itself or, if it has no URL of its own, the page that
   * contains it.
   */
  readonly nearestPageWithUrl: { readonly loads: PageLoads };
}

/** How long a response must take before a placeholder appears. For faster responses, a placeholder would only flash. */
const placeholderDelayMs = 150;

/** Adds the requests of a page to the app's queue, and prepares the page for the responses. */
export class PageRequests {
  private readonly staleOrderGuards = new WeakMap<QueueEntry, StaleOrderGuard>();

  constructor(
    private readonly page: RequestingPage,
    private readonly options: RequestOptions,
  ) {}

  /** Adds a request at the end of the queue. The queue sends the request when no earlier request blocks it any more. */
  enqueueAndSendWhenReady(call: ActionCall): QueueEntry {
    const { page } = this;
    const entry = this.options.queue.addAndCancelOrRetryEarlierCalls(this.addRoundTripAndMarkEditsSent(call), page);
    page.loads.recordRequest(entry);
    // Every search sends the current values of all search controls. Earlier searches that failed may succeed with the
    // new values, so they are sent again. This can't go on forever, because a repeated search doesn't repeat others.
    if (isSearch(entry)) page.refetcher.rememberSearchAndRepeatUnsuccessfulOnes(entry);
    if (call.role === 'order') this.guardOrderIfPageOutdated(entry);
    this.sendWhenReadyWithPlaceholderIfSlow(entry);
    return entry;
  }

  /**
   * Adds a request to the queue directly before `next`, so that it is sent earlier. The request is a reload, or a lost
   * change that is sent again, but never a search or an order.
   */
  insertBeforeAndSendWhenReady(next: QueueEntry, call: ActionCall): QueueEntry {
    const entry = this.options.queue.insertBefore(next, this.addRoundTripAndMarkEditsSent(call), this.page);
    this.sendWhenReadyWithPlaceholderIfSlow(entry);
    return entry;
  }

  /**
   * Returns the reason why an order can't be sent now, for example because its page is outdated or its total has
   * changed. Returns undefined if the order can be sent.
   *
   * If reloading the page may help, the result contains a function `reloadPage`. The queue must call this function,
   * which loads the page with `requestPage`.
   */
  findOrderObstacle(order: QueueEntry, requestPage: () => QueueEntry): Obstacle | undefined {
    // An order only has a guard if its page may have been outdated when the shopper tapped "Order".
    const obstacle = this.staleOrderGuards.get(order)?.findObstacle(requestPage);
    // `other` is only there for the console: it tells developers which request the order is waiting for.
    return obstacle && { ...obstacle, other: this.page.nearestPageWithUrl.loads.latestLoad?.call };
  }

  /**
   * Prepares the page for the response. The queue then sends the request when no earlier request blocks it any more.
   */
  private sendWhenReadyWithPlaceholderIfSlow(entry: QueueEntry): void {
    if (roles[entry.call.role].loadsPage) this.page.loads.latestLoad = entry;
    this.startMeasurementAndPlaceholderTimer(entry);
    this.options.queue.sendWhenReady(entry);
  }

  /**
   * If the shopper has pressed "Order" on an outdated page, creates a guard that first waits for the reloaded page. The
   * order is only sent if that page still shows the same values and the same button.
   */
  private guardOrderIfPageOutdated(order: QueueEntry): void {
    if (!this.isPageOutdatedOrJustWas) return;
    const { control, edit } = order.call;
    this.staleOrderGuards.set(order, new StaleOrderGuard(this.page, control?.document, edit));
  }

  /**
   * Whether a tap at this moment may be meant for an outdated version of the page: while the page is outdated or
   * reloading, and for a moment after a reload has changed a value.
   */
  private get isPageOutdatedOrJustWas(): boolean {
    const { nearestPageWithUrl, scope } = this.page;
    const { isOutdatedOrReloading, isUpdateStillUnnoticedByShopper } = nearestPageWithUrl.loads;
    if (isOutdatedOrReloading) return true;
    return isUpdateStillUnnoticedByShopper && scope.timeline.wasPageOutdatedAt(scope.timeline.currentLogicalTime);
  }

  /** Measures how long the page waits for the response, and shows a placeholder if that takes long. */
  private startMeasurementAndPlaceholderTimer(entry: QueueEntry): void {
    const stopMeasuring = this.options.measure(entry.call);
    const placeholderTimer = setTimeout(
      () => this.page.placeholder.loadAndShowIfStillUseful(entry),
      placeholderDelayMs,
    );
    entry.onWaitEnd = () => {
      clearTimeout(placeholderTimer);
      stopMeasuring();
    };
  }

  /**
   * Gives the call a new `RoundTrip`, and stores the same `RoundTrip` in every edit that the call sends. The page uses
   * it later to find out whether a response was created before or after the backend received the edit.
   */
  private addRoundTripAndMarkEditsSent(call: ActionCall): ActionCall {
    const { role, edit, editsBefore, callbacks } = call;
    const roundTrip = roles[role].changeBy
      ? this.page.scope.timeline.createRoundTripForChange(editsBefore, edit)
      : this.createRoundTripForRead(call);
    // Several taps on "+" and "−" are combined into one call, so the edits of all these taps are marked as sent.
    for (const tap of callbacks?.edits ?? []) tap.markSentInOwnCall(roundTrip);
    return { ...call, page: this.options.id, from: this.options.path, roundTrip };
  }

  /**
   * Creates the `RoundTrip` of a request that changes nothing at the backend. Notes which of the shopper's searches and
   * filters the request contains, so that an older response can't replace the results of a newer search.
   */
  private createRoundTripForRead({ role, edit }: ActionCall): RoundTrip {
    const { loads, scope } = this.page;
    const { loadsPage = false, isSearch } = roles[role];
    const roundTrip = scope.timeline.createRoundTripForRead(edit);
    roundTrip.isPageLoad = loadsPage;
    if (isSearch) {
      roundTrip.searchedAt = edit?.createdAt ?? roundTrip.createdAt;
      roundTrip.reflectsSearchesUntil = roundTrip.searchedAt;
    } else if (loadsPage) {
      // A reload sends the same filters as the previous load of the page, so its response reflects the same searches.
      roundTrip.reflectsSearchesUntil = loads.latestLoad?.roundTrip.reflectsSearchesUntil ?? 0;
    }
    return roundTrip;
  }
}
