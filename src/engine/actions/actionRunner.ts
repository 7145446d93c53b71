import { deepEqual } from '../../records/values';
import type { StateObserver } from '../nodes/node';
import type { PageContent } from '../pages/PageContent';
import type { PageForm } from '../pages/pageForm';
import { runOrReport } from '../state/runOrReport';
import type { StateEngine, Variables } from '../state/stateEngine';
import { Edit, RoundTrip } from '../state/timeline';
import { type ActionCall, createCallAndExtendLaterRequests } from './actionCall';
import type { ActionEvent } from './actionEvent';
import { ScrollParameters, SearchParameters } from './callParameters';
import type { ExplainObstacle } from './queueEntry';
import type { ActionDefinition, ExpressionBinding, LogicReaction } from './records';
import { RequestValues } from './requestValues';
import { determineRole, isAppActionUrl, type Origin, roles } from './roles';

/** The parts of a page that `ActionRunner` needs. */
export interface ActionPage {
  readonly form: Pick<
    PageForm,
    'submit' | 'addValuesUnlessBlocked' | 'hasFieldsWithUnloadedCode' | 'revealUnloadedFieldAndRetryLoading'
  >;
  readonly content: Pick<PageContent, 'replaceNodes' | 'scrollTo'>;
  /** Returns the latest unfinished call to the same URL as `call`. */
  findLatestCallToSameUrl(call: ActionCall): ActionCall | undefined;
  /** Sends a call. The promise resolves when all effects of the response are finished, such as page updates. */
  send(call: ActionCall): Promise<void>;
  report(error: unknown): void;
  readonly explain?: ExplainObstacle | undefined;
  /** Writes to the engine's log. Only defined while this log is on. */
  log?(message: string, name: string): void;
}

type ParameterValues = ActionDefinition['parameters'];

/** Runs the actions of a page. */
export class ActionRunner {
  readonly inputValues = new RequestValues();

  constructor(
    private readonly engine: StateEngine,
    private readonly page: ActionPage,
  ) {}

  /**
   * Runs an action and its follow-up actions. The promise resolves when all work on the phone is done. If
   * `event.sendsOnlyOwnValues` is set, the promise also waits for the response of the backend. Errors are reported,
   * never thrown.
   */
  async run(action: ActionDefinition, event: ActionEvent): Promise<void> {
    // Some buttons send only their own values (for example, a list of products) and not the form. Their actions can run
    // even if the code of a form field is missing.
    if (event.sendsOnlyOwnValues) return this.sendWithoutPageValues(action, event);
    // An order needs the values of all form fields, so don't send it until the components of all fields have loaded.
    const blockedOrder = this.page.form.hasFieldsWithUnloadedCode ? findOrderingAction(action, event) : undefined;
    if (blockedOrder) return this.showFieldThatBlocksOrder(blockedOrder, event);
    await this.createRun(event, event.edit ?? new Edit(event.cause)).runAndWaitForAppActions(action);
  }

  /**
   * Scrolls to the form field whose component hasn't been loaded, and tries to load the component again. Also tells
   * developers in the console why the order wasn't sent.
   */
  private showFieldThatBlocksOrder(order: ActionDefinition, { layer }: ActionEvent): void {
    this.page.form.revealUnloadedFieldAndRetryLoading(layer);
    this.page.explain?.(order.url ?? '', { rule: 'missingField' });
  }

  /**
   * Sends the action's own parameters and the values of the event, without the values of other controls on the page.
   */
  private async sendWithoutPageValues({ type, url, parameters }: ActionDefinition, event: ActionEvent): Promise<void> {
    const ownParameters = { ...parameters, ...event.values };
    const call = createCallAndExtendLaterRequests(
      { type, url },
      ownParameters,
      this.engine.states,
      determineOrigin(event),
    );
    await this.page.send({ ...call, callbacks: event.callbacks, layer: event.layer });
  }

  private createRun(event: ActionEvent, edit: Edit): ActionRun {
    return new ActionRun(this.engine, this.page, this.inputValues, event, edit);
  }

