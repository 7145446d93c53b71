import { boolean, type Codec, integer, isMap, type JsonMap, milliseconds } from '../../records/codecs';
import { wrongTypeError } from '../../records/errors';
import { parseJson, toPlainText } from '../../records/values';

/*
 * What else than numbers and texts becomes another kind where a document or the page's state gives it.
 * Each function returns the converted value or throws.
 */

/** The kind whose values one of these functions reads. */
export function createConvertingCodec<T>(read: (value: unknown) => T): Codec<T> {
  return { read, write: (value) => value, format: toPlainText };
}

export function toText(value: unknown): string {
  if (typeof value === 'string') return value;
  if (typeof value === 'number' || typeof value === 'boolean') return String(value);
  if (Array.isArray(value)) return toPlainText(value);
  if (isMap(value)) return JSON.stringify(value);
  throw wrongTypeError('a string', value);
}

/** What shoppers can read of a value: no source text, and no number without an end. */
export function toReadableText(value: unknown): string {
  const isSource = typeof value === 'object' && value !== null;
  return isSource || (typeof value === 'number' && !Number.isFinite(value)) ? '' : toText(value);
}

/** Of a number the whole part counts, and of a text only a whole number. */
export function toInteger(value: unknown): number {
  return integer.read(typeof value === 'number' ? Math.trunc(value) : value);
}

/** A time to wait. */
export function toMilliseconds(value: unknown): number {
  return milliseconds.read(toInteger(value));
}

/** Of all texts only "true" is true. */
export function toBoolean(value: unknown): boolean {
  return typeof value === 'string' ? value === 'true' : boolean.read(value);
}

/** A map may stand in a document as its JSON string. */
export function toMap(value: unknown): JsonMap {
  const map = typeof value === 'string' && value.trimStart().startsWith('{') ? parseJson(value) : value;
  if (isMap(map)) return map;
  throw wrongTypeError('an object', value);
}

export function toList(value: unknown): readonly unknown[] {
  if (Array.isArray(value)) return value;
  throw wrongTypeError('an array', value);
}
