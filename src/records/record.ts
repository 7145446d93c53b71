import {
  addParentKeyToReadError,
  type Codec,
  type Field,
  type FieldCodec,
  isMap,
  type JsonMap,
  type Report,
  reportAt,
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
  /** Reads only the properties that the document sets, without defaults. */
  readGiven(document: unknown, pass?: OnInvalidField, report?: Report): Partial<Values<F>>;
}

/**
 * Called for each missing or invalid property. Unless this callback throws, the remaining properties are still read.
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
 * The key under which each record stores its definition, so that `deepEqual` can compare the definitions and logs can
 * show them.
 */
const table = Symbol('table');

/**
 * Defines a record. Reading a document returns a plain object with all properties in `fields`. Properties that are
 * missing or null get their defaults. Unknown properties are ignored.
 */
export function record<F extends Fields>(name: string, fields: F, options: Options = {}): RecordType<F> {
  let createdPlan: Plan | undefined;
  /**
   * Created when the record is first used, because the app defines hundreds of records that its first page doesn't
   * need.
   */
  const plan = () => {
    createdPlan ??= createPlan(type, fields);
    return createdPlan;
  };

  const { prepare } = options;
  const prepareDocument = (document: unknown) => (prepare && isMap(document) ? prepare(document) : document);

  const type: RecordType<F> = {
    name,
    fields,
    options,
    get defaults() {
      return plan().defaults as Values<F>;
    },
    read(document, report) {
      return freezeInDevelopment(
        readFields({ ...plan().template }, prepareDocument(document), plan(), report),
      ) as Values<F>;
    },
    readGiven: (document, pass, report) =>
      readFields({}, prepareDocument(document), plan(), report, pass) as Partial<Values<F>>,

    write(values) {
      const document: Record<string, unknown> = {};
      for (const [key, field] of plan().byKey) {
        const value = values[key];
        if (value === undefined || value === null) {
          if (options.writeNull) document[key] = null;
        } else {
          const written = field.codec.write(value);
          if (!(options.dropEmptyLists && Array.isArray(written) && written.length === 0)) document[key] = written;
        }
      }
      return document;
    },

    format(values) {
      const parts = [...plan().byKey].map(([key, field]) => {
        const value = values[key];
        return `${key}: ${value === undefined || value === null ? 'null' : field.codec.format(value)}`;
      });
      return `${name}(${parts.join(', ')})`;
    },
  };
  return type;
}

type Draft = Record<string | symbol, unknown>;

interface Plan {
  readonly byKey: ReadonlyMap<string, Fields[string]>;
  readonly required: readonly string[];
  readonly keysWithAliases: readonly string[];
  /**
   * Copied for each new record with the spread syntax. Don't freeze this object, because that makes copying much
   * slower.
   */
  readonly template: Draft;
  readonly defaults: Draft;
}

function createPlan(type: unknown, fields: Fields): Plan {
  const byKey = new Map(Object.entries(fields));
  const keysWith = (has: (field: Fields[string]) => unknown) =>
    [...byKey].filter(([, field]) => has(field)).map(([key]) => key);
  const fallbacks = Object.fromEntries([...byKey].map(([key, field]) => [key, field.fallback]));
  const template = { ...fallbacks, [table]: type };
  return {
    byKey,
    required: keysWith((field) => field.required),
    keysWithAliases: keysWith((field) => field.aliases),
    template,
    defaults: freezeInDevelopment({ ...template }),
  };
}

function readFields(values: Draft, document: unknown, plan: Plan, report?: Report, pass?: OnInvalidField): Draft {
  if (!isMap(document)) throw wrongTypeError('an object', document);
  const { byKey, required, keysWithAliases } = plan;
  const source = keysWithAliases.length > 0 ? resolveAliases(document, byKey, keysWithAliases) : document;
  const missing = required.filter((key) => source[key] === undefined);
  for (const key of missing) handleInvalidField(key, missingKeysError(missing), plan, report, pass);
  for (const key of Object.keys(source)) {
    const field = byKey.get(key);
    const value = source[key];
    if (!field || value === undefined || (value === null && !field.required)) continue;
    // Errors name the key that the document uses.
    const name = field.aliases?.find((alias) => document[alias] === value) ?? key;
    try {
      const read = field.codec.read(value, report && reportAt(name, report));
      if (read !== undefined) values[key] = read;
      else if (field.required && field.isEssential) throw missingKeysError([name]);
    } catch (error) {
      handleInvalidField(key, addParentKeyToReadError(error, name), plan, report, pass);
    }
  }
  return values;
}

/**
 * Handles an invalid field. With `report`, the error is reported and the rest of the record is read; without it, the
 * whole record is rejected. If `pass` is given, that function decides instead.
 */
function handleInvalidField(
  key: string,
  error: unknown,
  { byKey }: Plan,
  report?: Report,
  pass?: OnInvalidField,
): void {
  if (pass) pass(key, error);
  else if (!report || byKey.get(key)?.isEssential) throw error;
  else report(error);
}

/** Creates a variant of a record whose documents are changed by `prepare` before they are read. */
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

/** Returns the definition that a value was read with, or undefined if the value isn't a record. */
export function recordTypeOf(value: unknown): RecordType<Fields> | undefined {
  return typeof value === 'object' && value !== null ? (Reflect.get(value, table) as RecordType<Fields>) : undefined;
}

/** Records must not be changed. Freezing takes longer than reading, so only development and tests enforce it. */
function freezeInDevelopment<T extends object>(values: T): T {
  return import.meta.env?.DEV ? Object.freeze(values) : values;
}

function resolveAliases(document: JsonMap, byKey: Plan['byKey'], keysWithAliases: readonly string[]): JsonMap {
  const source = { ...document };
  for (const key of keysWithAliases) {
    const { aliases = [] } = byKey.get(key) ?? {};
    const isGiven = (alias: string) => (document[alias] ?? undefined) !== undefined;
    const usedAlias = aliases.find((alias) => isMap(document[alias])) ?? aliases.find(isGiven);
    source[key] = usedAlias === undefined ? undefined : document[usedAlias];
  }
  return source;
}
