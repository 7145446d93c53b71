import { calculations } from '../engine/state/operators';
import { isMap, type JsonMap, toNumber } from '../records/codecs';
import type { Fields, RecordType } from '../records/record';
import { initialValueOf, type StateEntries } from './adviceOnBooleans';
import { quoteShortened } from './adviceOnUnreadableResponses';

/** The least and the most that can be chosen. */
const limitKeys = [
  ['start', 'end'],
  ['minCount', 'maxCount'],
] as const;

/** Limits between which there is nothing, and an amount outside of them. Of what is sold out the most is 0. */
export function findImpossibleAmounts(
  { fields, defaults }: RecordType<Fields>,
  parameters: JsonMap,
  state?: StateEntries,
): readonly string[] {
  return limitKeys.flatMap(([least, most]) => {
    if (!fields[least] || !fields[most]) return [];
    const [start = 0, end = 0, first = 0] = [least, most, 'initialValue'].map((key) =>
      toNumber(initialValueOf(parameters[key] ?? defaults[key], state)),
    );
    if (start > end && end !== 0 && !parameters.allowOverflow)
      return [`"${least}" (${start}) is greater than "${most}" (${end}), so no amount can be chosen.`];
    const isTooLow = first > 0 && first < start;
    return isTooLow
      ? [`"initialValue" (${first}) is less than "${least}" (${start}), the smallest possible amount.`]
      : [];
  });
}

export function isCalculation({ operation }: JsonMap): boolean {
  return typeof operation === 'string' && operation in calculations;
}

/** What the steps of a calculation can't count with. */
export function findNonNumericOperands(
  { path, value, additionalOperations }: JsonMap,
  entries: StateEntries,
): readonly string[] {
  const further = Array.isArray(additionalOperations) ? additionalOperations.filter(isMap) : [];
  const operands = [`[path:${path}]`, value, ...further.map((step) => step.value)];
  return operands.flatMap((operand) => {
    const [, name] = /^\[path:(.*)\]$/.exec(String(operand)) ?? [];
    return name === undefined
      ? warnUnlessNumber('"value"', operand)
      : warnUnlessNumber(`The entry "${name}"`, entries.get(name));
  });
}

/** The shopper would read the 0 that a calculation makes of it. An empty field is meant to give one. */
export function warnUnlessNumber(description: string, value: unknown): readonly string[] {
  const isKnownLater = /^\[(path|var):/.test(String(value));
  if (value === undefined || value === '' || isKnownLater || toNumber(value) !== undefined) return [];
  return [`${description} is ${quoteShortened(value)}, which is not a number. Calculations with it give 0.`];
}

/** Times are in milliseconds. Nobody means to wait for a few of them. */
export function findTooFrequentPolling({ timeInMilliseconds: time }: JsonMap): readonly string[] {
  const number = toNumber(time) ?? 0;
  const isHurried = number > 0 && number < 250;
  return isHurried ? [`"timeInMilliseconds" is ${number}. For ${number} seconds, write ${number}000.`] : [];
}
