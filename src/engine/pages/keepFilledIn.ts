import { plainText } from '../../records/values';
import type { FilledInput, WrittenForm } from '../nodes/filledIn';
import type { NodeScope } from '../nodes/scope';
import type { Deed, Setting } from '../state/timeline';

/** An input, as far as it can say what the shopper has set. */
interface Input extends Setting {
  readonly filledIn: Omit<FilledInput, 'name'> | undefined;
}

/**
 * What the shopper has set on a page that is about to go. What was set together comes back together, or not at all, and so
 * does a state: without the amount or the hidden text that it came from, what the page has calculated would be wrong.
 */
export function keepFilledIn({
  memory,
  states,
  inputValues,
}: Pick<NodeScope, 'memory' | 'states' | 'inputValues'>): WrittenForm {
  const isHidden = (value: unknown) => inputValues.secretsIn({ value: plainText(value) }).length > 0;
  const inputs = memory.touched<Input>('inputs').flatMap(({ name, value: input }) => {
    const { filledIn } = input;
    return filledIn && !isHidden(filledIn.value) ? [{ holder: input, name, ...filledIn }] : [];
  });
  const isByInput = ({ settings }: Deed) => inputs.some(({ holder }) => settings.has(holder));
  // What a button has told the backend, or asked for, is over with the page: that it waits for the answer, say.
  const isOver = (deed: Deed) => !isByInput(deed) && (deed.isHeard || deed.isLookedFor);
  const entries = states.ownStates
    .flatMap((state) => state.filledIn.map((entry) => ({ holder: state, ...entry })))
    .filter(({ deed }) => !isOver(deed));
  // What an amount has set can't be told from what a button has.
  const hasAmounts = memory.touched('pickers').length > 0;
  const lost = entries.filter(({ deed, value }) => isHidden(value) || (hasAmounts && !isByInput(deed)));
  const holders = new Set<Setting>([...inputs.map(({ holder }) => holder), ...states.ownStates]);
  for (const { holder } of lost) holders.delete(holder);
  const comesBack = ({ settings }: Deed) => [...settings].every((setting) => holders.has(setting));
  for (let before = 0; before !== holders.size; ) {
    before = holders.size;
    for (const { holder, deed } of [...inputs, ...entries]) if (!comesBack(deed)) holders.delete(holder);
  }
  const write = <P extends { readonly holder: Setting; readonly deed: Deed }>({ holder, deed, ...part }: P) =>
    holders.has(holder) ? [{ ...part, deed: deed.at }] : [];
  return { inputs: inputs.flatMap(write), entries: entries.flatMap(write) };
}
