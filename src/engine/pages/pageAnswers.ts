import { delay, reactionTimeMs } from '../../platform/timeLimits';
import type { JsonMap } from '../../records/codecs';
import type { ActionCall } from '../actions/actionCall';
import type { PostponedActions } from '../actions/postponedActions';
import type { QueueEntry } from '../actions/queueEntry';
import { type ActionResult, emptyResult, endsSession, mayHaveSucceeded } from '../actions/response';
import { roles } from '../actions/roles';
import type { NodeScope } from '../nodes/nodeScope';
import type { StateEngine } from '../state/stateEngine';
import type { RoundTrip } from '../state/timeline';
import type { PageContent } from './PageContent';
import type { PageLoads } from './pageLoads';
import { hasAnyKnownNodeOrEmptyBody } from './pageScaffold';
import type { Placeholder } from './placeholder';
import type { Refetcher } from './refetcher';

export interface AnswerOptions extends Pick<NodeScope, 'components' | 'report'> {
  /**
   * Carries out the effects of a response that don't change the current page: messages, themes, navigation. If the
   * response opens another page, resolves when that page is on the screen.
   */
  applyResultBeyondPage(result: ActionResult, call: ActionCall): Promise<void>;
  /**
   * Creates the error page that is shown when there is no other page to show. It says what is wrong, and has a button
   * to continue.
   */
  createErrorPage(answer: ActionResult): JsonMap;
  /**
   * Shows an alert above this page, or above the current page if this page has been closed. `alert` is the alert's
   * document as JSON text, and `scope` is used to draw the nodes in this document.
   */
  showAlert(alert: string, scope: NodeScope): void;
  /**
   * Called when the shopper returns to a page whose response is cached. The cache then counts the response as recently
   * used, and keeps it longer.
   */
  onCachedPageShownAgain?(cacheKey: string): void;
}

/** The parts of a page that are needed when one of its requests is answered. */
interface AnsweredPage {
  readonly scope: NodeScope;
  readonly content: PageContent;
  readonly engine: StateEngine;
  readonly loads: PageLoads;
  readonly refetcher: Refetcher;
  readonly placeholder: Placeholder;
  readonly postponedActions: PostponedActions;
  readonly isClosed: boolean;
  readonly needsNoReload: boolean;
  /** Whether the shopper has changed something on another page since this one was requested. */
  readonly mustReloadAfterChangesOnOtherPages: boolean;
  /** The requests that the page waits for. */
  readonly callsAwaitedByPage: readonly QueueEntry[];
  reloadQuietly(): void;
}

/** After this many responses without a page, the app shows an error page, even if the backend asks it to try again. */
const maxEmptyAnswers = 3;

/** Updates a page with the responses to its requests, without overwriting newer changes of the page. */
export class PageAnswers {
  /** The key under which the response with the current page is cached. */
  private cacheKey: string | undefined;
  private emptyAnswerCount = 0;

  constructor(
    private readonly page: AnsweredPage,
    private readonly options: AnswerOptions,
  ) {}

  /** Call this when the shopper returns to the page. The cache then keeps the response with the page longer. */
  tellCachePageWasShownAgain(): void {
    if (this.cacheKey) this.options.onCachedPageShownAgain?.(this.cacheKey);
  }

  /**
   * Applies a response. The promise resolves when the response is drawn, or, after an order, when the shopper has had
   * time to read the result. The call stays in the queue until then, so that a second tap on "Order" doesn't order
   * twice.
   */
  async applyAnswerAndWaitUntilSeen(entry: QueueEntry): Promise<void> {
    const { page } = this;
    const { answer, call, roundTrip } = entry;
    // If a call has no answer, it was cancelled before it was sent, because the control has a newer value.
    if (!answer) return page.placeholder.removeAfterMinTimeUnlessNeeded();
    await this.applyAnswerAndRollBackIfFailed(entry, answer).catch((error) =>
      this.options.report({ type: 'page', error }),
    );
    await page.content.waitUntilDrawn(roundTrip);
    this.reloadIfEditsHideNewerValues();
    // Give the shopper a moment to read the result. A tap during this delay counts as a repeated tap for the same
    // order, not as a new order.
    if (call.role === 'order' && hasResultToRead(answer)) await delay(reactionTimeMs);
  }

  private async applyAnswerAndRollBackIfFailed(entry: QueueEntry, answer: ActionResult): Promise<void> {
    this.applyReactionsAndRollBackIfFailed(entry, answer);
    if (this.page.isClosed) await this.applyRestOfResultForClosedPage(answer, createCallToReport(entry));
    else await this.applyAnswerAndReloadPageIfOutdated(entry, answer);
  }

