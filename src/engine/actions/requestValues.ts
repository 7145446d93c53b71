import { deepEqual } from '../../records/values';
import { type OptimisticValue, rollBackIfFailed, withNewValue } from '../state/optimisticValue';
import { Edit } from '../state/timeline';
import { isParameterForSingleCall } from './callParameters';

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

/**
 * The values that a page sends with each request: those of its controls, and parameters of earlier actions. Parameters
 * of actions are removed when the page gets a new document.
 */
export class RequestValues {
  /** Parameters that actions have added. */
  private readonly actionValues = new Map<string, OptimisticValue<string | null | undefined>>();
  /** What the shopper has typed and chosen. Later corrections by the backend don't change these values. */
  private readonly userValues = new Map<string, string | null>();
  /**
   * The control that provides the value of a parameter. Its value is read for each request, so that requests send what
   * the screen shows.
   */
  private readonly inputs = new Map<string, PageInput>();
  /** Controls on the screen that provide a value while the control in `inputs` is not on the screen. */
  private readonly replacementInputs = new Map<string, PageInput>();
  private readonly secretKeys = new Set<string>();
  private hasNewDocument = false;

  get(key: string): string | undefined {
    const replacement = this.replacementInputs.get(key);
    const input = replacement?.isShown ? replacement : this.inputs.get(key);
    const added = this.actionValues.get(key);
    const value = added && rollBackIfFailed(added).value;
    return (value === undefined ? input?.sent()[key] : value) ?? undefined;
  }

  /** Stores values that the shopper has set. An order with other values than before isn't a repeated tap. */
  noteUserInput(values: Readonly<Record<string, string | null>>): void {
    for (const [key, value] of Object.entries(values))
      if (!isParameterForSingleCall(key)) this.userValues.set(key, value);
  }

  /**
   * Adds the parameters of an action, except those that only count for its own call. They are removed again if the
   * backend refuses `edit`.
   */
  addFromAction(values: Readonly<Record<string, string | null>>, edit = new Edit()): void {
    for (const [key, value] of Object.entries(values)) {
      const before = this.actionValues.get(key) ?? { value: undefined };
      if (!isParameterForSingleCall(key))
        this.actionValues.set(key, withNewValue<string | null | undefined>(before, value, edit));
    }
  }

  /** Lets requests send the value of this control. */
  readFrom(input: PageInput, names: readonly string[] = Object.keys(input.sent())): void {
    for (const name of names) {
      this.actionValues.delete(name);
      this.replacementInputs.delete(name);
      this.inputs.set(name, input);
    }
  }

  /**
   * Lets requests send the value of this control, unless the shopper has set another control with the same name later.
   */
  readFromIfNewer(
    input: PageInput,
    isNewer = (last?: PageInput) => (last?.edit?.createdAt ?? 0) <= (input.edit?.createdAt ?? 0),
  ): void {
    const names = uncommonNamesOf(input).filter((name) => isNewer(this.inputs.get(name)));
    this.readFrom(input, names);
  }

  /** Whether another control has these values already, such as the same control in a tray. */
  isHeldByOtherInput(input: PageInput, values: ReturnType<PageInput['sent']>): boolean {
    // Controls without a name can't be told apart.
    const others = Object.keys(values).map((name) => name && this.inputs.get(name));
    return others.some((other) => other && other !== input && deepEqual(other.sent(), values));
  }

  /** The shopper's edits whose values are sent with requests. */
  get edits(): readonly Edit[] {
    return [...new Set(this.inputs.values())].flatMap(({ edit }) => edit ?? []);
  }

  /**
   * Called when a control appears on the screen. It replaces a control with the same name that isn't on the screen any
   * more.
   */
  replaceUnmountedInputs(input: PageInput): void {
    const gone = uncommonNamesOf(input).filter((name) => this.inputs.get(name)?.isShown === false);
    if (input.edit) this.readFromIfNewer(input);
    else for (const name of gone) this.replacementInputs.set(name, input);
  }

  /** Called before each action. An action may send another value under the name of a control, but only for itself. */
  clearActionValuesOfInputs(): void {
    for (const name of this.inputs.keys()) this.actionValues.delete(name);
  }

  /** Stops sending this parameter. */
  remove(key: string): void {
    this.actionValues.delete(key);
    this.replacementInputs.delete(key);
    this.inputs.delete(key);
  }

  /** Marks a parameter as secret, such as a password. Its value is sent, but never shown or stored. */
  markSecret(key: string): void {
    this.secretKeys.add(key);
  }

  /** Returns the names of all values that contain a secret. A page may send the same secret under several names. */
  findSecretKeys(values: Readonly<Record<string, string>>): string[] {
    const hidden = [...this.secretKeys].map((key) => this.get(key)).filter(Boolean);
    return Object.keys(values).filter((key) => hidden.includes(values[key]));
  }

  /**
   * Called when the page has reloaded without a change. Removes the parameters of actions, except those that the
   * shopper has set.
   */
  removeAllButUserInput(): void {
    for (const name of this.actionValues.keys()) if (!this.userValues.has(name)) this.actionValues.delete(name);
  }

  /**
   * Called when the page has a new document. Secret names stay secret, because their fields may still be on the page.
   */
  clearActionValues(): void {
    this.actionValues.clear();
    this.hasNewDocument = true;
  }

  /**
   * Called when another document is on the screen. Removes controls that the page no longer contains, but keeps those
   * in closed trays.
   */
  removeInputsGoneFromPage(isOnPage: (text: string) => boolean): void {
    for (const input of new Set(this.inputs.values())) input.removeValuesGoneFromPage?.(isOnPage);
    const gone = this.hasNewDocument ? [...this.inputs].filter(([, input]) => !input.isShown) : [];
    this.hasNewDocument = false;
    for (const [name, input] of gone) {
      // Every page has an "identifier" and a "quantity". An amount is removed when its product, which "identifier"
      // names, is no longer on the page.
      const own = input.sent().identifier ?? name;
      if (own === '' || commonNames.has(name) || !isOnPage(own)) this.remove(name);
    }
  }

  /** What the shopper has typed and chosen, by parameter name. */
  get userInput(): Readonly<Record<string, string | null>> {
    return Object.fromEntries(this.userValues);
  }

  /** Returns the values that may be shown or stored. */
  toRecordWithoutSecrets(): Record<string, string> {
    const values = this.toRecord();
    const secrets = this.findSecretKeys(values);
    return Object.fromEntries(Object.entries(values).filter(([key]) => !secrets.includes(key)));
  }

  /** Returns all parameters that have a value. */
  toRecord(): Record<string, string> {
    const names = new Set([...this.actionValues.keys(), ...this.inputs.keys()]);
    const values = [...names].map((name) => [name, this.get(name)] as const);
    return Object.fromEntries(values.filter((entry): entry is [string, string] => entry[1] !== undefined));
  }
}

function uncommonNamesOf(input: PageInput): string[] {
  return Object.keys(input.sent()).filter((name) => !commonNames.has(name));
}

/** Parameter names that all controls use. Their values are those of the control that the shopper has set last. */
export const commonNames: ReadonlySet<string> = new Set(['value', 'selectedItem', 'Galvor:index']);
