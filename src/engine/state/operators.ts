import { isMap, type JsonMap, real } from '../../records/codecs';
import { parseNumber, roundTo15Digits } from '../../records/values';
import type { Operator } from '../actions/records';
import { readBooleanOrTrueTextOrThrow, readMapOrJsonOrThrow, toTextOrThrowIfNull } from '../nodes/convert';
import { findDesignTokenFamily } from './findDesignTokenFamily';

/** Returns the new value of an entry, or undefined to leave it unchanged. */
type Assign = (current: unknown, operand: unknown, args: readonly unknown[]) => unknown;
type Compare = (current: unknown, operand: unknown, reverse: boolean) => boolean;
type Pair = readonly [current: number, operand: number];
type Calculate = (current: unknown, operand: unknown, reverse: boolean) => number;

/*
 * The operators of page documents. They never throw. With unsuitable values an assignment changes nothing, a comparison
 * is false, and a calculation returns 0.
 */

export const assignments: Partial<Record<Operator, Assign>> = {
  set: (current, operand) => {
    const family = findDesignTokenFamily(current);
    if (family) return findDesignTokenFamily(operand) === family ? operand : undefined;
    return convertToTypeOf(current, operand);
  },

  insert: changeList((list, value) => [...list, value]),
  insertAll: changeList((list, value) => (Array.isArray(value) ? [...list, ...value] : undefined)),
  insertAt: changeList((list, value, [at]) => (isIndexIn(at, list) ? list.toSpliced(at, 0, value) : undefined)),
  replaceAt: changeList((list, value, [at]) => (isIndexIn(at, list) ? list.with(at, value) : undefined)),
  replaceRange: changeList((list, value, [from, to, ...more]) =>
    isIndexIn(from, list) && isIndexIn(to, list) && from < to && more.length === 0 && Array.isArray(value)
      ? list.toSpliced(from, to - from + 1, ...value)
      : undefined,
  ),
  removeLast: changeList((list) => (list.length > 0 ? list.slice(0, -1) : undefined)),
  removeAt: changeList((list, _, [at]) => (isIndexIn(at, list) ? list.toSpliced(at, 1) : undefined)),
  removeAll: changeList(() => []),

  add: changeMap((map, value, [key]) =>
    isKey(key) ? { ...map, [key]: Object.hasOwn(map, key) ? map[key] : value } : undefined,
  ),
  addAll: changeMap((map, value) => (isMap(value) ? { ...map, ...value } : undefined)),
  update: changeMap((map, value, [key]) =>
    isKey(key) && Object.hasOwn(map, key) ? { ...map, [key]: value } : undefined,
  ),
  remove: changeMap((map, _, keys) =>
    keys.length > 0
      ? Object.fromEntries(Object.entries(map).filter(([key]) => !keys.some((gone) => String(gone) === key)))
      : undefined,
  ),
  clear: changeMap(() => ({})),
};

export const comparisons: Partial<Record<Operator, Compare>> = {
  gt: compareNumbersOrLengths((a, b) => a > b),
  lt: compareNumbersOrLengths((a, b) => a < b),
  gte: compareNumbersOrLengths((a, b) => a >= b),
  lte: compareNumbersOrLengths((a, b) => a <= b),
  eq: (current, operand) => isPrimitive(operand) && convertToTypeOf(operand, current) === operand,
  ne: (current, operand) => {
    const converted = isPrimitive(operand) ? convertToTypeOf(operand, current) : undefined;
    return converted !== undefined && converted !== operand;
  },
  range: (current, operand) => {
    const bounds = typeof operand === 'string' ? operand.split('|:|').map(parseNumber) : [];
    const [low, high] = bounds;
    if (bounds.length !== 2 || low === undefined || high === undefined || typeof current !== 'number') return false;
    return low <= current && current <= high;
  },
  // "and" is true if all conditions are true. "or" is true if any condition is true. Exception: "or" is false if an
  // undefined condition comes before the first true one. A condition is undefined if its entry doesn't exist.
  and: (_, results) => Array.isArray(results) && results.every((result) => result === true),
  or: (_, results) => Array.isArray(results) && results.find((result) => result !== false) === true,
};

export const calculations: Partial<Record<Operator, Calculate>> = {
  sum: arithmetic((a, b) => roundTo15Digits(a + b, a, b)),
  subtract: arithmetic((a, b) => roundTo15Digits(a - b, a, b)),
  multiply: arithmetic((a, b) => roundTo15Digits(a * b)),
  divide: arithmetic((a, b) => roundTo15Digits(a / b)),
};

function changeList(change: (list: readonly unknown[], value: unknown, args: readonly unknown[]) => unknown): Assign {
  return (current, operand, args) => (Array.isArray(current) ? change(current, operand, args) : undefined);
}

function changeMap(change: (map: JsonMap, value: unknown, args: readonly unknown[]) => unknown): Assign {
  return (current, operand, args) => (isMap(current) ? change(current, operand, args) : undefined);
}

function compareNumbersOrLengths(compare: (a: number, b: number) => boolean): Compare {
  return (current, operand, reverse) => {
    const pair = bothAsNumbers(current, operand) ?? bothAsLengths(current, operand);
    return pair !== undefined && compare(...swapIf(reverse, pair));
  };
}

function arithmetic(calculate: (a: number, b: number) => number): Calculate {
  return (current, operand, reverse) => {
    const pair = bothAsNumbers(current, operand);
    const result = pair ? calculate(...swapIf(reverse, pair)) : 0;
    return Number.isFinite(result) ? result : 0;
  };
}

/** Documents can swap the two sides of an operation, for example to subtract an entry from 100. */
function swapIf(isReversed: boolean, [current, operand]: Pair): Pair {
  return isReversed ? [operand, current] : [current, operand];
}

/** Returns both values as numbers, or undefined if one of them isn't numeric. */
function bothAsNumbers(current: unknown, operand: unknown): Pair | undefined {
  const right = typeof operand === 'string' ? parseNumber(operand) : operand;
  const left = convertToTypeOf(0, current);
  return typeof left === 'number' && typeof right === 'number' ? [left, right] : undefined;
}

/**
 * Converts both values to text, and returns the lengths of the two texts. Used to compare values that aren't numbers.
 */
function bothAsLengths(current: unknown, operand: unknown): Pair | undefined {
  const left = typeof operand === 'string' ? convertToTypeOf(operand, current) : undefined;
  return typeof left === 'string' && typeof operand === 'string' ? [left.length, operand.length] : undefined;
}

/** Converts a value to the type of `model`. Returns undefined if that is impossible. */
function convertToTypeOf(model: unknown, value: unknown): unknown {
  try {
    if (typeof model === 'string') return toTextOrThrowIfNull(value);
    if (typeof model === 'number') return real.read(value);
    if (typeof model === 'boolean') return readBooleanOrTrueTextOrThrow(value);
    if (Array.isArray(model)) return Array.isArray(value) ? value : undefined;
    return isMap(model) ? readMapOrJsonOrThrow(value) : undefined;
  } catch {
    return undefined;
  }
}

function isPrimitive(value: unknown): boolean {
  return typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean';
}

function isIndexIn(index: unknown, list: readonly unknown[]): index is number {
  return Number.isInteger(index) && (index as number) >= 0 && (index as number) < list.length;
}

function isKey(key: unknown): key is string {
  return key !== undefined && key !== null;
}
