import { parseReal } from '../nodes/convert';
import type { StateObserver } from '../nodes/node';
import type { StateEngine, Variables } from '../state/engine';
import { type ActionCall, actionCall } from './call';
import type { ActionEvent } from './event';
import { InputValues } from './inputValues';
import type { ActionDefinition, NodeReplacement } from './records';

/** What the runner needs of its page. */
export interface ActionPage {
  /** Shows what is wrong in the page's form. When nothing is, its fields add their values to the input values. */
  saveForm(): void;
  replaceNodes(replacements: readonly NodeReplacement[]): void;
  scrollTo(target: ScrollTarget): void;
  send(call: ActionCall): void;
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

type Reactions = Partial<Pick<ActionDefinition, 'mathematicalReactions' | 'logicReactions' | 'reactions'>>;

/** Runs the actions of one page. */
export class ActionRunner {
  readonly inputValues = new InputValues();

  constructor(
    private readonly engine: StateEngine,
    private readonly page: ActionPage,
  ) {}

  /**
   * Everything up to the request happens at once, in this order: calculations, conditions, assignments, partial
   * updates, input values, request. The actions that the conditions and calculations chose follow one by one; the
   * promise ends with the last of them. A fault is reported and never thrown.
   */
  run(action: ActionDefinition, event: ActionEvent): Promise<void> {
    return this.runWith(new Map(), action, event);
  }

  /** Evaluates observers in order, each with the actions that it chooses. A fault ends the row. */
  async runObservers(observers: readonly StateObserver[]): Promise<void> {
    const log = (message: string) => this.page.log?.(message, 'galvor:stateObserver');
    try {
      for (const { pathToListen, logicReactions } of observers) {
        log('----------------- START OF STATEOBSERVER -----------------');
        log(`Triggered by "${pathToListen}"`);
        const variables: Variables = new Map();
        await this.follow(this.evaluate({ logicReactions }, variables), variables, {});
        log('----------------- END OF STATEOBSERVER -----------------');
      }
    } catch (error) {
      this.page.report(error);
    }
  }

  private async runWith(given: Variables, action: ActionDefinition, event: ActionEvent): Promise<void> {
    const variables: Variables = new Map(given);
    if (event.input) variables.set('system:inputResult', event.input);
    let chosen: readonly ActionDefinition[] = [];
    this.page.log?.('----------------- START OF ACTION -----------------', 'galvor:action');
    try {
      chosen = this.evaluate(action, variables);
    } catch (error) {
      this.page.report(error);
    }
    try {
      this.page.replaceNodes(action.partialUpdates ?? []);
      this.inputValues.add({ ...action.parameters, ...event.values, contextId: event.contextId ?? null });
      this.dispatch(action, event);
      this.page.log?.('----------------- END OF ACTION -----------------', 'galvor:action');
    } catch (error) {
      this.page.report(error);
    }
    await this.follow(chosen, variables, event);
  }

  /** Gives the actions that the calculations and conditions choose. */
  private evaluate(action: Reactions, variables: Variables): ActionDefinition[] {
    const chosen: (ActionDefinition | undefined)[] = [];
    for (const calculation of action.mathematicalReactions ?? []) {
      this.engine.calculate(calculation, variables);
      chosen.push(calculation.whenDone);
    }
    for (const condition of action.logicReactions ?? []) {
      const holds = this.engine.evaluateCondition(condition, variables);
      if (holds !== undefined) chosen.push(holds ? condition.whenTrue : condition.whenFalse);
    }
    for (const binding of action.reactions ?? []) this.engine.applyBinding(binding, variables);
    return chosen.filter((next) => next !== undefined);
  }

  private async follow(chosen: readonly ActionDefinition[], variables: Variables, event: ActionEvent): Promise<void> {
    for (const next of chosen) {
      // The event that chose the action is over before the action begins.
      await undefined;
      await this.runWith(variables, next, event);
    }
  }

  private dispatch(action: ActionDefinition, event: ActionEvent): void {
    if (action.type === 'internal') return;
    if (action.type === 'scrollTo') {
      const widgetKey = this.inputValues.get('widgetKey');
      const part = parseReal(this.inputValues.get('scrollExtentPercentage') ?? '');
      if (widgetKey !== undefined) this.page.scrollTo({ widgetKey, scrollExtentPercentage: part });
      return;
    }
    if (action.type === 'search' && (event.values?.searchString ?? '').length < this.shortestSearch()) return;
    this.page.saveForm();
    this.page.send(actionCall(action, this.inputValues, this.engine.states));
  }

  private shortestSearch(): number {
    const given = this.inputValues.get('Galvor:minCharToSearch') ?? this.inputValues.get('minCharToSearch') ?? '';
    return /^-?\d+$/.test(given) ? Number(given) : 3;
  }
}
