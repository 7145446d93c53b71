import { notSupported, ReadError, wrongKind } from './errors';
import { parseReal, plainText } from './values';

/** Gets an error for each part of a document that is wrong. It tells the part's place, and never its value. */
export type Report = (error: unknown) => void;

/** How one kind of value stands in a document (`read`, `write`) and in a log line (`text`). */
export interface Kind<T> {
  /**
   * `value` is there and not null. Throws a ReadError when it is of another kind. With a `report`, what is wrong inside
   * counts as not given, and the rest holds; without one, the whole can't be read.
   */
  read(value: unknown, report?: Report): T;
  write(value: T): unknown;
  text(value: T): string;
  /** What the kind is made of. The gallery tells it to those who write documents. */
  readonly made?: Made;
}

type Made =
  readonly ['one of', readonly string[]] | readonly ['bound' | 'written' | 'list' | 'places' | 'map', Kind<unknown>];

/** One row of a record's table: a kind, and what holds when the document leaves the key out. */
export interface Field<T> {
  readonly kind: Kind<NonNullable<T>>;
  readonly fallback: T | undefined;
  readonly required: boolean;
  /** A wrong value leaves nothing of the record. */
  readonly isVital?: boolean;
  /** The keys under which documents give the field, best first, when it has more than its own name. */
  readonly spellings?: readonly string[];
}

/** A kind that is called to make a field: `real(32)` has a default, `real()` may stay empty. */
export interface FieldKind<T> extends Kind<T> {
  (): Field<T | undefined>;
  (fallback: T): Field<T>;
}

export function fieldKind<T>(kind: Kind<T>): FieldKind<T> {
  const make = (fallback?: T) => ({ kind, fallback, required: false });
  return Object.assign(make, { read: kind.read, write: kind.write, text: kind.text, made: kind.made }) as FieldKind<T>;
}

/**
 * The document must hold the key. With a fallback the record stands without it all the same; without one it makes no sense,
 * and there is none.
 */
export function required<T>(field: Field<T>): Field<NonNullable<T>> {
  return { ...field, required: true, isVital: field.fallback === undefined } as Field<NonNullable<T>>;
}

/** The document must hold the key, but null is a value like any other, and the record stands without it. */
export function present<T>(field: Field<T>): Field<T | undefined> {
  const { kind } = field;
  return {
    ...field,
    required: true,
    kind: {
      ...kind,
      read: (value, report) => (value === null ? undefined : kind.read(value, report)) as NonNullable<T>,
    },
  };
}

/** Half of it would be worse than nothing: with one wrong part none of it counts. */
export function complete<T>(kind: Kind<T>): FieldKind<T> {
  return fieldKind({ ...kind, read: (value) => kind.read(value) });
}

/** The same, and the record makes no sense either: an amount that is counted with a step less, say. */
export function vital<T>(field: Field<T>): Field<T> {
  return { ...field, isVital: true, kind: complete(field.kind) };
}

/** Documents spell the key in several ways; the first of these that holds a map counts, or else the first that holds anything. */
export function spelled<T>(field: Field<T>, ...spellings: readonly string[]): Field<T> {
  return { ...field, spellings };
}

export type JsonMap = Readonly<Record<string, unknown>>;

/** Numbers and truth values count as their texts. */
export const text = fieldKind<string>({
  read(value) {
    if (typeof value === 'string') return value;
    return typeof value === 'boolean' || Number.isFinite(value) ? String(value) : fail('a string', value);
  },
  write: same,
  text: same,
});

/** A text that is a number counts as that. */
export const real = fieldKind<number>({
  read: (value) => numberIn(value) ?? fail('a number', value),
  write: same,
  text: (value) => (Number.isInteger(value) ? value.toFixed(1) : String(value)),
});

export const integer = fieldKind<number>({
  read(value) {
    const number = numberIn(value);
    return Number.isInteger(number) ? (number as number) : fail('an integer', value);
  },
  write: same,
  text: String,
});

/** In milliseconds. Browsers end a longer timer at once. */
export const longestTimer = 2 ** 31 - 1;

/** Times to wait, in milliseconds or in seconds. */
export const milliseconds = time(1);
export const seconds = time(1000);

