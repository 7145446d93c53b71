import type { OptimisticValue } from '../state/optimisticValue';
import { Edit } from '../state/timeline';
import type { NodeContext } from './node';

export interface Placed {
  readonly name: string;
  /** The tray that it lies in; none on the page itself. */
  readonly tray?: string;
}

interface Filled<D> {
  readonly value?: unknown;
  /** What the shop had given, and what the shopper had set before this: it may have taken that. */
  readonly seen: OptimisticValue;
  readonly edit: D;
}

/** What the shopper had set in an input. */
export interface FilledInput<D = Edit> extends Filled<D>, Placed {
  /** What requests take along of it, whether or not it is on screen. */
  readonly sent?: Readonly<Record<string, string | null>>;
}

/** How many the shopper had chosen, in each picker of a component; null where the shop has taken that, or they had set none. */
export interface FilledAmounts extends Placed {
  readonly value: readonly (number | null)[];
}

/** The same for an entry of a state. */
export interface FilledEntry<D = Edit> extends Filled<D> {
  readonly id: NodeContext['id'];
  readonly path: string;
}

/** What the shopper has set on a page. It outlives the app: to the next page it is as if that had only loaded again. */
export interface FilledIn<D = Edit> {
  readonly inputs: readonly FilledInput<D>[];
  readonly entries: readonly FilledEntry<D>[];
  readonly amounts?: readonly FilledAmounts[];
}

/** In a text, what was set together has the same number. */
export type WrittenForm = FilledIn<number>;

export function writeFilledIn(form: FilledIn): WrittenForm {
  const values = ({ value, rollBackTo }: OptimisticValue): OptimisticValue => ({
    value,
    rollBackTo: rollBackTo && values(rollBackTo),
  });
  const write = <P extends Filled<Edit>>(part: P) => ({ ...part, seen: values(part.seen), edit: part.edit.createdAt });
  return { ...form, inputs: form.inputs.map(write), entries: form.entries.map(write) };
}

export function readFilledIn(form: WrittenForm): FilledIn {
  const { inputs, entries } = form;
  const deeds = new Map([...inputs, ...entries].map(({ edit }) => [edit, new Edit()]));
  const read = <P extends { readonly edit: number }>(part: P) => ({ ...part, edit: deeds.get(part.edit) as Edit });
  return { ...form, inputs: inputs.map(read), entries: entries.map(read) };
}
