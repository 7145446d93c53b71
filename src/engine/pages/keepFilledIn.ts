import { plainText } from '../../records/values';
import { type FilledIn, type FilledInput, type WrittenForm, writeFilledIn } from '../nodes/filledIn';
import type { NodeScope } from '../nodes/scope';
import type { Deed, Setting } from '../state/timeline';

/** An input, as far as it can say what the shopper has set. */
interface Input extends Setting {
  readonly filledIn: Omit<FilledInput, 'name'> | undefined;
  /** It has a name of its own, so that requests take it along. */
  readonly isSentAlong: boolean;
}

type Page = Pick<NodeScope, 'memory' | 'states' | 'inputValues'>;

/** What the shopper has set on a page that is about to go, but for calls that have not got through: nothing makes up for them. */
export function keepFilledIn(page: Page): WrittenForm {
  return writeFilledIn(filledInOn(page, ({ isSentAlong }, deed) => isSentAlong || !(deed.isOpen || deed.isRefused)));
}

/**
 * What they have set there, or in a sheet over it, and the shop has not answered yet: the next page at this address shows it,
 * too. Where both have the same, the latest counts.
 */
export function onItsWay(page: Page): FilledIn {
  const own = touchedIn(page.memory);
  const sheets = page.memory.touched<Pick<NodeScope, 'memory'>>('overlays');
  const inSheets = sheets.flatMap(({ value }) => touchedIn(value.memory));
  const latestOf = (inputs: readonly Touched[], others: readonly Touched[]) =>
    inputs.filter(
      ({ name, value }) => !others.some((other) => other.name === name && madeAt(other.value) > madeAt(value)),
    );
  return filledInOn(page, (_, deed) => deed.isOpen, [...latestOf(own, inSheets), ...latestOf(inSheets, own)]);
}

interface Touched {
  readonly name: string;
  readonly value: Input;
}

function touchedIn(memory: NodeScope['memory']): readonly Touched[] {
  return memory.touched<Input>('inputs');
}

function madeAt({ filledIn }: Input): number {
  return filledIn?.deed.at ?? 0;
}

/**
 * What was set together comes back together, or not at all, and so does a state: without the amount or the hidden text that
 * it came from, what the page has calculated would be wrong.
 */
function filledInOn(
  { memory, states, inputValues }: Page,
  isWanted: (input: Input, deed: Deed) => boolean,
  touched = touchedIn(memory),
): FilledIn {
  const isHidden = (value: unknown) => inputValues.secretsIn({ value: plainText(value) }).length > 0;
  const inputs = touched.flatMap(({ name, value: input }) => {
    const { filledIn } = input;
    const isKept = filledIn && isWanted(input, filledIn.deed) && !isHidden(filledIn.value);
    return isKept ? [{ holder: input, name, ...filledIn }] : [];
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
  const keep = <P extends { readonly holder: Setting }>({ holder, ...part }: P) => (holders.has(holder) ? [part] : []);
  return { inputs: inputs.flatMap(keep), entries: entries.flatMap(keep) };
}
