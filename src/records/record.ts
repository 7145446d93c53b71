import {
  addParentKey,
  type Codec,
  createNestedReport,
  type Field,
  type FieldCodec,
  isMap,
  type JsonMap,
  type Report,
  withFieldFactory,
} from './codecs';
import { missingKeysError, wrongTypeError } from './errors';

// biome-ignore lint/suspicious/noExplicitAny: a table holds fields of all kinds
export type Fields = Readonly<Record<string, Field<any>>>;

type Values<F extends Fields> = { readonly [K in keyof F]: F[K] extends Field<infer T> ? T : never };

/** The TypeScript type of a record: `type ButtonStyle = RecordOf<typeof ButtonStyle>`. */
export type RecordOf<R> = R extends RecordType<infer F> ? Values<F> : never;

/**
 * The definition of a record, with functions derived from it. It is a codec itself, so records can contain records:
 * `nested(ButtonStyle)`, `listOf(ButtonStyle)`.
 */
export interface RecordType<F extends Fields> extends Codec<Values<F>> {
  readonly name: string;
  readonly fields: F;
  readonly options?: Options;
  /** The record with the default of each property. */
  readonly defaults: Values<F>;
  /**
   * Reads only the properties that the document sets, without adding defaults. Calls `onInvalid` if a property itself
   * is invalid, or required but missing, and `report` if only a value nested inside a property is invalid. Without
   * `onInvalid`, throws the first such error.
   */
  readGiven(document: unknown, onInvalid?: OnInvalidField, report?: Report): Partial<Values<F>>;
}

/**
 * Called for an invalid property. If the callback throws, reading stops. Otherwise the other properties are still read.
 */
type OnInvalidField = (key: string, error: unknown) => void;

interface Options {
  /** Writes properties without a value as null, instead of leaving them out. */
  readonly writeNull?: boolean;
  /** Leaves out properties with an empty array when the record is written. */
  readonly dropEmptyLists?: boolean;
  /** Changes the document before it is read. */
  readonly prepare?: (document: JsonMap) => unknown;
}

/**
 * The key under which each record stores its definition. `recordTypeOf` reads the definition, and `deepEqual` compares
 * it.
 */
const definitionKey = Symbol('definition');

/**
 * Defines a record. Reading a document returns a plain object with all properties in `fields`. Properties that are
 * missing or null get their defaults. Unknown properties are ignored.
 */
export function record<F extends Fields>(name: string, fields: F, options: Options = {}): RecordType<F> {
  let createdIndex: FieldIndex | undefined;
  /**
   * Creates the index when the record is first used, because the app defines hundreds of records that its first page
   * doesn't need.
   */
  const getIndex = () => {
    createdIndex ??= indexFields(type, fields);
    return createdIndex;
  };

  const { prepare } = options;
  const prepareDocument = (document: unknown) => (prepare && isMap(document) ? prepare(document) : document);

  const type: RecordType<F> = {
    name,
    fields,
    options,
    get defaults() {
      return getIndex().defaults as Values<F>;
    },
    read(document, report) {
      const { byKey, defaults } = getIndex();
      const reportOrThrow = (key: string, error: unknown) => {
        if (!report || byKey.get(key)?.isEssential) throw error;
        report(error);
      };
      const values = { ...defaults };
      setGivenValues(values, prepareDocument(document), getIndex(), reportOrThrow, report);
      return freezeInDevelopment(values) as Values<F>;
    },
    readGiven(document, onInvalid = throwError, report) {
      const values = {};
      setGivenValues(values, prepareDocument(document), getIndex(), onInvalid, report);
      return values;
    },

    write: (values) => writeValues(values, getIndex(), options),
    format: (values) => `${name}(${formatValues(values, getIndex())})`,
  };
  return type;
}

/**
 * Converts a record into a document. Properties without a value are left out, or become null with `writeNull`. Empty
 * arrays are written, or left out with `dropEmptyLists`.
 */
function writeValues(values: Draft, { byKey }: FieldIndex, { writeNull, dropEmptyLists }: Options): JsonMap {
  const document: Record<string, unknown> = {};
  for (const [key, { codec }] of byKey) {
    const value = values[key];
    if (value === undefined || value === null) {
      if (writeNull) document[key] = null;
      continue;
    }
    const written = codec.write(value);
    const isEmptyList = Array.isArray(written) && written.length === 0;
    if (!isEmptyList || !dropEmptyLists) document[key] = written;
  }
  return document;
}

function formatValues(values: Draft, { byKey }: FieldIndex): string {
  const parts = [...byKey].map(([key, { codec }]) => {
    const value = values[key];
    return `${key}: ${value === undefined || value === null ? 'null' : codec.format(value)}`;
  });
  return parts.join(', ');
}

type Draft = Record<string | symbol, unknown>;

