import { toPlainText } from '../../records/values';
import { type FilledIn, type FilledInput, type Placed, type WrittenForm, writeFilledIn } from '../nodes/filledIn';
import type { Memory } from '../nodes/memory';
import type { NodeScope } from '../nodes/scope';
import type { Edit, ValueHolder } from '../state/timeline';

/** An input, as far as it can say what the shopper has set. */
interface Input {
  /** Edits know the input by this. */
  readonly setting: ValueHolder;
  readonly filledIn: Omit<FilledInput, keyof Placed> | undefined;
  /** It has a name of its own, so that requests take it along. */
  readonly isSentAlong: boolean;
}

/** What lets the shopper choose how many, of a product for example. */
type Choice = { readonly pickers: readonly { readonly amount: { readonly unconfirmed: number | null } }[] };

type Page = Pick<NodeScope, 'memory' | 'states' | 'inputValues'>;

/** What the shopper has set on a page that is about to go, but for calls that have not got through: nothing makes up for them. */
export function keepInput(page: Page): WrittenForm {
  const { memory, states } = page;
  // A page that has not come passes on what the one before it has left.
  if (memory.before && memory.isEmpty && states.ownStates.length === 0) return writeFilledIn(memory.before);
  const isKept = (edit: Edit, input?: Input) => !input || input.isSentAlong || !(edit.isPending || edit.isRefused);
  return writeFilledIn(filledInOn(page, isKept));
}

/**
 * What they have set there, and the shop has not answered yet: the next page at this address shows it, too. A control in a
 * tray may have the name of one on the page. Then the latest of the two counts for both.
 */
export function pendingInput(page: Page): FilledIn {
  const { inputs, entries } = filledInOn(page, ({ isPending }) => isPending);
  const latest = inputs.filter(({ name, tray, edit }) =>
    inputs.every((other) => other.name !== name || !other.tray === !tray || other.edit.createdAt <= edit.createdAt),
  );
  const inTrays = latest.filter(({ tray }) => tray);
  return { inputs: [...latest, ...inTrays.map((input) => ({ ...input, tray: '' }))], entries };
}

/**
 * What was set together comes back together, or not at all, and so does a state: without the amount or the hidden text that
 * it came from, what the page has calculated would be wrong.
 */
function filledInOn({ memory, states, inputValues }: Page, isWanted: (edit: Edit, input?: Input) => boolean): FilledIn {
  const isHidden = (value: unknown) => inputValues.secretsIn({ value: toPlainText(value) }).length > 0;
  const inputs = touchedIn<Input>('inputs', memory).flatMap(({ value: input, ...place }) => {
    const { filledIn } = input;
    const isKept = filledIn && isWanted(filledIn.edit, input) && !isHidden(filledIn.value);
    return isKept ? [{ holder: input.setting, ...place, ...filledIn }] : [];
  });
  const amounts = touchedIn<Choice>('pickers', memory)
    .map(({ value, ...place }) => ({ ...place, value: value.pickers.map(({ amount }) => amount.unconfirmed) }))
    .filter(({ value }) => value.some((amount) => amount !== null));
  const isByInput = ({ holders }: Edit) => inputs.some(({ holder }) => holders.has(holder));
  // What a button has told the backend, or asked for, is over with the page: that it waits for the answer, say.
  const isOver = (edit: Edit) => !isByInput(edit) && (edit.hasOwnCall || edit.isSearch);
  const entries = states.ownStates
    .flatMap((state) => state.filledIn.map((entry) => ({ holder: state, ...entry })))
    .filter(({ edit }) => isWanted(edit) && !isOver(edit));
  // What an amount has set can't be told from what a button has. It is set anew when the amount comes back.
  const lost = entries.filter(({ edit, value }) => isHidden(value) || (amounts.length > 0 && !isByInput(edit)));
  const holders = new Set<ValueHolder>([...inputs.map(({ holder }) => holder), ...states.ownStates]);
  for (const { holder } of lost) holders.delete(holder);
  const comesBack = ({ holders: settings }: Edit) => [...settings].every((setting) => holders.has(setting));
  for (let before = 0; before !== holders.size; ) {
    before = holders.size;
    for (const { holder, edit } of [...inputs, ...entries]) if (!comesBack(edit)) holders.delete(holder);
  }
  const keep = <P extends { readonly holder: ValueHolder }>({ holder, ...part }: P) =>
    holders.has(holder) ? [part] : [];
  return { inputs: inputs.flatMap(keep), entries: entries.flatMap(keep), amounts };
}

/** All of a kind that the shopper has made something of, on the page and in the trays over it. */
function touchedIn<T>(kind: string, memory: Memory, tray = ''): readonly (Placed & { readonly value: T })[] {
  const trays = memory.touched<{ readonly memory: Memory }>('overlays');
  return [
    ...memory.touched<T>(kind).map(({ name, value }) => ({ name, tray, value })),
    ...trays.flatMap(({ name, value }) => touchedIn<T>(kind, value.memory, tray + name)),
  ];
}
