import { boolean, type Codec, integer, isMap, type JsonMap, milliseconds } from '../../records/codecs';
import { wrongTypeError } from '../../records/errors';
import { formatWithoutQuotes, parseJsonOrThrow } from '../../records/values';

/*
 * Type conversions for values whose type differs from the type of the property, such as "12" for a number. Documents
 * and the page's state contain such values.
 */

/** Creates a codec from a function that reads a value. The codec writes values unchanged. */
export function createConvertingCodec<T>(read: (value: unknown) => T): Codec<T> {
  return { read, write: (value) => value, format: formatWithoutQuotes };
}

export function toTextOrThrowIfNull(value: unknown): string {
  if (typeof value === 'string') return value;
  if (typeof value === 'number' || typeof value === 'boolean') return String(value);
  if (Array.isArray(value)) return formatWithoutQuotes(value);
  if (isMap(value)) return JSON.stringify(value);
  throw wrongTypeError('a string', value);
}

/**
 * Converts a value to a text for shoppers. Objects, arrays and infinite numbers become an empty text, because shoppers
 * wouldn't understand JSON or "Infinity".
 */
export function toReadableTextOrEmpty(value: unknown): string {
  const isObjectOrArray = typeof value === 'object' && value !== null;
  const isInfinite = typeof value === 'number' && !Number.isFinite(value);
  return isObjectOrArray || isInfinite ? '' : toTextOrThrowIfNull(value);
}

/**
 * Converts a value to a whole number. Cuts off the decimals of a number. Throws if a string contains anything but a
 * whole number.
 */
export function readIntegerTruncatingNumbersOrThrow(value: unknown): number {
  return integer.read(typeof value === 'number' ? Math.trunc(value) : value);
}

export function readWholeMillisecondsOrThrow(duration: unknown): number {
  return milliseconds.read(readIntegerTruncatingNumbersOrThrow(duration));
}

/** Reads "true" as true and every other string as false. */
export function readBooleanOrTrueTextOrThrow(value: unknown): boolean {
  return typeof value === 'string' ? value === 'true' : boolean.read(value);
}

/** Reads an object, or a string that contains an object as JSON. */
export function readMapOrJsonOrThrow(value: unknown): JsonMap {
  const map = typeof value === 'string' && value.trimStart().startsWith('{') ? parseJsonOrThrow(value) : value;
  if (isMap(map)) return map;
  throw wrongTypeError('an object', value);
}