/** An index of a record type's fields that makes reading documents faster. It is created once for each record type. */
interface FieldIndex {
  readonly byKey: ReadonlyMap<string, Fields[string]>;
  readonly requiredKeys: readonly string[];
  readonly keysWithAliases: readonly string[];
  /** A record in which all properties have their defaults. New records are copies of this record. */
  readonly defaults: Draft;
}

function indexFields(definition: unknown, fields: Fields): FieldIndex {
  const keys = Object.keys(fields);
  const defaults = Object.fromEntries(keys.map((key) => [key, fields[key]?.fallback]));
  return {
    byKey: new Map(Object.entries(fields)),
    requiredKeys: keys.filter((key) => fields[key]?.required),
    keysWithAliases: keys.filter((key) => fields[key]?.aliases),
    // New records are copies of `defaults`, so each of them also gets the definition.
    defaults: freezeInDevelopment({ ...defaults, [definitionKey]: definition }),
  };
}

/**
 * Reads the properties that the document sets, and puts them into `values`, which may already contain the defaults.
 * Calls `onInvalid` for each missing or invalid property, and `report` for errors inside a property.
 */
function setGivenValues(
  values: Draft,
  document: unknown,
  index: FieldIndex,
  onInvalid: OnInvalidField,
  report: Report | undefined,
): void {
  if (!isMap(document)) throw wrongTypeError('an object', document);
  const source = index.keysWithAliases.length > 0 ? resolveAliases(document, index) : document;
  const missingKeys = index.requiredKeys.filter((key) => source[key] === undefined);
  for (const key of missingKeys) onInvalid(key, missingKeysError(missingKeys));
  for (const key of Object.keys(source)) {
    const field = index.byKey.get(key);
    const value = source[key];
    // For an optional property, null means "no value". Codecs of required properties decide for themselves.
    const isMissing = value === undefined || (value === null && !field?.required);
    if (!field || isMissing) continue;
    // Error messages mention the key as it is written in the document, which may be an alias.
    const usedKey = field.aliases?.find((alias) => document[alias] === value) ?? key;
    try {
      const read = readField(field, value, usedKey, report);
      if (read !== undefined) values[key] = read;
    } catch (error) {
      onInvalid(key, addParentKey(error, usedKey));
    }
  }
}

/** Reads the value of a property. Returns undefined if the value counts as missing and the record doesn't need it. */
function readField(field: Fields[string], value: unknown, key: string, report: Report | undefined): unknown {
  const read = field.codec.read(value, report && createNestedReport(key, report));
  if (read === undefined && field.required && field.isEssential) throw missingKeysError([key]);
  return read;
}

/**
 * Copies the document, and gives each property that has aliases the value of its first alias in the document. An alias
 * whose value is an object comes before the others. The property's own key is ignored unless it is also listed as an
 * alias.
 */
function resolveAliases(document: JsonMap, { byKey, keysWithAliases }: FieldIndex): JsonMap {
  const source = { ...document };
  for (const key of keysWithAliases) {
    const aliases = byKey.get(key)?.aliases ?? [];
    const values = aliases.map((alias) => document[alias] ?? undefined);
    source[key] = values.find(isMap) ?? values.find((value) => value !== undefined);
  }
  return source;
}

function throwError(_key: string, error: unknown): never {
  throw error;
}

/** Returns a copy of a record type that passes each JSON document to `prepare` first, and then reads the result. */
export function prepared<F extends Fields>(
  { name, fields, options }: RecordType<F>,
  prepare: (document: JsonMap) => unknown,
): RecordType<F> {
  return record(name, fields, { ...options, prepare });
}

/** A record inside another one. */
export function nested<F extends Fields>(type: RecordType<F>): FieldCodec<Values<F>> {
  return withFieldFactory<Values<F>>(type);
}

/** Copies a record with some properties changed. Properties that are undefined in `changes` are kept. */
export function copyWith<R extends object>(values: R, changes: Changes<R> = {}): R {
  const next = { ...values };
  for (const key of Object.keys(changes) as (keyof R)[]) {
    const change = changes[key];
    if (change !== undefined) next[key] = change;
  }
  return freezeInDevelopment(next);
}

type Changes<R> = { readonly [K in keyof R]?: R[K] | undefined };

/** Returns the record type that was used to read a value, or undefined if the value isn't a record. */
export function recordTypeOf(value: unknown): RecordType<Fields> | undefined {
  return typeof value === 'object' && value !== null
    ? (Reflect.get(value, definitionKey) as RecordType<Fields>)
    : undefined;
}

/**
 * Records are immutable. Freezing a record takes longer than reading it, so it is only done in development and tests.
 */
function freezeInDevelopment<T extends object>(values: T): T {
  return import.meta.env?.DEV ? Object.freeze(values) : values;
}