  /**
   * Runs observers of the page's state one after the other. The conditions of each observer decide which of its actions
   * run. After an error, the remaining observers don't run.
   */
  readonly runObservers = async (observers: readonly StateObserver[], edit: Edit): Promise<void> => {
    const log = (message: string) => this.page.log?.(message, 'galvor:stateObserver');
    try {
      for (const { pathToListen, logicReactions } of observers) {
        log('----------------- START OF STATEOBSERVER -----------------');
        log(`Triggered by "${pathToListen}"`);
        await this.createRun({}, edit).runActionsChosenByConditions(logicReactions);
        log('----------------- END OF STATEOBSERVER -----------------');
      }
    } catch (error) {
      this.page.report(error);
    }
  };
}

/** A single run of an action or observer, including the follow-up actions that its conditions choose. */
class ActionRun {
  /** Whether one of the actions has changed something on the page. */
  private hasChangedPage = false;
  /**
   * Calls that are held back because they look like accidental repeats, such as the second call of a double tap. Each
   * is stored with the earlier call that it seems to repeat. The held-back calls are only sent if an action of the same
   * run changes the page.
   */
  private readonly possibleRepeats: { readonly call: ActionCall; readonly earlier: ActionCall }[] = [];
  /** The actions of this run that the app performs without the backend, such as sharing a text. */
  private readonly appActions: Promise<void>[] = [];

  constructor(
    private readonly engine: StateEngine,
    private readonly page: ActionPage,
    private readonly inputValues: RequestValues,
    private readonly event: ActionEvent,
    private readonly edit: Edit,
  ) {}

  /**
   * Runs an action and its follow-up actions. Waits for actions that the app runs itself, such as sharing a text, but
   * not for requests to the backend.
   */
  async runAndWaitForAppActions(action: ActionDefinition): Promise<void> {
    await this.runWithFollowUps(action, new Map());
    // Only now is it known whether one of the actions has changed the page. This tells whether a second tap was
    // intentional.
    this.sendOrDropPossibleRepeats();
    await Promise.all(this.appActions);
  }

  /**
   * Sends the calls that look like repeats of an earlier call, but drops accidental repeats. A second tap on "+"
   * changes the amount on the page, so it is intentional. A second tap on "Order" changes nothing, so no second order
   * is sent while the first is being processed.
   */
  private sendOrDropPossibleRepeats(): void {
    for (const { call, earlier } of this.possibleRepeats) {
      if (this.hasChangedPage) this.send(call);
      // Tell developers in the console why the second tap sends no order.
      else if (call.role === 'order') this.page.explain?.(call.url, { rule: 'repeatedTap', other: earlier });
    }
  }

  async runActionsChosenByConditions(conditions: StateObserver['logicReactions']): Promise<void> {
    // An observer runs because the page has changed, so its calls never count as accidental repeats.
    this.hasChangedPage = true;
    const variables: Variables = new Map();
    const chosenActions = this.chooseActionsForTrueOrFalse(conditions, variables);
    await this.runWithFollowUpsInOrder(chosenActions, variables);
  }

  /** Runs an action, and then its follow-up actions, each with its own copy of the variables. */
  private async runWithFollowUps(action: ActionDefinition, givenVariables: Variables): Promise<void> {
    const variables: Variables = new Map(givenVariables);
    if (this.event.input) variables.set('system:inputResult', this.event.input);
    this.page.log?.('----------------- START OF ACTION -----------------', 'galvor:action');
    const nextActions = this.runActionAndReturnNextActions(action, variables);
    this.page.log?.('----------------- END OF ACTION -----------------', 'galvor:action');
    await this.runWithFollowUpsInOrder(nextActions, variables);
  }

  private async runWithFollowUpsInOrder(actions: readonly ActionDefinition[], variables: Variables): Promise<void> {
    for (const action of actions) {
      // Wait one microtask, so that the current event handler can finish first.
      await undefined;
      await this.runWithFollowUps(action, variables);
    }
  }

