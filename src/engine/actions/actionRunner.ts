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

/** What the runner needs of its page. */
export interface ActionPage {
  readonly form: Pick<PageForm, 'addValuesOrFocusError' | 'retryAndShowMissingFields'>;
  readonly content: Pick<PageContent, 'replaceNodes' | 'scrollTo'>;
  /** The latest call to the same address, until all is done that its answer asks for. */
  findLatestCallToSameUrl(call: ActionCall): ActionCall | undefined;
  /** It ends when all is done that the answer asks for. */
  send(call: ActionCall): Promise<void>;
  report(error: unknown): void;
  readonly explain?: ExplainObstacle | undefined;
  /** There only while the engine's log is on. */
  log?(message: string, name: string): void;
}

/** What the shopper does, or whatever else sets actions off. */
interface ActionRun {
  readonly event: ActionEvent;
  readonly edit: Edit;
  /** One of its actions has changed something on the page. */
  changedPage: boolean;
  /** What it would send once more, each with the call from before. */
  readonly repeated: (readonly [call: ActionCall, latest: ActionCall])[];
  /** What the app itself does for it. */
  readonly appActions: Promise<void>[];
}

type Reactions = Partial<Pick<ActionDefinition, 'mathematicalReactions' | 'logicReactions' | 'reactions'>>;

/** Runs the actions of one page. */
export class ActionRunner {
  readonly inputValues = new RequestValues();

  constructor(
    private readonly engine: StateEngine,
    private readonly page: ActionPage,
  ) {}

  /**
   * Everything up to the request happens at once, in this order: calculations, conditions, assignments, partial
   * updates, input values, request. The actions that the conditions and calculations chose follow one by one. The promise
   * ends with the last of them, and with all that the app itself does for them; nobody waits for the backend. A fault is
   * reported and never thrown.
   *
   * Each tap that counts something up is sent, but a second tap on "Order" is not: as long as the page is not done with the
   * first, another one goes out only when it has changed something on the page. What sets a value is always news. And
   * nothing is ordered without a field that has not come: then the press does nothing but fetch that.
   */
  async run(action: ActionDefinition, event: ActionEvent): Promise<void> {
    if (event.sendsOnlyOwnValues) return this.sendWithoutPageValues(action, event);
    const order = findOrder(action, event);
    if (order && this.page.form.retryAndShowMissingFields(event.layer)) {
      this.page.explain?.(order.url ?? '', { rule: 'missingField' });
      return;
    }
    const edit = event.edit ?? new Edit(0, event.cause);
    const run: ActionRun = { event, edit, changedPage: false, repeated: [], appActions: [] };
    await this.runWithVariables(new Map(), action, run);
    for (const [call, latest] of run.repeated) {
      if (run.changedPage) void this.page.send(call);
      else if (call.role === 'order') this.page.explain?.(call.url, { rule: 'repeatedTap', other: latest });
    }
    await Promise.all(run.appActions);
  }

  /** Evaluates observers in order, each with the actions that it chooses. A fault ends the row. */
  readonly runObservers = async (observers: readonly StateObserver[], edit: Edit): Promise<void> => {
    const log = (message: string) => this.page.log?.(message, 'galvor:stateObserver');
    try {
      for (const { pathToListen, logicReactions } of observers) {
        log('----------------- START OF STATEOBSERVER -----------------');
        log(`Triggered by "${pathToListen}"`);
        const variables: Variables = new Map();
        const change: ActionRun = { event: {}, edit, changedPage: true, repeated: [], appActions: [] };
        await this.runChosenActions(
          this.evaluateAndChooseActions({ logicReactions }, variables, change),
          variables,
          change,
        );
        log('----------------- END OF STATEOBSERVER -----------------');
      }
    } catch (error) {
      this.page.report(error);
    }
  };

  private async runWithVariables(givenVariables: Variables, action: ActionDefinition, run: ActionRun): Promise<void> {
    const { event } = run;
    const variables: Variables = new Map(givenVariables);
    if (event.input) variables.set('system:inputResult', event.input);
    let chosen: readonly ActionDefinition[] = [];
    this.page.log?.('----------------- START OF ACTION -----------------', 'galvor:action');
    try {
      chosen = this.evaluateAndChooseActions(action, variables, run);
    } catch (error) {
      this.page.report(error);
    }
    try {
      if (this.page.content.replaceNodes(action.partialUpdates ?? [], run.edit)) run.changedPage = true;
      const own = { ...action.parameters, ...event.values, contextId: event.contextId ?? null };
      this.inputValues.clearActionValuesOfInputs();
      // What the app does itself leaves nothing behind.
      if (action.type !== 'scrollTo' && !isAppActionUrl(action.url ?? '')) {
        this.inputValues.addFromAction(own, run.edit);
        if (event.isChoice) this.inputValues.noteUserInput(event.values ?? {});
      }
      this.scrollOrSend(action, own, run);
      this.page.log?.('----------------- END OF ACTION -----------------', 'galvor:action');
    } catch (error) {
      this.page.report(error);
    }
    await this.runChosenActions(chosen, variables, run);
  }

