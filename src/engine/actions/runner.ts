import { equal } from '../../records/values';
import type { StateObserver } from '../nodes/node';
import type { StateEngine, Variables } from '../state/engine';
import { Deed } from '../state/timeline';
import { type ActionCall, actionCall, isInternal } from './call';
import { readGiven, ScrollParameters, SearchParameters } from './callParameters';
import type { ActionEvent } from './event';
import { InputValues } from './inputValues';
import type { ActionDefinition, NodeReplacement } from './records';

/** What the runner needs of its page. */
export interface ActionPage {
  /**
   * Its fields add their values to the input values when nothing is wrong in any of them. True when the shopper is to
   * look at one.
   */
  saveForm(): boolean;
  /** False when that changes nothing. */
  replaceNodes(replacements: readonly NodeReplacement[], by: Deed): boolean;
  scrollTo(target: ScrollTarget): void;
  /** It ends when all is done that the answer asks for. */
  send(call: ActionCall): Promise<void>;
  report(error: unknown): void;
  /** There only while the engine's log is on. */
  log?(message: string, name: string): void;
}

export interface ScrollTarget {
  /** How far down the page, from 0 to 1. */
  readonly scrollExtentPercentage: number | undefined;
  /** The scroll key of the node to bring into view. */
  readonly widgetKey: string;
}

/** What the shopper does, or whatever else sets actions off. */
interface Tap {
  readonly event: ActionEvent;
  readonly deed: Deed;
  /** One of its actions has changed something on the page. */
  changedPage: boolean;
  /** What it would send although the same is already on its way. */
  readonly repeated: Sending[];
}

interface Sending {
  readonly call: ActionCall;
  /** What the action itself asks for. The call carries it with all that the page has gathered. */
  readonly own: object;
}

type Reactions = Partial<Pick<ActionDefinition, 'mathematicalReactions' | 'logicReactions' | 'reactions'>>;

/** Runs the actions of one page. */
export class ActionRunner {
  readonly inputValues = new InputValues();
  private onTheirWay: readonly Sending[] = [];

  constructor(
    private readonly engine: StateEngine,
    private readonly page: ActionPage,
  ) {}

  /**
   * Everything up to the request happens at once, in this order: calculations, conditions, assignments, partial
   * updates, input values, request. The actions that the conditions and calculations chose follow one by one; the
   * promise ends with the last of them. A fault is reported and never thrown.
   *
   * Each tap that counts something up is sent, but a second tap on "Order" is not: while the same call is on its way,
   * another one goes out only when its tap has changed something on the page.
   */
  async run(action: ActionDefinition, event: ActionEvent): Promise<void> {
    if (event.isAlone) return this.sendAlone(action, event);
    const tap: Tap = { event, deed: new Deed(), changedPage: false, repeated: [] };
    await this.runWith(new Map(), action, tap);
    if (tap.changedPage) for (const sending of tap.repeated) void this.send(sending);
  }

  /** Evaluates observers in order, each with the actions that it chooses. A fault ends the row. */
  async runObservers(observers: readonly StateObserver[]): Promise<void> {
    const log = (message: string) => this.page.log?.(message, 'galvor:stateObserver');
    try {
      for (const { pathToListen, logicReactions } of observers) {
        log('----------------- START OF STATEOBSERVER -----------------');
        log(`Triggered by "${pathToListen}"`);
        const variables: Variables = new Map();
        const change: Tap = { event: {}, deed: new Deed(), changedPage: true, repeated: [] };
        await this.follow(this.evaluate({ logicReactions }, variables, change), variables, change);
        log('----------------- END OF STATEOBSERVER -----------------');
      }
    } catch (error) {
      this.page.report(error);
    }
  }

