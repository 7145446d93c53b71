import { missingKeys, wrongKind } from './errors';
import {
  type Field,
  type FieldKind,
  fieldKind,
  isMap,
  type JsonMap,
  type Kind,
  located,
  type Report,
  reportFrom,
} from './kinds';

// biome-ignore lint/suspicious/noExplicitAny: a table holds fields of all kinds
export type Fields = Readonly<Record<string, Field<any>>>;

type Values<F extends Fields> = { readonly [K in keyof F]: F[K] extends Field<infer T> ? T : never };

/** The TypeScript type of a record, from its table: `type ButtonStyle = Of<typeof ButtonStyle>`. */
export type Of<R> = R extends RecordType<infer F> ? Values<F> : never;

/**
 * A record's table, and all that is derived from it. It is itself a kind: `nested(ButtonStyle)` or
 * `listOf(ButtonStyle)` put records into other records.
 */
export interface RecordType<F extends Fields> extends Kind<Values<F>> {
  readonly name: string;
  readonly fields: F;
  readonly options?: Options;
  /** The record that an empty document gives. */
  readonly defaults: Values<F>;
  /** Only the fields that the document gives, without the defaults of the others. */
  given(document: unknown, pass?: Pass, report?: Report): Partial<Values<F>>;
}

/** Gets each key that is missing or can't be read. The others are read all the same, unless it throws. */
type Pass = (key: string, error: unknown) => void;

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
    made ??= planOf(type, fields);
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
      return frozen(fill({ ...plan().template }, ordered(document), plan(), report)) as Values<F>;
    },
    given: (document, pass, report) => fill({}, ordered(document), plan(), report, pass) as Partial<Values<F>>,

    write(values) {
      const document: Record<string, unknown> = {};
      for (const [key, field] of plan().byKey) {
        const value = values[key];
        if (value === undefined || value === null) {
          if (options.writeNull) document[key] = null;
        } else {
          const written = field.kind.write(value);
          if (!(options.dropEmptyLists && Array.isArray(written) && written.length === 0)) document[key] = written;
        }
      }
      return document;
    },

    text(values) {
      const parts = [...plan().byKey].map(([key, field]) => {
        const value = values[key];
        return `${key}: ${value === undefined || value === null ? 'null' : field.kind.text(value)}`;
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

function planOf(type: unknown, fields: Fields): Plan {
  const byKey = new Map(Object.entries(fields));
  const keysWith = (has: (field: Fields[string]) => unknown) =>
    [...byKey].filter(([, field]) => has(field)).map(([key]) => key);
  const fallbacks = Object.fromEntries([...byKey].map(([key, field]) => [key, field.fallback]));
  const template = { ...fallbacks, [table]: type };
  return {
    byKey,
    required: keysWith((field) => field.required),
    spelled: keysWith((field) => field.spellings),
    template,
    defaults: frozen({ ...template }),
  };
}

function fill(values: Draft, document: unknown, plan: Plan, report?: Report, pass?: Pass): Draft {
  if (!isMap(document)) throw wrongKind('an object', document);
  const { byKey, required, spelled } = plan;
  const source = spelled.length > 0 ? respell(document, byKey, spelled) : document;
  const missing = required.filter((key) => source[key] === undefined);
  for (const key of missing) lack(key, missingKeys(missing), plan, report, pass);
  for (const key of Object.keys(source)) {
    const field = byKey.get(key);
    const value = source[key];
    if (!field || value === undefined || (value === null && !field.required)) continue;
    const name = field.spellings?.find((spelling) => document[spelling] === value) ?? key;
    try {
      const read = field.kind.read(value, report && reportFrom(name, report));
      if (read !== undefined) values[key] = read;
      else if (field.required && field.isVital) throw missingKeys([name]);
    } catch (error) {
      lack(key, located(error, name), plan, report, pass);
    }
  }
  return values;
}

/** Without its value there is no record, or one that lacks it, or `pass` knows better. */
function lack(key: string, error: unknown, { byKey }: Plan, report?: Report, pass?: Pass): void {
  if (pass) pass(key, error);
  else if (!report || byKey.get(key)?.isVital) throw error;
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
export function nested<F extends Fields>(type: RecordType<F>): FieldKind<Values<F>> {
  return fieldKind<Values<F>>(type);
}

/** The same record with some fields changed. What is undefined in `changes` stays as it was. */
export function copy<R extends object>(values: R, changes: Changes<R> = {}): R {
  const next = { ...values };
  for (const key of Object.keys(changes) as (keyof R)[]) {
    const change = changes[key];
    if (change !== undefined) next[key] = change;
  }
  return frozen(next);
}

type Changes<R> = { readonly [K in keyof R]?: R[K] | undefined };

/** The table that a value was read with; undefined for anything that is no record. */
export function tableOf(value: unknown): RecordType<Fields> | undefined {
  return typeof value === 'object' && value !== null ? (Reflect.get(value, table) as RecordType<Fields>) : undefined;
}

/** Records never change. Freezing them costs more than reading them, so only development and tests hold them to it. */
function frozen<T extends object>(values: T): T {
  return import.meta.env?.DEV ? Object.freeze(values) : values;
}

function respell(document: JsonMap, byKey: Plan['byKey'], spelled: readonly string[]): JsonMap {
  const source = { ...document };
  for (const key of spelled) {
    const { spellings = [] } = byKey.get(key) ?? {};
    const isGiven = (spelling: string) => (document[spelling] ?? undefined) !== undefined;
    const given = spellings.find((spelling) => isMap(document[spelling])) ?? spellings.find(isGiven);
    source[key] = given === undefined ? undefined : document[given];
  }
  return source;
}
