import { delay, reactionTimeMs } from '../../platform/timeLimits';
import type { JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import { type ActionCall, actionCall, itemCall } from '../actions/call';
import { LaterActions, type Occasion } from '../actions/laterActions';
import { PageOutbox } from '../actions/pageOutbox';
import type { CallQueue } from '../actions/queue';
import type { Caller, Obstacle, QueueEntry } from '../actions/queueEntry';
import { type ActionItem, type ActionResult, emptyResult, endsSession, isUnsure } from '../actions/response';
import { type Origin, roles } from '../actions/roles';
import { ActionRunner } from '../actions/runner';
import { type FilledIn, readFilledIn, type WrittenForm } from '../nodes/filledIn';
import { Memory } from '../nodes/memory';
import { type NodeScope, scopeOver } from '../nodes/scope';
import { StateEngine } from '../state/engine';
import { ObserverRuns, observe } from '../state/observers';
import { type Edit, Timeline } from '../state/timeline';
import { PageForm } from './form';
import { pendingInput } from './keptInput';
import { PageContent } from './PageContent';
import { Placeholder, type PlaceholderOptions } from './placeholder';
import { Refetcher } from './refetcher';
import { showsAnything } from './scaffold';
import { StaleOrderGuard } from './staleOrderGuard';

export interface PageOptions extends PlaceholderOptions, Pick<NodeScope, 'states' | 'templates' | 'cover' | 'layer'> {
  readonly id: string;
  /** The route that the page answers, and what it was opened with. */
  readonly path: string;
  readonly parameters: Readonly<Record<string, string>>;
  /** Where a part of another page has opened into this one: that page. Only it has an address. */
  readonly below?: PageController | undefined;
  /** The page as the shopper last saw it. */
  readonly remembered?: JsonMap | undefined;
  /** What they had set on it before they had to sign in again. */
  readonly filledIn?: WrittenForm | undefined;
  /** How far it was scrolled then, in pixels. */
  readonly top?: number | undefined;
  readonly queue: CallQueue;
  /** Does what an answer asks for beyond the page: messages, theme, navigation. It ends when the page it leads to is open. */
  follow(result: ActionResult, call: ActionCall): Promise<void>;
  /** The page for whoever would see none. It tells what is wrong and has a way on. */
  standIn(answer: ActionResult): JsonMap;
  /** The shopper is back on a page whose answer is kept here. */
  seeAgain?(cacheKey: string): void;
  /** Shows an alert document over the page, in whose scope its nodes are drawn, or over the one that is there instead. */
  showAlert(alert: string, scope: NodeScope): void;
  /** Starts a clock for the monitoring; the result stops it. */
  measure(call: ActionCall): () => void;
  log?(message: string, name: string): void;
}

/** Whether the shopper waits for the page, and hears when it does not come. */
type Loading = 'quietly' | 'visibly';

/** An answer that comes within so many milliseconds needs no placeholder: it would only flash. */
const patience = 150;
/** Whoever has asked so often for a page, and got none, is told. */
const mostEmptyAnswers = 3;

/** A page from its opening to its end: all that it sends, and what comes of the answers. */
export class PageController implements Caller {
  readonly content: PageContent;
  /** What the page's nodes see of the page. */
  readonly scope: NodeScope;

  private readonly timeline = new Timeline();
  private readonly outbox: PageOutbox;
  private readonly placeholder: Placeholder;
  private readonly laterActions: LaterActions;
  private readonly engine: StateEngine;
  private closed = false;
  /** How it is to load again before it shows things as they are: when the shopper is back, or the network. */
  private reloadNeeded: Loading | undefined;
  /** The latest call that brings all of the page. */
  private latestLoad: QueueEntry | undefined;
  private readonly staleOrderGuards = new WeakMap<QueueEntry, StaleOrderGuard>();
  /** How many changes the shopper had made when it last loaded, and has made here since. */
  private knownUserChanges = 0;
  private readonly refetcher: Refetcher;
  private emptyAnswers = 0;
  private cacheKey: string | undefined;
  /** What the shopper had set when the page was closed, and the shop has not answered by then. */
  private pendingWhenLeft: FilledIn | undefined;

  constructor(private readonly options: PageOptions) {
    const { components, templates, cover, layer, report, log } = options;
    const { timeline } = this;
    this.outbox = new PageOutbox(options.queue);
    const before = options.filledIn ? readFilledIn(options.filledIn) : this.takeOverPendingInput();
    const states = options.states.forPage(timeline, before?.entries);
    const reportFault = (error: unknown) => report({ type: 'page', error });
    const form = new PageForm();
    const content = new PageContent({ ...options, timeline }, (isSame, wasRemembered) => {
      if (isSame) runner.inputValues.keepUserInput();
      else runner.inputValues.clear();
      if (wasRemembered) states.markOutdated();
    });
    this.engine = new StateEngine(states, reportFault);
    const runner = new ActionRunner(this.engine, {
      form,
      content,
      latest: (call) => {
        // What an earlier page has asked for comes too late for this one, but an order stays an order.
        const isPage = (page?: Caller) => page === this || (call.role === 'order' && this.isSamePage(page));
        const latest = options.queue.latest(call, isPage);
        if (!latest?.edit || !(roles[latest.role].changeBy || content.isAboutThisPage(latest.edit))) return undefined;
        // On a page or in a tray that was opened anew the button is another one, by the name that the shop gives it.
        const isAnew = latest.page !== options.id || latest.layer !== call.layer;
        const isSame = isAnew && call.control?.key !== undefined && call.control.key === latest.control?.key;
        return isSame ? { ...latest, control: call.control } : latest;
      },
      send: async (call) => {
        // Nobody sees any more what is only looked for on a page that closes.
        if (call.role === 'search' && this.outbox.isLeft && !content.paused) return;
        // What a remembered page wants may be outdated.
        if (content.isRemembered) await content.arrival();
        const wait = call.edit?.chain.delayMs;
        if (wait) await delay(wait);
        await this.run(call);
      },
      report: reportFault,
      explain: options.queue.explain,
      log,
    });
    // Requests take them along, also from a tray that has not been opened yet.
    for (const { sent = {}, edit } of before.inputs)
      runner.inputValues.readFromIfNewer({ isShown: false, edit, sent: () => (edit.isRefused ? {} : sent) });
    this.content = content;
    this.refetcher = new Refetcher(content, runner.inputValues, (call) => this.closed || void this.run(call));
    this.placeholder = new Placeholder(content, () => this.pendingCalls, options);
    this.laterActions = new LaterActions((action) => this.poll(action));
    const observerRuns = new ObserverRuns();
    this.scope = {
      components,
      states,
      timeline,
      templates,
      form,
      memory: new Memory(before),
      inputValues: runner.inputValues,
      outbox: this.outbox,
      run: (action, event) => {
        const run = () => runner.run(action, event);
        // What is sent may change the page's state. Components have to see that before this changes it back.
        const sent = this.outbox.sendAll(event.control) ? Promise.resolve() : undefined;
        // An order right after "+" takes along the sum that observers calculate. The amount itself goes out ahead of it.
        const calculated = event.callbacks ? undefined : observerRuns.finish();
        const ready = calculated ?? sent;
        return ready ? ready.then(run) : run();
      },
      observe: (state, observers) =>
        observe({ state, observers, page: content, runs: observerRuns, run: runner.runObservers, report: reportFault }),
      cover,
      layer,
      adopt: (body) => content.adopt(body),
      openPage: (...page) => this.openPage(...page),
      report,
    };
  }

  get top(): number | undefined {
    return this.options.top;
  }

  /** The page that loads for this one: a part that has opened by itself has no address. */
  private get pageWithAddress(): PageController {
    return this.options.below?.pageWithAddress ?? this;
  }

  /** It shows things as they are, as far as anybody knows. */
  get isUpToDate(): boolean {
    return this.pageWithAddress.reloadNeeded === undefined;
  }

  /** All of it is on its way, or not drawn yet. */
  get isLoading(): boolean {
    const { latestLoad } = this.pageWithAddress;
    return latestLoad?.isUnsent === false && !latestLoad.isDone;
  }

  /** Nothing is on its way, and nothing set that only the page knows. */
  get isIdle(): boolean {
    return !this.options.queue.isBusy && this.scope.inputValues.edits.length === 0;
  }

  /** What it waits for. */
  private get pendingCalls(): readonly QueueEntry[] {
    return this.options.queue.pendingOn(this);
  }

  start(): void {
    const { path, parameters, remembered } = this.options;
    if (remembered) this.content.remember(remembered);
    void this.run({ ...this.callOf('action:load_page'), parameters: { ...parameters, path } });
  }

  /** What it shows is not what it should, and is to be loaded again when the shopper or the network is back. */
  markOutdated(how: Loading): void {
    const { pageWithAddress } = this;
    if (pageWithAddress.reloadNeeded !== 'visibly') pageWithAddress.reloadNeeded = how;
  }

  /** Loads the page again, now or when the shopper is back. */
  reload(how: Loading = 'visibly'): void {
    this.markOutdated(how);
    // One that has not gone out yet will bring what there is by then.
    if (this.content.paused || this.closed || this.latestLoad?.isUnsent) return;
    this.outbox.sendAll();
    void this.run(this.callOf('action:reload_page', how === 'visibly' ? 'press' : 'page'));
  }

  /** Sends a call. It ends when all is done that its answer asks for. */
  async run(asked: ActionCall): Promise<void> {
    const { pageWithAddress } = this;
    if (pageWithAddress !== this && roles[asked.role].loadsPage) return pageWithAddress.run(asked);
    if (asked.url !== '') await this.options.queue.send(this.enqueue(asked));
  }

  /** The shopper has pulled the page down. */
  readonly refresh = (): void => {
    const action = this.content.page?.pullToRefreshAction;
    if (action) this.scope.run(action, {});
  };

  /** The end of the page has come into view. It ends with the answer; true when the same part will be asked for again. */
  readonly loadMore = async (retry: () => void): Promise<boolean> => {
    const { page } = this.content;
    const isComing = this.pendingCalls.some(
      ({ call, roundTrip }) => call.loadMore && this.content.isAboutThisPage(roundTrip),
    );
    if (!page || isComing) return true;
    const action = { type: 'get', url: page.updatePageUrl } as const;
    const asked = actionCall(action, { loadMore: 'true' }, this.scope.states, 'page');
    const entry = this.enqueue({ ...asked, retry });
    await this.options.queue.send(entry);
    return this.refetcher.isMissing(entry);
  };

  /** The network may be back. */
  retryParts(): void {
    this.refetcher.refetchMissing();
  }

  /** The app goes away or comes back, or the shopper leaves the page. */
  signal(moment: Occasion): void {
    // The phone may end the app at any time now, and who is back asks how things are with what they had set.
    if (moment === 'onAppPaused') this.outbox.leaveListeners.notify();
    if (moment === 'onAppPaused' || moment === 'onAppResumed') this.outbox.sendAll();
    // What brings the page up to date, and gets lost itself, is made up for by loading all of it.
    const isBack = moment === 'onAppResumed' || moment === 'onPageResumed';
    const retry = isBack ? this.reloadQuietly : undefined;
    for (const item of this.laterActions.at(moment))
      void this.run({ ...itemCall(item, this.scope.states, 'page'), retry });
  }

  /** Another page covers this one. */
  pause(): void {
    if (this.content.paused || this.closed) return;
    this.content.pause(true);
    this.outbox.leave();
    this.signal('onPagePaused');
  }

  resume(): void {
    if (!this.content.paused || this.closed) return;
    const { latestLoad } = this;
    if (this.isBehind) this.markOutdated('quietly');
    this.content.pause(false);
    this.outbox.comeBack();
    if (this.cacheKey) this.options.seeAgain?.(this.cacheKey);
    this.placeholder.remove();
    if (this.content.page) this.signal('onPageResumed');
    else if (this.pendingCalls.length === 0) this.start();
    if (this.reloadNeeded && this.content.page && this.latestLoad === latestLoad) this.reload(this.reloadNeeded);
  }

  close(): void {
    if (this.closed) return;
    this.leave();
    this.signal('onPageClosed');
    this.closed = true;
    for (const entry of this.pendingCalls) entry.stopWaiting();
    this.laterActions.stop();
    this.placeholder.stop();
  }

  /** The shopper goes for good. A page that has not come passes on what the one before it has left. */
  leave(): void {
    this.outbox.leave();
    this.pendingWhenLeft = this.content.page ? pendingInput(this.scope) : this.scope.memory.before;
  }

  /** Who opens a page again while a choice is on its way sees that, and orders it. */
  private takeOverPendingInput(): FilledIn {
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

  private readonly reloadQuietly = () => this.reload('quietly');

  /** What the shopper has changed elsewhere may show here, too. A list that has grown would begin again from its top. */
  private get isBehind(): boolean {
    return this.knownUserChanges < this.options.queue.userChanges && !this.content.hasGrown;
  }

  private callOf(url: string, origin?: Origin): ActionCall {
    return actionCall({ type: 'navigation', url }, {}, this.scope.states, origin);
  }

  /** Without an answer nothing would ask for the next one, and an order would stand still on the screen. */
  private poll(action: ActionItem): void {
    const call = itemCall(action, this.scope.states, 'page');
    void this.run({ ...call, retry: roles[call.role].changeBy ? undefined : () => this.poll(action) });
  }

  private openPage(...[document, { id, view, onClose }]: Parameters<NodeScope['openPage']>): void {
    let page: PageController | undefined;
    this.options.cover({
      id,
      modal: true,
      fillsScreen: true,
      view: (layer) => {
        page = new PageController({ ...this.options, filledIn: undefined, layer, below: this });
        page.content.show(document);
        this.pause();
        const { content, refresh, loadMore, scope } = page;
        return view({ content, refresh, loadMore, scope: scopeOver(scope, layer, scope.memory) });
      },
      onClose: () => {
        page?.close();
        this.resume();
        onClose?.();
      },
    });
  }

  /** The call takes its place, ahead of `next` if there is one. */
  private enqueue(asked: ActionCall, next?: QueueEntry): QueueEntry {
    const { id, path, measure, queue } = this.options;
    const { loadsPage, isSearch, changeBy } = roles[asked.role];
    const roundTrip = this.timeline.startRoundTrip(changeBy !== undefined, asked.editsBefore, asked.edit);
    for (const edit of asked.callbacks?.edits ?? []) edit.markSent(roundTrip, true);
    const call = { ...asked, page: id, from: path, roundTrip };
    roundTrip.isPageLoad = loadsPage === true;
    if (isSearch) roundTrip.searchedAt = call.edit?.createdAt ?? roundTrip.createdAt;
    // A page loads again with its latest parameters.
    roundTrip.coversSearchesUntil =
      roundTrip.searchedAt ?? ((loadsPage && this.latestLoad?.roundTrip.coversSearchesUntil) || 0);
    const stopClocks = measure(call);
    const entry = queue.add(call, this, next);
    if (entry.isUserChange && !next && !this.content.paused) this.knownUserChanges++;
    if (loadsPage) this.latestLoad = entry;
    if (loadsPage && !next) this.knownUserChanges = queue.userChanges;
    if (call.role === 'order' && !this.isUpToDate)
      this.staleOrderGuards.set(entry, new StaleOrderGuard(this, call.control?.says));
    // It takes its time.
    const timer = setTimeout(() => this.placeholder.put(entry), patience);
    entry.onWaitEnd = () => {
      clearTimeout(timer);
      stopClocks();
    };
    this.refetcher.add(entry);
    return entry;
  }

  async handleAnswer(entry: QueueEntry): Promise<void> {
    const { call, roundTrip, answer } = entry;
    // It never went out.
    if (!answer) return this.placeholder.remove();
    await this.applyAnswer(entry, answer).catch((error) => this.options.report({ type: 'page', error }));
    // Until then the shopper sees the button that they have pressed, and it has done what it can.
    await this.content.drawingOf(roundTrip);
    if (this.isUpToDate && this.scope.states.ownStates.some(({ isInconsistent }) => isInconsistent))
      this.reloadQuietly();
    // Whoever orders again at once has not read yet what has become of the first one.
    const { outcome, message, overlayMessage } = answer;
    if (call.role === 'order' && (outcome !== 'done' || message || overlayMessage)) await delay(reactionTimeMs);
  }

  retry(lost: QueueEntry): void {
    void this.options.queue.send(this.enqueue({ ...lost.call.repeat(), skeleton: '' }, lost));
  }

  refetch(entry: QueueEntry): void {
    const { loadsPage, changeBy } = roles[entry.call.role];
    // Another load may know of it by now.
    const isKnown = entry.unansweredBefore.every(({ latestRetry }) =>
      this.latestLoad?.roundTrip.isUpToDateWith(latestRetry.roundTrip),
    );
    if (loadsPage ? !isKnown : changeBy && entry.answer && changesPage(entry.answer)) this.reloadQuietly();
    else if (!loadsPage) void this.refetcher.refetch([entry]);
  }

  reasonToWait(order: QueueEntry): Obstacle | undefined {
    const loadFirst = () => {
      const load = this.pageWithAddress.enqueue(this.callOf('action:reload_page', 'page'), order);
      void this.options.queue.send(load);
      return load;
    };
    const reading = this.staleOrderGuards.get(order);
    // Nothing loads for a closed page, but the shopper may have seen there that something had changed.
    const obstacle = this.closed ? reading?.verdict : reading?.reasonToWait(loadFirst);
    return obstacle && { ...obstacle, other: this.pageWithAddress.latestLoad?.call };
  }

  /** Does what an answer says. One that comes late never undoes what a newer one has brought. */
  private async applyAnswer(entry: QueueEntry, answer: ActionResult): Promise<void> {
    const { call, roundTrip, needsRetry } = entry;
    const { isIdempotent, changeBy } = roles[call.role];
    const isDone = answer.outcome === 'done';
    // Whoever has to sign in again finds what they had chosen.
    const hasFailed = (answer.offline || !isDone) && !(isIdempotent && endsSession(answer));
    this.timeline.noteAnswer(roundTrip);
    if (entry === this.latestLoad) this.reloadNeeded = isDone ? undefined : (this.reloadNeeded ?? 'quietly');
    this.engine.applyReactions(answer.reactions, roundTrip);
    if (hasFailed && changeBy && !needsRetry) call.edit?.rollBack();
    if (hasFailed) this.engine.applyReactions(call.reactions, roundTrip);
    // That it got lost again is no news.
    const heard = needsRetry && entry.isRetry ? ({ ...call, role: 'notice' } as const) : call;
    if (this.closed) return this.followAfterClosing(answer, heard);
    if (hasFailed) this.content.rollBack(call.partialUpdates, roundTrip);
    this.refetcher.noteAnswer(entry);
    // Nobody knows what it has changed, or the page still shows what was refused.
    const isStillShown = roles[call.role].blocksOrders && !changesPage(answer);
    const isOutdated = entry.isRetry || (!isDone && (isUnsure(answer) || isStillShown));
    if (isOutdated && !needsRetry) this.reloadQuietly();
    if (entry.isReplaced) return this.placeholder.remove();

    const result = this.usablePart(answer, entry);
    this.laterActions.add(result);
    if (result.render && !result.reload) {
      this.show(result.render, result, entry);
      this.placeholder.remove();
    } else {
      this.content.replace(result.partialUpdates, roundTrip);
    }
    this.refetcher.refetchOverwritten(entry);
    const schedule = () => this.closed || this.laterActions.schedule(result.pollings, roundTrip.chain);
    // What they find out may be for states that are not on screen yet.
    const drawing = this.content.drawingOf(roundTrip);
    if (drawing) void drawing.then(schedule);
    else schedule();
    await this.follow(result, heard);
    if (this.closed) return;
    this.placeholder.remove();
    const { page, paused } = this.content;
    if (page || paused || this.pendingCalls.length > 0) return;
    this.emptyAnswers++;
    if (this.laterActions.areWaiting && this.emptyAnswers <= mostEmptyAnswers) return;
    if (!hasFailed && !answer.render)
      this.options.report({ type: 'page', error: new Error('The response has no page. Put one into "render".') });
    // Nothing more is coming for the page.
    this.reloadNeeded = 'quietly';
    this.content.show(this.options.standIn(answer));
    this.placeholder.remove();
  }

  private usablePart(
    given: ActionResult,
    { call: { url, loadMore, isRefetch }, hasNewerSearch }: QueueEntry,
  ): ActionResult {
    const { components, report } = this.options;
    const { render, partialUpdates, outcome } = given;
    const answer =
      (hasNewerSearch || isRefetch) && outcome === 'done' ? { ...emptyResult, render, partialUpdates } : given;
    const isEmpty = render && !loadMore && !showsAnything(render, components);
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
  private followAfterClosing(result: ActionResult, call: ActionCall): Promise<void> {
    // Its pollings end with the page. What says nothing but those says nothing at all.
    if (roles[call.role].changeBy === 'shopper') return this.follow({ ...result, pollings: [] }, call);
    const { message, overlayMessage, invalidateStack } = result;
    const rest = { ...emptyResult, message, overlayMessage, invalidateStack };
    return this.options.follow(rest, { ...call, parameters: {} });
  }

  private async follow(result: ActionResult, call: ActionCall): Promise<void> {
    await this.options.follow(result, call);
    if (result.customAppAlert) this.options.showAlert(result.customAppAlert, this.scope);
  }

  private show(document: JsonMap, answer: ActionResult, { call, roundTrip, unansweredBefore }: QueueEntry): void {
    const { offline, outdated, outcome, cacheKey } = answer;
    if (call.loadMore && !offline) {
      this.content.append(document, roundTrip);
    } else if (this.content.isOlderThan(roundTrip)) {
      // A newer load may have been lost before.
      const isLatest = !this.latestLoad || roundTrip.reflects(this.latestLoad.roundTrip);
      if (offline || outdated || unansweredBefore.length > 0) this.reloadNeeded = 'quietly';
      else if (isLatest) this.reloadNeeded = undefined;
      this.cacheKey = cacheKey;
      if (this.isBehind) this.reloadQuietly();
      // A page that only stands in for a failed one gives way to an older answer too.
      const standsIn = offline || (outcome !== 'done' && !roles[call.role].changeBy);
      this.content.show(document, standsIn ? undefined : roundTrip);
    }
  }
}

/** Something that the page shows, such as a sum. */
function changesPage({ render, partialUpdates, reactions }: ActionResult): boolean {
  return render !== undefined || partialUpdates.length > 0 || reactions.length > 0;
}
