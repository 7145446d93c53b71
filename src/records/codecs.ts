import { ReadError, unsupportedValueError, wrongTypeError } from './errors';
import { formatMap, formatWithoutQuotes, parseNumber } from './values';

/**
 * Called with an error for each invalid part of a document. The error contains the path of that part, but never its
 * value.
 */
export type Report = (error: unknown) => void;

/** Reads and writes one type of value in documents. `format` converts the value for logs. */
export interface Codec<T> {
  /**
   * Converts `value`, which is never null or undefined. Throws a ReadError if the type is wrong. With `report`, errors
   * inside the value are reported, and the invalid parts count as missing.
   */
  read(value: unknown, report?: Report): T;
  write(value: T): unknown;
  format(value: T): string;
  /** How this type is built from other types, such as "a list of numbers". Only the manual uses this. */
  readonly structure?: Structure;
}

type Structure =
  readonly ['one of', readonly string[]] | readonly ['bound' | 'written' | 'list' | 'places' | 'map', Codec<unknown>];

/** A codec's `read` returns this in place of a value that counts as missing. The property then gets its default. */
export const missingValue = undefined as never;

/** A property of a record: its codec, and its default if the document doesn't set it. */
export interface Field<T> {
  readonly codec: Codec<NonNullable<T>>;
  readonly fallback: T | undefined;
  readonly required: boolean;
  /** Whether an invalid value makes the whole record invalid. */
  readonly isEssential?: boolean;
  /**
   * The keys that documents may use for this property, in order of preference. The property's own key is only read if
   * it is in the list.
   */
  readonly aliases?: readonly string[];
}

/**
 * A codec that can also be called to declare a record's property: `real(32)` with the default 32, `real()` without one.
 */
export interface FieldCodec<T> extends Codec<T> {
  (): Field<T | undefined>;
  (fallback: T): Field<T>;
}

export function withFieldFactory<T>(codec: Codec<T>): FieldCodec<T> {
  const make = (fallback?: T) => ({ codec, fallback, required: false });
  return Object.assign(make, {
    read: codec.read,
    write: codec.write,
    format: codec.format,
    structure: codec.structure,
  }) as FieldCodec<T>;
}

/**
 * Marks a property as required. If a document doesn't set the property, an error is reported, and the property gets its
 * default. Without a default, the whole record is invalid.
 */
export function required<T>(field: Field<T>): Field<NonNullable<T>> {
  const hasDefault = field.fallback !== undefined;
  return { ...field, required: true, isEssential: !hasDefault } as Field<NonNullable<T>>;
}

/**
 * Marks a property as required, but accepts null as "no value". If the property is missing, an error is reported, and
 * the other properties are still read.
 */
export function requiredOrNull<T>(field: Field<T>): Field<T | undefined> {
  const { codec } = field;
  const read = (value: unknown, report?: Report) => (value === null ? missingValue : codec.read(value, report));
  return { ...field, required: true, codec: { ...codec, read } };
}

/** Returns a codec that rejects the whole value if one of its parts is invalid. */
export function strict<T>(codec: Codec<T>): FieldCodec<T> {
  return withFieldFactory({ ...codec, read: (value) => codec.read(value) });
}

/**
 * Marks a property without which the record is useless: if the property is invalid, the whole record is rejected. For
 * example, a calculation with an invalid `operation` would give a wrong price.
 */
export function essential<T>(field: Field<T>): Field<T> {
  return { ...field, isEssential: true, codec: strict(field.codec) };
}

/**
 * Accepts several keys for a property. The first key whose value is an object is used, or else the first that has a
 * value.
 */
export function withAliases<T>(field: Field<T>, ...aliases: readonly string[]): Field<T> {
  return { ...field, aliases };
}

export type JsonMap = Readonly<Record<string, unknown>>;

export const text = withFieldFactory<string>({ read: readText, write: identity, format: identity });

/** Reads a string. Numbers and booleans are converted. */
function readText(value: unknown): string {
  if (typeof value === 'string') return value;
  if (typeof value === 'boolean' || Number.isFinite(value)) return String(value);
  throw wrongTypeError('a string', value);
}

/** Reads a number, or a string that contains a number. */
export const real = withFieldFactory<number>({
  read: (value) => toNumber(value) ?? throwWrongType('a number', value),
  write: identity,
  format: (value) => (Number.isInteger(value) ? value.toFixed(1) : String(value)),
});

export const integer = withFieldFactory<number>({ read: readInteger, write: identity, format: String });

function readInteger(value: unknown): number {
  const number = toNumber(value);
  if (number === undefined || !Number.isInteger(number)) throw wrongTypeError('an integer', value);
  return number;
}

/** The longest delay that browsers support for a timer. With a longer delay, the timer would fire immediately. */
export const maxTimerMs = 2 ** 31 - 1;

/** Codecs for durations. Documents write them in milliseconds or in seconds. */
export const milliseconds = durationIn(1);
export const seconds = durationIn(1000);

export const boolean = withFieldFactory<boolean>({ read: readBoolean, write: identity, format: String });

/** Reads a boolean, or the string "true" or "false". */
function readBoolean(value: unknown): boolean {
  if (typeof value === 'boolean') return value;
  if (value === 'true') return true;
  if (value === 'false') return false;
  throw wrongTypeError('a boolean', value);
}

