import { deepEqual } from '../../records/values';
import {
  createValueWithRollBackIfEdit,
  findLatestUnrefusedValue,
  type OptimisticValue,
} from '../state/optimisticValue';
import { Edit } from '../state/timeline';
import { isExcludedFromLaterRequests } from './callParameters';

/** A control whose value is sent with requests, such as a text field or a checkbox. */
export interface PageInput {
  /** Whether the control is on the screen. False in a closed tray. */
  readonly isShown: boolean;
  /** The shopper's latest edit of the control. Undefined if the shopper hasn't changed the control. */
  readonly edit: Edit | undefined;
  /** Returns the current values to send, by parameter name. */
  sent(): Readonly<Record<string, string | null>>;
  /**
   * Called when the page gets a new document. Removes values that no longer appear in the document, such as the id of a
   * removed option. `isOnPage(text)` returns whether `text` still appears in the document.
   */
  removeValuesGoneFromPage?(isOnPage: (text: string) => boolean): void;
}

/** Everything that a page knows about one parameter of its requests. */
interface Parameter {
  /** The control that provides the value. */
  input?: PageInput | undefined;
  /** A second control for the same parameter. It provides the value while `input` isn't on the screen. */
  substitute?: PageInput | undefined;
  /** The value that an action has set for this parameter. It is sent instead of the control's value. */
  actionValue?: OptimisticValue<string | null | undefined> | undefined;
  /**
   * The value that the shopper has typed or chosen. If the backend corrects this value later, `userValue` stays the
   * same.
   */
  userValue?: string | null;
  isSecret?: boolean;
}

/**
 * The parameters that a page sends with each request. They come from controls and from earlier actions. The value of a
 * control is read at the time of the request, so that the request contains the value on the screen. When the page gets
 * a new document, the parameters of earlier actions are removed.
 */
export class RequestValues {
  private readonly parameters = new Map<string, Parameter>();
  /** Whether the page has received a new document that hasn't been drawn yet. */
  private hasNewDocument = false;

  /**
   * Returns the value that requests send for a parameter. If both an action and a control have set the parameter, the
   * action's value is sent.
   */
  getActionValueOrElseInputValue(parameterName: string): string | undefined {
    const { input, substitute, actionValue } = this.parameters.get(parameterName) ?? {};
    const valueOfAction = actionValue && findLatestUnrefusedValue(actionValue).value;
    const shownInput = substitute?.isShown ? substitute : input;
    // If an action sets a parameter to null, the parameter isn't sent, even if a control has a value for it.
    const value = valueOfAction === undefined ? shownInput?.sent()[parameterName] : valueOfAction;
    return value ?? undefined;
  }

  /**
   * Remembers values that the shopper has set, without adding them to requests. These values show whether a second tap
   * is accidental: if a value has changed between two taps on "Order", the second tap is a new order.
   */
  rememberUserInput(values: Readonly<Record<string, string | null>>): void {
    for (const [name, value] of Object.entries(values))
      if (!isExcludedFromLaterRequests(name)) this.getOrCreate(name).userValue = value;
  }

  /**
   * Adds the parameters of an action to later requests. Parameters that only affect the action's own request, such as
   * `skeleton`, are left out. If the backend refuses `edit`, the added parameters are removed again.
   */
  addFromAction(values: Readonly<Record<string, string | null>>, edit = new Edit()): void {
    for (const [name, value] of Object.entries(values)) {
      if (isExcludedFromLaterRequests(name)) continue;
      const parameter = this.getOrCreate(name);
      // If there was no earlier value and the edit is refused, the parameter must not be sent any more.
      const earlier = parameter.actionValue ?? { value: undefined };
      parameter.actionValue = createValueWithRollBackIfEdit<string | null | undefined>(earlier, value, edit);
    }
  }

  /** From now on, requests read the parameters listed in `names` from the control `input`. */
  linkInput(input: PageInput, names: readonly string[] = Object.keys(input.sent())): void {
    for (const name of names)
      Object.assign(this.getOrCreate(name), { input, substitute: undefined, actionValue: undefined });
  }

  /**
   * From now on, requests read the value of the control `input`. Exception: if the shopper has changed another control
   * with the same parameter names more recently, requests still read that control. `mayReplace` can define another
   * rule.
   */
  linkInputIfNewer(
    input: PageInput,
    mayReplace = (other?: PageInput) => (other?.edit?.createdAt ?? 0) <= (input.edit?.createdAt ?? 0),
  ): void {
    const names = findOwnParameterNames(input).filter((name) => mayReplace(this.parameters.get(name)?.input));
    this.linkInput(input, names);
  }

  /** Whether another control already sends these values, for example a copy of this control in a tray. */
  hasOtherInputWithSameValues(input: PageInput, values: ReturnType<PageInput['sent']>): boolean {
    // Controls whose parameter name is empty can't be told apart, so their values aren't compared.
    const names = Object.keys(values).filter((name) => name !== '');
    const others = names.map((name) => this.parameters.get(name)?.input);
    return others.some((other) => other && other !== input && deepEqual(other.sent(), values));
  }

  /** Requests send the current values of the controls. These are the edits with which the shopper set those values. */
  get editsBehindInputValues(): readonly Edit[] {
    return [...this.inputsOfParameters].flatMap(({ edit }) => edit ?? []);
  }

  /**
   * Called when a control appears on the screen, so that requests send the value that the shopper sees. A control that
   * the shopper hasn't changed is only a substitute: its value is sent only while the parameter's usual control is off
   * the screen.
   */
  linkIfNewerOrOthersHidden(visibleInput: PageInput): void {
    if (visibleInput.edit) this.linkInputIfNewer(visibleInput);
    else this.linkAsSubstituteForHiddenInputs(visibleInput);
  }

