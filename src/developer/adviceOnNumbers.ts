import { calculations } from '../engine/state/operators';
import { isMap, type JsonMap, numberIn } from '../records/kinds';
import type { Fields, RecordType } from '../records/record';
import { firstValue, type State } from './adviceOnTruths';
import { quoted } from './unreadable';

/** The least and the most that can be chosen. */
const limits = [
  ['start', 'end'],
  ['minCount', 'maxCount'],
] as const;

/** Limits between which there is nothing, and an amount outside of them. Of what is sold out the most is 0. */
export function oddAmounts(
  { fields, defaults }: RecordType<Fields>,
  parameters: JsonMap,
  state?: State,
): readonly string[] {
  return limits.flatMap(([least, most]) => {
    if (!fields[least] || !fields[most]) return [];
    const [start = 0, end = 0, first = 0] = [least, most, 'initialValue'].map((key) =>
      numberIn(firstValue(parameters[key] ?? defaults[key], state)),
    );
    if (start > end && end !== 0 && !parameters.allowOverflow)
      return [`"${least}" is ${start}, and "${most}" ${end}: nothing can be chosen.`];
    const isTooLow = first > 0 && first < start;
    return isTooLow ? [`"initialValue" is ${first}, and "${least}" ${start}: so few can't be chosen.`] : [];
  });
}

/** What a calculation makes 0 of, and the shopper would read that. An empty field is meant to. */
export function uncountable(
  { operation, path, value, additionalOperations }: JsonMap,
  entries: State,
): readonly string[] {
  if (typeof operation !== 'string' || !(operation in calculations)) return [];
  const further = Array.isArray(additionalOperations) ? additionalOperations.filter(isMap) : [];
  const operands = [`[path:${path}]`, value, ...further.map((step) => step.value)];
  return operands.flatMap((operand) => {
    const [, kind, name] = /^\[(path|var):(.*)\]$/.exec(String(operand)) ?? [];
    const found = kind ? entries.get(name) : operand;
    if (kind === 'var' || found === undefined || found === '' || numberIn(found) !== undefined) return [];
    const what = kind ? `The entry "${name}"` : '"value"';
    return [`${what} is ${quoted(found)}, which is no number. A calculation with it gives 0.`];
  });
}

/** Times are in milliseconds. Nobody means to wait for a few of them. */
export function hurriedPolling({ timeInMilliseconds: time }: JsonMap): readonly string[] {
  const number = numberIn(time) ?? 0;
  const isHurried = number > 0 && number < 250;
  return isHurried ? [`"timeInMilliseconds" is ${number}, which is at once. ${number} seconds are ${number}000.`] : [];
}
