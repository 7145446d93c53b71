import { after, glance } from '../../platform/timeLimits';
import type { JsonMap } from '../../records/kinds';
import { equal } from '../../records/values';
import { type ActionCall, actionCall, itemCall } from '../actions/call';
import { LaterActions, type Occasion } from '../actions/laterActions';
import type { ActionQueues } from '../actions/queue';
import { type ActionItem, type ActionResult, emptyResult, endsSession, isUnsure } from '../actions/response';
import { type Origin, roles } from '../actions/roles';
import { ActionRunner } from '../actions/runner';
import type { Caller, Obstacle, Turn } from '../actions/turn';
import { UnsentChanges } from '../actions/unsentChanges';
import { type FilledIn, readFilledIn, type WrittenForm } from '../nodes/filledIn';
import { Memory } from '../nodes/memory';
import { type NodeScope, scopeOver } from '../nodes/scope';
import { StateEngine } from '../state/engine';
import { ObserverRuns, observe } from '../state/observers';
import { type Deed, Timeline } from '../state/timeline';
import { PageForm } from './form';
import { onItsWay } from './keepFilledIn';
import { Looks } from './looks';
import { PageContent } from './PageContent';
import { Placeholder, type PlaceholderOptions } from './placeholder';
import { Reading } from './reading';
import { showsAnything } from './scaffold';

export interface PageOptions extends PlaceholderOptions, Pick<NodeScope, 'states' | 'templates' | 'cover' | 'ground'> {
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
  readonly queues: ActionQueues;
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
  private readonly unsentChanges: UnsentChanges;
  private readonly placeholder: Placeholder;
  private readonly laterActions: LaterActions;
  private readonly engine: StateEngine;
  private closed = false;
  /** How it is to load again before it shows things as they are: when the shopper is back, or the network. */
  private loads: Loading | undefined;
  /** The latest call that brings all of the page. */
  private latestLoad: Turn | undefined;
  private readonly readings = new WeakMap<Turn, Reading>();
  /** How many changes the shopper had made when it last loaded, and has made here since. */
  private changes = 0;
  private readonly looks: Looks;
  private emptyAnswers = 0;
  private cacheKey: string | undefined;
  /** What the shopper had set when the page was closed, and the shop has not answered by then. */
  private leftOpen: FilledIn | undefined;

