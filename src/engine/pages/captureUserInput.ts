import { toPlainText } from '../../records/values';
import type { ComponentMemory } from '../nodes/componentMemory';
import type { NodeScope } from '../nodes/nodeScope';
import {
  type InputPlace,
  type InputSetByUser,
  type SerializedUserInput,
  serializeUserInput,
  type UserInput,
} from '../nodes/userInput';
import type { Edit, ValueHolder } from '../state/timeline';

/** An input, as far as it can say what the shopper has set. */
interface Input {
  /** Edits know the input by this. */
  readonly holder: ValueHolder;
  readonly valueSetByUser: Omit<InputSetByUser, keyof InputPlace> | undefined;
  /** It has a name of its own, so that requests take it along. */
  readonly hasOwnParameterName: boolean;
}

/** What lets the shopper choose how many, of a product for example. */
type Choice = { readonly pickers: readonly { readonly amount: { readonly unconfirmed: number | null } }[] };

type Page = Pick<NodeScope, 'memory' | 'states' | 'inputValues'>;

/** What the shopper has set on a page that is about to go, but for calls that have not got through: nothing makes up for them. */
export function captureUserInput(page: Page): SerializedUserInput {
  const { memory, states } = page;
  // A page that has not come passes on what the one before it has left.
  if (memory.restoredInput && memory.isEmpty && states.unsharedStates.length === 0)
    return serializeUserInput(memory.restoredInput);
  const isKept = (edit: Edit, input?: Input) =>
    !input || input.hasOwnParameterName || !(edit.isPending || edit.hasFailed);
  return serializeUserInput(collectUserInput(page, isKept));
}

/**
 * What they have set there, and the shop has not answered yet: the next page at this address shows it, too. A control in a
 * tray may have the name of one on the page. Then the latest of the two counts for both.
 */
export function findPendingUserInput(page: Page): UserInput {
  const { inputs, entries } = collectUserInput(page, ({ isPending }) => isPending);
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
function collectUserInput(
  { memory, states, inputValues }: Page,
  isWanted: (edit: Edit, input?: Input) => boolean,
): UserInput {
  const isHidden = (value: unknown) => inputValues.findSecretKeys({ value: toPlainText(value) }).length > 0;
  const inputs = findTouchedValuesWithTrays<Input>('inputs', memory).flatMap(({ value: input, ...place }) => {
    const { valueSetByUser } = input;
    const isKept = valueSetByUser && isWanted(valueSetByUser.edit, input) && !isHidden(valueSetByUser.value);
    return isKept ? [{ holder: input.holder, ...place, ...valueSetByUser }] : [];
  });
  const amounts = findTouchedValuesWithTrays<Choice>('pickers', memory)
    .map(({ value, ...place }) => ({ ...place, value: value.pickers.map(({ amount }) => amount.unconfirmed) }))
    .filter(({ value }) => value.some((amount) => amount !== null));
  const isByInput = ({ holders }: Edit) => inputs.some(({ holder }) => holders.has(holder));
  // What a button has told the backend, or asked for, is over with the page: that it waits for the answer, say.
  const isOver = (edit: Edit) => !isByInput(edit) && (edit.hasOwnCall || edit.isSearch);
  const entries = states.unsharedStates
    .flatMap((state) => state.entriesSetByUser.map((entry) => ({ holder: state, ...entry })))
    .filter(({ edit }) => isWanted(edit) && !isOver(edit));
  // What an amount has set can't be told from what a button has. It is set anew when the amount comes back.
  const lost = entries.filter(({ edit, value }) => isHidden(value) || (amounts.length > 0 && !isByInput(edit)));
  const holders = new Set<ValueHolder>([...inputs.map(({ holder }) => holder), ...states.unsharedStates]);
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
