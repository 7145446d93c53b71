import { deepEqual } from '../../records/values';
import type { StateObserver } from '../nodes/node';
import type { PageContent } from '../pages/PageContent';
import type { PageForm } from '../pages/pageForm';
import type { StateEngine, Variables } from '../state/stateEngine';
import { Edit, RoundTrip } from '../state/timeline';
import { type ActionCall, createActionCall } from './actionCall';
import type { ActionEvent } from './actionEvent';
import { ScrollParameters, SearchParameters } from './callParameters';
import type { ExplainObstacle } from './queueEntry';
import type { ActionDefinition } from './records';
import { RequestValues } from './requestValues';
import { determineRole, isAppActionUrl, type Origin, roles } from './roles';

/** The parts of a page that `ActionRunner` needs. */
export interface ActionPage {
  readonly form: Pick<PageForm, 'addValuesOrShowErrors' | 'retryAndShowUnloadedFields'>;
  readonly content: Pick<PageContent, 'replaceNodes' | 'scrollTo'>;
  /** Returns the latest call to the same URL that is still being processed. */
  findLatestCallToSameUrl(call: ActionCall): ActionCall | undefined;
  /** Sends a call. The promise resolves when everything that the response asks for is done. */
  send(call: ActionCall): Promise<void>;
  report(error: unknown): void;
  readonly explain?: ExplainObstacle | undefined;
  /** Only defined while the engine's log is on. */
  log?(message: string, name: string): void;
}

/** One run of an action, together with the actions that its conditions choose. */
interface ActionRun {
  readonly event: ActionEvent;
  readonly edit: Edit;
  /** Whether one of the actions has changed something on the page. */
  changedPage: boolean;
  /** Calls that seem to repeat an earlier one, each with the earlier call. */
  readonly repeated: (readonly [call: ActionCall, latest: ActionCall])[];
  /** The app actions that have been started. */
  readonly appActions: Promise<void>[];
}

type ParameterValues = ActionDefinition['parameters'];
type Reactions = Partial<Pick<ActionDefinition, 'mathematicalReactions' | 'logicReactions' | 'reactions'>>;

export class ActionRunner {
  readonly inputValues = new RequestValues();

  constructor(
    private readonly engine: StateEngine,
    private readonly page: ActionPage,
  ) {}

  /**
   * Runs an action, and then the actions that its calculations and conditions have chosen. The promise resolves when
   * all of them have run and all app actions are done, without waiting for the backend. Errors are reported and never
   * thrown.
   */
  async run(action: ActionDefinition, event: ActionEvent): Promise<void> {
    if (event.sendsOnlyOwnValues) return this.sendWithoutPageValues(action, event);
    const order = findOrder(action, event);
    // Nothing is ordered while a field of the form hasn't loaded. The tap then only loads that field.
    if (order && this.page.form.retryAndShowUnloadedFields(event.layer)) {
      this.page.explain?.(order.url ?? '', { rule: 'missingField' });
      return;
    }
    const edit = event.edit ?? new Edit(0, event.cause);
    const run: ActionRun = { event, edit, changedPage: false, repeated: [], appActions: [] };
    await this.runWithVariables(new Map(), action, run);
    this.sendOrExplainRepeatedCalls(run);
    await Promise.all(run.appActions);
  }

  /**
   * Sends calls that looked like accidental repeats, if a later action of the same tap has changed the page. A second
   * tap on "Order" changes nothing, so no second order is sent while the first is being processed. A second tap on "+"
   * changes the amount, so its call is sent.
   */
  private sendOrExplainRepeatedCalls({ repeated, changedPage }: ActionRun): void {
    for (const [call, latest] of repeated) {
      if (changedPage) void this.page.send(call);
      else if (call.role === 'order') this.page.explain?.(call.url, { rule: 'repeatedTap', other: latest });
    }
  }

  /** Runs observers one after the other, each with the actions that it chooses. An error ends the run. */
  readonly runObservers = async (observers: readonly StateObserver[], edit: Edit): Promise<void> => {
    const log = (message: string) => this.page.log?.(message, 'galvor:stateObserver');
    try {
      for (const { pathToListen, logicReactions } of observers) {
        log('----------------- START OF STATEOBSERVER -----------------');
        log(`Triggered by "${pathToListen}"`);
        const variables: Variables = new Map();
        const change: ActionRun = { event: {}, edit, changedPage: true, repeated: [], appActions: [] };
        await this.runChosenActions(
          this.changeStatesAndChooseActions({ logicReactions }, variables, change),
          variables,
          change,
        );
        log('----------------- END OF STATEOBSERVER -----------------');
      }
    } catch (error) {
      this.page.report(error);
    }
  };