  /**
   * Runs the steps of a single action, and returns its follow-up actions. The steps run synchronously, so that the page
   * can't change between two steps. If one step fails, the next steps still run: a wrong name in a calculation must not
   * keep shoppers from ordering.
   */
  private runActionAndReturnNextActions(action: ActionDefinition, variables: Variables): readonly ActionDefinition[] {
    const { report } = this.page;
    const nextActions = runOrReport(() => this.changeStatesAndReturnNextActions(action, variables), report);
    runOrReport(() => this.replaceNodes(action), report);
    runOrReport(() => this.updateParametersOfRequests(action), report);
    runOrReport(() => (action.type === 'scrollTo' ? this.scroll(action) : this.sendRequest(action)), report);
    return nextActions ?? [];
  }

  /**
   * Changes the page's state, and returns the follow-up actions. Calculations run first, then conditions, then state
   * changes, because each step can use the results of the steps before.
   */
  private changeStatesAndReturnNextActions(
    { mathematicalReactions, logicReactions, reactions = [] }: ActionDefinition,
    variables: Variables,
  ): readonly ActionDefinition[] {
    for (const calculation of mathematicalReactions) this.engine.calculateIntoVariables(calculation, variables);
    const actionsAfterCalculations = mathematicalReactions.flatMap(({ whenDone }) => whenDone ?? []);
    const chosenActions = this.chooseActionsForTrueOrFalse(logicReactions, variables);
    this.changeStates(reactions, variables);
    return [...actionsAfterCalculations, ...chosenActions];
  }

  /** Evaluates each condition, and returns its `whenTrue` or `whenFalse` action. */
  private chooseActionsForTrueOrFalse(
    conditions: readonly LogicReaction[],
    variables: Variables,
  ): readonly ActionDefinition[] {
    return conditions.flatMap((condition) => {
      const result = this.engine.evaluateConditionIntoVariables(condition, variables);
      // The result is undefined if the condition uses a state entry that doesn't exist. Neither action runs then.
      if (result === undefined) return [];
      return (result ? condition.whenTrue : condition.whenFalse) ?? [];
    });
  }

  private changeStates(bindings: readonly ExpressionBinding[], variables: Variables): void {
    for (const binding of bindings) {
      const isChanged = this.engine.applyBinding(binding, variables, this.edit);
      if (isChanged) this.hasChangedPage = true;
    }
  }

  private replaceNodes({ partialUpdates = [] }: ActionDefinition): void {
    if (this.page.content.replaceNodes(partialUpdates, this.edit)) this.hasChangedPage = true;
  }

  /**
   * Adds the parameters of this action to all requests that the page sends from now on, even if the action itself sends
   * no request.
   */
  private updateParametersOfRequests(action: ActionDefinition): void {
    // The previous action may have replaced the value of a control, but only for its own request. From now on, requests
    // contain the value of the control again.
    this.inputValues.clearActionValuesThatReplaceInputs();
    // If the app runs the action itself, the parameters aren't meant for the backend.
    if (action.type === 'scrollTo' || isAppActionUrl(action.url ?? '')) return;
    this.inputValues.addFromAction(this.mergeParametersWithEventValues(action), this.edit);
    if (this.event.isChoice) this.inputValues.rememberUserInput(this.event.values ?? {});
  }

  private mergeParametersWithEventValues({ parameters }: ActionDefinition): ParameterValues {
    const { values, contextId = null } = this.event;
    return { ...parameters, ...values, contextId };
  }

  private scroll(action: ActionDefinition): void {
    const target = ScrollParameters.read(
      this.withPageValues(this.mergeParametersWithEventValues(action)),
      this.page.report,
    );
    if (target.widgetKey !== undefined) this.page.content.scrollTo(target);
  }

