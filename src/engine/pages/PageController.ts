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
  /** The route that the page answers, and what it was opened with. */
  readonly path: string;
  readonly parameters: Readonly<Record<string, string>>;
  /** Where a part of another page has opened into this one: that page. Only it has an address. */
  readonly below?: PageController | undefined;
  /** The page as the shopper last saw it. */
  readonly remembered?: JsonMap | undefined;
  /** What they had set on it before they had to sign in again. */
  readonly filledIn?: SerializedUserInput | undefined;
  /** How far it was scrolled then, in pixels. */
  readonly top?: number | undefined;
  readonly queue: CallQueue;
  /** Does what an answer asks for beyond the page: messages, theme, navigation. It ends when the page it leads to is open. */
  applyResultBeyondPage(result: ActionResult, call: ActionCall): Promise<void>;
  /** The page for whoever would see none. It tells what is wrong and has a way on. */
  createErrorPage(answer: ActionResult): JsonMap;
  /** The shopper is back on a page whose answer is kept here. */
  onCachedPageShownAgain?(cacheKey: string): void;
  /** Shows an alert document over the page, in whose scope its nodes are drawn, or over the one that is there instead. */
  showAlert(alert: string, scope: NodeScope): void;
  /** Starts a clock for the monitoring; the result stops it. */
  measure(call: ActionCall): () => void;
  log?(message: string, name: string): void;
}

/** Whether the shopper waits for the page, and hears when it does not come. */
type ReloadMode = 'quietly' | 'visibly';

/** An answer that comes within so many milliseconds needs no placeholder: it would only flash. */
const placeholderDelayMs = 150;
/** Whoever has asked so often for a page, and got none, is told. */
const maxEmptyAnswers = 3;

/** A page from its opening to its end: all that it sends, and what comes of the answers. */
export class PageController implements Caller {
  readonly content: PageContent;
  /** What the page's nodes see of the page. */
  readonly scope: NodeScope;

