import { Deed } from '../state/timeline';
import type { NodeContext } from './node';

/** What the shopper had set in an input, and what the document or the state had given it. */
export interface FilledInput<D = Deed> {
  readonly name: string;
  readonly value?: unknown;
  readonly seen: unknown;
  readonly deed: D;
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
}

/** In a text, what was set together has the same number. */
export type WrittenForm = FilledIn<number>;

export function writeFilledIn({ inputs, entries }: FilledIn): WrittenForm {
  const write = <P extends { readonly deed: Deed }>(part: P) => ({ ...part, deed: part.deed.at });
  return { inputs: inputs.map(write), entries: entries.map(write) };
}

export function readFilledIn({ inputs, entries }: WrittenForm): FilledIn {
  const deeds = new Map([...inputs, ...entries].map(({ deed }) => [deed, new Deed()]));
  const read = <P extends { readonly deed: number }>(part: P) => ({ ...part, deed: deeds.get(part.deed) as Deed });
  return { inputs: inputs.map(read), entries: entries.map(read) };
}
