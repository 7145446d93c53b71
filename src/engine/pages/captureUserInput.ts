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

/** An input component, as far as this file needs it. */
interface Input {
  /** Identifies the input in `Edit.holders`. */
  readonly holder: ValueHolder;
  readonly valueSetByUser: Omit<InputSetByUser, keyof InputPlace> | undefined;
  /**
   * Whether the document gives the input a parameter name of its own. Then every request of the page contains its
   * value.
   */
  readonly hasOwnParameterName: boolean;
}

/** A component that sets amounts, such as the "−" and "+" of a product. */
type Choice = { readonly pickers: readonly { readonly amount: { readonly unconfirmed: number | null } }[] };

type Page = Pick<NodeScope, 'memory' | 'states' | 'inputValues'>;

/**
 * Returns what the shopper has set on a page, to restore it after the app was closed or the shopper has signed in
 * again. Values whose own request is pending or has failed are left out, unless later requests contain them anyway:
 * nothing would send them again.
 */
export function captureUserInput(page: Page): SerializedUserInput {
  const { memory, states } = page;
  // If the page never arrived, it passes on what it has taken over from the page before it.
  if (memory.restoredInput && memory.isEmpty && states.unsharedStates.length === 0)
    return serializeUserInput(memory.restoredInput);
  const isKept = (edit: Edit, input?: Input) =>
    !input || input.hasOwnParameterName || !(edit.isPending || edit.hasFailed);
  return serializeUserInput(collectUserInput(page, isKept));
}

/**
 * Returns what the shopper has set on a page and the backend hasn't confirmed yet. The next page with the same URL
 * shows these values.
 *
 * A control in a tray may have the same name as a control on the page. Then both get the latest of their values.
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
 * Collects the values of inputs, amounts and states that match `isWanted`.
 *
 * Values that were set by the same edit are restored together or not at all, and so are the entries of a state.
 * Otherwise the page might show a total without the amount that it was calculated from.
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
  // What a button has sent or searched for isn't restored. For example, its state may say that it waits for a response,
  // which the next page will never get.
  const isOver = (edit: Edit) => !isByInput(edit) && (edit.hasOwnCall || edit.isSearch);
  const entries = states.unsharedStates
    .flatMap((state) => state.entriesSetByUser.map((entry) => ({ holder: state, ...entry })))
    .filter(({ edit }) => isWanted(edit) && !isOver(edit));
  // Entries that an amount has set can't be told from those that a button has set. They are left out, because restoring
  // the amount sets them again.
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

/** Returns all values of a kind that the shopper has changed, on the page and in the trays above it. */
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