  private readonly timeline = new Timeline();
  private readonly outbox: PageOutbox;
  private readonly placeholder: Placeholder;
  private readonly postponedActions: PostponedActions;
  private readonly engine: StateEngine;
  private isClosed = false;
  /** How it is to load again before it shows things as they are: when the shopper is back, or the network. */
  private reloadNeeded: ReloadMode | undefined;
  /** The latest call that brings all of the page. */
  private latestPageLoad: QueueEntry | undefined;
  private readonly staleOrderGuards = new WeakMap<QueueEntry, StaleOrderGuard>();
  /** How many changes the shopper had made when it last loaded, and has made here since. */
  private knownUserChangeCount = 0;
  private readonly refetcher: Refetcher;
  private emptyAnswerCount = 0;
  private cacheKey: string | undefined;
  /** What the shopper had set when the page was closed, and the shop has not answered by then. */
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
        // What an earlier page has asked for comes too late for this one, but an order stays an order.
        const isPage = (page?: Caller) => page === this || (call.role === 'order' && this.isSamePage(page));
        const latest = options.queue.findLatestCallToSameUrl(call, isPage);
        if (!latest?.edit || !(roles[latest.role].changeBy || content.happenedOnCurrentPage(latest.edit)))
          return undefined;
        // On a page or in a tray that was opened anew the button is another one, by the name that the shop gives it.
        const isAnew = latest.page !== options.id || latest.layer !== call.layer;
        const isSame = isAnew && call.control?.key !== undefined && call.control.key === latest.control?.key;
        return isSame ? { ...latest, control: call.control } : latest;
      },
      send: async (call) => {
        // Nobody sees any more what is only looked for on a page that closes.
        if (call.role === 'search' && this.outbox.isLeft && !content.isPaused) return;
        // What a remembered page wants may be outdated.
        if (content.showsRememberedPage) await content.waitForPage();
        const wait = call.edit?.chain.requestDelayMs;
        if (wait) await delay(wait);
        await this.sendCall(call);
      },
      report: reportFault,
      explain: options.queue.explain,
      log,
    });
    // Requests take them along, also from a tray that has not been opened yet.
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
        // What is sent may change the page's state. Components have to see that before this changes it back.
        const sent = this.outbox.sendLostAndPostponedChanges(event.control) ? Promise.resolve() : undefined;
        // An order right after "+" takes along the sum that observers calculate. The amount itself goes out ahead of it.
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

  /** The page that loads for this one: a part that has opened by itself has no address. */
  private get nearestPageWithUrl(): PageController {
    return this.options.below?.nearestPageWithUrl ?? this;
  }

  /** It shows things as they are, as far as anybody knows. */
  get isUpToDate(): boolean {
    return this.nearestPageWithUrl.reloadNeeded === undefined;
  }

  /** All of it is on its way, or not drawn yet. */
  get isLoading(): boolean {
    const { latestPageLoad } = this.nearestPageWithUrl;
    return latestPageLoad?.isUnsent === false && !latestPageLoad.isDone;
  }

  /** Nothing is on its way, and nothing set that only the page knows. */
  get hasNoPendingCallsOrInput(): boolean {
    return !this.options.queue.hasUnansweredCalls && this.scope.inputValues.edits.length === 0;
  }

  /** What it waits for. */
  private get pendingCalls(): readonly QueueEntry[] {
    return this.options.queue.unansweredCallsOf(this);
  }

  startLoading(): void {
    const { path, parameters, remembered } = this.options;
    if (remembered) this.content.showUntilPageArrives(remembered);
    void this.sendCall({ ...this.createCall('action:load_page'), parameters: { ...parameters, path } });
  }

  /** What it shows is not what it should, and is to be loaded again when the shopper or the network is back. */
  reloadLater(mode: ReloadMode): void {
    const { nearestPageWithUrl } = this;
    if (nearestPageWithUrl.reloadNeeded !== 'visibly') nearestPageWithUrl.reloadNeeded = mode;
  }

  /** Loads the page again, now or when the shopper is back. */
  reloadNowOrLater(mode: ReloadMode = 'visibly'): void {
    this.reloadLater(mode);
    // One that has not gone out yet will bring what there is by then.
    if (this.content.isPaused || this.isClosed || this.latestPageLoad?.isUnsent) return;
    this.outbox.sendLostAndPostponedChanges();
    void this.sendCall(this.createCall('action:reload_page', mode === 'visibly' ? 'press' : 'page'));
  }

  /** Sends a call. It ends when all is done that its answer asks for. */
  async sendCall(call: ActionCall): Promise<void> {
    const { nearestPageWithUrl } = this;
    if (nearestPageWithUrl !== this && roles[call.role].loadsPage) return nearestPageWithUrl.sendCall(call);
    if (call.url !== '') await this.options.queue.sendWhenReady(this.enqueue(call));
  }

  /** The shopper has pulled the page down. */
  readonly refresh = (): void => {
    const action = this.content.latestPage?.pullToRefreshAction;
    if (action) this.scope.run(action, {});
  };

  /** The end of the page has come into view. It ends with the answer; true when the same part will be asked for again. */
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

  /** The network may be back. */
  retryMissingParts(): void {
    this.refetcher.refetchMissing();
  }

  /** The app goes away or comes back, or the shopper leaves the page. */
  handlePageOrAppEvent(event: PageOrAppEvent): void {
    // The phone may end the app at any time now, and who is back asks how things are with what they had set.
    if (event === 'onAppPaused') this.outbox.leaveListeners.notify();
    if (event === 'onAppPaused' || event === 'onAppResumed') this.outbox.sendLostAndPostponedChanges();
    // What brings the page up to date, and gets lost itself, is made up for by loading all of it.
    const isBack = event === 'onAppResumed' || event === 'onPageResumed';
    const retry = isBack ? this.reloadQuietly : undefined;
    for (const item of this.postponedActions.actionsFor(event))
      void this.sendCall({ ...createActionCallFromItem(item, this.scope.states, 'page'), retry });
  }

  /** Another page covers this one. */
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

  /** The shopper goes for good. A page that has not come passes on what the one before it has left. */
  sendChangesAndKeepPendingInput(): void {
    this.outbox.markLeftAndSendAll();
    this.pendingWhenLeft = this.content.latestPage ? findPendingUserInput(this.scope) : this.scope.memory.restoredInput;
  }

  /** Who opens a page again while a choice is on its way sees that, and orders it. */
  private takeOverPendingInput(): UserInput {
    const { queue, below } = this.options;
    const page = below ? undefined : queue.unconfirmedChanges.map(({ caller }) => caller).findLast(this.isSamePage);
    const isOpen = ({ edit }: { readonly edit: Edit }) => edit.isPending;
    const { inputs = [], entries = [] } = page?.pendingWhenLeft ?? {};
    const left = { inputs: inputs.filter(isOpen), entries: entries.filter(isOpen) };
    // From now on it is this page that holds them.
    for (const { edit } of [...left.inputs, ...left.entries]) edit.holders.clear();
    return left;
  }

  /** It is this page, maybe before it was opened anew. */
  private readonly isSamePage = (page: unknown): page is PageController => {
    const { path, parameters } = this.options;
    return (
      page instanceof PageController && deepEqual([page.options.path, page.options.parameters], [path, parameters])
    );
  };

  private readonly reloadQuietly = () => this.reloadNowOrLater('quietly');

  /** What the shopper has changed elsewhere may show here, too. A list that has grown would begin again from its top. */
  private get missesUserChanges(): boolean {
    return this.knownUserChangeCount < this.options.queue.userChangeCount && !this.content.hasGrown;
  }

  private createCall(url: string, origin?: Origin): ActionCall {
    return createActionCall({ type: 'navigation', url }, {}, this.scope.states, origin);
  }

  /** Without an answer nothing would ask for the next one, and an order would stand still on the screen. */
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

  /** The call takes its place, ahead of `insertBefore` if there is one. */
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
    // A page loads again with its latest parameters.
    roundTrip.coversSearchesUntil =
      roundTrip.searchedAt ?? ((loadsPage && this.latestPageLoad?.roundTrip.coversSearchesUntil) || 0);
    const stopClocks = measure(call);
    const entry = queue.add(call, this, insertBefore);
    if (entry.isUserChange && !insertBefore && !this.content.isPaused) this.knownUserChangeCount++;
    if (loadsPage) this.latestPageLoad = entry;
    if (loadsPage && !insertBefore) this.knownUserChangeCount = queue.userChangeCount;
    if (call.role === 'order' && !this.isUpToDate)
      this.staleOrderGuards.set(entry, new StaleOrderGuard(this, call.control?.document));
    // It takes its time.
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
    // It never went out.
    if (!answer) return this.placeholder.removeUnlessNeeded();
    await this.applyAnswer(entry, answer).catch((error) => this.options.report({ type: 'page', error }));
    // Until then the shopper sees the button that they have pressed, and it has done what it can.
    await this.content.waitUntilDrawn(roundTrip);
    if (this.isUpToDate && this.scope.states.unsharedStates.some(({ mixesOldAndNewValues }) => mixesOldAndNewValues))
      this.reloadQuietly();
    // Whoever orders again at once has not read yet what has become of the first one.
    const { outcome, message, overlayMessage } = answer;
    if (call.role === 'order' && (outcome !== 'done' || message || overlayMessage)) await delay(reactionTimeMs);
  }

  retry(lost: QueueEntry): void {
    void this.options.queue.sendWhenReady(this.enqueue({ ...lost.call.repeat(), skeleton: '' }, lost));
  }

  refetchIfStale(entry: QueueEntry): void {
    const { loadsPage, changeBy } = roles[entry.call.role];
    // Another load may know of it by now.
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
    // Nothing loads for a closed page, but the shopper may have seen there that something had changed.
    const obstacle = this.isClosed ? guard?.obstacleIfChanged : guard?.reloadOrFindObstacle(reloadFirst);
    return obstacle && { ...obstacle, other: this.nearestPageWithUrl.latestPageLoad?.call };
  }

  /** Does what an answer says. One that comes late never undoes what a newer one has brought. */
  private async applyAnswer(entry: QueueEntry, answer: ActionResult): Promise<void> {
    const { call, roundTrip, needsRetry } = entry;
    const { isIdempotent, changeBy } = roles[call.role];
    const isDone = answer.outcome === 'done';
    // Whoever has to sign in again finds what they had chosen.
    const hasFailed = (answer.offline || !isDone) && !(isIdempotent && endsSession(answer));
    this.timeline.noteAnswer(roundTrip);
    if (entry === this.latestPageLoad) this.reloadNeeded = isDone ? undefined : (this.reloadNeeded ?? 'quietly');
    this.engine.applyEachBindingOrReport(answer.reactions, roundTrip);
    if (hasFailed && changeBy && !needsRetry) call.edit?.rollBack();
    if (hasFailed) this.engine.applyEachBindingOrReport(call.reactions, roundTrip);
    // That it got lost again is no news.
    const reportedCall = needsRetry && entry.isRetry ? ({ ...call, role: 'notice' } as const) : call;
    if (this.isClosed) return this.applyResultAfterClosing(answer, reportedCall);
    if (hasFailed) this.content.rollBackNodes(call.partialUpdates, roundTrip);
    this.refetcher.noteAnswer(entry);
    // Nobody knows what it has changed, or the page still shows what was refused.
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
    // What they find out may be for states that are not on screen yet.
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
    // Nothing more is coming for the page.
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
      // A page that asks to be loaded again each time that it comes would never be seen.
      reload: answer.reload && url !== 'action:reload_page',
    };
  }

  /** Whoever has left the page still sees what became of an order, but no page that was only looked for. */
  private applyResultAfterClosing(result: ActionResult, call: ActionCall): Promise<void> {
    // Its pollings end with the page. What says nothing but those says nothing at all.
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
      // A newer load may have been lost before.
      const isLatest = !this.latestPageLoad || roundTrip.reflects(this.latestPageLoad.roundTrip);
      if (offline || outdated || unansweredBefore.length > 0) this.reloadNeeded = 'quietly';
      else if (isLatest) this.reloadNeeded = undefined;
      this.cacheKey = cacheKey;
      if (this.missesUserChanges) this.reloadQuietly();
      // A page that only stands in for a failed one gives way to an older answer too.
      const standsIn = offline || (outcome !== 'done' && !roles[call.role].changeBy);
      this.content.showUnlessRepeated(document, standsIn ? undefined : roundTrip);
    }
  }
}

/** Something that the page shows, such as a sum. */
function changesPage({ render, partialUpdates, reactions }: ActionResult): boolean {
  return render !== undefined || partialUpdates.length > 0 || reactions.length > 0;
}
