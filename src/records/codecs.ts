import { ReadError, unsupportedValueError, wrongTypeError } from './errors';
import { parseNumber, toPlainText } from './values';

/** Gets an error for each part of a document that is wrong. It tells the part's place, and never its value. */
export type Report = (error: unknown) => void;

/** How one kind of value stands in a document (`read`, `write`) and in a log line (`format`). */
export interface Codec<T> {
  /**
   * `value` is there and not null. Throws a ReadError when it is of another kind. With a `report`, what is wrong inside
   * counts as not given, and the rest holds; without one, the whole can't be read.
   */
  read(value: unknown, report?: Report): T;
  write(value: T): unknown;
  format(value: T): string;
  /** What the kind is made of. The gallery tells it to those who write documents. */
  readonly structure?: Structure;
}

type Structure =
  readonly ['one of', readonly string[]] | readonly ['bound' | 'written' | 'list' | 'places' | 'map', Codec<unknown>];

/** One row of a record's table: a kind, and what holds when the document leaves the key out. */
export interface Field<T> {
  readonly codec: Codec<NonNullable<T>>;
  readonly fallback: T | undefined;
  readonly required: boolean;
  /** A wrong value leaves nothing of the record. */
  readonly isEssential?: boolean;
  /** The keys under which documents give the field, best first, when it has more than its own name. */
  readonly aliases?: readonly string[];
}

/** A kind that is called to make a field: `real(32)` has a default, `real()` may stay empty. */
export interface FieldCodec<T> extends Codec<T> {
  (): Field<T | undefined>;
  (fallback: T): Field<T>;
}

export function fieldCodec<T>(codec: Codec<T>): FieldCodec<T> {
  const make = (fallback?: T) => ({ codec, fallback, required: false });
  return Object.assign(make, {
    read: codec.read,
    write: codec.write,
    format: codec.format,
    structure: codec.structure,
  }) as FieldCodec<T>;
}

/**
 * The document must hold the key. With a fallback the record stands without it all the same; without one it makes no sense,
 * and there is none.
 */
export function required<T>(field: Field<T>): Field<NonNullable<T>> {
  return { ...field, required: true, isEssential: field.fallback === undefined } as Field<NonNullable<T>>;
}

/** The document must hold the key, but null is a value like any other, and the record stands without it. */
export function requiredOrNull<T>(field: Field<T>): Field<T | undefined> {
  const { codec } = field;
  return {
    ...field,
    required: true,
    codec: {
      ...codec,
      read: (value, report) => (value === null ? undefined : codec.read(value, report)) as NonNullable<T>,
    },
  };
}

/** Half of it would be worse than nothing: with one wrong part none of it counts. */
export function allOrNothing<T>(codec: Codec<T>): FieldCodec<T> {
  return fieldCodec({ ...codec, read: (value) => codec.read(value) });
}

/** The same, and the record makes no sense either: an amount that is counted with a step less, say. */
export function essential<T>(field: Field<T>): Field<T> {
  return { ...field, isEssential: true, codec: allOrNothing(field.codec) };
}

/** Documents spell the key in several ways; the first of these that holds a map counts, or else the first that holds anything. */
export function withAliases<T>(field: Field<T>, ...aliases: readonly string[]): Field<T> {
  return { ...field, aliases };
}

export type JsonMap = Readonly<Record<string, unknown>>;

/** Numbers and truth values count as their texts. */
export const text = fieldCodec<string>({
  read(value) {
    if (typeof value === 'string') return value;
    return typeof value === 'boolean' || Number.isFinite(value) ? String(value) : fail('a string', value);
  },
  write: identity,
  format: identity,
});

/** A text that is a number counts as that. */
export const real = fieldCodec<number>({
  read: (value) => toNumber(value) ?? fail('a number', value),
  write: identity,
  format: (value) => (Number.isInteger(value) ? value.toFixed(1) : String(value)),
});

export const integer = fieldCodec<number>({
  read(value) {
    const number = toNumber(value);
    return Number.isInteger(number) ? (number as number) : fail('an integer', value);
  },
  write: identity,
  format: String,
});

/** In milliseconds. Browsers end a longer timer at once. */
export const maxTimerMs = 2 ** 31 - 1;

/** Times to wait, in milliseconds or in seconds. */
export const milliseconds = duration(1);
export const seconds = duration(1000);

export const boolean = fieldCodec<boolean>({
  read(value) {
    if (value === 'true' || value === 'false') return value === 'true';
    return typeof value === 'boolean' ? value : fail('a boolean', value);
  },
  write: identity,
  format: String,
});

