import { wrongKind } from '../../records/errors';
import { isMap, type JsonMap, type Kind, milliseconds } from '../../records/kinds';
import { parseJson, plainText } from '../../records/values';

/*
 * What a value of another kind becomes where a document or the page's state gives one.
 * Each function returns the converted value or throws.
 */

/** The kind whose values one of these functions reads. */
export function converted<T>(read: (value: unknown) => T): Kind<T> {
  return { read, write: (value) => value, text: plainText };
}

export function toText(value: unknown): string {
  if (typeof value === 'string') return value;
  if (typeof value === 'number' || typeof value === 'boolean') return String(value);
  if (Array.isArray(value)) return plainText(value);
  if (isMap(value)) return JSON.stringify(value);
  throw wrongKind('a text', value);
}

/** What shoppers can read of a value: no source text, and no number without an end. */
export function toWords(value: unknown): string {
  const isSource = typeof value === 'object' && value !== null;
  return isSource || (typeof value === 'number' && !Number.isFinite(value)) ? '' : toText(value);
}

export function toReal(value: unknown): number {
  const number = typeof value === 'string' ? parseReal(value) : value;
  if (Number.isFinite(number)) return number as number;
  throw wrongKind('a number', value);
}

export function toInteger(value: unknown): number {
  if (typeof value === 'number' && Number.isFinite(value)) return Math.trunc(value);
  if (typeof value === 'string' && /^\s*[+-]?\d+\s*$/.test(value)) return Number(value);
  throw wrongKind('a whole number', value);
}

/** A time to wait. */
export function toMilliseconds(value: unknown): number {
  return milliseconds.read(toInteger(value));
}

/** Of all texts only "true" is true; a number is no truth value. */
export function toTruth(value: unknown): boolean {
  if (typeof value === 'boolean') return value;
  if (typeof value === 'string') return value === 'true';
  throw wrongKind('a truth value', value);
}

export function toMap(value: unknown): JsonMap {
  const map = typeof value === 'string' ? parseJson(value) : value;
  if (isMap(map)) return map;
  throw wrongKind('a map', value);
}

export function toList(value: unknown): readonly unknown[] {
  if (Array.isArray(value)) return value;
  throw wrongKind('a list', value);
}

/** A decimal number in a text, or undefined; an empty text is no number. */
export function parseReal(text: string): number | undefined {
  const trimmed = text.trim();
  return /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(trimmed) ? Number(trimmed) : undefined;
}