  /** Gives the actions that the calculations and conditions choose. */
  private evaluateAndChooseActions(action: Reactions, variables: Variables, run: ActionRun): ActionDefinition[] {
    const chosen: (ActionDefinition | undefined)[] = [];
    for (const calculation of action.mathematicalReactions ?? []) {
      this.engine.calculateIntoVariables(calculation, variables);
      chosen.push(calculation.whenDone);
    }
    for (const condition of action.logicReactions ?? []) {
      const holds = this.engine.evaluateAndStoreCondition(condition, variables);
      if (holds !== undefined) chosen.push(holds ? condition.whenTrue : condition.whenFalse);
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
      // The event that chose the action is over before the action begins.
      await undefined;
      await this.runWithVariables(variables, next, run);
    }
  }

  private scrollOrSend(action: ActionDefinition, ownParameters: ActionDefinition['parameters'], run: ActionRun): void {
    if (action.type === 'internal') return;
    const values = { ...this.inputValues.toRecord(), ...ownParameters };
    if (action.type === 'scrollTo') {
      const target = ScrollParameters.read(values, this.page.report);
      if (target.widgetKey !== undefined) this.page.content.scrollTo(target);
      return;
    }
    if (action.type === 'search') {
      const { 'Galvor:minCharToSearch': least, minCharToSearch } = SearchParameters.read(values, this.page.report);
      if ((run.event.values?.searchString ?? '').length < (least ?? minCharToSearch)) return;
    }
    const { event, edit } = run;
    const { control, callbacks, retry, layer, isFromForm } = event;
    const index = event.values?.index;
    const isMending = !isFromForm && this.page.form.addValuesOrFocusError(event.input !== undefined);
    const made = createActionCall(action, ownParameters, this.engine.states, determineOrigin(event), this.inputValues);
    // It steers the call, but the entry of a menu that was chosen is also what the backend asks about.
    const parameters = typeof index === 'string' ? { ...made.parameters, index } : made.parameters;
    // A placeholder would cover the field that is to be mended, and put the keyboard away.
    const skeleton = isMending ? '' : made.skeleton;
    const call = { ...made, parameters, skeleton, control, callbacks, retry, layer, edit };
    // An input is sent each time that it changes. A map's "Confirm" sets a value, too, but is a button: it can be tapped twice.
    const isInputChange = roles[call.role].isIdempotent && !event.isChoice;
    // Whatever waits in a queue is sent in any case.
    const latest = action.queue || isInputChange ? undefined : this.page.findLatestCallToSameUrl(call);
    if (latest && !run.changedPage && isRepeated(call, latest, event)) {
      run.repeated.push([call, latest]);
      return;
    }
    const sent = this.page.send(call);
    if (isAppActionUrl(call.url)) run.appActions.push(sent);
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
  // What has a value of its own is set by the shopper, and not pressed to send the rest.
  return input === undefined ? 'press' : 'choice';
}

/** Returns the action by which a press tells the backend something, or may do so, whatever conditions choose. */
function findOrder(action: ActionDefinition, event: ActionEvent): ActionDefinition | undefined {
  if (event.isFromForm || event.isChoice) return undefined;
  if (determineRole(action, { ...action.parameters, ...event.values }, determineOrigin(event)) === 'order')
    return action;
  const { mathematicalReactions = [], logicReactions = [] } = action;
  const next = [
    ...mathematicalReactions.map(({ whenDone }) => whenDone),
    ...logicReactions.flatMap(({ whenTrue, whenFalse }) => [whenTrue, whenFalse]),
  ];
  return next.map((chosen) => chosen && findOrder(chosen, event)).find(Boolean);
}

/** Whether a press says nothing new. Only what the shopper has changed meanwhile does, and nothing that the backend has. */
function isRepeated(call: ActionCall, latest: ActionCall, event: ActionEvent): boolean {
  // What was typed or chosen anew is news, even if it is the same again after something else.
  if (event.edit && event.edit !== latest.edit) return false;
  const { createdAt = 0 } = latest.edit ?? {};
  const isCorrected =
    !deepEqual(latest.sentStates, call.sentStates) && call.editsBefore.some((edit) => edit.createdAt > createdAt);
  // A page that was opened anew knows nothing of what was entered before.
  const isChanged =
    isCorrected || Object.entries(call.userInput).some(([name, value]) => latest.userInput[name] !== value);
  const isSame =
    deepEqual(latest.ownParameters, call.ownParameters) || (call.role === 'order' && hasNewNode(event, latest));
  return (isSame && !isChanged) || deepEqual(latest.parameters, call.parameters);
}

/**
 * It is the same button for the finger on it: since the other tap an answer has brought it once more, maybe with another
 * total. What chooses a value is no button.
 */
function hasNewNode({ control, cause, values }: ActionEvent, before: ActionCall): boolean {
  if (!control || control !== before.control || values) return false;
  return cause instanceof RoundTrip && control.changedAt > (before.edit?.createdAt ?? 0);
}