  private sendRequest(action: ActionDefinition): void {
    if (action.type === 'internal') return;
    const ownParameters = this.mergeParametersWithEventValues(action);
    if (action.type === 'search' && !this.isSearchTextLongEnough(ownParameters)) return;
    const call = this.showFormErrorsAndCreateCall(action, ownParameters);
    const earlier = this.hasChangedPage ? undefined : this.findAccidentallyRepeatedCall(call);
    if (earlier) this.possibleRepeats.push({ call, earlier });
    else this.send(call);
  }

  private isSearchTextLongEnough(ownParameters: ParameterValues): boolean {
    const parameters = SearchParameters.read(this.withPageValues(ownParameters), this.page.report);
    const minLength = parameters['Galvor:minCharToSearch'] ?? parameters.minCharToSearch;
    return (this.event.values?.searchString ?? '').length >= minLength;
  }

  private withPageValues(ownParameters: ParameterValues): ParameterValues {
    return { ...this.inputValues.toRecord(), ...ownParameters };
  }

  private showFormErrorsAndCreateCall(action: ActionDefinition, ownParameters: ParameterValues): ActionCall {
    // The form adds its values to `inputValues`. `createCallAndExtendLaterRequests` reads them from there, so the form
    // comes first.
    const { hasShownErrors } = this.addFormValues();
    const call = this.createCallAndExtendLaterRequests(action, ownParameters);
    // The call is sent even if the form has errors, because the app can't tell whether the pressed button belongs to
    // the form. But no placeholder is shown: it would cover the field that the shopper has to correct.
    return hasShownErrors ? { ...call, skeleton: '' } : call;
  }

  /**
   * Adds the values of the page's form to the request. If the shopper has caused the request, the form also shows its
   * errors.
   */
  private addFormValues(): { readonly hasShownErrors: boolean } {
    const { isFromForm, isAutomatic, input } = this.event;
    // When the shopper submits a form, its fields may run actions of their own. By then, `form.submit` has already
    // added the values and validated the form.
    if (isFromForm) return { hasShownErrors: false };
    const isBeingFilledIn = input !== undefined;
    if (!isAutomatic) return this.page.form.submit(isBeingFilledIn);
    // An automatic request must not show errors while the shopper is still typing.
    this.page.form.addValuesUnlessBlocked();
    return { hasShownErrors: false };
  }

  /**
   * Creates the call of an action. If the action also sends entries of the page's states, later requests of the page
   * send these entries, too.
   */
  private createCallAndExtendLaterRequests(action: ActionDefinition, ownParameters: ParameterValues): ActionCall {
    const { control, callbacks, retry, layer } = this.event;
    const call = createCallAndExtendLaterRequests(
      action,
      ownParameters,
      this.engine.states,
      determineOrigin(this.event),
      this.inputValues,
    );
    const parameters = { ...call.parameters, ...readPositionOfChosenMenuEntry(this.event) };
    return { ...call, parameters, control, callbacks, retry, layer, edit: this.edit };
  }

  /**
   * Sends a call. If the app runs the action itself, without the backend, also adds the call to `appActions`, so that
   * `runAndWaitForAppActions` can wait until the action is finished.
   */
  private send(call: ActionCall): void {
    const done = this.page.send(call);
    if (isAppActionUrl(call.url)) this.appActions.push(done);
  }

  /** Returns the unfinished call that `call` repeats by accident, for example after a double tap. */
  private findAccidentallyRepeatedCall(call: ActionCall): ActionCall | undefined {
    // Calls in a named queue are always sent, even if they repeat an earlier call, because the queue can combine them
    // into one request.
    if (call.queue !== undefined) return undefined;
    // A control such as a checkbox sends its value each time the shopper sets it, even if the value stays the same. But
    // if the value is set by a button, such as the "Confirm" button on a street map, the second tap of a double tap
    // isn't sent.
    if (roles[call.role].isIdempotent && !this.event.isChoice) return undefined;
    const latest = this.page.findLatestCallToSameUrl(call);
    return latest && isRepeated(call, latest, this.event) ? latest : undefined;
  }
}

/**
 * If the shopper has chosen a menu entry, returns the position of this entry, to send it as the parameter `index`. For
 * other actions, `index` is only meant for the app, so it isn't sent.
 */
