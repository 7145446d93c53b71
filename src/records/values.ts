import { ReadError } from './errors';

/** Compares two values by their content. Records are only equal if they have the same definition. */
export function deepEqual(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  const areObjects = typeof a === 'object' && typeof b === 'object' && a !== null && b !== null;
  if (!areObjects) return Number.isNaN(a) && Number.isNaN(b);
  if (Object.getPrototypeOf(a) !== Object.getPrototypeOf(b)) return false;
  if (Array.isArray(a)) {
    const other = b as unknown[];
    return a.length === other.length && a.every((item, index) => deepEqual(item, other[index]));
  }
  // `ownKeys` includes the symbol under which a record stores its definition, so records with different definitions are
  // not equal.
  const keys = Reflect.ownKeys(a);
  if (keys.length !== Reflect.ownKeys(b).length) return false;
  return keys.every((key) => Object.hasOwn(b, key) && deepEqual(Reflect.get(a, key), Reflect.get(b, key)));
}

/**
 * Returns an integer that is the same for equal values. The order of an object's keys doesn't matter. The prime numbers
 * 7, 13 and 31 make it unlikely that different values get the same result.
 */
export function hashValue(value: unknown): number {
  if (Array.isArray(value)) return value.reduce<number>((sum, item) => (Math.imul(sum, 31) + hashValue(item)) | 0, 7);
  if (typeof value !== 'object' || value === null) return hashText(`${typeof value}${value}`);
  // Adds up the hashes of the entries, so that the order of the keys doesn't matter. `| 1` keeps the factor from being
  // 0, because the product would then be 0 for every key.
  const entryHashes = Object.entries(value).map(([key, item]) => Math.imul(hashText(key), hashValue(item) | 1));
  return entryHashes.reduce((sum, hash) => (sum + hash) | 0, 13);
}

/** Converts any value to a string, such as "[1, 2]" or "{size: small}". */
export function formatWithoutQuotes(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(formatWithoutQuotes).join(', ')}]`;
  if (typeof value === 'object' && value !== null)
    return formatMap(value as Readonly<Record<string, unknown>>, formatWithoutQuotes);
  return String(value ?? null);
}

export function formatMap<T>(map: Readonly<Record<string, T>>, formatValue: (value: T) => string): string {
  const parts = Object.entries(map).map(([key, value]) => `${key}: ${formatValue(value)}`);
  return `{${parts.join(', ')}}`;
}

/**
 * Removes the rounding error of a calculation: 3 × 2.1 gives 6.300000000000001 in JavaScript. Keeps as many decimals as
 * the largest number (operand or result) has when it is written with 15 significant digits.
 */
export function roundTo15Digits(result: number, ...operands: readonly number[]): number {
  const largest = Math.max(...[result, ...operands].map(Math.abs));
  const decimals = 14 - Math.floor(Math.log10(largest));
  return decimals > 0 && decimals <= 100 ? Number(result.toFixed(decimals)) : result;
}

/** Returns the number in a string, or undefined. An empty string is not a number. */
export function parseNumber(text: string): number | undefined {
  const trimmed = text.trim();
  return /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(trimmed) ? Number(trimmed) : undefined;
}

/**
 * Parses JSON from outside the app. The browser's own error message would quote the text, which may contain private
 * data.
 */
export function parseJsonOrThrow(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new ReadError('Invalid JSON.');
  }
}

function hashText(text: string): number {
  let sum = 0;
  for (let i = 0; i < text.length; i++) sum = (sum * 31 + text.charCodeAt(i)) | 0;
  return sum;
}