  /**
   * Runs an action, and then the actions that it has chosen, each with its own copy of the variables. Everything up to
   * the request of an action happens synchronously: calculations, conditions, state changes, replaced nodes, form
   * values, request.
   */
  private async runWithVariables(givenVariables: Variables, action: ActionDefinition, run: ActionRun): Promise<void> {
    const variables: Variables = new Map(givenVariables);
    if (run.event.input) variables.set('system:inputResult', run.event.input);
    let chosenActions: readonly ActionDefinition[] = [];
    this.page.log?.('----------------- START OF ACTION -----------------', 'galvor:action');
    try {
      chosenActions = this.changeStatesAndChooseActions(action, variables, run);
    } catch (error) {
      this.page.report(error);
    }
    try {
      this.replaceNodesAndSend(action, run);
      this.page.log?.('----------------- END OF ACTION -----------------', 'galvor:action');
    } catch (error) {
      this.page.report(error);
    }
    await this.runChosenActions(chosenActions, variables, run);
  }

  /** Does everything that an action defines besides calculations, conditions and state changes. */
  private replaceNodesAndSend(action: ActionDefinition, run: ActionRun): void {
    const { event, edit } = run;
    if (this.page.content.replaceNodes(action.partialUpdates ?? [], edit)) run.changedPage = true;
    const ownParameters = { ...action.parameters, ...event.values, contextId: event.contextId ?? null };
    this.storeParameters(action, ownParameters, run);
    this.scrollOrSend(action, ownParameters, run);
  }

  /** Stores the parameters of an action for its own request and later ones of the page. */
  private storeParameters(action: ActionDefinition, ownParameters: ParameterValues, { event, edit }: ActionRun): void {
    // An earlier action may have replaced the value of a control, but only for its own request.
    this.inputValues.clearActionValuesOfInputs();
    const isRequest = action.type !== 'scrollTo' && !isAppActionUrl(action.url ?? '');
    if (!isRequest) return;
    this.inputValues.addFromAction(ownParameters, edit);
    if (event.isChoice) this.inputValues.noteUserInput(event.values ?? {});
  }

  /**
   * Runs the calculations, conditions and state changes of an action. Returns the actions that the calculations and
   * conditions have chosen.
   */
  private changeStatesAndChooseActions(action: Reactions, variables: Variables, run: ActionRun): ActionDefinition[] {
    const chosen: (ActionDefinition | undefined)[] = [];
    for (const calculation of action.mathematicalReactions ?? []) {
      this.engine.calculateIntoVariables(calculation, variables);
      chosen.push(calculation.whenDone);
    }
    for (const condition of action.logicReactions ?? []) {
      const result = this.engine.evaluateConditionIntoVariables(condition, variables);
      if (result !== undefined) chosen.push(result ? condition.whenTrue : condition.whenFalse);
    }
    for (const binding of action.reactions ?? []) {
      if (this.engine.applyBinding(binding, variables, run.edit)) run.changedPage = true;
    }
    return chosen.filter((next) => next !== undefined);
  }

  private async runChosenActions(
    chosen: readonly ActionDefinition[],
    variables: Variables,
    run: ActionRun,
  ): Promise<void> {
    for (const next of chosen) {
      // Lets the current event handler finish first.
      await undefined;
      await this.runWithVariables(variables, next, run);
    }
  }

  private scrollOrSend(action: ActionDefinition, ownParameters: ParameterValues, run: ActionRun): void {
    if (action.type === 'internal') return;
    const values = { ...this.inputValues.toRecord(), ...ownParameters };
    if (action.type === 'scrollTo') this.scroll(values);
    else if (action.type !== 'search' || this.isSearchTextLongEnough(values, run.event))
      this.sendUnlessRepeated(action, ownParameters, run);
  }

  private scroll(values: ParameterValues): void {
    const target = ScrollParameters.read(values, this.page.report);
    if (target.widgetKey !== undefined) this.page.content.scrollTo(target);
  }

  private isSearchTextLongEnough(values: ParameterValues, event: ActionEvent): boolean {
    const parameters = SearchParameters.read(values, this.page.report);
    const minLength = parameters['Galvor:minCharToSearch'] ?? parameters.minCharToSearch;
    return (event.values?.searchString ?? '').length >= minLength;
  }

