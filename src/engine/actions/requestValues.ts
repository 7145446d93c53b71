import { deepEqual } from '../../records/values';
import { type OptimisticValue, rollBackIfFailed, withNewValue } from '../state/optimisticValue';
import { Edit } from '../state/timeline';
import { isParameterForSingleCall } from './callParameters';

/** Something that the shopper sets on the page: a field, a box, a choice. */
export interface PageInput {
  /** It is on the page, and not in a closed tray. */
  readonly isShown: boolean;
  /** What the shopper did to it last. */
  readonly edit: Edit | undefined;
  /** What it holds at this moment, by the names under which it is sent. */
  sent(): Readonly<Record<string, string | null>>;
  /** Hears that another page is on screen, and whether a text still stands in it. */
  removeValuesGoneFromPage?(isOnPage: (text: string) => boolean): void;
}

/**
 * What the shopper entered on a page and what its actions added. Every request of the page carries it all, until a
 * new document takes the page's place.
 */
export class RequestValues {
  /** What actions have added. */
  private readonly actionValues = new Map<string, OptimisticValue<string | null | undefined>>();
  /** What the shopper has typed and chosen, as they left it, whatever the backend has made of it since. */
  private readonly userValues = new Map<string, string | null>();
  /** Who holds the value of a name. It is read when it is asked for, so requests carry what the screen shows. */
  private readonly inputs = new Map<string, PageInput>();
  /** Those on screen that know better than the one that holds their name and isn't. */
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

  /** The shopper has set these. With them the next order is another one. */
  noteUserInput(values: Readonly<Record<string, string | null>>): void {
    for (const [key, value] of Object.entries(values))
      if (!isParameterForSingleCall(key)) this.userValues.set(key, value);
  }

  /**
   * An action brings these of its own. What is meant for a single call doesn't stay, and under the name of an input a value
   * counts for one action only. What is refused goes again.
   */
  addFromAction(values: Readonly<Record<string, string | null>>, edit = new Edit()): void {
    for (const [key, value] of Object.entries(values)) {
      const before = this.actionValues.get(key) ?? { value: undefined };
      if (!isParameterForSingleCall(key))
        this.actionValues.set(key, withNewValue<string | null | undefined>(before, value, edit));
    }
  }

  /** From now on the input is sent. */
  readFrom(input: PageInput, names: readonly string[] = Object.keys(input.sent())): void {
    for (const name of names) {
      this.actionValues.delete(name);
      this.replacementInputs.delete(name);
      this.inputs.set(name, input);
    }
  }

  /** The input is sent with the form around it, whoever has set it, where it is newer than the last one of its name. */
  readFromIfNewer(
    input: PageInput,
    isNewer = (last?: PageInput) => (last?.edit?.createdAt ?? 0) <= (input.edit?.createdAt ?? 0),
  ): void {
    const names = uncommonNamesOf(input).filter((name) => isNewer(this.inputs.get(name)));
    this.readFrom(input, names);
  }

  /** Another input has said so before, such as one in a tray. */
  isHeldByOtherInput(input: PageInput, values: ReturnType<PageInput['sent']>): boolean {
    // Nothing tells apart those without a name.
    const others = Object.keys(values).map((name) => name && this.inputs.get(name));
    return others.some((other) => other && other !== input && deepEqual(other.sent(), values));
  }

  /** What the shopper has done that requests carry. */
  get edits(): readonly Edit[] {
    return [...new Set(this.inputs.values())].flatMap(({ edit }) => edit ?? []);
  }

  /** The input has come on screen. It speaks for one that has gone and has the same name. */
  replaceUnmountedInputs(input: PageInput): void {
    const gone = uncommonNamesOf(input).filter((name) => this.inputs.get(name)?.isShown === false);
    if (input.edit) this.readFromIfNewer(input);
    else for (const name of gone) this.replacementInputs.set(name, input);
  }

  /** Another action begins. What the one before has given in place of an input's value was for itself. */
  clearActionValuesOfInputs(): void {
    for (const name of this.inputs.keys()) this.actionValues.delete(name);
  }

  /** Nothing is sent under this name any more. */
  remove(key: string): void {
    this.actionValues.delete(key);
    this.replacementInputs.delete(key);
    this.inputs.delete(key);
  }

  /** The key holds hidden text, now or later: it is sent, but never shown and never stored. */
  markSecret(key: string): void {
    this.secretKeys.add(key);
  }

  /** The keys of these values that hold hidden text, under whatever name. */
  findSecretKeys(values: Readonly<Record<string, string>>): string[] {
    const hidden = [...this.secretKeys].map((key) => this.get(key)).filter(Boolean);
    return Object.keys(values).filter((key) => hidden.includes(values[key]));
  }

  /** The same document has come again, and what actions have made of the page is gone. What the shopper has set stays. */
  removeAllButUserInput(): void {
    for (const name of this.actionValues.keys()) if (!this.userValues.has(name)) this.actionValues.delete(name);
  }

  /** A new document has come. Secrets stay secret: their fields may still be there. */
  clearActionValues(): void {
    this.actionValues.clear();
    this.hasNewDocument = true;
  }

  /** Another page is on screen. Inputs that are not part of it any more have nothing to say; those in a closed tray do. */
  removeInputsGoneFromPage(isOnPage: (text: string) => boolean): void {
    for (const input of new Set(this.inputs.values())) input.removeValuesGoneFromPage?.(isOnPage);
    const gone = this.hasNewDocument ? [...this.inputs].filter(([, input]) => !input.isShown) : [];
    this.hasNewDocument = false;
    for (const [name, input] of gone) {
      // Every page has an "identifier" and a "quantity": a picker is there as long as its product is.
      const own = input.sent().identifier ?? name;
      if (own === '' || commonNames.has(name) || !isOnPage(own)) this.remove(name);
    }
  }

  /** What is sent is about this. */
  get userInput(): Readonly<Record<string, string | null>> {
    return Object.fromEntries(this.userValues);
  }

  /** Those that may be shown. */
  toRecordWithoutSecrets(): Record<string, string> {
    const values = this.toRecord();
    const secrets = this.findSecretKeys(values);
    return Object.fromEntries(Object.entries(values).filter(([key]) => !secrets.includes(key)));
  }

  /** The entries that have a value. */
  toRecord(): Record<string, string> {
    const names = new Set([...this.actionValues.keys(), ...this.inputs.keys()]);
    const values = [...names].map((name) => [name, this.get(name)] as const);
    return Object.fromEntries(values.filter((entry): entry is [string, string] => entry[1] !== undefined));
  }
}

function uncommonNamesOf(input: PageInput): string[] {
  return Object.keys(input.sent()).filter((name) => !commonNames.has(name));
}

/** What is sent under these names is about the input that the shopper has set last, whichever that is. */
export const commonNames: ReadonlySet<string> = new Set(['value', 'selectedItem', 'Galvor:index']);