  private async runWith(given: Variables, action: ActionDefinition, tap: Tap): Promise<void> {
    const { event } = tap;
    const variables: Variables = new Map(given);
    if (event.input) variables.set('system:inputResult', event.input);
    let chosen: readonly ActionDefinition[] = [];
    this.page.log?.('----------------- START OF ACTION -----------------', 'galvor:action');
    try {
      chosen = this.evaluate(action, variables, tap);
    } catch (error) {
      this.page.report(error);
    }
    try {
      if (this.page.replaceNodes(action.partialUpdates ?? [], tap.deed)) tap.changedPage = true;
      const own = { ...action.parameters, ...event.values, contextId: event.contextId ?? null };
      this.inputValues.begin();
      // What the app does itself leaves nothing behind.
      if (action.type !== 'scrollTo' && !isInternal(action.url ?? '')) this.inputValues.add(own);
      this.dispatch(action, own, tap);
      this.page.log?.('----------------- END OF ACTION -----------------', 'galvor:action');
    } catch (error) {
      this.page.report(error);
    }
    await this.follow(chosen, variables, tap);
  }

  /** Gives the actions that the calculations and conditions choose. */
  private evaluate(action: Reactions, variables: Variables, tap: Tap): ActionDefinition[] {
    const chosen: (ActionDefinition | undefined)[] = [];
    for (const calculation of action.mathematicalReactions ?? []) {
      this.engine.calculate(calculation, variables);
      chosen.push(calculation.whenDone);
    }
    for (const condition of action.logicReactions ?? []) {
      const holds = this.engine.evaluateCondition(condition, variables);
      if (holds !== undefined) chosen.push(holds ? condition.whenTrue : condition.whenFalse);
    }
    for (const binding of action.reactions ?? []) {
      if (this.engine.applyBinding(binding, variables, tap.deed)) tap.changedPage = true;
    }
    return chosen.filter((next) => next !== undefined);
  }

  private async follow(chosen: readonly ActionDefinition[], variables: Variables, tap: Tap): Promise<void> {
    for (const next of chosen) {
      // The event that chose the action is over before the action begins.
      await undefined;
      await this.runWith(variables, next, tap);
    }
  }

  private dispatch(action: ActionDefinition, own: ActionDefinition['parameters'], tap: Tap): void {
    if (action.type === 'internal') return;
    const values = { ...this.inputValues.toRecord(), ...own };
    if (action.type === 'scrollTo') {
      const { widgetKey, scrollExtentPercentage } = readGiven(ScrollParameters, values);
      if (widgetKey !== undefined) this.page.scrollTo({ widgetKey, scrollExtentPercentage });
      return;
    }
    if (action.type === 'search') {
      const { 'Galvor:minCharToSearch': least, minCharToSearch } = readGiven(SearchParameters, values);
      if ((tap.event.values?.searchString ?? '').length < (least ?? minCharToSearch)) return;
    }
    const { onCall, isFromForm, values: { index } = {} } = tap.event;
    const isMending = !isFromForm && this.page.saveForm();
    const call = actionCall(action, own, this.engine.states, this.inputValues);
    // It steers the call, but the entry of a menu that was chosen is also what the backend asks about.
    const parameters = typeof index === 'string' ? { ...call.parameters, index } : call.parameters;
    // A placeholder would cover the field that is to be mended, and put the keyboard away.
    const skeleton = isMending ? '' : call.skeleton;
    const sending = { call: { ...call, parameters, skeleton, onCall, tap: tap.deed }, own };
    // Whatever waits in a queue is sent in any case, and so is what the shopper has set.
    const isRepeated = !action.queue && !onCall && this.onTheirWay.some((other) => isSame(sending, other));
    if (isRepeated && !tap.changedPage) tap.repeated.push(sending);
    else void this.send(sending);
  }

  private async sendAlone({ type, url, parameters }: ActionDefinition, event: ActionEvent): Promise<void> {
    const call = actionCall({ type, url }, { ...parameters, ...event.values }, this.engine.states);
    await this.page.send({ ...call, onCall: event.onCall });
  }

  private async send(sending: Sending): Promise<void> {
    this.onTheirWay = [...this.onTheirWay, sending];
    await this.page.send(sending.call);
    this.onTheirWay = this.onTheirWay.filter((other) => other !== sending);
  }
}

function isSame(one: Sending, other: Sending): boolean {
  return one.call.type === other.call.type && one.call.url === other.call.url && equal(one.own, other.own);
}
