import type { OptimisticValue } from '../state/optimisticValue';
import { Edit } from '../state/timeline';
import type { NodeContext } from './node';

export interface InputPlace {
  readonly name: string;
  /** The name of the tray that contains the input. Undefined or empty for inputs on the page itself. */
  readonly tray?: string;
}

interface SetByUser<D> {
  readonly value?: unknown;
  /**
   * The values before this edit: the backend's value, and the shopper's earlier values. If the reloaded page still has
   * one of these values, the backend hasn't processed the edit yet, and the shopper's new value stays.
   */
  readonly seen: OptimisticValue;
  readonly edit: D;
}

/** A value that the shopper has set in an input. */
export interface InputSetByUser<D = Edit> extends SetByUser<D>, InputPlace {
  /** The parameters that requests contain for this input, even while the input isn't mounted. */
  readonly sent?: Readonly<Record<string, string | null>>;
}

/**
 * The amounts that the shopper has chosen in a component's quantity pickers, in the order of the pickers. An amount is
 * null if the shopper hasn't changed the amount, or if the backend has already saved the new amount.
 */
export interface AmountsSetByUser extends InputPlace {
  readonly value: readonly (number | null)[];
}

/** A value that the shopper has set in an entry of the page's state. */
export interface EntrySetByUser<D = Edit> extends SetByUser<D> {
  readonly id: NodeContext['id'];
  readonly path: string;
}

/**
 * Everything that the shopper has set on a page. The user input is stored when the app is closed, and restored when the
 * page is opened again.
 */
export interface UserInput<D = Edit> {
  readonly inputs: readonly InputSetByUser<D>[];
  readonly entries: readonly EntrySetByUser<D>[];
  readonly amounts?: readonly AmountsSetByUser[];
}

/** User input as JSON. Each edit becomes a number. Values with the same number were set by the same edit. */
export type SerializedUserInput = UserInput<number>;

/** Replaces the edits in the user input by numbers, so that the input can be stored as JSON. */
export function serializeUserInput(userInput: UserInput): SerializedUserInput {
  const serialize = <P extends SetByUser<Edit>>(part: P) => ({
    ...part,
    seen: omitSources(part.seen),
    edit: part.edit.createdAt,
  });
  return { ...userInput, inputs: userInput.inputs.map(serialize), entries: userInput.entries.map(serialize) };
}

/**
 * Copies the values without the edits and responses that have set them. These edits and responses no longer exist after
 * a restart of the app.
 */
function omitSources({ value, rollBackTo }: OptimisticValue): OptimisticValue {
  return { value, rollBackTo: rollBackTo && omitSources(rollBackTo) };
}

/**
 * Restores user input that was stored as JSON. Creates one new edit for each stored edit number, so that values set by
 * the same edit still belong together.
 */
export function deserializeUserInput(serialized: SerializedUserInput): UserInput {
  const { inputs, entries } = serialized;
  const editsByNumber = new Map([...inputs, ...entries].map(({ edit }) => [edit, new Edit()]));
  const deserialize = <P extends SetByUser<number>>(part: P) => ({
    ...part,
    edit: editsByNumber.get(part.edit) as Edit,
  });
  return { ...serialized, inputs: inputs.map(deserialize), entries: entries.map(deserialize) };
}