  /**
   * Makes requests read the value of `input` while the control that normally provides the value isn't on the screen.
   * Example: the normal control is in a closed tray.
   */
  private linkAsSubstituteForHiddenInputs(input: PageInput): void {
    for (const name of findOwnParameterNames(input)) {
      const parameter = this.parameters.get(name);
      if (parameter?.input?.isShown === false) parameter.substitute = input;
    }
  }

  /**
   * Called before each action. An action can override the value of a control, but only for its own request, so this
   * method removes the overrides of the previous action.
   */
  clearActionValuesThatReplaceInputs(): void {
    for (const parameter of this.parameters.values()) if (parameter.input) parameter.actionValue = undefined;
  }

  /**
   * Stops sending this parameter. The value that the shopper has entered is still remembered, to detect double taps,
   * and a secret parameter stays secret.
   */
  stopSending(name: string): void {
    Object.assign(this.getOrCreate(name), { input: undefined, substitute: undefined, actionValue: undefined });
  }

  /**
   * Marks a parameter as secret, such as a password. The value of a secret parameter is sent to the backend, but never
   * shown or stored.
   */
  markSecret(name: string): void {
    this.getOrCreate(name).isSecret = true;
  }

  /**
   * Returns the names of all parameters whose value equals a secret, because a page may send the same secret under
   * several names.
   */
  findKeysWithSecretValues(values: Readonly<Record<string, string>>): string[] {
    const secretNames = [...this.parameters].filter(([, { isSecret }]) => isSecret).map(([name]) => name);
    const secrets = secretNames.map((name) => this.getActionValueOrElseInputValue(name)).filter(Boolean);
    return Object.keys(values).filter((name) => secrets.includes(values[name]));
  }

  /**
   * Called after a reload that has brought the same document again. Removes the values that actions have set, but keeps
   * them for parameters that the shopper has also set.
   */
  clearActionValuesWithoutUserValue(): void {
    for (const parameter of this.parameters.values())
      if (parameter.userValue === undefined) parameter.actionValue = undefined;
  }

  /**
   * Called when the page has a new document. Removes the values that actions have set, but doesn't reset which
   * parameters are secret, because their fields may still be on the page.
   */
  clearActionValuesAndScheduleInputCleanup(): void {
    for (const parameter of this.parameters.values()) parameter.actionValue = undefined;
    this.hasNewDocument = true;
  }

  /**
   * Called after a new version of the page has been drawn. Stops sending the values of controls that the new version
   * doesn't contain. The values of controls in closed trays are still sent.
   */
  removeInputsGoneFromPage(isOnPage: (text: string) => boolean): void {
    for (const input of this.inputsOfParameters) input.removeValuesGoneFromPage?.(isOnPage);
    // Only a new document can remove controls. After a partial update, a control that isn't on the screen may be in a
    // closed tray, so its value is still sent.
    if (!this.hasNewDocument) return;
    this.hasNewDocument = false;
    for (const [name, { input }] of this.parameters)
      if (input && !input.isShown && !isStillOnPage(name, input, isOnPage)) this.stopSending(name);
  }

  /** The values that the shopper has typed and chosen, by parameter name. */
  get userInput(): Readonly<Record<string, string | null>> {
    const values = [...this.parameters].map(([name, { userValue }]) => [name, userValue] as const);
    return Object.fromEntries(values.filter((entry): entry is [string, string | null] => entry[1] !== undefined));
  }

  /** Returns all parameters that have a value, except secrets. The result can be shown and stored. */
  toRecordWithoutSecrets(): Record<string, string> {
    const values = this.toRecord();
    const secretNames = this.findKeysWithSecretValues(values);
    return Object.fromEntries(Object.entries(values).filter(([name]) => !secretNames.includes(name)));
  }

  /** Returns all parameters that have a value. */
  toRecord(): Record<string, string> {
    const values = [...this.parameters.keys()].map(
      (name) => [name, this.getActionValueOrElseInputValue(name)] as const,
    );
    return Object.fromEntries(values.filter((entry): entry is [string, string] => entry[1] !== undefined));
  }

  /** All controls whose values are sent with requests, including controls in closed trays. */
  private get inputsOfParameters(): ReadonlySet<PageInput> {
    return new Set([...this.parameters.values()].flatMap(({ input }) => input ?? []));
  }

  private getOrCreate(name: string): Parameter {
    const parameter = this.parameters.get(name) ?? {};
    this.parameters.set(name, parameter);
    return parameter;
  }
}

/**
 * Whether a control is still part of the page, although it isn't on the screen. Example: a control in a closed tray.
 */
function isStillOnPage(name: string, input: PageInput, isOnPage: (text: string) => boolean): boolean {
  // Every control uses the names in `commonNames`, so finding such a name on the page doesn't prove that this control
  // is still there.
  if (commonNames.has(name)) return false;
  // The control of every product sends an "identifier" (the product's id) and a "quantity". If the page no longer
  // contains this id, the product is gone, and its quantity isn't sent any more.
  const identifier = input.sent().identifier ?? name;
  return identifier !== '' && isOnPage(identifier);
}

/**
 * Returns the parameter names that only this control uses. Names that every control uses, such as "value", are left
 * out.
 */
function findOwnParameterNames(input: PageInput): string[] {
  return Object.keys(input.sent()).filter((name) => !commonNames.has(name));
}

/**
 * Parameter names that every control uses. If several controls send the same name, requests contain the value of the
 * control that the shopper has changed last.
 */
export const commonNames: ReadonlySet<string> = new Set(['value', 'selectedItem', 'Galvor:index']);
