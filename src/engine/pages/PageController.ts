import { delay, reactionTimeMs } from '../../platform/timeLimits';
import type { JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import { type ActionCall, createActionCall, createActionCallFromItem } from '../actions/actionCall';
import { ActionRunner } from '../actions/actionRunner';
import type { CallQueue } from '../actions/callQueue';
import { PageOutbox } from '../actions/pageOutbox';
import { type PageOrAppEvent, PostponedActions } from '../actions/postponedActions';
import type { Caller, Obstacle, QueueEntry } from '../actions/queueEntry';
import { type ActionItem, type ActionResult, emptyResult, endsSession, mayHaveSucceeded } from '../actions/response';
import { type Origin, roles } from '../actions/roles';
import { ComponentMemory } from '../nodes/componentMemory';
import { createScopeForLayer, type NodeScope } from '../nodes/nodeScope';
import { deserializeUserInput, type SerializedUserInput, type UserInput } from '../nodes/userInput';
import { runObserversOnChange, ScheduledObserverRuns } from '../state/observers';
import { StateEngine } from '../state/stateEngine';
import { type Edit, Timeline } from '../state/timeline';
import { findPendingUserInput } from './captureUserInput';
import { PageContent } from './PageContent';
import { PageForm } from './pageForm';
import { hasKnownNodeOrEmptyBody } from './pageScaffold';
import { Placeholder, type PlaceholderOptions } from './placeholder';
import { Refetcher } from './refetcher';
import { StaleOrderGuard } from './staleOrderGuard';

export interface PageOptions
  extends PlaceholderOptions,
    Pick<NodeScope, 'states' | 'templates' | 'showOverlay' | 'layer'> {
  readonly id: string;
  /** The path and the parameters with which the page was opened. */
  readonly path: string;
  readonly parameters: Readonly<Record<string, string>>;
  /**
   * The page that has opened this one as a part of itself, such as the details of a product in a list. This page has no
   * URL of its own, so it can't be reloaded alone.
   */
  readonly below?: PageController | undefined;
  /** The document that the page showed on the last visit. It is shown until the page arrives. */
  readonly remembered?: JsonMap | undefined;
  /** What the shopper had filled in on the page before they had to sign in again. */
  readonly filledIn?: SerializedUserInput | undefined;
  /** The scroll position at that time, in pixels. */
  readonly top?: number | undefined;
  readonly queue: CallQueue;
  /**
   * Does what a response asks for beyond the page: messages, themes, navigation. Resolves when the page that it opens
   * is on the screen.
   */
  applyResultBeyondPage(result: ActionResult, call: ActionCall): Promise<void>;
  /**
   * Creates the page that is shown when there is nothing else to show. It says what is wrong, and has a button to go
   * on.
   */
  createErrorPage(answer: ActionResult): JsonMap;
  /**
   * Called when the shopper returns to a page whose response is cached, so that the cache doesn't count it as unused.
   */
  onCachedPageShownAgain?(cacheKey: string): void;
  /**
   * Shows an alert above the page, or above the current page if this one has been closed. Its nodes are drawn in
   * `scope`.
   */
  showAlert(alert: string, scope: NodeScope): void;
  /** Starts a timer for performance monitoring. Returns a function that stops the timer. */
  measure(call: ActionCall): () => void;
  log?(message: string, name: string): void;
}

/**
 * How a page reloads. "visibly": the shopper waits for it, and reads a message if it fails. "quietly": the page updates
 * itself.
 */
type ReloadMode = 'quietly' | 'visibly';

/** Faster responses don't show a placeholder, because it would only flash. */
const placeholderDelayMs = 150;
/** After this many responses without a page an error page is shown, even if the backend asks to try once more. */
const maxEmptyAnswers = 3;

/** Controls a page from its opening until it is closed: sends its requests and applies the responses. */
export class PageController implements Caller {
  readonly content: PageContent;
  /** What the nodes of the page can use. */
  readonly scope: NodeScope;

  private readonly timeline = new Timeline();
  private readonly outbox: PageOutbox;
  private readonly placeholder: Placeholder;
  private readonly postponedActions: PostponedActions;
  private readonly engine: StateEngine;
  private isClosed = false;
  /** Set while the page is outdated or could not be loaded. It is reloaded when the shopper or the network is back. */
  private reloadNeeded: ReloadMode | undefined;
  /** The latest request for the whole page. */
  private latestPageLoad: QueueEntry | undefined;
  private readonly staleOrderGuards = new WeakMap<QueueEntry, StaleOrderGuard>();
  /**
   * How many of the shopper's changes this page reflects. Compared with `queue.userChangeCount`, it tells whether
   * something was changed on another page.
   */
  private knownUserChangeCount = 0;
  private readonly refetcher: Refetcher;
  private emptyAnswerCount = 0;
  private cacheKey: string | undefined;
  /**
   * What the shopper had set when the page was closed, and what the backend has not confirmed yet. If the shopper opens
   * the page again, the new page takes over these values.
   */
  private pendingWhenLeft: UserInput | undefined;

  constructor(private readonly options: PageOptions) {
    const { components, templates, showOverlay, layer, report, log } = options;
    const { timeline } = this;
    this.outbox = new PageOutbox(options.queue);
    const before = options.filledIn ? deserializeUserInput(options.filledIn) : this.takeOverPendingInput();
    const states = options.states.createViewForPage(timeline, before?.entries);
    const reportFault = (error: unknown) => report({ type: 'page', error });
    const form = new PageForm();
    const content = new PageContent({ ...options, timeline }, (isSame, wasRemembered) => {
      if (isSame) runner.inputValues.removeAllButUserInput();
      else runner.inputValues.clearActionValues();
      if (wasRemembered) states.acceptNextStartValuesInAllStates();
    });
    this.engine = new StateEngine(states, reportFault);
    const runner = new ActionRunner(this.engine, {
      form,
      content,
      findLatestCallToSameUrl: (call) => {
        // An order is compared with those of an earlier visit to this page, too. Otherwise a shopper who goes back,
        // opens the cart again and presses "Order" would order twice.
        const isPage = (page?: Caller) => page === this || (call.role === 'order' && this.isSamePage(page));
        const latest = options.queue.findLatestCallToSameUrl(call, isPage);
        if (!latest?.edit || !(roles[latest.role].changeBy || content.happenedOnCurrentPage(latest.edit)))
          return undefined;
        // The button on the new page is another object. It counts as the same button if the document gives it the same
        // key.
        const isAnew = latest.page !== options.id || latest.layer !== call.layer;
        const isSame = isAnew && call.control?.key !== undefined && call.control.key === latest.control?.key;
        return isSame ? { ...latest, control: call.control } : latest;
      },
      send: async (call) => {
        // The page is being closed, so nobody would see the result of a search.
        if (call.role === 'search' && this.outbox.isLeft && !content.isPaused) return;
        // The stored page of the last visit may ask for things that are outdated by now, so its requests wait for the
        // new page.
        if (content.showsRememberedPage) await content.waitForPage();
        const wait = call.edit?.chain.requestDelayMs;
        if (wait) await delay(wait);
        await this.sendCall(call);
      },
      report: reportFault,
      explain: options.queue.explain,
      log,
    });
    // Requests contain the restored values even before their inputs are drawn, such as those in a tray that hasn't been
    // opened yet.
    for (const { sent = {}, edit } of before.inputs)
      runner.inputValues.readFromIfNewer({ isShown: false, edit, sent: () => (edit.hasFailed ? {} : sent) });
    this.content = content;
    this.refetcher = new Refetcher(content, runner.inputValues, (call) => this.isClosed || void this.sendCall(call));
    this.placeholder = new Placeholder(content, () => this.pendingCalls, options);
    this.postponedActions = new PostponedActions((action) => this.runTimedActionUntilAnswered(action));
    const observerRuns = new ScheduledObserverRuns();
    this.scope = {
      components,
      states,
      timeline,
      templates,
      form,
      memory: new ComponentMemory(before),
      inputValues: runner.inputValues,
      outbox: this.outbox,
      run: (action, event) => {
        const run = () => runner.run(action, event);
        // If changes were sent just now, they may have set states of the page. The action runs one microtask later, so
        // that components notice those values before the action sets them back.
        const sent = this.outbox.sendLostAndPostponedChanges(event.control) ? Promise.resolve() : undefined;
        // Observers run in the next frame. An action may send what they calculate: "Order" right after "+" must contain
        // the new total. So they run now. An amount doesn't wait for this, as it must be sent before the order.
        const calculated = event.callbacks ? undefined : observerRuns.runAllNow();
        const ready = calculated ?? sent;
        return ready ? ready.then(run) : run();
      },
      observe: (state, observers) =>
        runObserversOnChange({
          state,
          observers,
          page: content,
          runs: observerRuns,
          run: runner.runObservers,
          report: reportFault,
        }),
      showOverlay,
      layer,
      adoptNodes: (body) => content.adopt(body),
      openPage: (...page) => this.openPage(...page),
      report,
    };
  }

  get restoredScrollTop(): number | undefined {
    return this.options.top;
  }

  /**
   * The page to reload instead of this one. Pages that a part of another page has opened have no URL, so that page is
   * reloaded.
   */
  private get nearestPageWithUrl(): PageController {
    return this.options.below?.nearestPageWithUrl ?? this;
  }

  /** Whether the page reflects everything that the backend is known to have changed. */
  get isUpToDate(): boolean {
    return this.nearestPageWithUrl.reloadNeeded === undefined;
  }

  /** Whether the whole page has been requested but isn't on the screen yet. */
  get isLoading(): boolean {
    const { latestPageLoad } = this.nearestPageWithUrl;
    return latestPageLoad?.isUnsent === false && !latestPageLoad.isDone;
  }

  /**
   * Whether the app can restart without losing anything: no request is pending, and the shopper has set nothing on the
   * page.
   */
  get hasNoPendingCallsOrInput(): boolean {
    return !this.options.queue.hasUnansweredCalls && this.scope.inputValues.edits.length === 0;
  }

  /** The requests that the page waits for. */
  private get pendingCalls(): readonly QueueEntry[] {
    return this.options.queue.unansweredCallsOf(this);
  }

  startLoading(): void {
    const { path, parameters, remembered } = this.options;
    if (remembered) this.content.showUntilPageArrives(remembered);
    void this.sendCall({ ...this.createCall('action:load_page'), parameters: { ...parameters, path } });
  }

  /** Marks the page as outdated. It is reloaded when the shopper returns to it, or when the network is back. */
  reloadLater(mode: ReloadMode): void {
    const { nearestPageWithUrl } = this;
    if (nearestPageWithUrl.reloadNeeded !== 'visibly') nearestPageWithUrl.reloadNeeded = mode;
  }

  /** Reloads the page now, or when the shopper returns to it. */
  reloadNowOrLater(mode: ReloadMode = 'visibly'): void {
    this.reloadLater(mode);
    // A reload that is still in the queue will bring the latest state anyway.
    if (this.content.isPaused || this.isClosed || this.latestPageLoad?.isUnsent) return;
    this.outbox.sendLostAndPostponedChanges();
    void this.sendCall(this.createCall('action:reload_page', mode === 'visibly' ? 'press' : 'page'));
  }

  /** Sends a request. Resolves when everything that the response asks for has been done. */
  async sendCall(call: ActionCall): Promise<void> {
    const { nearestPageWithUrl } = this;
    if (nearestPageWithUrl !== this && roles[call.role].loadsPage) return nearestPageWithUrl.sendCall(call);
    if (call.url !== '') await this.options.queue.sendWhenReady(this.enqueue(call));
  }

  /** Called when the shopper has pulled the page down. */
  readonly refresh = (): void => {
    const action = this.content.latestPage?.pullToRefreshAction;
    if (action) this.scope.run(action, {});
  };

  /**
   * Loads the next part of the page. Resolves with the response, with true if the same part will be requested again.
   */
  readonly loadMore = async (retry: () => void): Promise<boolean> => {
    const { latestPage } = this.content;
    const isComing = this.pendingCalls.some(
      ({ call, roundTrip }) => call.loadMore && this.content.happenedOnCurrentPage(roundTrip),
    );
    if (!latestPage || isComing) return true;
    const action = { type: 'get', url: latestPage.updatePageUrl } as const;
    const asked = createActionCall(action, { loadMore: 'true' }, this.scope.states, 'page');
    const entry = this.enqueue({ ...asked, retry });
    await this.options.queue.sendWhenReady(entry);
    return this.refetcher.isResultMissing(entry);
  };

  /** Repeats requests that failed, because the network may be back. */
  retryMissingParts(): void {
    this.refetcher.refetchMissing();
  }

  /** Runs the actions that the backend has defined for this event. */
  handlePageOrAppEvent(event: PageOrAppEvent): void {
    // In the background the phone may end the app at any time, so text fields send what was typed. When the shopper
    // returns, failed changes are sent before the page asks for news.
    if (event === 'onAppPaused') this.outbox.leaveListeners.notify();
    if (event === 'onAppPaused' || event === 'onAppResumed') this.outbox.sendLostAndPostponedChanges();
    // If an action that updates the page on return gets lost, the whole page is reloaded instead.
    const isBack = event === 'onAppResumed' || event === 'onPageResumed';
    const retry = isBack ? this.reloadQuietly : undefined;
    for (const item of this.postponedActions.actionsFor(event))
      void this.sendCall({ ...createActionCallFromItem(item, this.scope.states, 'page'), retry });
  }

  /** Called when another page opens above this one. */
  pause(): void {
    if (this.content.isPaused || this.isClosed) return;
    this.content.setPaused(true);
    this.outbox.markLeftAndSendAll();
    this.handlePageOrAppEvent('onPagePaused');
  }

  resume(): void {
    if (!this.content.isPaused || this.isClosed) return;
    const { latestPageLoad } = this;
    if (this.missesUserChanges) this.reloadLater('quietly');
    this.content.setPaused(false);
    this.outbox.markReturned();
    if (this.cacheKey) this.options.onCachedPageShownAgain?.(this.cacheKey);
    this.placeholder.removeUnlessNeeded();
    if (this.content.latestPage) this.handlePageOrAppEvent('onPageResumed');
    else if (this.pendingCalls.length === 0) this.startLoading();
    if (this.reloadNeeded && this.content.latestPage && this.latestPageLoad === latestPageLoad)
      this.reloadNowOrLater(this.reloadNeeded);
  }

  close(): void {
    if (this.isClosed) return;
    this.sendChangesAndKeepPendingInput();
    this.handlePageOrAppEvent('onPageClosed');
    this.isClosed = true;
    for (const entry of this.pendingCalls) entry.stopWaitingForAnswer();
    this.postponedActions.cancelTimedActions();
    this.placeholder.cancelRemoval();
  }

  /**
   * Sends all changes that still wait, and keeps what the backend hasn't confirmed for the next visit. If this page
   * never arrived, it passes on what it has taken over from an earlier visit.
   */
  sendChangesAndKeepPendingInput(): void {
    this.outbox.markLeftAndSendAll();
    this.pendingWhenLeft = this.content.latestPage ? findPendingUserInput(this.scope) : this.scope.memory.restoredInput;
  }

  /**
   * Returns what the shopper set on this page during an earlier visit, as far as the backend hasn't answered yet.
   * Example: the shopper chooses Tuesday, goes back and opens the page again. The new document still says Monday, but
   * the page shows and orders Tuesday.
   */
  private takeOverPendingInput(): UserInput {
    const { queue, below } = this.options;
    const page = below ? undefined : queue.unconfirmedChanges.map(({ caller }) => caller).findLast(this.isSamePage);
    const isOpen = ({ edit }: { readonly edit: Edit }) => edit.isPending;
    const { inputs = [], entries = [] } = page?.pendingWhenLeft ?? {};
    const left = { inputs: inputs.filter(isOpen), entries: entries.filter(isOpen) };
    // The closed page no longer holds these values, only this one.
    for (const { edit } of [...left.inputs, ...left.entries]) edit.holders.clear();
    return left;
  }

  /** Whether it is this page, or the same page during an earlier visit. */
  private readonly isSamePage = (page: unknown): page is PageController => {
    const { path, parameters } = this.options;
    return (
      page instanceof PageController && deepEqual([page.options.path, page.options.parameters], [path, parameters])
    );
  };

  private readonly reloadQuietly = () => this.reloadNowOrLater('quietly');

  /**
   * Whether the shopper has changed something on another page since this one was loaded. Lists with several parts are
   * exempt, because a reload would throw the shopper back to the top.
   */
  private get missesUserChanges(): boolean {
    return this.knownUserChangeCount < this.options.queue.userChangeCount && !this.content.hasGrown;
  }

  private createCall(url: string, origin?: Origin): ActionCall {
    return createActionCall({ type: 'navigation', url }, {}, this.scope.states, origin);
  }

  /**
   * Each response to such an action schedules the next one. If one got lost without being repeated, the status of an
   * order would never change again on the screen.
   */
  private runTimedActionUntilAnswered(action: ActionItem): void {
    const call = createActionCallFromItem(action, this.scope.states, 'page');
    void this.sendCall({
      ...call,
      retry: roles[call.role].changeBy ? undefined : () => this.runTimedActionUntilAnswered(action),
    });
  }

  private openPage(...[document, { id, view, onClose }]: Parameters<NodeScope['openPage']>): void {
    let page: PageController | undefined;
    this.options.showOverlay({
      id,
      modal: true,
      fillsScreen: true,
      view: (layer) => {
        page = new PageController({ ...this.options, filledIn: undefined, layer, below: this });
        page.content.showUnlessRepeated(document);
        this.pause();
        const { content, refresh, loadMore, scope } = page;
        return view({ content, refresh, loadMore, scope: createScopeForLayer(scope, layer, scope.memory) });
      },
      onClose: () => {
        page?.close();
        this.resume();
        onClose?.();
      },
    });
  }

  /** Adds a request to the queue, at the end or directly before `insertBefore`. */
  private enqueue(requestedCall: ActionCall, insertBefore?: QueueEntry): QueueEntry {
    const { id, path, measure, queue } = this.options;
    const { loadsPage, isSearch, changeBy } = roles[requestedCall.role];
    const roundTrip = this.timeline.startRoundTrip(
      changeBy !== undefined,
      requestedCall.editsBefore,
      requestedCall.edit,
    );
    for (const edit of requestedCall.callbacks?.edits ?? []) edit.markSent(roundTrip, true);
    const call = { ...requestedCall, page: id, from: path, roundTrip };
    roundTrip.isPageLoad = loadsPage === true;
    if (isSearch) roundTrip.searchedAt = call.edit?.createdAt ?? roundTrip.createdAt;
    // A reload contains the parameters of the latest filter, so its response covers the same searches as the load
    // before it.
    roundTrip.coversSearchesUntil =
      roundTrip.searchedAt ?? ((loadsPage && this.latestPageLoad?.roundTrip.coversSearchesUntil) || 0);
    const stopClocks = measure(call);
    const entry = queue.add(call, this, insertBefore);
    if (entry.isUserChange && !insertBefore && !this.content.isPaused) this.knownUserChangeCount++;
    if (loadsPage) this.latestPageLoad = entry;
    if (loadsPage && !insertBefore) this.knownUserChangeCount = queue.userChangeCount;
    if (call.role === 'order' && !this.isUpToDate)
      this.staleOrderGuards.set(entry, new StaleOrderGuard(this, call.control?.document));
    // Shows a placeholder if the response is slow.
    const timer = setTimeout(() => this.placeholder.showUnlessAnswered(entry), placeholderDelayMs);
    entry.onWaitEnd = () => {
      clearTimeout(timer);
      stopClocks();
    };
    this.refetcher.trackSearchOrPart(entry);
    return entry;
  }

  async handleAnswer(entry: QueueEntry): Promise<void> {
    const { call, roundTrip, answer } = entry;
    // The request was never sent.
    if (!answer) return this.placeholder.removeUnlessNeeded();
    await this.applyAnswer(entry, answer).catch((error) => this.options.report({ type: 'page', error }));
    // The call stays in the queue until its result is drawn. Until then the shopper sees the old button, and a second
    // tap on it must not send another order.
    await this.content.waitUntilDrawn(roundTrip);
    if (this.isUpToDate && this.scope.states.unsharedStates.some(({ mixesOldAndNewValues }) => mixesOldAndNewValues))
      this.reloadQuietly();
    // A tap within the reaction time belongs to the first order: the shopper can't have read its result yet.
    const { outcome, message, overlayMessage } = answer;
    if (call.role === 'order' && (outcome !== 'done' || message || overlayMessage)) await delay(reactionTimeMs);
  }

  retry(lost: QueueEntry): void {
    void this.options.queue.sendWhenReady(this.enqueue({ ...lost.call.repeat(), skeleton: '' }, lost));
  }

  refetchIfStale(entry: QueueEntry): void {
    const { loadsPage, changeBy } = roles[entry.call.role];
    // A page that was requested later may contain those changes.
    const isKnown = entry.unansweredBefore.every(({ latestSuccessorOrSelf }) =>
      this.latestPageLoad?.roundTrip.isUpToDateWith(latestSuccessorOrSelf.roundTrip),
    );
    if (loadsPage ? !isKnown : changeBy && entry.answer && changesPage(entry.answer)) this.reloadQuietly();
    else if (!loadsPage) void this.refetcher.refetchIfStillWanted([entry]);
  }

  findObstacleToOrder(order: QueueEntry): Obstacle | undefined {
    const reloadFirst = () => {
      const load = this.nearestPageWithUrl.enqueue(this.createCall('action:reload_page', 'page'), order);
      void this.options.queue.sendWhenReady(load);
      return load;
    };
    const guard = this.staleOrderGuards.get(order);
    // A closed page can't be reloaded. But if the shopper saw there that a value had changed, the order may no longer
    // be what they want.
    const obstacle = this.isClosed ? guard?.obstacleIfChanged : guard?.reloadOrFindObstacle(reloadFirst);
    return obstacle && { ...obstacle, other: this.nearestPageWithUrl.latestPageLoad?.call };
  }

  /** Applies a response. Where something newer has already changed the page, that stays. */
  private async applyAnswer(entry: QueueEntry, answer: ActionResult): Promise<void> {
    const { call, roundTrip, needsRetry } = entry;
    const { isIdempotent, changeBy } = roles[call.role];
    const isDone = answer.outcome === 'done';
    // If the session has ended, choices are kept. The shopper finds them again after signing in.
    const hasFailed = (answer.offline || !isDone) && !(isIdempotent && endsSession(answer));
    this.timeline.noteAnswer(roundTrip);
    if (entry === this.latestPageLoad) this.reloadNeeded = isDone ? undefined : (this.reloadNeeded ?? 'quietly');
    this.engine.applyEachBindingOrReport(answer.reactions, roundTrip);
    if (hasFailed && changeBy && !needsRetry) call.edit?.rollBack();
    if (hasFailed) this.engine.applyEachBindingOrReport(call.reactions, roundTrip);
    // The shopper already knows that this change got lost, so the second failure is not reported.
    const reportedCall = needsRetry && entry.isRetry ? ({ ...call, role: 'notice' } as const) : call;
    if (this.isClosed) return this.applyResultAfterClosing(answer, reportedCall);
    if (hasFailed) this.content.rollBackNodes(call.partialUpdates, roundTrip);
    this.refetcher.noteAnswer(entry);
    // After an unclear failure nobody knows what the backend has changed. After a refused choice the page may still
    // show a total that was calculated with it.
    const isStillShown = roles[call.role].blocksOrdersWhenFailed && !changesPage(answer);
    const isOutdated = entry.isRetry || (!isDone && (mayHaveSucceeded(answer) || isStillShown));
    if (isOutdated && !needsRetry) this.reloadQuietly();
    if (entry.isReplaced) return this.placeholder.removeUnlessNeeded();

    const result = this.omitUnusableParts(answer, entry);
    this.postponedActions.addActionsForEvents(result);
    if (result.render && !result.reload) {
      this.showOrAppend(result.render, result, entry);
      this.placeholder.removeUnlessNeeded();
    } else {
      this.content.replaceNodes(result.partialUpdates, roundTrip);
    }
    this.refetcher.refetchOverwritten(entry);
    const schedule = () => this.isClosed || this.postponedActions.scheduleOrReplace(result.pollings, roundTrip.chain);
    // The actions may change states that belong to the new nodes, so they are scheduled after these are drawn.
    const drawing = this.content.waitUntilDrawn(roundTrip);
    if (drawing) void drawing.then(schedule);
    else schedule();
    await this.applyResultBeyondPage(result, reportedCall);
    if (this.isClosed) return;
    this.placeholder.removeUnlessNeeded();
    const { latestPage, isPaused } = this.content;
    if (latestPage || isPaused || this.pendingCalls.length > 0) return;
    this.emptyAnswerCount++;
    if (this.postponedActions.hasTimedActions && this.emptyAnswerCount <= maxEmptyAnswers) return;
    if (!hasFailed && !answer.render)
      this.options.report({ type: 'page', error: new Error('The response has no page. Put one into "render".') });
    // No further response can bring a page, so an error page is shown.
    this.reloadNeeded = 'quietly';
    this.content.showUnlessRepeated(this.options.createErrorPage(answer));
    this.placeholder.removeUnlessNeeded();
  }

  private omitUnusableParts(
    result: ActionResult,
    { call: { url, loadMore, isRefetch }, hasNewerSearch }: QueueEntry,
  ): ActionResult {
    const { components, report } = this.options;
    const { render, partialUpdates, outcome } = result;
    const answer =
      (hasNewerSearch || isRefetch) && outcome === 'done' ? { ...emptyResult, render, partialUpdates } : result;
    const isEmpty = render && !loadMore && !hasKnownNodeOrEmptyBody(render, components);
    if (isEmpty)
      report({ type: 'page', error: new Error('The new page has nothing to show, so the previous one stays.') });
    return {
      ...answer,
      render: isEmpty ? undefined : render,
      // A page that asks for a reload whenever it arrives would never be shown.
      reload: answer.reload && url !== 'action:reload_page',
    };
  }

  /**
   * Applies a response after the shopper has left the page. They still see what became of an order, but a search no
   * longer opens a page.
   */
  private applyResultAfterClosing(result: ActionResult, call: ActionCall): Promise<void> {
    // Timed actions end with the page. A response that contains nothing else, such as that for an ended session, then
    // says nothing, and the app reports a plain failure.
    if (roles[call.role].changeBy === 'shopper') return this.applyResultBeyondPage({ ...result, pollings: [] }, call);
    const { message, overlayMessage, invalidateStack } = result;
    const rest = { ...emptyResult, message, overlayMessage, invalidateStack };
    return this.options.applyResultBeyondPage(rest, { ...call, parameters: {} });
  }

  private async applyResultBeyondPage(result: ActionResult, call: ActionCall): Promise<void> {
    await this.options.applyResultBeyondPage(result, call);
    if (result.customAppAlert) this.options.showAlert(result.customAppAlert, this.scope);
  }

  private showOrAppend(
    document: JsonMap,
    answer: ActionResult,
    { call, roundTrip, unansweredBefore }: QueueEntry,
  ): void {
    const { offline, outdated, outcome, cacheKey } = answer;
    if (call.loadMore && !offline) {
      this.content.appendUnlessPageChanged(document, roundTrip);
    } else if (this.content.isOlderThan(roundTrip)) {
      // If a newer reload was lost, the page is still outdated.
      const isLatest = !this.latestPageLoad || roundTrip.reflects(this.latestPageLoad.roundTrip);
      if (offline || outdated || unansweredBefore.length > 0) this.reloadNeeded = 'quietly';
      else if (isLatest) this.reloadNeeded = undefined;
      this.cacheKey = cacheKey;
      if (this.missesUserChanges) this.reloadQuietly();
      // A stored page or an error page only stands in, so even an older response may replace it.
      const standsIn = offline || (outcome !== 'done' && !roles[call.role].changeBy);
      this.content.showUnlessRepeated(document, standsIn ? undefined : roundTrip);
    }
  }
}

/** Whether the response changes something on the page, such as a total. */
function changesPage({ render, partialUpdates, reactions }: ActionResult): boolean {
  return render !== undefined || partialUpdates.length > 0 || reactions.length > 0;
}
