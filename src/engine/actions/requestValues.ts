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
  /** The shopper's latest edit of the control. */
  readonly edit: Edit | undefined;
  /** Returns the values to send, by parameter name. */
  sent(): Readonly<Record<string, string | null>>;
  /**
   * Called when the page has a new document. `isOnPage` tells whether the page still contains a text, such as the id of
   * an option.
   */
  removeValuesGoneFromPage?(isOnPage: (text: string) => boolean): void;
}

/** Everything that a page knows about one parameter of its requests. */
interface Parameter {
  /** The control that provides the value. */
  input?: PageInput | undefined;
  /** A control on the screen that provides the value while `input` is not on the screen. */
  substitute?: PageInput | undefined;
  /** The value that an action has set. It replaces the value of the control. */
  actionValue?: OptimisticValue<string | null | undefined> | undefined;
  /** What the shopper has typed or chosen. Later corrections by the backend don't change it. */
  userValue?: string | null;
  isSecret?: boolean;
}

/**
 * The parameters that a page sends with each request. They come from controls and from earlier actions. The value of a
 * control is read when a request is created, so that requests send what the screen shows. When the page gets a new
 * document, the parameters of earlier actions are removed.
 */
export class RequestValues {
  private readonly parameters = new Map<string, Parameter>();
  /** Whether a new document has arrived that isn't on the screen yet. */
  private hasNewDocument = false;

  /**
   * Returns the value that requests send for a parameter. If both an action and a control have set it, the action's
   * value is sent.
   */
  getParameterValueToSend(name: string): string | undefined {
    const { input, substitute, actionValue } = this.parameters.get(name) ?? {};
    const valueOfAction = actionValue && findLatestUnrefusedValue(actionValue).value;
    const shownInput = substitute?.isShown ? substitute : input;
    // If an action sets a parameter to null, the parameter isn't sent, even if a control has a value for it.
    const value = valueOfAction === undefined ? shownInput?.sent()[name] : valueOfAction;
    return value ?? undefined;
  }

  /**
   * Remembers values that the shopper has set, without adding them to requests. They are used to detect accidental
   * double taps: if a value has changed between two taps on "Order", the second tap is a new order.
   */
  rememberUserInput(values: Readonly<Record<string, string | null>>): void {
    for (const [name, value] of Object.entries(values))
      if (!isExcludedFromLaterRequests(name)) this.getOrCreate(name).userValue = value;
  }

  /**
   * Adds the parameters of an action to later requests, except parameters that are meant only for the action's own
   * request. If the backend refuses `edit`, the added parameters are removed again.
   */
  addFromAction(values: Readonly<Record<string, string | null>>, edit = new Edit()): void {
    for (const [name, value] of Object.entries(values)) {
      if (isExcludedFromLaterRequests(name)) continue;
      const parameter = this.getOrCreate(name);
      // If the edit is refused and there was no earlier value, the parameter isn't sent any more.
      const earlier = parameter.actionValue ?? { value: undefined };
      parameter.actionValue = createValueWithRollBackIfEdit<string | null | undefined>(earlier, value, edit);
    }
  }

  /** From now on, requests take the values of the parameters `names` from `input`. */
  linkInput(input: PageInput, names: readonly string[] = Object.keys(input.sent())): void {
    for (const name of names)
      Object.assign(this.getOrCreate(name), { input, substitute: undefined, actionValue: undefined });
  }

  /**
   * Makes `input` the control whose value is sent with requests, unless the shopper has changed another control with
   * the same name more recently. Pass `mayReplace` to use a different rule.
   */
  linkInputIfNewer(
    input: PageInput,
    mayReplace = (other?: PageInput) => (other?.edit?.createdAt ?? 0) <= (input.edit?.createdAt ?? 0),
  ): void {
    const names = findOwnParameterNames(input).filter((name) => mayReplace(this.parameters.get(name)?.input));
    this.linkInput(input, names);
  }

  /** Whether another control already has these values, for example a copy of this control in a tray. */
  hasOtherInputWithSameValues(input: PageInput, values: ReturnType<PageInput['sent']>): boolean {
    // Controls without a name can't be told apart, so their values aren't compared.
    const names = Object.keys(values).filter((name) => name !== '');
    const others = names.map((name) => this.parameters.get(name)?.input);
    return others.some((other) => other && other !== input && deepEqual(other.sent(), values));
  }

  /** The shopper's edits whose values are sent with requests. */
  get editsBehindInputValues(): readonly Edit[] {
    return [...this.inputsOfParameters].flatMap(({ edit }) => edit ?? []);
  }

  /**
   * Called when a control appears on the screen, so that requests send the value that the shopper sees. If the shopper
   * hasn't changed this control, its value is only used in place of controls that are no longer on the screen.
   */
  linkIfNewerOrOthersHidden(visibleInput: PageInput): void {
    if (visibleInput.edit) this.linkInputIfNewer(visibleInput);
    else this.linkAsSubstituteForHiddenInputs(visibleInput);
  }