  /** Changes the states as the response says. If the request has failed, also undoes what the tap has changed. */
  private applyReactionsAndRollBackIfFailed(entry: QueueEntry, answer: ActionResult): void {
    const { page } = this;
    // Record the response before applying it. Requests that the page makes from now on then count as caused by this
    // response, so that endless loops of requests are noticed.
    page.scope.timeline.recordAnswer(entry.roundTrip);
    // Change the states even if this page is closed, because other pages may share them.
    page.engine.applyBindings(answer.reactions, entry.roundTrip);
    // The response's `reactions` have already been applied. Roll back only now, so that the action's
    // `reactionsFallback` wins if both set the same state entry.
    if (mustRollBack(entry.call, answer)) this.rollBackUnlessRetriedAndApplyFallbacks(entry);
  }

  private async applyAnswerAndReloadPageIfOutdated(entry: QueueEntry, answer: ActionResult): Promise<void> {
    // Start the reload before applying the response. Applying may take long, for example if it opens another page.
    this.recordFreshnessAndReloadIfOutdated(entry, answer);
    // If the shopper has searched for something else since, don't show the results of this search.
    if (!entry.isReplaced) await this.drawAnswerAndRunExpectedEffects(answer, entry);
    // Remove the placeholder only now. If the response has opened another page, the old page would otherwise be visible
    // for a moment.
    this.removePlaceholderOrShowErrorPage(answer);
  }

  /** Reloads the page if it may still show outdated content after this response, for example after a failed change. */
  private recordFreshnessAndReloadIfOutdated(entry: QueueEntry, answer: ActionResult): void {
    const { page } = this;
    // Do this first. It may record that the page is up to date, and the reload below records that the page is outdated.
    page.loads.updateNeededReloadIfLatestLoad(entry);
    if (mayLeavePageOutdated(entry, answer)) page.reloadQuietly();
  }

  /** Removes the placeholder of the answered request. If this leaves the screen empty, shows an error page. */
  private removePlaceholderOrShowErrorPage(answer: ActionResult): void {
    this.page.placeholder.removeAfterMinTimeUnlessNeeded();
    if (this.willVisiblePageStayEmpty) this.showErrorPageUnlessRetriesRemain(answer);
  }

  /**
   * Draws a response and runs its other effects. Leaves out effects that would confuse the shopper: an empty page,
   * messages from a search that was repeated automatically, and reloads that would never end. If the response opens
   * another page, the promise resolves when that page is visible.
   */
  private drawAnswerAndRunExpectedEffects(answer: ActionResult, entry: QueueEntry): Promise<void> {
    const { postponedActions, refetcher } = this.page;
    const answerWithoutEmptyPage = this.omitAndReportEmptyPage(answer, entry);
    const result = omitUnexpectedEffects(answerWithoutEmptyPage, entry);
    this.drawPageOrNextPartOrNodes(result, entry);
    refetcher.handleAnswer(entry, result);
    postponedActions.addActionsForEvents(result);
    this.scheduleTimedActionsWhenDrawn(result, entry.roundTrip);
    return this.applyResultBeyondPage(result, createCallToReport(entry));
  }

  /**
   * Reloads the page if it might show a new price next to a total that was calculated from the old price. Call this
   * only after the new nodes have been drawn, because drawing them updates the page's states.
   */
  private reloadIfEditsHideNewerValues(): void {
    const { page } = this;
    // An outdated page is reloaded anyway.
    if (!page.needsNoReload) return;
    const states = page.scope.states.statesRemovedWithThisPage;
    if (states.some((state) => state.hidesNewerValuesBehindSettledEdits)) page.reloadQuietly();
  }

  /**
   * Undoes what a tap has changed on the page before its request failed. Then makes the changes that the document
   * defines for a failure, in the action's `reactionsFallback` and `partialUpdatesFallback`. For example, these changes
   * turn "Added" back into "Add".
   */
  private rollBackUnlessRetriedAndApplyFallbacks({ call, roundTrip, needsRetry }: QueueEntry): void {
    const { content, engine } = this.page;
    // A lost change isn't rolled back, because the app sends it again. A refused search isn't rolled back here, but by
    // `Refetcher`.
    const isChange = roles[call.role].changeBy !== undefined;
    if (isChange && !needsRetry) call.edit?.rollBack();
    engine.applyBindings(call.reactionsOnFailure, roundTrip);
    content.showFallbackNodesUntilNextPage(call.replacementsOnFailure, roundTrip);
  }

