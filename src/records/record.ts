import {
  type Codec,
  type Field,
  type FieldCodec,
  fieldCodec,
  isMap,
  type JsonMap,
  type Report,
  reportAt,
  withLocation,
} from './codecs';
import { missingKeysError, wrongTypeError } from './errors';

// biome-ignore lint/suspicious/noExplicitAny: a table holds fields of all kinds
export type Fields = Readonly<Record<string, Field<any>>>;

type Values<F extends Fields> = { readonly [K in keyof F]: F[K] extends Field<infer T> ? T : never };

/** The TypeScript type of a record, from its table: `type ButtonStyle = Of<typeof ButtonStyle>`. */
export type RecordOf<R> = R extends RecordType<infer F> ? Values<F> : never;

/**
 * A record's table, and all that is derived from it. It is itself a kind: `nested(ButtonStyle)` or
 * `listOf(ButtonStyle)` put records into other records.
 */
export interface RecordType<F extends Fields> extends Codec<Values<F>> {
  readonly name: string;
  readonly fields: F;
  readonly options?: Options;
  /** The record that an empty document gives. */
  readonly defaults: Values<F>;
  /** Only the fields that the document gives, without the defaults of the others. */
  readGiven(document: unknown, pass?: OnInvalidField, report?: Report): Partial<Values<F>>;
}

/** Gets each key that is missing or can't be read. The others are read all the same, unless it throws. */
type OnInvalidField = (key: string, error: unknown) => void;

interface Options {
  /** Keys without a value are written as null; otherwise they are left out. */
  readonly writeNull?: boolean;
  /** Keys that hold an empty list are left out when the record is written. */
  readonly dropEmptyLists?: boolean;
  /** Puts the documents in order before they are read. */
  readonly prepare?: (document: JsonMap) => unknown;
}

/** Under this key every record knows its table, so that equality and text forms need no second argument. */
const table = Symbol('table');

/**
 * Declares a record. A read record is a plain object with every field of the table: those that the
 * document leaves out (or gives as null) hold their defaults, and so do those whose kind reads them as undefined.
 * Keys that the table lacks are passed over.
 */
export function record<F extends Fields>(name: string, fields: F, options: Options = {}): RecordType<F> {
  let made: Plan | undefined;
  /** Made when the record is first used: the app declares hundreds that its first page never sees. */
  const plan = () => {
    made ??= createPlan(type, fields);
    return made;
  };

  const { prepare } = options;
  const ordered = (document: unknown) => (prepare && isMap(document) ? prepare(document) : document);

  const type: RecordType<F> = {
    name,
    fields,
    options,
    get defaults() {
      return plan().defaults as Values<F>;
    },
    read(document, report) {
      return freezeInDevelopment(readFields({ ...plan().template }, ordered(document), plan(), report)) as Values<F>;
    },
    readGiven: (document, pass, report) =>
      readFields({}, ordered(document), plan(), report, pass) as Partial<Values<F>>,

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
  readonly spelled: readonly string[];
  /** What every read starts from. Spreading a plain object that is not frozen is by far the fastest way. */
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
    spelled: keysWith((field) => field.aliases),
    template,
    defaults: freezeInDevelopment({ ...template }),
  };
}

function readFields(values: Draft, document: unknown, plan: Plan, report?: Report, pass?: OnInvalidField): Draft {
  if (!isMap(document)) throw wrongTypeError('an object', document);
  const { byKey, required, spelled } = plan;
  const source = spelled.length > 0 ? resolveAliases(document, byKey, spelled) : document;
  const missing = required.filter((key) => source[key] === undefined);
  for (const key of missing) handleInvalidField(key, missingKeysError(missing), plan, report, pass);
  for (const key of Object.keys(source)) {
    const field = byKey.get(key);
    const value = source[key];
    if (!field || value === undefined || (value === null && !field.required)) continue;
    const name = field.aliases?.find((spelling) => document[spelling] === value) ?? key;
    try {
      const read = field.codec.read(value, report && reportAt(name, report));
      if (read !== undefined) values[key] = read;
      else if (field.required && field.isEssential) throw missingKeysError([name]);
    } catch (error) {
      handleInvalidField(key, withLocation(error, name), plan, report, pass);
    }
  }
  return values;
}

/** Without its value there is no record, or one that lacks it, or `pass` knows better. */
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

/** The same record, read from documents that are put in order first. */
export function prepared<F extends Fields>(
  { name, fields, options }: RecordType<F>,
  prepare: (document: JsonMap) => unknown,
): RecordType<F> {
  return record(name, fields, { ...options, prepare });
}

/** A record inside another one. */
export function nested<F extends Fields>(type: RecordType<F>): FieldCodec<Values<F>> {
  return fieldCodec<Values<F>>(type);
}

/** The same record with some fields changed. What is undefined in `changes` stays as it was. */
export function copyWith<R extends object>(values: R, changes: Changes<R> = {}): R {
  const next = { ...values };
  for (const key of Object.keys(changes) as (keyof R)[]) {
    const change = changes[key];
    if (change !== undefined) next[key] = change;
  }
  return freezeInDevelopment(next);
}

type Changes<R> = { readonly [K in keyof R]?: R[K] | undefined };

/** The table that a value was read with; undefined for anything that is no record. */
export function recordTypeOf(value: unknown): RecordType<Fields> | undefined {
  return typeof value === 'object' && value !== null ? (Reflect.get(value, table) as RecordType<Fields>) : undefined;
}

/** Records never change. Freezing them costs more than reading them, so only development and tests hold them to it. */
function freezeInDevelopment<T extends object>(values: T): T {
  return import.meta.env?.DEV ? Object.freeze(values) : values;
}

function resolveAliases(document: JsonMap, byKey: Plan['byKey'], spelled: readonly string[]): JsonMap {
  const source = { ...document };
  for (const key of spelled) {
    const { aliases = [] } = byKey.get(key) ?? {};
    const isGiven = (spelling: string) => (document[spelling] ?? undefined) !== undefined;
    const given = aliases.find((spelling) => isMap(document[spelling])) ?? aliases.find(isGiven);
    source[key] = given === undefined ? undefined : document[given];
  }
  return source;
}