export const truth = fieldKind<boolean>({
  read(value) {
    if (value === 'true' || value === 'false') return value === 'true';
    return typeof value === 'boolean' ? value : fail('a boolean', value);
  },
  write: same,
  text: String,
});

export const map = fieldKind<JsonMap>({
  read: (value) => (isMap(value) ? value : fail('an object', value)),
  write: same,
  text: plainText,
});

export const anything = fieldKind<unknown>({ read: same, write: same, text: plainText });

/** An enumeration: its kind, and its names in order. */
export interface Names<N extends string> extends FieldKind<N> {
  readonly names: readonly N[];
  has(value: unknown): value is N;
}

/** One of a fixed list of names. `type` is the enumeration's name in text forms. */
export function oneOf<const N extends string>(names: readonly N[], type?: string): Names<N> {
  const known: ReadonlySet<unknown> = new Set(names);
  const has = (value: unknown): value is N => known.has(value);
  const kind = fieldKind<N>({
    read(value) {
      if (!has(value)) throw notSupported(names);
      return value;
    },
    write: same,
    text: (value) => (type ? `${type}.${value}` : value),
    made: ['one of', names],
  });
  return Object.assign(kind, { names, has });
}

export function listOf<T>(item: Kind<T>): FieldKind<readonly T[]> {
  const places = placesOf(item);
  return fieldKind<readonly T[]>({
    ...places,
    read: (value, report) => places.read(value, report).filter((entry) => entry !== undefined),
    made: ['list', item],
  });
}

/** A list in which each entry is known by its place: what can't be read leaves that empty. */
export function placesOf<T>(item: Kind<T>): FieldKind<readonly (T | undefined)[]> {
  return fieldKind<readonly (T | undefined)[]>({
    read(value, report) {
      if (!Array.isArray(value)) throw wrongKind('an array', value);
      return value.map((entry, index) => readPart(item, entry, index, report));
    },
    write: (value) => value.map((entry) => (entry === undefined ? entry : item.write(entry))),
    text: (value) => `[${value.map((entry) => (entry === undefined ? entry : item.text(entry))).join(', ')}]`,
    made: ['places', item],
  });
}

/** A map with any keys, all of whose values are of one kind. */
export function mapOf<T>(item: Kind<T>): FieldKind<Readonly<Record<string, T>>> {
  return fieldKind<Readonly<Record<string, T>>>({
    read(value, report) {
      if (!isMap(value)) throw wrongKind('an object', value);
      const read = Object.entries(value).map(([key, entry]) => [key, readPart(item, entry, key, report) as T] as const);
      return Object.fromEntries(report ? read.filter(([, entry]) => entry !== undefined) : read);
    },
    write: (value) => Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, item.write(entry)])),
    text: (value) =>
      `{${Object.entries(value)
        .map(([key, entry]) => `${key}: ${item.text(entry)}`)
        .join(', ')}}`,
    made: ['map', item],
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
  return entries.flatMap((entry, place) => readPart(part, entry, place, report) ?? []);
}

/** One part of something larger; undefined when it is wrong and there is a `report`. */
export function readPart<T>(
  item: Pick<Kind<T>, 'read'>,
  value: unknown,
  place: string | number,
  report?: Report,
): T | undefined {
  try {
    return item.read(value, report && reportFrom(place, report));
  } catch (error) {
    const fault = located(error, place);
    if (!report) throw fault;
    report(fault);
    return undefined;
  }
}

/** What a part reports gets its place in the whole. */
export function reportFrom(place: string | number, report: Report): Report {
  return (error) => report(located(error, place));
}

export function located(error: unknown, place: string | number): unknown {
  return error instanceof ReadError ? error.within(place) : error;
}

function time(unit: number): FieldKind<number> {
  const longest = Math.floor(longestTimer / unit);
  return fieldKind<number>({ ...integer, read: (value) => Math.min(integer.read(value), longest) });
}

/** The number that a value is, or that stands in a text. */
export function numberIn(value: unknown): number | undefined {
  const number = typeof value === 'string' ? parseReal(value) : value;
  return Number.isFinite(number) ? (number as number) : undefined;
}

function same<T>(value: T): T {
  return value;
}

function fail(expected: string, value: unknown): never {
  throw wrongKind(expected, value);
}