  /**
   * Draws what a response contains: a whole page, the next part of a long page, or else the nodes in `partialUpdates`.
   */
  private drawPageOrNextPartOrNodes(result: ActionResult, entry: QueueEntry): void {
    const { content } = this.page;
    // If the response asks for a reload, the page in the response isn't drawn, because the reloaded page would soon
    // replace it.
    const document = result.reload ? undefined : result.render;
    // Without a connection, the response is a stored page. It replaces the whole page, even if only the next part was
    // requested.
    const isNextPart = entry.call.loadMore && !result.offline;
    if (!document) content.replaceNodes(result.partialUpdates, entry.roundTrip);
    else if (isNextPart) content.appendPartUnlessPageIsNewer(document, entry.roundTrip);
    else this.showPageUnlessNewerIsShown(document, result, entry);
  }

  /** Shows a document as the page, unless the page on the screen was requested later. */
  private showPageUnlessNewerIsShown(document: JsonMap, result: ActionResult, entry: QueueEntry): void {
    const { page } = this;
    const { call, roundTrip } = entry;
    if (!page.content.isOlderThanAnswerTo(roundTrip)) return;
    this.cacheKey = result.cacheKey;
    // Any response may replace a temporary page, even the response to an earlier request. So don't store which request
    // the temporary page came from.
    page.content.showUnlessScreenAlreadyMatches(document, isPageTemporary(result, call) ? undefined : roundTrip);
    this.reloadIfNewPageLacksChanges(result, entry);
    // The new page is already visible, so remove the placeholder now, even if other effects of the response are still
    // running.
    page.placeholder.removeAfterMinTimeUnlessNeeded();
  }

  /** Call this after showing the page of a response. Reloads the page, now or later, if it lacks recent changes. */
  private reloadIfNewPageLacksChanges(result: ActionResult, entry: QueueEntry): void {
    const { page } = this;
    page.loads.updateFreshnessAfterPageShown(entry.roundTrip, mayPageLackChanges(result, entry));
    // If the shopper has changed something on another page while this page was loading, load this page again.
    if (page.mustReloadAfterChangesOnOtherPages) page.reloadQuietly();
  }

  /**
   * Schedules the timed actions of a response after its new nodes are drawn, because the actions may change states that
   * belong to these nodes.
   */
  private scheduleTimedActionsWhenDrawn({ pollings }: ActionResult, roundTrip: RoundTrip): void {
    const { page } = this;
    const schedule = () => {
      if (!page.isClosed) page.postponedActions.scheduleAndReplaceSameActions(pollings, roundTrip.chain);
    };
    const drawing = page.content.waitUntilDrawn(roundTrip);
    if (drawing) void drawing.then(schedule);
    else schedule();
  }

  private async applyResultBeyondPage(result: ActionResult, call: ActionCall): Promise<void> {
    await this.options.applyResultBeyondPage(result, call);
    if (result.customAppAlert) this.options.showAlert(result.customAppAlert, this.page.scope);
  }

  /**
   * Applies a response after the shopper has left the page. The result of an order is still shown, but a search can no
   * longer open a page.
   */
  private applyRestOfResultForClosedPage(result: ActionResult, call: ActionCall): Promise<void> {
    // A closed page runs no timed actions, so remove them from the response.
    if (roles[call.role].changeBy === 'shopper') return this.applyResultBeyondPage({ ...result, pollings: [] }, call);
    const { message, overlayMessage, invalidateStack } = result;
    const rest = { ...emptyResult, message, overlayMessage, invalidateStack };
    return this.options.applyResultBeyondPage(rest, { ...call, parameters: {} });
  }

  /**
   * If the page in a response has nothing to show, removes it from the response and reports it. The previous page
   * stays.
   */
  private omitAndReportEmptyPage(answer: ActionResult, { call }: QueueEntry): ActionResult {
    const { render } = answer;
    // With `loadMore`, an empty response is fine: it is appended to the page, so the content that is already there
    // stays.
    if (!render || call.loadMore || hasAnyKnownNodeOrEmptyBody(render, this.options.components)) return answer;
    const error = new Error('The new page has nothing to show, so the previous one stays.');
    this.options.report({ type: 'page', error });
    return { ...answer, render: undefined };
  }

  /** Whether the page is visible but empty, and no pending response could still fill it. */
  private get willVisiblePageStayEmpty(): boolean {
    const { content, isClosed, callsAwaitedByPage } = this.page;
    // An empty page only matters if the shopper can see it. If the response has closed this page, they can't. If
    // another page covers this page, it loads again when the shopper returns.
    const isVisible = !isClosed && !content.isCoveredByOtherPage;
    return isVisible && !content.latestPage && callsAwaitedByPage.length === 0;
  }

