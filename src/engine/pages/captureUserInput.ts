import { formatWithoutQuotes } from '../../records/values';
import type { ComponentMemory } from '../nodes/componentMemory';
import type { NodeScope } from '../nodes/nodeScope';
import {
  type AmountsSetByUser,
  type InputPlace,
  type InputSetByUser,
  type SerializedUserInput,
  serializeUserInput,
  type UserInput,
} from '../nodes/userInput';
import type { Edit, ValueHolder } from '../state/timeline';

/** The properties of an input component that this file uses. */
interface Input {
  /** Identifies the input in `Edit.holders`. */
  readonly holder: ValueHolder;
  readonly restorableValue: Omit<InputSetByUser, keyof InputPlace> | undefined;
  /**
   * Whether the document gives the input its own parameter name. If so, every request of the page contains the input's
   * value.
   */
  readonly hasOwnParameterName: boolean;
}

/** A component that sets amounts, such as the "−" and "+" of a product. */
type AmountPickers = {
  readonly pickers: readonly { readonly amount: { readonly unconfirmedQuantity: number | null } }[];
};

type Page = Pick<NodeScope, 'memory' | 'states' | 'inputValues'>;

/**
 * Selects which of the shopper's values to include when the values of a page are collected. `edit` is the edit that set
 * the value.
 */
interface InputFilter {
  isInputWanted(edit: Edit, input: Input): boolean;
  isStateEntryWanted(edit: Edit): boolean;
}

/**
 * Selects the values that are restored after the next sign-in. Leaves out a value whose request is pending or has
 * failed, because the restored page would show the value but never send it.
 */
const filterForNextSignIn: InputFilter = {
  isInputWanted(edit, { hasOwnParameterName }) {
    const isSaved = !edit.mayStillFail && !edit.isRefusedOrLost;
    // Keep an input with its own parameter name even if its request has failed: every later request of the page
    // contains the value of this input.
    return isSaved || hasOwnParameterName;
  },
  // State entries need no filter of their own: an entry that was set together with an input is left out whenever that
  // input is left out.
  isStateEntryWanted: () => true,
};

/** Returns the shopper's input on a page, so that it can be restored after the next sign-in. */
export function serializeInputToRestoreAfterSignIn(page: Page): SerializedUserInput {
  const { memory, states } = page;
  const hasNeverLoaded = memory.isEmpty && states.statesRemovedWithThisPage.length === 0;
  // If the page has never loaded, its controls haven't received the restored input yet. Return this input again, so
  // that it isn't lost.
  if (hasNeverLoaded && memory.restoredInput) return serializeUserInput(memory.restoredInput);
  return serializeUserInput(collectUserInput(page, filterForNextSignIn));
}

/**
 * Returns the values that the shopper has set on a page and that the backend hasn't confirmed yet. The next page with
 * the same URL shows these values.
 */
export function findUnconfirmedInputForNextVisit(page: Page): UserInput {
  const isUnconfirmed = ({ mayStillFail }: Edit) => mayStillFail;
  const { inputs, entries } = collectUserInput(page, {
    isInputWanted: isUnconfirmed,
    isStateEntryWanted: isUnconfirmed,
  });
  // A control in a tray and a control on the page can belong to the same setting, such as the delivery day. Only the
  // newer of the two values is kept.
  const latest = inputs.filter((input) => !inputs.some((other) => isNewerNamesake(other, input)));
  // A control can be on the page and in a tray. When the page opens again, the tray is closed. So a value that was set
  // in the tray is copied to the control on the page.
  const copiesForPage = latest.filter(({ tray }) => tray).map((input) => ({ ...input, tray: '' }));
  return { inputs: [...latest, ...copiesForPage], entries };
}

/**
 * Whether `other` is the same control as the given input, but in a second place (one on the page, one in a tray), and
 * has a newer value.
 */
function isNewerNamesake(other: InputSetByUser, { name, tray, edit }: InputSetByUser): boolean {
  const isSameControl = other.name === name && Boolean(other.tray) !== Boolean(tray);
  return isSameControl && other.edit.createdAt > edit.createdAt;
}

/**
 * Collects all unconfirmed amounts, and the values of inputs and states that match the filter and aren't secret.
 *
 * Values that belong together (set by the same edit, or entries of the same state) are restored together or not at all.
 * Otherwise the page might show a total without the choice that it was calculated from.
 */
function collectUserInput(page: Page, filter: InputFilter): UserInput {
  const inputs = collectInputs(page, filter);
  const amounts = findAmounts(page.memory);
  const entries = collectStateEntries(page, filter, inputs);
  const omittedEntries = findEntriesToOmit(page, { inputs, amounts, entries });
  const restorable = findRestorableValues(page, [...inputs, ...entries], omittedEntries);
  const isRestorable = (value: HeldValue) => restorable.has(value);
  return {
    inputs: inputs.filter(isRestorable).map(withoutHolder),
    entries: entries.filter(isRestorable).map(withoutHolder),
    amounts,
  };
}

