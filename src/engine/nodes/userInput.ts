import type { OptimisticValue } from '../state/optimisticValue';
import { Edit } from '../state/timeline';
import type { NodeContext } from './node';

export interface InputPlace {
  readonly name: string;
  /** The tray that it lies in; none on the page itself. */
  readonly tray?: string;
}

interface SetByUser<D> {
  readonly value?: unknown;
  /** What the shop had given, and what the shopper had set before this: it may have taken that. */
  readonly seen: OptimisticValue;
  readonly edit: D;
}

/** What the shopper had set in an input. */
export interface InputSetByUser<D = Edit> extends SetByUser<D>, InputPlace {
  /** What requests take along of it, whether or not it is on screen. */
  readonly sent?: Readonly<Record<string, string | null>>;
}

/** How many the shopper had chosen, in each picker of a component; null where the shop has taken that, or they had set none. */
export interface AmountsSetByUser extends InputPlace {
  readonly value: readonly (number | null)[];
}

/** The same for an entry of a state. */
export interface EntrySetByUser<D = Edit> extends SetByUser<D> {
  readonly id: NodeContext['id'];
  readonly path: string;
}

/** What the shopper has set on a page. It outlives the app: to the next page it is as if that had only loaded again. */
export interface UserInput<D = Edit> {
  readonly inputs: readonly InputSetByUser<D>[];
  readonly entries: readonly EntrySetByUser<D>[];
  readonly amounts?: readonly AmountsSetByUser[];
}

/** In a text, what was set together has the same number. */
export type SerializedUserInput = UserInput<number>;

export function serializeUserInput(userInput: UserInput): SerializedUserInput {
  const values = ({ value, rollBackTo }: OptimisticValue): OptimisticValue => ({
    value,
    rollBackTo: rollBackTo && values(rollBackTo),
  });
  const write = <P extends SetByUser<Edit>>(part: P) => ({
    ...part,
    seen: values(part.seen),
    edit: part.edit.createdAt,
  });
  return { ...userInput, inputs: userInput.inputs.map(write), entries: userInput.entries.map(write) };
}

export function deserializeUserInput(serialized: SerializedUserInput): UserInput {
  const { inputs, entries } = serialized;
  const editsByNumber = new Map([...inputs, ...entries].map(({ edit }) => [edit, new Edit()]));
  const read = <P extends { readonly edit: number }>(part: P) => ({
    ...part,
    edit: editsByNumber.get(part.edit) as Edit,
  });
  return { ...serialized, inputs: inputs.map(read), entries: entries.map(read) };
}
