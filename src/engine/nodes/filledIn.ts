import { Deed } from '../state/timeline';
import type { NodeContext } from './node';

export interface Placed {
  readonly name: string;
  /** The tray that it lies in; none on the page itself. */
  readonly tray?: string;
}

/** What the shopper had set in an input, and what the document or the state had given it. */
export interface FilledInput<D = Deed> extends Placed {
  readonly value?: unknown;
  readonly seen: unknown;
  /** What requests take along of it, whether or not it is on screen. */
  readonly sent?: Readonly<Record<string, string | null>>;
  readonly deed: D;
}

/** How many the shopper had chosen, in each picker of a component; null where the shop has taken that, or they had set none. */
export interface FilledAmounts extends Placed {
  readonly value: readonly (number | null)[];
}

/** The same for an entry of a state. */
export interface FilledEntry<D = Deed> {
  readonly id: NodeContext['id'];
  readonly path: string;
  readonly value: unknown;
  readonly declared: unknown;
  readonly deed: D;
}

/** What the shopper has set on a page. It outlives the app: to the next page it is as if that had only loaded again. */
export interface FilledIn<D = Deed> {
  readonly inputs: readonly FilledInput<D>[];
  readonly entries: readonly FilledEntry<D>[];
  readonly amounts?: readonly FilledAmounts[];
}

/** In a text, what was set together has the same number. */
export type WrittenForm = FilledIn<number>;

export function writeFilledIn(form: FilledIn): WrittenForm {
  const write = <P extends { readonly deed: Deed }>(part: P) => ({ ...part, deed: part.deed.at });
  return { ...form, inputs: form.inputs.map(write), entries: form.entries.map(write) };
}

export function readFilledIn(form: WrittenForm): FilledIn {
  const { inputs, entries } = form;
  const deeds = new Map([...inputs, ...entries].map(({ deed }) => [deed, new Deed()]));
  const read = <P extends { readonly deed: number }>(part: P) => ({ ...part, deed: deeds.get(part.deed) as Deed });
  return { ...form, inputs: inputs.map(read), entries: entries.map(read) };
}