  /**
   * While the control that usually provides a value isn't on the screen, requests take the value from `input`. Example:
   * the other control is in a closed tray.
   */
  private linkAsSubstituteForHiddenInputs(input: PageInput): void {
    for (const name of findOwnParameterNames(input)) {
      const parameter = this.parameters.get(name);
      if (parameter?.input?.isShown === false) parameter.substitute = input;
    }
  }

  /** Called before each action. An action may override the value of a control, but only in its own request. */
  clearActionValuesThatReplaceInputs(): void {
    for (const parameter of this.parameters.values()) if (parameter.input) parameter.actionValue = undefined;
  }

  /** Stops sending this parameter, but remembers what the shopper has entered, and whether the parameter is secret. */
  stopSending(name: string): void {
    Object.assign(this.getOrCreate(name), { input: undefined, substitute: undefined, actionValue: undefined });
  }

  /**
   * Marks a parameter as secret, such as a password. The value of a secret parameter is sent, but never shown or
   * stored.
   */
  markSecret(name: string): void {
    this.getOrCreate(name).isSecret = true;
  }

  /** Returns the names of all values that equal a secret. A page may send the same secret under several names. */
  findKeysWithSecretValues(values: Readonly<Record<string, string>>): string[] {
    const secretNames = [...this.parameters].filter(([, { isSecret }]) => isSecret).map(([name]) => name);
    const secrets = secretNames.map((name) => this.getParameterValueToSend(name)).filter(Boolean);
    return Object.keys(values).filter((name) => secrets.includes(values[name]));
  }

  /**
   * Called when the page was reloaded and is still the same. Removes the values that actions have set, except for
   * parameters to which the shopper has given a value.
   */
  clearActionValuesWithoutUserValue(): void {
    for (const parameter of this.parameters.values())
      if (parameter.userValue === undefined) parameter.actionValue = undefined;
  }

  /**
   * Called when the page has a new document. Parameters that are marked as secret stay marked, because their fields may
   * still be on the page.
   */
  clearActionValuesAndMarkNewDocument(): void {
    for (const parameter of this.parameters.values()) parameter.actionValue = undefined;
    this.hasNewDocument = true;
  }

  /**
   * Called after a new version of the page has been drawn. Removes the controls that the new version doesn't contain,
   * but keeps controls in closed trays.
   */
  removeInputsGoneFromPage(isOnPage: (text: string) => boolean): void {
    for (const input of this.inputsOfParameters) input.removeValuesGoneFromPage?.(isOnPage);
    // Only a new document can remove controls. After a partial update, a control that isn't shown may just be in a
    // closed tray, so its value is still sent.
    if (!this.hasNewDocument) return;
    this.hasNewDocument = false;
    for (const [name, { input }] of this.parameters)
      if (input && !input.isShown && !isStillOnPage(name, input, isOnPage)) this.stopSending(name);
  }

  /** What the shopper has typed and chosen, by parameter name. */
  get userInput(): Readonly<Record<string, string | null>> {
    const values = [...this.parameters].map(([name, { userValue }]) => [name, userValue] as const);
    return Object.fromEntries(values.filter((entry): entry is [string, string | null] => entry[1] !== undefined));
  }

  /** Returns the values that may be shown or stored. */
  toRecordWithoutSecrets(): Record<string, string> {
    const values = this.toRecord();
    const secretNames = this.findKeysWithSecretValues(values);
    return Object.fromEntries(Object.entries(values).filter(([name]) => !secretNames.includes(name)));
  }

  /** Returns all parameters that have a value. */
  toRecord(): Record<string, string> {
    const values = [...this.parameters.keys()].map((name) => [name, this.getParameterValueToSend(name)] as const);
    return Object.fromEntries(values.filter((entry): entry is [string, string] => entry[1] !== undefined));
  }

  /** All controls whose values are sent, including those in closed trays. */
  private get inputsOfParameters(): ReadonlySet<PageInput> {
    return new Set([...this.parameters.values()].flatMap(({ input }) => input ?? []));
  }

  private getOrCreate(name: string): Parameter {
    const parameter = this.parameters.get(name) ?? {};
    this.parameters.set(name, parameter);
    return parameter;
  }
}

/** Whether the page still contains a control that isn't on the screen, for example in a closed tray. */
function isStillOnPage(name: string, input: PageInput, isOnPage: (text: string) => boolean): boolean {
  // Most controls send the parameters in `commonNames`. Finding such a name on the page doesn't prove that this control
  // is still there.
  if (commonNames.has(name)) return false;
  // The control of every product sends an "identifier" and a "quantity". The identifier is the id of the product, so it
  // tells whether the product is still on the page. If the product is gone, its quantity is removed.
  const identifier = input.sent().identifier ?? name;
  return identifier !== '' && isOnPage(identifier);
}

/** Returns the names of the parameters that identify the control, without those that all controls send. */
function findOwnParameterNames(input: PageInput): string[] {
  return Object.keys(input.sent()).filter((name) => !commonNames.has(name));
}

/** Parameter names that all controls use. Their values come from the control that the shopper has set last. */
export const commonNames: ReadonlySet<string> = new Set(['value', 'selectedItem', 'Galvor:index']);