  /** Shows an error page, unless the response has scheduled another attempt to load the page. */
  private showErrorPageUnlessRetriesRemain(emptyAnswer: ActionResult): void {
    this.emptyAnswerCount++;
    const willTryAgain = this.page.postponedActions.hasTimedActions && this.emptyAnswerCount <= maxEmptyAnswers;
    if (!willTryAgain) this.showErrorPageAndMarkForReload(emptyAnswer);
  }

  private showErrorPageAndMarkForReload(answer: ActionResult): void {
    const { content, loads, placeholder } = this.page;
    // If the request has succeeded, a missing page is a mistake in the backend, so tell its developers.
    if (answer.outcome === 'done' && !answer.render)
      this.options.report({ type: 'page', error: new Error('The response has no page. Put one into "render".') });
    // Load the real page when the network is back.
    loads.markForLaterReload('quietly');
    content.showUnlessScreenAlreadyMatches(this.options.createErrorPage(answer));
    placeholder.removeAfterMinTimeUnlessNeeded();
  }
}

/** Whether the response shows the shopper an error or a message. */
function hasResultToRead({ outcome, message, overlayMessage }: ActionResult): boolean {
  return outcome !== 'done' || Boolean(message || overlayMessage);
}

/** Whether a response changes something on the page, such as a total. */
export function changesPage({ render, partialUpdates, reactions }: ActionResult): boolean {
  return render !== undefined || partialUpdates.length > 0 || reactions.length > 0;
}

/** Whether the page in a response may lack some of the shopper's changes, so that it must be loaded again. */
function mayPageLackChanges({ offline, outdated }: ActionResult, { unansweredBefore }: QueueEntry): boolean {
  const isStoredPage = offline || outdated;
  return isStoredPage || unansweredBefore.length > 0;
}

/** Whether the page in a response is only a substitute: a stored page shown without a connection, or an error page. */
function isPageTemporary({ offline, outcome }: ActionResult, { role }: ActionCall): boolean {
  // When the backend refuses a change, such as an order, the response may still contain a normal page. Such a page
  // isn't an error page.
  const isErrorPage = outcome !== 'done' && !roles[role].changeBy;
  return offline || isErrorPage;
}

/**
 * Removes the effects of a response that would confuse the shopper: messages from a search that was repeated
 * automatically, and reloads that would never end.
 */
function omitUnexpectedEffects(answer: ActionResult, { call, hasNewerSearch }: QueueEntry): ActionResult {
  const { render, partialUpdates, outcome } = answer;
  // If the shopper has searched for something else since, or if the page repeats a search by itself, a message such as
  // "12 products found" would confuse the shopper. The message of a failure is still shown.
  const isUnexpected = hasNewerSearch || call.isRefetch;
  if (isUnexpected && outcome === 'done') return { ...emptyResult, render, partialUpdates };
  // If the response to a reload asks for another reload, ignore that. Otherwise the page could reload forever and would
  // never be shown.
  return { ...answer, reload: answer.reload && call.url !== 'action:reload_page' };
}

/** Whether the optimistic changes of a request, which were shown before the response came, must be rolled back. */
function mustRollBack({ role }: ActionCall, answer: ActionResult): boolean {
  // If the session has ended, idempotent changes, such as the choice of a delivery day, aren't rolled back. The shopper
  // finds their choice again after signing in.
  if (roles[role].isIdempotent && endsSession(answer)) return false;
  // An offline page is only a substitute for the missing response, so the request still counts as failed.
  return answer.offline || answer.outcome !== 'done';
}

/**
 * Returns the call to name in a failure report. If a lost change is sent again and gets lost again, the returned call
 * has the role "notice", so that the shopper doesn't see a second message.
 */
function createCallToReport({ call, isRetry, needsRetry }: QueueEntry): ActionCall {
  return isRetry && needsRetry ? { ...call, role: 'notice' } : call;
}

/** Whether the page may still show outdated content after this response, so that it must be reloaded. */
function mayLeavePageOutdated({ call, isRetry, needsRetry }: QueueEntry, answer: ActionResult): boolean {
  // If the change got lost, it will be sent again. The page reloads after that second attempt.
  if (needsRetry) return false;
  // If this was the second attempt to send a change, the page may have been loaded between the two attempts. It then
  // lacks the change, so it must be reloaded.
  if (isRetry) return true;
  if (answer.outcome === 'done') return false;
  // Even if the app got no usable response, the backend may have made the change, so the page must be reloaded.
  if (mayHaveSucceeded(answer)) return true;
  // The page may show a total that was calculated with the refused value. Reload the page, unless the response already
  // contains a new total.
  const mayBePartOfTotal = call.role === 'choice' || call.role === 'amount';
  return mayBePartOfTotal && !changesPage(answer);
}