function readPositionOfChosenMenuEntry({ values }: ActionEvent): { readonly index?: string } {
  // The position is a text, so "0" is sent, too.
  return values?.index ? { index: values.index } : {};
}

/**
 * Determines what has caused a call, for example the press of a button. `determineRole` chooses the call's role from
 * this origin.
 */
function determineOrigin({ callbacks, isAutomatic, isTyped, input }: ActionEvent): Origin {
  if (callbacks) return 'amount';
  if (isAutomatic) return 'part';
  if (isTyped) return 'typing';
  // Only controls such as checkboxes set `input`. An event without `input` is the press of a button.
  return input === undefined ? 'press' : 'choice';
}

/**
 * Searches `action` and all its follow-up actions for the one that places an order when the button is pressed. Returns
 * undefined if none of them does.
 */
function findOrderingAction(action: ActionDefinition, event: ActionEvent): ActionDefinition | undefined {
  // Only the press of a button places an order. Choosing a value doesn't, and neither do the actions that form fields
  // run when the form is submitted.
  if (event.isFromForm || event.isChoice) return undefined;
  const ownParameters = { ...action.parameters, ...event.values };
  if (determineRole(action, ownParameters, determineOrigin(event)) === 'order') return action;
  const followUpActions = [
    ...action.mathematicalReactions.map(({ whenDone }) => whenDone),
    ...action.logicReactions.flatMap(({ whenTrue, whenFalse }) => [whenTrue, whenFalse]),
  ];
  return followUpActions.map((next) => next && findOrderingAction(next, event)).find(Boolean);
}

/**
 * Whether both calls come from the same button, even if a response has replaced the button's node between the two taps.
 */
function isSameButton(call: ActionCall, latest: ActionCall, event: ActionEvent): boolean {
  if (deepEqual(latest.ownParameters, call.ownParameters)) return true;
  return call.role === 'order' && hasNewNode(event, latest);
}

/**
 * Whether a tap is an accidental repeat of the latest call, such as a double tap. If the shopper has typed or chosen
 * something since that call, the tap is intentional. Values that the backend has changed since then are ignored.
 */
function isRepeated(call: ActionCall, latest: ActionCall, event: ActionEvent): boolean {
  // If the shopper has typed or chosen something again, the value is sent, even if it is the same as before.
  if (event.edit && event.edit !== latest.edit) return false;
  // If both calls send the same values, this is the second tap of a double tap, for example on "Order".
  if (deepEqual(latest.parameters, call.parameters)) return true;
  return isSameButton(call, latest, event) && !hasNewUserInput(call, latest);
}

/**
 * Whether the shopper has changed a value since the previous call (`latest`). If so, a second tap on "Order" is a new
 * order, not an accidental repeat.
 */
function hasNewUserInput(call: ActionCall, latest: ActionCall): boolean {
  // Compare only the values in the new call. If the page was closed and opened again between the two taps, the new call
  // lacks some values of the earlier call.
  const hasNewValue = Object.entries(call.userInput).some(([name, value]) => latest.userInput[name] !== value);
  const latestTapAt = latest.edit?.createdAt ?? 0;
  const hasNewEdit = call.editsBefore.some((edit) => edit.createdAt > latestTapAt);
  // If the shopper has changed a value and then changed it back, the new call sends the same states as the previous
  // one, and counts as a repeat.
  return hasNewValue || (hasNewEdit && !deepEqual(latest.sentStates, call.sentStates));
}

/**
 * Whether a response has replaced the button's node since the earlier tap, for example to show a new total price. The
 * shopper still sees the same button, so a double tap must not order twice. Returns false for components that send
 * values of their own, because they aren't buttons.
 */
function hasNewNode({ control, cause, values }: ActionEvent, earlier: ActionCall): boolean {
  if (!control || control !== earlier.control || values) return false;
  return cause instanceof RoundTrip && control.changedAt > (earlier.edit?.createdAt ?? 0);
}
