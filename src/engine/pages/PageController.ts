import { delay } from '../../platform/timeLimits';
import type { JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import { type ActionCall, createActionCallFromItem, createCallAndExtendLaterRequests } from '../actions/actionCall';
import type { ActionEvent } from '../actions/actionEvent';
import { ActionRunner } from '../actions/actionRunner';
import { PageOutbox } from '../actions/pageOutbox';
import { type PageOrAppEvent, PostponedActions } from '../actions/postponedActions';
import type { Caller, Obstacle, QueueEntry } from '../actions/queueEntry';
import type { ActionDefinition } from '../actions/records';
import type { ActionItem } from '../actions/response';
import { type Origin, roles } from '../actions/roles';
import { ComponentMemory } from '../nodes/componentMemory';
import type { StateObserver } from '../nodes/node';
import { createScopeForLayer, type NodeScope, type OpenedPage } from '../nodes/nodeScope';
import { deserializeUserInput, type SerializedUserInput, type UserInput } from '../nodes/userInput';
import type { ContextState } from '../state/contextState';
import { runObserversAfterChangeWhenVisible, ScheduledObserverRuns } from '../state/observers';
import { StateEngine } from '../state/stateEngine';
import { type Edit, Timeline } from '../state/timeline';
import { findUnconfirmedInputForNextVisit } from './captureUserInput';
import { PageContent } from './PageContent';
import { type AnswerOptions, changesPage, PageAnswers } from './pageAnswers';
import { PageForm } from './pageForm';
import { PageLoads, type ReloadMode } from './pageLoads';
import { PageRequests, type RequestOptions } from './pageRequests';
import { Placeholder, type PlaceholderOptions } from './placeholder';
import { isReplacedOrFailedWithoutContent, Refetcher } from './refetcher';

export interface PageOptions
  extends PlaceholderOptions,
    AnswerOptions,
    RequestOptions,
    Pick<NodeScope, 'states' | 'templates' | 'showOverlay' | 'layer'> {
  /** The parameters with which the page was opened. */
  readonly parameters: Readonly<Record<string, string>>;
  /**
   * The page that this page belongs to. Only set if this page is a part of another page, such as the details of a
   * product in a list. This page then has no URL of its own, so it can't be reloaded alone.
   */
  readonly openedBy?: PageController | undefined;
  /** The document from the last visit. It is shown until the new document has loaded. */
  readonly cachedCopy?: JsonMap | undefined;
  /** The shopper's input from before they had to sign in again. */
  readonly restoredInput?: SerializedUserInput | undefined;
  /** The scroll position of the page when the browser closed the app, in pixels. */
  readonly restoredScrollTop?: number | undefined;
  log?(message: string, name: string): void;
}

/**
 * Controls a page from its opening until it is closed: runs its actions, sends their requests, and reloads the page.
 */
export class PageController implements Caller {
  readonly content: PageContent;
  /** The data and functions that the components of the page can use. */
  readonly scope: NodeScope;
  readonly engine: StateEngine;
  readonly loads: PageLoads;
  readonly refetcher: Refetcher;
  readonly placeholder: Placeholder;
  readonly postponedActions: PostponedActions;
  isClosed = false;
  private readonly timeline = new Timeline();
  private readonly form = new PageForm();
  private readonly outbox: PageOutbox;
  private readonly runner: ActionRunner;
  private readonly observerRuns = new ScheduledObserverRuns();
  private readonly requests: PageRequests;
  private readonly answers: PageAnswers;
  /**
   * The values that the shopper had set on this page, but that the backend hadn't confirmed when the shopper left. If
   * the shopper opens the page again, the new page shows these values.
   */
  private unconfirmedInput: UserInput | undefined;

  constructor(private readonly options: PageOptions) {
    const restoredInput = this.takeInputToRestore();
    // The order matters: each of these objects uses some of the objects created before it.
    const states = options.states.createPageStoreWithSharedStates(this.timeline, restoredInput.entries);
    this.content = this.createContent(states);
    this.engine = new StateEngine(states, this.reportError);
    this.runner = this.createActionRunner();
    this.outbox = new PageOutbox(options.queue);
    this.loads = new PageLoads(options.queue);
    this.refetcher = new Refetcher(this.content, this.runner.inputValues, (call) => {
      if (!this.isClosed) void this.runCallInQueue(call);
    });
    this.placeholder = new Placeholder(this.content, () => this.callsAwaitedByPage, options);
    this.postponedActions = new PostponedActions((action) => this.runTimedActionRetryingReads(action));
    this.scope = this.createScope(states, restoredInput);
    // `PageRequests` and `PageAnswers` use all the objects above, so they are created last.
    this.requests = new PageRequests(this, options);
    this.answers = new PageAnswers(this, options);
    this.addRestoredValuesToRequests(restoredInput);
    if (options.cachedCopy) this.content.showCachedCopyUntilNewPage(options.cachedCopy);
  }

  private readonly reportError = (error: unknown): void => this.options.report({ type: 'page', error });

  private createContent(states: NodeScope['states']): PageContent {
    return new PageContent({ ...this.options, timeline: this.timeline }, (isSameDocument, wasCachedCopy) => {
      this.removeActionValuesOfPreviousPage(isSameDocument);
      if (wasCachedCopy) states.letNextPageResetStates();
    });
  }

  private createActionRunner(): ActionRunner {
    const { queue, log } = this.options;
    return new ActionRunner(this.engine, {
      form: this.form,
      content: this.content,
      findLatestCallToSameUrl: (call) => this.findAccidentallyRepeatedCall(call),
      send: (call) => this.send(call),
      report: this.reportError,
      explain: queue.explain,
      log,
    });
  }

  /** Creates the object through which the components of the page reach its data and functions. */
  private createScope(states: NodeScope['states'], restoredInput: UserInput): NodeScope {
    const { components, templates, showOverlay, layer, report } = this.options;
    return {
      // From the app:
      components,
      templates,
      showOverlay,
      layer,
      report,
      // Data of this page:
      states,
      form: this.form,
      timeline: this.timeline,
      memory: new ComponentMemory(restoredInput),
      inputValues: this.runner.inputValues,
      outbox: this.outbox,
      // Functions of this page:
      run: (action, event) => this.runAction(action, event),
      observe: (state, observers) => this.runObserversAfterChange(state, observers),
      createContentUpdatedWithPage: (body) => this.content.createContentUpdatedWithPage(body),
      openPage: (document, overlay) => this.pauseAndOpenPartAsPage(document, overlay),
    };
  }

  /** Runs the observers of a state after each change. Returns a function that stops the observation. */
  private runObserversAfterChange(state: ContextState, observers: () => readonly StateObserver[]): () => void {
    return runObserversAfterChangeWhenVisible({
      state,
      observers,
      page: this.content,
      runs: this.observerRuns,
      run: this.runner.runObservers,
      report: this.reportError,
    });
  }

  /**
   * Adds the restored values to the page's requests, even if their inputs haven't been drawn yet, for example because
   * they are in a tray that is still closed.
   */
  private addRestoredValuesToRequests({ inputs }: UserInput): void {
    for (const { sent = {}, edit } of inputs)
      this.runner.inputValues.linkInputIfNewer({
        isShown: false,
        edit,
        sent: () => (edit.isRefusedOrLost ? {} : sent),
      });
  }

  get restoredScrollTop(): number | undefined {
    return this.options.restoredScrollTop;
  }

  startLoading(): void {
    const { path, parameters } = this.options;
    void this.runCallInQueue({
      ...this.createNavigationCall('action:load_page'),
      parameters: { ...parameters, path },
    });
  }

  /** Call this when another page opens above this one. Also sends all changes that are still waiting. */
  pauseAndSendChanges(): void {
    if (this.content.isCoveredByOtherPage || this.isClosed) return;
    this.content.setCoveredByOtherPage(true);
    this.outbox.markPageLeftAndNotifyListeners();
    this.outbox.sendPendingChanges();
    this.runActionsFor('onPagePaused');
  }

  /** Call this when the shopper returns to this page. */
  resumeAndReloadIfNeeded(): void {
    if (!this.content.isCoveredByOtherPage || this.isClosed) return;
    // Do this first. While another page counts as open above this one, the steps below would neither remove the
    // placeholder nor reload the page.
    this.content.setCoveredByOtherPage(false);
    this.outbox.markPageReturnedAndNotifyListeners();
    this.placeholder.removeAfterMinTimeUnlessNeeded();
    this.answers.tellCachePageWasShownAgain();
    if (this.content.latestPage) this.runReturnActionsAndReloadIfNeeded();
    else this.startLoadingUnlessPending();
  }

  /**
   * Loads a page that has no content yet, for example because the first request for the page got lost. Does nothing if
   * a request is still running.
   */
  private startLoadingUnlessPending(): void {
    const isStillLoading = this.callsAwaitedByPage.length > 0;
    if (!isStillLoading) this.startLoading();
  }

  /** Runs the `onPageResumed` actions. If the page is outdated and these actions don't reload it, reloads the page. */
  private runReturnActionsAndReloadIfNeeded(): void {
    const { loads } = this;
    if (this.mustReloadAfterChangesOnOtherPages) this.markForLaterReload('quietly');
    const loadBeforeActions = loads.latestLoad;
    this.runActionsFor('onPageResumed');
    const isReloading = loads.latestLoad !== loadBeforeActions;
    if (loads.neededReload && !isReloading) this.sendChangesAndReloadWhenVisible(loads.neededReload);
  }

  /**
   * Call this when the page is closed, not when another page only covers it. Sends all changes that are still waiting.
   * Keeps the input that the backend hasn't confirmed, to show it if the shopper opens the page again. If this page
   * never loaded, keeps the input from the earlier visit instead.
   */
  leaveSendingChangesAndKeepingInput(): void {
    const { content, scope } = this;
    this.outbox.markPageLeftAndNotifyListeners();
    this.outbox.sendPendingChanges();
    this.unconfirmedInput = content.latestPage ? findUnconfirmedInputForNextVisit(scope) : scope.memory.restoredInput;
  }

  sendChangesAndClose(): void {
    if (this.isClosed) return;
    this.leaveSendingChangesAndKeepingInput();
    this.runActionsFor('onPageClosed');
    this.isClosed = true;
    for (const entry of this.callsAwaitedByPage) entry.notifyWaitForAnswerEnded();
    this.postponedActions.cancelAllTimedActions();
  }

  /** Call this when the shopper switches to another app, and when they return. */
  sendChangesAndRunLifecycleActions(event: 'onAppPaused' | 'onAppResumed'): void {
    // The phone may end an app in the background at any time, so text fields send their text now.
    if (event === 'onAppPaused') this.outbox.leaveListeners.notify();
    // First send the changes that are still waiting, or whose requests were lost. The actions may reload the page, and
    // the reloaded page must contain these changes.
    this.outbox.sendPendingChanges();
    this.runActionsFor(event);
  }

  /** Runs the actions that responses have defined for this event. */
  runActionsFor(event: PageOrAppEvent): void {
    // When the shopper returns, the actions update the page. If the request of an action gets lost, the whole page is
    // reloaded instead.
    const updatesPage = event === 'onAppResumed' || event === 'onPageResumed';
    const retry = updatesPage ? this.reloadQuietly : undefined;
    for (const item of this.postponedActions.actionsFor(event))
      void this.runCallInQueue({ ...createActionCallFromItem(item, this.scope.states, 'page'), retry });
  }

  /**
   * Returns the input to restore on this page: the shopper's input from before they signed in again or, if there is
   * none, the unconfirmed input from an earlier visit.
   */
  private takeInputToRestore(): UserInput {
    const { restoredInput } = this.options;
    return restoredInput ? deserializeUserInput(restoredInput) : this.takeUnconfirmedInputFromEarlierVisit();
  }

  /**
   * Returns what the shopper entered on their previous visit to this page, if the backend hasn't confirmed it yet.
   * Example: the shopper chooses Tuesday, goes back and opens the page again. The new document still says Monday, but
   * the page shows Tuesday, and orders are placed for Tuesday.
   */
  private takeUnconfirmedInputFromEarlierVisit(): UserInput {
    const { queue, openedBy } = this.options;
    // A page inside another page has the same path as the outer page, so the path can't identify an earlier visit to
    // the inner page.
    const callers = openedBy ? [] : queue.unfinishedUserChangesOfSession.map(({ caller }) => caller);
    const earlierVisit = callers.findLast(this.isSamePage);
    return earlierVisit?.handOverUnconfirmedInput() ?? { inputs: [], entries: [] };
  }

  /**
   * Returns the shopper's values that the backend still hasn't confirmed. Called when the shopper opens this page
   * again: the new page shows these values, and rolls them back if the backend refuses them.
   */
  private handOverUnconfirmedInput(): UserInput {
    const { inputs = [], entries = [] } = this.unconfirmedInput ?? {};
    const isUnconfirmed = ({ edit }: { readonly edit: Edit }) => edit.mayStillFail;
    const unconfirmed = { inputs: inputs.filter(isUnconfirmed), entries: entries.filter(isUnconfirmed) };
    // `holders` are the controls and states that get their old values back if the edit is rolled back. The shopper has
    // left this page, so its controls and states are removed from `holders`. The controls and states of the new page
    // are added when they are drawn.
    for (const { edit } of [...unconfirmed.inputs, ...unconfirmed.entries]) edit.holders.clear();
    return unconfirmed;
  }

  /** Whether `page` is this page, or an earlier visit to it. */
  private readonly isSamePage = (page: unknown): page is PageController => {
    const { path, parameters } = this.options;
    return (
      page instanceof PageController && deepEqual([page.options.path, page.options.parameters], [path, parameters])
    );
  };

  /** Removes the values that actions of the previous page have added to requests. */
  private removeActionValuesOfPreviousPage(isSameDocument: boolean): void {
    const { inputValues } = this.scope;
    if (isSameDocument) inputValues.clearActionValuesWithoutUserValue();
    else inputValues.clearActionValuesAndScheduleInputCleanup();
  }

  /**
   * The page to reload when this page is outdated. This is usually the page itself. But a page that was opened from a
   * part of another page has no URL of its own. In this case, the other page is reloaded.
   */
  get nearestPageWithUrl(): PageController {
    return this.options.openedBy?.nearestPageWithUrl ?? this;
  }

  /** False if the app knows that something has changed at the backend, but the page doesn't show the change yet. */
  get needsNoReload(): boolean {
    return this.nearestPageWithUrl.loads.neededReload === undefined;
  }

  /** Whether the app can restart without losing any of the shopper's input. */
  get canAppRestartWithoutLoss(): boolean {
    return !this.options.queue.hasUnsentOrUnansweredCalls && this.scope.inputValues.editsBehindInputValues.length === 0;
  }

  /** The requests that the page waits for. */
  get callsAwaitedByPage(): readonly QueueEntry[] {
    return this.options.queue.pendingCallsOf(this);
  }

  /**
   * Whether the page must be reloaded because the shopper has changed something on another page. Always false for a
   * list that was loaded in several parts, because a reload would throw the shopper back to the top.
   */
  get mustReloadAfterChangesOnOtherPages(): boolean {
    return this.loads.lacksChangesMadeOnOtherPages && !this.content.hasAppendedParts;
  }

  /** Marks the page as outdated. It is reloaded when the shopper returns to it, or when the network is back. */
  markForLaterReload(mode: ReloadMode): void {
    this.nearestPageWithUrl.loads.markForLaterReload(mode);
  }

  /** Reloads the page. If another page is open above this one, the reload waits until the shopper returns. */
  sendChangesAndReloadWhenVisible(mode: ReloadMode = 'visibly'): void {
    this.markForLaterReload(mode);
    if (this.content.isCoveredByOtherPage || this.isClosed) return;
    // If an earlier reload is still waiting in the queue, don't add another one. The waiting reload will load the
    // latest version anyway.
    if (this.loads.latestLoad?.isUnsent) return;
    this.outbox.sendPendingChanges();
    void this.runCallInQueue(this.createNavigationCall('action:reload_page', mode === 'visibly' ? 'press' : 'page'));
  }

  readonly reloadQuietly = (): void => this.sendChangesAndReloadWhenVisible('quietly');

  /** Call this when the shopper has pulled the page down. */
  readonly refresh = (): void => {
    const action = this.content.latestPage?.pullToRefreshAction;
    if (action) this.scope.run(action, {});
  };

  /**
   * Loads the next part of a long page, or waits for the part if it is already loading. If the request fails, `retry`
   * is called when the network may be back.
   */
  readonly loadNextPart = async (retry: () => void): Promise<{ readonly willBeRetried: boolean }> => {
    const { latestPage } = this.content;
    if (!latestPage) return { willBeRetried: true };
    const pendingEntry = this.callsAwaitedByPage.find(
      ({ call, roundTrip }) => call.loadMore && this.content.wasSourceCreatedAfterDocumentShown(roundTrip),
    );
    const entry = pendingEntry ?? this.requestNextPart(latestPage.updatePageUrl, retry);
    await entry.done;
    return { willBeRetried: isReplacedOrFailedWithoutContent(entry) };
  };

  private requestNextPart(url: string, retry: () => void): QueueEntry {
    const action = { type: 'get', url } as const;
    const call = createCallAndExtendLaterRequests(action, { loadMore: 'true' }, this.scope.states, 'page');
    return this.requests.enqueueAndSendWhenReady({ ...call, retry });
  }

  /**
   * Sends all waiting changes, updates the page's state, and then runs the action. The state comes first because the
   * action may send values of the state. Usually the state is up to date, and the action runs at once, in the same
   * event as the tap.
   */
  private runAction(action: ActionDefinition, event: ActionEvent): Promise<void> {
    const run = () => this.runner.run(action, event);
    // Only controls for amounts, such as "+", set `callbacks`. Their actions never wait: if the shopper taps "+" and
    // then "Order", the new amount must be in the queue before the order.
    const isAmount = event.callbacks !== undefined;
    if (isAmount) return run();
    this.outbox.sendPendingChanges(event.control);
    const stateUpdate = this.updateStateIfOutdated();
    return stateUpdate ? stateUpdate.then(run) : run();
  }

  /** Resolves when the page's state reflects all changes. Returns undefined if it already does. */
  private updateStateIfOutdated(): Promise<void> | undefined {
    // Observers normally run in the next frame. But the next action may send values that observers calculate: an
    // "Order" tapped right after "+" must contain the new total.
    return this.observerRuns.runScheduledUntilNoneIsLeft() ?? this.waitMicrotaskIfChangesJustSent();
  }

  /**
   * If changes were sent just before the current action, waits one microtask, so that components can render these
   * changes. Returns undefined if there is nothing to wait for.
   *
   * Example: a tap on "+" changes an amount from 0 to 1, and right after that the button "None" sets the amount back to
   * 0. If nothing is rendered in between, the control doesn't notice that the state has changed, and keeps showing 1.
   */
  private waitMicrotaskIfChangesJustSent(): Promise<void> | undefined {
    return this.options.queue.hasJustSentOtherChanges ? Promise.resolve() : undefined;
  }

  /**
   * Whether a call is a search on a page that the shopper is closing. Such a search isn't sent, because nobody would
   * see its results.
   */
  private isSearchOfClosingPage({ role }: ActionCall): boolean {
    const isClosing = this.outbox.isLeft && !this.content.isCoveredByOtherPage;
    return isClosing && role === 'search';
  }

  /** Sends the call of an action, usually without a delay. */
  private async send(call: ActionCall): Promise<void> {
    const { content } = this;
    if (this.isSearchOfClosingPage(call)) return;
    // The cached copy from the last visit may be outdated, so its requests wait for the current version of the page.
    if (content.isShowingCachedCopy) await content.waitUntilCachedCopyReplaced();
    // Slow down requests that trigger each other in a loop.
    const delayMs = call.edit?.chain.remainingLoopDelayMs;
    if (delayMs) await delay(delayMs);
    await this.runCallInQueue(call);
  }

  /**
   * Returns the earlier call that `possibleRepeat` may repeat by accident, for example after a double tap on "Order".
   * `ActionRunner` compares the buttons and the values of both calls, and then decides whether to send `possibleRepeat`.
   */
  private findAccidentallyRepeatedCall(possibleRepeat: ActionCall): ActionCall | undefined {
    const isThisPage = (page?: Caller) => page === this;
    // An order is also compared with orders from earlier visits to this page. Otherwise a shopper who goes back, opens
    // the cart again and presses "Order" would order twice.
    const isCaller = possibleRepeat.role === 'order' ? this.isSamePage : isThisPage;
    const earlier = this.options.queue.findLatestCallToSameUrl(possibleRepeat, isCaller);
    if (!earlier || !this.couldBeRepeatedByDoubleTap(earlier)) return undefined;
    return withCurrentControl(earlier, possibleRepeat, this.options.id);
  }

  /** Whether a double tap on the current page could repeat this earlier call by accident. */
  private couldBeRepeatedByDoubleTap({ edit, role }: ActionCall): boolean {
    // A call without an edit was made by the page itself, not by a tap, so it can't be the first call of a double tap.
    if (!edit) return false;
    // An earlier search only makes the new one a duplicate if it was started on the current version of the page. A new
    // version needs its own results, so it may send the same search again.
    return roles[role].changeBy !== undefined || this.content.wasSourceCreatedAfterDocumentShown(edit);
  }

  /**
   * Runs an action that a response has scheduled, for example to update the status of an order. The response to this
   * action schedules the next one, so a lost request is sent again. Otherwise the status would never change again.
   */
  private runTimedActionRetryingReads(action: ActionItem): void {
    const call = createActionCallFromItem(action, this.scope.states, 'page');
    // If the action changes something at the backend, don't repeat it.
    const retry = roles[call.role].changeBy ? undefined : () => this.runTimedActionRetryingReads(action);
    void this.runCallInQueue({ ...call, retry });
  }

  /**
   * Opens a page whose document is a part of this page's document. This page is paused until the inner page closes.
   * Does nothing if an overlay with this `id` is already open, for example after a double tap.
   */
  private pauseAndOpenPartAsPage(partOfThisPage: JsonMap, { id, view, onClose }: OpenedPage): void {
    let innerPage: PageController | undefined;
    this.options.showOverlay({
      id,
      modal: true,
      fillsScreen: true,
      onOpen: () => this.pauseAndSendChanges(),
      // The overlay calls `view` only once, when it opens, so only one page is created.
      view: (layer) => {
        innerPage = this.createPageFromPart(partOfThisPage);
        const { content, refresh, loadNextPart, scope } = innerPage;
        return view({ content, refresh, loadNextPart, scope: createScopeForLayer(scope, layer, scope.memory) });
      },
      onClose: () => {
        innerPage?.sendChangesAndClose();
        this.resumeAndReloadIfNeeded();
        onClose?.();
      },
    });
  }

  /** Creates a page from a part of this page's document. */
  private createPageFromPart(partOfThisPage: JsonMap): PageController {
    const options = { ...this.options, cachedCopy: undefined, restoredInput: undefined, openedBy: this };
    const page = new PageController(options);
    page.content.showUnlessScreenAlreadyMatches(partOfThisPage);
    return page;
  }

  /**
   * Adds a call to the queue. Resolves when the backend has responded, and everything that the response asks for has
   * been done.
   */
  async runCallInQueue(call: ActionCall): Promise<void> {
    const { nearestPageWithUrl } = this;
    // A page without its own URL can't be loaded by itself, so the nearest page with a URL runs the call.
    if (nearestPageWithUrl !== this && roles[call.role].loadsPage) return nearestPageWithUrl.runCallInQueue(call);
    if (call.url !== '') await this.requests.enqueueAndSendWhenReady(call).done;
  }

  private createNavigationCall(url: string, origin?: Origin): ActionCall {
    return createCallAndExtendLaterRequests({ type: 'navigation', url }, {}, this.scope.states, origin);
  }

  applyAnswerAndWaitUntilSeen(entry: QueueEntry): Promise<void> {
    return this.answers.applyAnswerAndWaitUntilSeen(entry);
  }

  /** Sends a lost change again, and keeps its place in the queue. The page stays visible while the change is sent. */
  retry(lost: QueueEntry): void {
    const entry = this.requests.insertBeforeAndSendWhenReady(lost, { ...lost.call.repeat(), skeleton: '' });
    this.options.queue.removeLostEntryAndLinkRetry(lost, entry);
  }

  /**
   * Called when the backend has responded to all changes in `entry.unansweredBefore`. If the response to `entry` may
   * lack these changes, updates the page. Example: the shopper taps "Add", and opens the cart before the backend has
   * responded. The cart may come without the new product, so it is loaded again.
   */
  refetchContentOf(entry: QueueEntry): void {
    const { loadsPage, changeBy } = roles[entry.call.role];
    if (loadsPage) {
      // This page was requested before the backend had answered some changes, so the page may lack these changes.
      // Reload it, unless the page was requested again after all the answers had arrived.
      if (!wasSentAfter(this.loads.latestLoad, entry.unansweredBefore)) this.reloadQuietly();
    } else if (changeBy) {
      // The response to this change may have updated the page with a total that lacks earlier changes. If so, reload
      // the page. Don't send the request itself again, because that would make its change a second time.
      if (entry.answer && changesPage(entry.answer)) this.reloadQuietly();
    } else {
      // A search changes nothing at the backend, so it can simply be sent again.
      void this.refetcher.repeatSearches([entry]);
    }
  }

  /**
   * Returns what keeps an order from being sent, or undefined if the order can be sent. If the page is outdated, it is
   * reloaded before the order.
   */
  findOrderObstacleAndRemedy(order: QueueEntry): Obstacle | undefined {
    return this.requests.findOrderObstacle(order, () => {
      const reload = this.createNavigationCall('action:reload_page', 'page');
      return this.nearestPageWithUrl.requests.insertBeforeAndSendWhenReady(order, reload);
    });
  }
}

/**
 * A button gets a new `control` object whenever its page or tray is closed and opened again. `ActionRunner` recognizes
 * buttons by this object, so this function returns the earlier call with the new object. `pageId` is the id of the
 * current page.
 */
function withCurrentControl(earlier: ActionCall, { control, layer }: ActionCall, pageId: string): ActionCall {
  const wasOpenedAgain = earlier.page !== pageId || earlier.layer !== layer;
  const isSameButton = control?.key !== undefined && control.key === earlier.control?.key;
  return wasOpenedAgain && isSameButton ? { ...earlier, control } : earlier;
}

/** Whether a request was sent after the backend had responded to all these changes. */
function wasSentAfter(request: QueueEntry | undefined, changes: readonly QueueEntry[]): boolean {
  return changes.every(({ latestSuccessorOrSelf }) =>
    request?.roundTrip.reflectsOrWasRefused(latestSuccessorOrSelf.roundTrip),
  );
}