export const map = withFieldFactory<JsonMap>({
  read: (value) => (isMap(value) ? value : throwWrongType('an object', value)),
  write: identity,
  format: formatWithoutQuotes,
});

export const anyValue = withFieldFactory<unknown>({ read: identity, write: identity, format: formatWithoutQuotes });

/** A codec that accepts one string out of a fixed set. `names` lists the accepted strings. */
export interface EnumerationCodec<N extends string> extends FieldCodec<N> {
  readonly names: readonly N[];
  has(value: unknown): value is N;
}

/**
 * Creates a codec that accepts only these strings. `typeNameInLogs` appears before the value in logs, such as "Color"
 * in "Color.red".
 */
export function oneOf<const N extends string>(
  allowedTexts: readonly N[],
  typeNameInLogs?: string,
): EnumerationCodec<N> {
  const nameSet: ReadonlySet<unknown> = new Set(allowedTexts);
  const has = (value: unknown): value is N => nameSet.has(value);
  const codec = withFieldFactory<N>({
    read(value) {
      if (!has(value)) throw unsupportedValueError(allowedTexts);
      return value;
    },
    write: identity,
    format: (value) => (typeNameInLogs ? `${typeNameInLogs}.${value}` : value),
    structure: ['one of', allowedTexts],
  });
  return Object.assign(codec, { names: allowedTexts, has });
}

/** Creates a codec for an array. Invalid items are reported and left out. */
export function listOf<T>(validItem: Codec<T>): FieldCodec<readonly T[]> {
  const listWithGaps = listWithGapsOf(validItem);
  return withFieldFactory<readonly T[]>({
    ...listWithGaps,
    read: (value, report) => listWithGaps.read(value, report).filter((entry) => entry !== undefined),
    structure: ['list', validItem],
  });
}

/**
 * Creates a codec for an array in which invalid items become undefined, so that the other items keep their positions.
 */
export function listWithGapsOf<T>(item: Codec<T>): FieldCodec<readonly (T | undefined)[]> {
  return withFieldFactory<readonly (T | undefined)[]>({
    read(value, report) {
      if (!Array.isArray(value)) throw wrongTypeError('an array', value);
      return value.map((entry, index) => readNestedAndReportOrThrow(item, entry, index, report));
    },
    write: (value) => value.map((entry) => (entry === undefined ? entry : item.write(entry))),
    format: (value) => `[${value.map((entry) => (entry === undefined ? entry : item.format(entry))).join(', ')}]`,
    structure: ['places', item],
  });
}

/** Creates a codec for an object with any keys and values of one type. Invalid values are reported and left out. */
export function mapOf<T>(validValue: Codec<T>): FieldCodec<Readonly<Record<string, T>>> {
  return withFieldFactory<Readonly<Record<string, T>>>({
    read(value, report) {
      if (!isMap(value)) throw wrongTypeError('an object', value);
      const entries = Object.entries(value).flatMap(([key, entry]) => {
        const read = readNestedAndReportOrThrow(validValue, entry, key, report);
        return read === undefined ? [] : [[key, read] as const];
      });
      return Object.fromEntries(entries);
    },
    write: (value) => Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, validValue.write(entry)])),
    format: (value) => formatMap(value, validValue.format),
    structure: ['map', validValue],
  });
}

export function isMap(value: unknown): value is JsonMap {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** Reads each entry separately. Invalid entries are reported and left out. */
export function readValidEntries<T, R>(
  entries: readonly T[],
  read: (entry: T, report: Report) => R,
  report: Report,
): readonly R[] {
  return entries.flatMap((entry, index) => {
    try {
      return read(entry, createNestedReport(index, report)) ?? [];
    } catch (error) {
      report(addParentKey(error, index));
      return [];
    }
  });
}

/**
 * Reads a nested value, and adds its key to any error. If the value is invalid, returns undefined if there is a
 * `report` function, and throws otherwise.
 */
export function readNestedAndReportOrThrow<T>(
  item: Pick<Codec<T>, 'read'>,
  value: unknown,
  key: string | number,
  report?: Report,
): T | undefined {
  try {
    return item.read(value, report && createNestedReport(key, report));
  } catch (error) {
    const fault = addParentKey(error, key);
    if (!report) throw fault;
    report(fault);
    return undefined;
  }
}

/** Returns a function that adds a key to the path of each error, and then reports the error. */
export function createNestedReport(key: string | number, report: Report): Report {
  return (error) => report(addParentKey(error, key));
}

export function addParentKey(error: unknown, key: string | number): unknown {
  return error instanceof ReadError ? error.withParentKey(key) : error;
}

function durationIn(unit: number): FieldCodec<number> {
  const longest = Math.floor(maxTimerMs / unit);
  return withFieldFactory<number>({ ...integer, read: (value) => Math.min(integer.read(value), longest) });
}

/** Returns a number, or the number in a string. Returns undefined for everything else. */
export function toNumber(value: unknown): number | undefined {
  const number = typeof value === 'string' ? parseNumber(value) : value;
  return Number.isFinite(number) ? (number as number) : undefined;
}

function identity<T>(value: T): T {
  return value;
}

function throwWrongType(expected: string, value: unknown): never {
  throw wrongTypeError(expected, value);
}