  private sendUnlessRepeated(action: ActionDefinition, ownParameters: ParameterValues, run: ActionRun): void {
    const call = this.saveFormAndCreateCall(action, ownParameters, run);
    // Each change of an input is sent. A map's "Confirm" button also sets a value, but the second tap of a double tap
    // on it isn't sent.
    const isInputChange = roles[call.role].isIdempotent && !run.event.isChoice;
    // Calls in a named queue are always sent, even repeated ones, because the queue can combine them into one request.
    const latest = action.queue || isInputChange ? undefined : this.page.findLatestCallToSameUrl(call);
    if (latest && !run.changedPage && isRepeated(call, latest, run.event)) {
      run.repeated.push([call, latest]);
      return;
    }
    const sent = this.page.send(call);
    if (isAppActionUrl(call.url)) run.appActions.push(sent);
  }

  private saveFormAndCreateCall(
    action: ActionDefinition,
    ownParameters: ParameterValues,
    { event, edit }: ActionRun,
  ): ActionCall {
    const hasFormError = !event.isFromForm && this.page.form.addValuesOrShowErrors(event.input !== undefined);
    const call = createActionCall(action, ownParameters, this.engine.states, determineOrigin(event), this.inputValues);
    // The `index` usually tells which part of the page to load, and isn't sent. In a menu it is the chosen entry, which
    // the backend needs.
    const index = event.values?.index;
    const parameters = typeof index === 'string' ? { ...call.parameters, index } : call.parameters;
    // A placeholder would cover the field that the shopper has to correct, and close the keyboard.
    const skeleton = hasFormError ? '' : call.skeleton;
    const { control, callbacks, retry, layer } = event;
    return { ...call, parameters, skeleton, control, callbacks, retry, layer, edit };
  }

  private async sendWithoutPageValues({ type, url, parameters }: ActionDefinition, event: ActionEvent): Promise<void> {
    const call = createActionCall(
      { type, url },
      { ...parameters, ...event.values },
      this.engine.states,
      determineOrigin(event),
    );
    await this.page.send({ ...call, callbacks: event.callbacks, layer: event.layer });
  }
}

function determineOrigin({ callbacks, isAutomatic, isTyped, input }: ActionEvent): Origin {
  if (callbacks) return 'amount';
  if (isAutomatic) return 'part';
  if (isTyped) return 'typing';
  // Only controls pass an input value, so an event without one is the press of a button.
  return input === undefined ? 'press' : 'choice';
}

/**
 * Returns the action that changes something at the backend when a button is pressed, or undefined if there is none.
 * Actions that run only under a condition count, too.
 */
function findOrder(action: ActionDefinition, event: ActionEvent): ActionDefinition | undefined {
  if (event.isFromForm || event.isChoice) return undefined;
  if (determineRole(action, { ...action.parameters, ...event.values }, determineOrigin(event)) === 'order')
    return action;
  const { mathematicalReactions = [], logicReactions = [] } = action;
  const followUpActions = [
    ...mathematicalReactions.map(({ whenDone }) => whenDone),
    ...logicReactions.flatMap(({ whenTrue, whenFalse }) => [whenTrue, whenFalse]),
  ];
  return followUpActions.map((next) => next && findOrder(next, event)).find(Boolean);
}

/**
 * Whether a tap only repeats the latest call. It doesn't if the shopper has changed something in between. Changes by
 * the backend don't count.
 */
function isRepeated(call: ActionCall, latest: ActionCall, event: ActionEvent): boolean {
  // The shopper has typed or chosen something again, so the value is sent even if it is the same as before.
  if (event.edit && event.edit !== latest.edit) return false;
  if (deepEqual(latest.parameters, call.parameters)) return true;
  const isSameButton =
    deepEqual(latest.ownParameters, call.ownParameters) || (call.role === 'order' && hasNewNode(event, latest));
  return isSameButton && !hasNewUserInput(call, latest);
}

/** Whether the shopper has changed any of the sent values since the previous call (`latest`). */
function hasNewUserInput(call: ActionCall, latest: ActionCall): boolean {
  // Only the values that the new call has are compared. If the page was opened again since the first tap, the new call
  // lacks some values of the earlier one.
  const hasNewValue = Object.entries(call.userInput).some(([name, value]) => latest.userInput[name] !== value);
  const { createdAt = 0 } = latest.edit ?? {};
  const hasNewEdit = call.editsBefore.some((edit) => edit.createdAt > createdAt);
  return hasNewValue || (hasNewEdit && !deepEqual(latest.sentStates, call.sentStates));
}

/**
 * Whether a response has replaced the button's node since the earlier tap, for example to show a new total. The shopper
 * still sees the same button, so a double tap must not order twice. Components that send values don't count as buttons.
 */
function hasNewNode({ control, cause, values }: ActionEvent, earlier: ActionCall): boolean {
  if (!control || control !== earlier.control || values) return false;
  return cause instanceof RoundTrip && control.changedAt > (earlier.edit?.createdAt ?? 0);
}