export const map = fieldCodec<JsonMap>({
  read: (value) => (isMap(value) ? value : fail('an object', value)),
  write: identity,
  format: toPlainText,
});

export const anyValue = fieldCodec<unknown>({ read: identity, write: identity, format: toPlainText });

/** An enumeration: its kind, and its names in order. */
export interface Enumeration<N extends string> extends FieldCodec<N> {
  readonly names: readonly N[];
  has(value: unknown): value is N;
}

/** One of a fixed list of names. `type` is the enumeration's name in text forms. */
export function oneOf<const N extends string>(names: readonly N[], type?: string): Enumeration<N> {
  const known: ReadonlySet<unknown> = new Set(names);
  const has = (value: unknown): value is N => known.has(value);
  const kind = fieldCodec<N>({
    read(value) {
      if (!has(value)) throw unsupportedValueError(names);
      return value;
    },
    write: identity,
    format: (value) => (type ? `${type}.${value}` : value),
    structure: ['one of', names],
  });
  return Object.assign(kind, { names, has });
}

export function listOf<T>(item: Codec<T>): FieldCodec<readonly T[]> {
  const places = listWithGapsOf(item);
  return fieldCodec<readonly T[]>({
    ...places,
    read: (value, report) => places.read(value, report).filter((entry) => entry !== undefined),
    structure: ['list', item],
  });
}

/** A list in which each entry is known by its place: what can't be read leaves that empty. */
export function listWithGapsOf<T>(item: Codec<T>): FieldCodec<readonly (T | undefined)[]> {
  return fieldCodec<readonly (T | undefined)[]>({
    read(value, report) {
      if (!Array.isArray(value)) throw wrongTypeError('an array', value);
      return value.map((entry, index) => readNested(item, entry, index, report));
    },
    write: (value) => value.map((entry) => (entry === undefined ? entry : item.write(entry))),
    format: (value) => `[${value.map((entry) => (entry === undefined ? entry : item.format(entry))).join(', ')}]`,
    structure: ['places', item],
  });
}

/** A map with any keys, all of whose values are of one kind. */
export function mapOf<T>(item: Codec<T>): FieldCodec<Readonly<Record<string, T>>> {
  return fieldCodec<Readonly<Record<string, T>>>({
    read(value, report) {
      if (!isMap(value)) throw wrongTypeError('an object', value);
      const read = Object.entries(value).map(
        ([key, entry]) => [key, readNested(item, entry, key, report) as T] as const,
      );
      return Object.fromEntries(report ? read.filter(([, entry]) => entry !== undefined) : read);
    },
    write: (value) => Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, item.write(entry)])),
    format: (value) =>
      `{${Object.entries(value)
        .map(([key, entry]) => `${key}: ${item.format(entry)}`)
        .join(', ')}}`,
    structure: ['map', item],
  });
}

export function isMap(value: unknown): value is JsonMap {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** Reads each entry by itself: one that can't be read is reported and costs no other. */
export function readEach<T, R>(
  entries: readonly T[],
  read: (entry: T, report: Report) => R,
  report: Report,
): readonly R[] {
  const part = { read: (entry: unknown, tell = report) => read(entry as T, tell) };
  return entries.flatMap((entry, place) => readNested(part, entry, place, report) ?? []);
}

/** One part of something larger; undefined when it is wrong and there is a `report`. */
export function readNested<T>(
  item: Pick<Codec<T>, 'read'>,
  value: unknown,
  key: string | number,
  report?: Report,
): T | undefined {
  try {
    return item.read(value, report && reportAt(key, report));
  } catch (error) {
    const fault = withLocation(error, key);
    if (!report) throw fault;
    report(fault);
    return undefined;
  }
}

/** What a part reports gets its place in the whole. */
export function reportAt(key: string | number, report: Report): Report {
  return (error) => report(withLocation(error, key));
}

export function withLocation(error: unknown, key: string | number): unknown {
  return error instanceof ReadError ? error.withParentKey(key) : error;
}

function duration(unit: number): FieldCodec<number> {
  const longest = Math.floor(maxTimerMs / unit);
  return fieldCodec<number>({ ...integer, read: (value) => Math.min(integer.read(value), longest) });
}

/** The number that a value is, or that stands in a text. */
export function toNumber(value: unknown): number | undefined {
  const number = typeof value === 'string' ? parseNumber(value) : value;
  return Number.isFinite(number) ? (number as number) : undefined;
}

function identity<T>(value: T): T {
  return value;
}

function fail(expected: string, value: unknown): never {
  throw wrongTypeError(expected, value);
}