/** Returns the state entries that must not be restored: secrets, and entries that quantity pickers set again. */
function findEntriesToOmit(page: Page, { inputs, amounts, entries }: CollectedValues): readonly HeldValue[] {
  const secrets = entries.filter(({ value }) => isSecret(page, value));
  if (amounts.length === 0) return secrets;
  // When amounts are restored, their pickers set entries such as the total again. An entry that no input has set may be
  // such an entry.
  const entriesOfPickers = entries.filter(({ edit }) => !isSetByInput(edit, inputs));
  return [...secrets, ...entriesOfPickers];
}

/**
 * Returns the values that the shopper has entered into the inputs accepted by `isInputWanted`, except secrets such as
 * passwords.
 */
function collectInputs(page: Page, { isInputWanted }: InputFilter): readonly (InputSetByUser & HeldValue)[] {
  return findTouchedValuesWithTrays<Input>('inputs', page.memory).flatMap(({ value: input, ...place }) => {
    const { holder, restorableValue: set } = input;
    return set && isInputWanted(set.edit, input) && !isSecret(page, set.value) ? [{ holder, ...place, ...set }] : [];
  });
}

/**
 * Returns the state entries that the shopper has changed, so that they can be restored when the page is opened again.
 * Skips entries set by a button that has also sent a request: such an entry may mean "loading", and the restored page
 * would keep loading forever.
 */
function collectStateEntries(page: Page, { isStateEntryWanted }: InputFilter, inputs: readonly HeldValue[]) {
  const entries = page.states.statesRemovedWithThisPage.flatMap((state) =>
    state.entriesSetByUserOrObservers.map((entry) => ({ holder: state, ...entry })),
  );
  return entries.filter(({ edit }) => {
    const hasSentRequest = edit.ownCall !== undefined || edit.hasStartedSearch;
    return isStateEntryWanted(edit) && (isSetByInput(edit, inputs) || !hasSentRequest);
  });
}

/** Whether an edit was made in one of the inputs, and not with a button or a quantity picker. */
function isSetByInput({ holders }: Edit, inputs: readonly HeldValue[]): boolean {
  return inputs.some(({ holder }) => holders.has(holder));
}

function isSecret({ inputValues }: Page, value: unknown): boolean {
  return inputValues.findKeysWithSecretValues({ value: formatWithoutQuotes(value) }).length > 0;
}

function findAmounts(memory: ComponentMemory): readonly AmountsSetByUser[] {
  return findTouchedValuesWithTrays<AmountPickers>('pickers', memory)
    .map(({ value, ...place }) => ({ ...place, value: value.pickers.map(({ amount }) => amount.unconfirmedQuantity) }))
    .filter(({ value }) => value.some((amount) => amount !== null));
}

/** Where a value is stored (an input or a state), and the edit that has set it. */
interface HeldValue {
  readonly holder: ValueHolder;
  readonly edit: Edit;
}

/** The values that were collected on a page, before it is decided which of them can be restored. */
interface CollectedValues {
  readonly inputs: readonly HeldValue[];
  readonly amounts: readonly AmountsSetByUser[];
  readonly entries: readonly (HeldValue & { readonly value?: unknown })[];
}

function withoutHolder<V extends HeldValue>({ holder, ...value }: V): Omit<V, 'holder'> {
  return value;
}

/**
 * Returns the values that can be restored. If an edit has set several values, either all of them are restored or none.
 * None are restored if the edit has also changed another page, or a state that has an entry in `omittedEntries`.
 */
function findRestorableValues(
  { states }: Page,
  values: readonly HeldValue[],
  omittedEntries: readonly HeldValue[],
): ReadonlySet<HeldValue> {
  const restorableHolders = new Set([...values.map(({ holder }) => holder), ...states.statesRemovedWithThisPage]);
  for (const { holder } of omittedEntries) restorableHolders.delete(holder);
  const isRestorable = ({ holder }: HeldValue) => restorableHolders.has(holder);
  const isIncomplete = (value: HeldValue) =>
    isRestorable(value) && [...value.edit.holders].some((holder) => !restorableHolders.has(holder));
  // Leaving out one value can make other edits incomplete, so repeat the search until it finds nothing.
  let incomplete = values.find(isIncomplete);
  while (incomplete) {
    restorableHolders.delete(incomplete.holder);
    incomplete = values.find(isIncomplete);
  }
  return new Set(values.filter(isRestorable));
}

/** Returns all values of the given `kind` that the shopper has changed, both on the page and in the trays above it. */
function findTouchedValuesWithTrays<T>(
  kind: string,
  memory: ComponentMemory,
  tray = '',
): readonly (InputPlace & { readonly value: T })[] {
  const trays = memory.findTouchedValues<{ readonly memory: ComponentMemory }>('overlays');
  return [
    ...memory.findTouchedValues<T>(kind).map(({ name, value }) => ({ name, tray, value })),
    ...trays.flatMap(({ name, value }) => findTouchedValuesWithTrays<T>(kind, value.memory, tray + name)),
  ];
}