  constructor(private readonly options: PageOptions) {
    const { components, templates, cover, ground, report, log } = options;
    const { timeline } = this;
    this.unsentChanges = new UnsentChanges(options.queues);
    const before = options.filledIn ? readFilledIn(options.filledIn) : this.openBefore();
    const states = options.states.forPage(timeline, before?.entries);
    const reportFault = (error: unknown) => report({ type: 'page', error });
    const form = new PageForm();
    const content = new PageContent({ ...options, timeline }, (isSame, wasRemembered) => {
      if (isSame) runner.inputValues.beginAgain();
      else runner.inputValues.clear();
      if (wasRemembered) states.outdate();
    });
    this.engine = new StateEngine(states, reportFault);
    const runner = new ActionRunner(this.engine, {
      form,
      content,
      latest: (call) => {
        // What an earlier page has asked for comes too late for this one, but an order stays an order.
        const isPage = (page?: Caller) => page === this || (call.role === 'order' && this.isLike(page));
        const latest = options.queues.latest(call, isPage);
        if (!latest?.tap || !(roles[latest.role].tells || content.wasThere(latest.tap))) return undefined;
        // On a page or in a tray that was opened anew the button is another one, by the name that the shop gives it.
        const isAnew = latest.page !== options.id || latest.ground !== call.ground;
        const isSame = isAnew && call.control?.key !== undefined && call.control.key === latest.control?.key;
        return isSame ? { ...latest, control: call.control } : latest;
      },
      send: async (call) => {
        // Nobody sees any more what is only looked for on a page that closes.
        if (call.role === 'look' && this.unsentChanges.isLeft && !content.paused) return;
        // What a remembered page wants may be outdated.
        if (content.isRemembered) await content.arrival();
        const wait = call.tap?.chain.wait;
        if (wait) await after(wait);
        await this.run(call);
      },
      report: reportFault,
      explain: options.queues.explain,
      log,
    });
    // Requests take them along, also from a tray that has not been opened yet.
    for (const { sent = {}, deed } of before.inputs)
      runner.inputValues.save({ isShown: false, deed, sent: () => (deed.isRefused ? {} : sent) });
    this.content = content;
    this.looks = new Looks(content, runner.inputValues, (call) => this.closed || void this.run(call));
    this.placeholder = new Placeholder(content, () => this.open, options);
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
      unsentChanges: this.unsentChanges,
      run: (action, event) => {
        const run = () => runner.run(action, event);
        // What is sent may change the page's state. Components have to see that before this changes it back.
        const sent = this.unsentChanges.sendAll(event.control) ? Promise.resolve() : undefined;
        // An order right after "+" takes along the sum that observers calculate. The amount itself goes out ahead of it.
        const calculated = event.telling ? undefined : observerRuns.finish();
        const ready = calculated ?? sent;
        return ready ? ready.then(run) : run();
      },
      observe: (state, observers) =>
        observe({ state, observers, page: content, runs: observerRuns, run: runner.runObservers, report: reportFault }),
      cover,
      ground,
      adopt: (body) => content.adopt(body),
      openPage: (...page) => this.openPage(...page),
      report,
    };
  }

  get top(): number | undefined {
    return this.options.top;
  }

  /** The page that loads for this one: a part that has opened by itself has no address. */
  private get whole(): PageController {
    return this.options.below?.whole ?? this;
  }

  /** It shows things as they are, as far as anybody knows. */
  get isUpToDate(): boolean {
    return this.whole.loads === undefined;
  }

  /** All of it is on its way, or not drawn yet. */
  get isLoading(): boolean {
    const { latestLoad } = this.whole;
    return latestLoad?.isUnsent === false && !latestLoad.isDone;
  }

  /** Nothing is on its way, and nothing set that only the page knows. */
  get isAtRest(): boolean {
    return !this.options.queues.areBusy && this.scope.inputValues.deeds.length === 0;
  }

  /** What it waits for. */
  private get open(): readonly Turn[] {
    return this.options.queues.openOn(this);
  }

  start(): void {
    const { path, parameters, remembered } = this.options;
    if (remembered) this.content.remember(remembered);
    void this.run({ ...this.callOf('action:load_page'), parameters: { ...parameters, path } });
  }

  /** What it shows is not what it should, and is to be loaded again when the shopper or the network is back. */
  outdate(how: Loading): void {
    const { whole } = this;
    if (whole.loads !== 'visibly') whole.loads = how;
  }

  /** Loads the page again, now or when the shopper is back. */
  reload(how: Loading = 'visibly'): void {
    this.outdate(how);
    // One that has not gone out yet will bring what there is by then.
    if (this.content.paused || this.closed || this.latestLoad?.isUnsent) return;
    this.unsentChanges.sendAll();
    void this.run(this.callOf('action:reload_page', how === 'visibly' ? 'press' : 'page'));
  }

  /** Sends a call. It ends when all is done that its answer asks for. */
  async run(asked: ActionCall): Promise<void> {
    const { whole } = this;
    if (whole !== this && roles[asked.role].bringsPage) return whole.run(asked);
    if (asked.url !== '') await this.options.queues.send(this.begin(asked));
  }

  /** The shopper has pulled the page down. */
  readonly refresh = (): void => {
    const action = this.content.page?.pullToRefreshAction;
    if (action) this.scope.run(action, {});
  };

  /** The end of the page has come into view. It ends with the answer; true when the same part will be asked for again. */
  readonly loadMore = async (askAgain: () => void): Promise<boolean> => {
    const { page } = this.content;
    const isComing = this.open.some(({ call, question }) => call.loadMore && this.content.wasThere(question));
    if (!page || isComing) return true;
    const action = { type: 'get', url: page.updatePageUrl } as const;
    const asked = actionCall(action, { loadMore: 'true' }, this.scope.states, 'page');
    const turn = this.begin({ ...asked, askAgain });
    await this.options.queues.send(turn);
    return this.looks.isMissing(turn);
  };

  /** The network may be back. */
  retryParts(): void {
    this.looks.retry();
  }

  /** The app goes away or comes back, or the shopper leaves the page. */
  signal(moment: Occasion): void {
    // The phone may end the app at any time now, and who is back asks how things are with what they had set.
    if (moment === 'onAppPaused') this.unsentChanges.leaving.notify();
    if (moment === 'onAppPaused' || moment === 'onAppResumed') this.unsentChanges.sendAll();
    // What brings the page up to date, and gets lost itself, is made up for by loading all of it.
    const isBack = moment === 'onAppResumed' || moment === 'onPageResumed';
    const askAgain = isBack ? this.loadAgain : undefined;
    for (const item of this.laterActions.at(moment))
      void this.run({ ...itemCall(item, this.scope.states, 'page'), askAgain });
  }

  /** Another page covers this one. */
  pause(): void {
    if (this.content.paused || this.closed) return;
    this.content.pause(true);
    this.unsentChanges.leave();
    this.signal('onPagePaused');
  }

  resume(): void {
    if (!this.content.paused || this.closed) return;
    const { latestLoad } = this;
    if (this.isBehind) this.outdate('quietly');
    this.content.pause(false);
    this.unsentChanges.comeBack();
    if (this.cacheKey) this.options.seeAgain?.(this.cacheKey);
    this.placeholder.remove();
    if (this.content.page) this.signal('onPageResumed');
    else if (this.open.length === 0) this.start();
    if (this.loads && this.content.page && this.latestLoad === latestLoad) this.reload(this.loads);
  }

  close(): void {
    if (this.closed) return;
    this.leave();
    this.signal('onPageClosed');
    this.closed = true;
    for (const turn of this.open) turn.stopWaiting();
    this.laterActions.stop();
    this.placeholder.stop();
  }

  /** The shopper goes for good. A page that has not come passes on what the one before it has left. */
  leave(): void {
    this.unsentChanges.leave();
    this.leftOpen = this.content.page ? onItsWay(this.scope) : this.scope.memory.before;
  }

  /** Who opens a page again while a choice is on its way sees that, and orders it. */
  private openBefore(): FilledIn {
    const { queues, below } = this.options;
    const page = below ? undefined : queues.unsettled.map(({ caller }) => caller).findLast(this.isLike);
    const isOpen = ({ deed }: { readonly deed: Deed }) => deed.isOpen;
    const { inputs = [], entries = [] } = page?.leftOpen ?? {};
    const left = { inputs: inputs.filter(isOpen), entries: entries.filter(isOpen) };
    // From now on it is this page that holds them.
    for (const { deed } of [...left.inputs, ...left.entries]) deed.settings.clear();
    return left;
  }

  /** It is this page, maybe before it was opened anew. */
  private readonly isLike = (page: unknown): page is PageController => {
    const { path, parameters } = this.options;
    return page instanceof PageController && equal([page.options.path, page.options.parameters], [path, parameters]);
  };

  private readonly loadAgain = () => this.reload('quietly');

  /** What the shopper has changed elsewhere may show here, too. A list that has grown would begin again from its top. */
  private get isBehind(): boolean {
    return this.changes < this.options.queues.changes && !this.content.hasGrown;
  }

  private callOf(url: string, origin?: Origin): ActionCall {
    return actionCall({ type: 'navigation', url }, {}, this.scope.states, origin);
  }

  /** Without an answer nothing would ask for the next one, and an order would stand still on the screen. */
  private poll(action: ActionItem): void {
    const call = itemCall(action, this.scope.states, 'page');
    void this.run({ ...call, askAgain: roles[call.role].tells ? undefined : () => this.poll(action) });
  }

  private openPage(...[document, { id, view, onClose }]: Parameters<NodeScope['openPage']>): void {
    let page: PageController | undefined;
    this.options.cover({
      id,
      modal: true,
      fillsScreen: true,
      view: (ground) => {
        page = new PageController({ ...this.options, filledIn: undefined, ground, below: this });
        page.content.show(document);
        this.pause();
        const { content, refresh, loadMore, scope } = page;
        return view({ content, refresh, loadMore, scope: scopeOver(scope, ground, scope.memory) });
      },
      onClose: () => {
        page?.close();
        this.resume();
        onClose?.();
      },
    });
  }

  /** The call takes its place, ahead of `next` if there is one. */
  private begin(asked: ActionCall, next?: Turn): Turn {
    const { id, path, measure, queues } = this.options;
    const { bringsPage, looks, tells } = roles[asked.role];
    const question = this.timeline.ask(tells !== undefined, asked.deeds, asked.tap);
    for (const deed of asked.telling?.deeds ?? []) deed.tell(question, true);
    const call = { ...asked, page: id, from: path, question };
    question.comesAgain = bringsPage === true;
    if (looks) question.lookedAt = call.tap?.at ?? question.at;
    // A page loads again with its latest parameters.
    question.decidesUntil = question.lookedAt ?? ((bringsPage && this.latestLoad?.question.decidesUntil) || 0);
    const stopClocks = measure(call);
    const turn = queues.enter(call, this, next);
    if (turn.isChange && !next && !this.content.paused) this.changes++;
    if (bringsPage) this.latestLoad = turn;
    if (bringsPage && !next) this.changes = queues.changes;
    if (call.role === 'order' && !this.isUpToDate) this.readings.set(turn, new Reading(this, call.control?.says));
    // It takes its time.
    const timer = setTimeout(() => this.placeholder.put(turn), patience);
    turn.whenOver = () => {
      clearTimeout(timer);
      stopClocks();
    };
    this.looks.add(turn);
    return turn;
  }

  async take(turn: Turn): Promise<void> {
    const { call, question, answer } = turn;
    // It never went out.
    if (!answer) return this.placeholder.remove();
    await this.answer(turn, answer).catch((error) => this.options.report({ type: 'page', error }));
    // Until then the shopper sees the button that they have pressed, and it has done what it can.
    await this.content.drawingOf(question);
    if (this.isUpToDate && this.scope.states.ownStates.some(({ isMixed }) => isMixed)) this.loadAgain();
    // Whoever orders again at once has not read yet what has become of the first one.
    const { outcome, message, overlayMessage } = answer;
    if (call.role === 'order' && (outcome !== 'done' || message || overlayMessage)) await after(glance);
  }

  tellAgain(lost: Turn): void {
    void this.options.queues.send(this.begin({ ...lost.call.again(), skeleton: '' }, lost));
  }

  lookAgain(turn: Turn): void {
    const { bringsPage, tells } = roles[turn.call.role];
    // Another load may know of it by now.
    const isKnown = turn.lacks.every(({ last }) => this.latestLoad?.question.hasHeardOf(last.question));
    if (bringsPage ? !isKnown : tells && turn.answer && bringsAnything(turn.answer)) this.loadAgain();
    else if (!bringsPage) void this.looks.again([turn]);
  }

  holdBack(order: Turn): Obstacle | undefined {
    const loadFirst = () => {
      const load = this.whole.begin(this.callOf('action:reload_page', 'page'), order);
      void this.options.queues.send(load);
      return load;
    };
    const reading = this.readings.get(order);
    // Nothing loads for a closed page, but the shopper may have seen there that something had changed.
    const obstacle = this.closed ? reading?.verdict : reading?.holdBack(loadFirst);
    return obstacle && { ...obstacle, other: this.whole.latestLoad?.call };
  }

  /** Does what an answer says. One that comes late never undoes what a newer one has brought. */
  private async answer(turn: Turn, answer: ActionResult): Promise<void> {
    const { call, question, isLost } = turn;
    const { sets, tells } = roles[call.role];
    const isDone = answer.outcome === 'done';
    // Whoever has to sign in again finds what they had chosen.
    const hasFailed = (answer.offline || !isDone) && !(sets && endsSession(answer));
    this.timeline.answer(question);
    if (turn === this.latestLoad) this.loads = isDone ? undefined : (this.loads ?? 'quietly');
    this.engine.applyReactions(answer.reactions, question);
    if (hasFailed && tells && !isLost) call.tap?.takeBack();
    if (hasFailed) this.engine.applyReactions(call.reactions, question);
    // That it got lost again is no news.
    const heard = isLost && turn.isToldAgain ? ({ ...call, role: 'notice' } as const) : call;
    if (this.closed) return this.followAfterwards(answer, heard);
    if (hasFailed) this.content.takeBack(call.partialUpdates, question);
    this.looks.answer(turn);
    // Nobody knows what it has changed, or the page still shows what was refused.
    const isStillShown = roles[call.role].isNeeded && !bringsAnything(answer);
    const isOutdated = turn.isToldAgain || (!isDone && (isUnsure(answer) || isStillShown));
    if (isOutdated && !isLost) this.loadAgain();
    if (turn.isReplaced) return this.placeholder.remove();

    const result = this.whatCounts(answer, turn);
    this.laterActions.add(result);
    if (result.render && !result.reload) {
      this.show(result.render, result, turn);
      this.placeholder.remove();
    } else {
      this.content.replace(result.partialUpdates, question);
    }
    this.looks.check(turn);
    const schedule = () => this.closed || this.laterActions.schedule(result.pollings, question.chain);
    // What they find out may be for states that are not on screen yet.
    const drawing = this.content.drawingOf(question);
    if (drawing) void drawing.then(schedule);
    else schedule();
    await this.follow(result, heard);
    if (this.closed) return;
    this.placeholder.remove();
    const { page, paused } = this.content;
    if (page || paused || this.open.length > 0) return;
    this.emptyAnswers++;
    if (this.laterActions.areWaiting && this.emptyAnswers <= mostEmptyAnswers) return;
    if (!hasFailed && !answer.render)
      this.options.report({ type: 'page', error: new Error('The response has no page. Put one into "render".') });
    // Nothing more is coming for the page.
    this.loads = 'quietly';
    this.content.show(this.options.standIn(answer));
    this.placeholder.remove();
  }

  private whatCounts(given: ActionResult, { call: { url, loadMore, isRepeated }, isPassed }: Turn): ActionResult {
    const { components, report } = this.options;
    const { render, partialUpdates, outcome } = given;
    const answer = (isPassed || isRepeated) && outcome === 'done' ? { ...emptyResult, render, partialUpdates } : given;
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
  private followAfterwards(result: ActionResult, call: ActionCall): Promise<void> {
    // Its pollings end with the page. What says nothing but those says nothing at all.
    if (roles[call.role].tells === 'shopper') return this.follow({ ...result, pollings: [] }, call);
    const { message, overlayMessage, invalidateStack } = result;
    const rest = { ...emptyResult, message, overlayMessage, invalidateStack };
    return this.options.follow(rest, { ...call, parameters: {} });
  }

  private async follow(result: ActionResult, call: ActionCall): Promise<void> {
    await this.options.follow(result, call);
    if (result.customAppAlert) this.options.showAlert(result.customAppAlert, this.scope);
  }

  private show(document: JsonMap, answer: ActionResult, { call, question, lacks }: Turn): void {
    const { offline, outdated, outcome, cacheKey } = answer;
    if (call.loadMore && !offline) {
      this.content.append(document, question);
    } else if (this.content.isOlderThan(question)) {
      // A newer load may have been lost before.
      const isLatest = !this.latestLoad || question.knows(this.latestLoad.question);
      if (offline || outdated || lacks.length > 0) this.loads = 'quietly';
      else if (isLatest) this.loads = undefined;
      this.cacheKey = cacheKey;
      if (this.isBehind) this.loadAgain();
      // A page that only stands in for a failed one gives way to an older answer too.
      const standsIn = offline || (outcome !== 'done' && !roles[call.role].tells);
      this.content.show(document, standsIn ? undefined : question);
    }
  }
}

/** Something that the page shows, such as a sum. */
function bringsAnything({ render, partialUpdates, reactions }: ActionResult): boolean {
  return render !== undefined || partialUpdates.length > 0 || reactions.length > 0;
}
