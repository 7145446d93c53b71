import { calculations } from '../engine/state/operators';
import { isMap, type JsonMap, toNumber } from '../records/codecs';
import type { Fields, RecordType } from '../records/record';
import { initialValueOf, type StateEntries } from './adviceOnBooleans';
import { quoteShortened } from './adviceOnUnreadableResponses';

/** The names of the parameters for the smallest and the largest amount. A component uses one of these pairs. */
const limitKeys = [
  ['start', 'end'],
  ['minCount', 'maxCount'],
] as const;

/**
 * Reports a minimum that is higher than the maximum, and an initial amount below the minimum. A maximum of 0 is no
 * mistake, because it means that the product is sold out.
 */
export function findImpossibleAmounts(
  { fields, defaults }: RecordType<Fields>,
  parameters: JsonMap,
  state?: StateEntries,
): readonly string[] {
  return limitKeys.flatMap(([minKey, maxKey]) => {
    if (!fields[minKey] || !fields[maxKey]) return [];
    const numberOf = (key: string) => toNumber(initialValueOf(parameters[key] ?? defaults[key], state)) ?? 0;
    const [min, max, initialAmount] = [numberOf(minKey), numberOf(maxKey), numberOf('initialValue')];
    if (min > max && max !== 0 && !parameters.allowOverflow)
      return [`"${minKey}" (${min}) is greater than "${maxKey}" (${max}), so no amount can be chosen.`];
    if (initialAmount > 0 && initialAmount < min)
      return [`"initialValue" (${initialAmount}) is less than "${minKey}" (${min}), the smallest possible amount.`];
    return [];
  });
}

export function isCalculation({ operation }: JsonMap): boolean {
  return typeof operation === 'string' && operation in calculations;
}

/** Finds the values in a calculation that are not numbers. */
export function findNonNumericOperands(
  { path, value, additionalOperations }: JsonMap,
  entries: StateEntries,
): readonly string[] {
  const further = Array.isArray(additionalOperations) ? additionalOperations.filter(isMap) : [];
  const operands = [`[path:${path}]`, value, ...further.map((step) => step.value)];
  return operands.flatMap((operand) => {
    const [, name] = /^\[path:(.*)\]$/.exec(String(operand)) ?? [];
    return name === undefined
      ? describeNonNumericOperand('"value"', operand)
      : describeNonNumericOperand(`The entry "${name}"`, entries.get(name));
  });
}

/**
 * Returns a warning if a value in a calculation is not a number, because the result would then be 0. An empty text is
 * allowed, because an empty field counts as 0.
 */
export function describeNonNumericOperand(description: string, value: unknown): readonly string[] {
  const isKnownLater = /^\[(path|var):/.test(String(value));
  if (value === undefined || value === '' || isKnownLater || toNumber(value) !== undefined) return [];
  return [`${description} is ${quoteShortened(value)}, which is not a number. Calculations with it give 0.`];
}

/** Finds intervals of a few milliseconds, where the developer probably meant seconds. */
export function findTooFrequentPolling({ timeInMilliseconds: time }: JsonMap): readonly string[] {
  const number = toNumber(time) ?? 0;
  const isHurried = number > 0 && number < 250;
  return isHurried ? [`"timeInMilliseconds" is ${number}. For ${number} seconds, write ${number}000.`] : [];
}
