import * as tokens from '../src/design/tokens';
import { parameter } from '../src/engine/actions/parameters';
import { ActionDefinition } from '../src/engine/actions/records';
import { toBoolean, toInteger, toMap, toMilliseconds, toText } from '../src/engine/nodes/convert';
import { bound } from '../src/engine/nodes/fields';
import { header, NodeDefinition, textOrNode } from '../src/engine/nodes/node';
import type { OlderFieldRule, OlderForm } from '../src/engine/nodes/readWithOlderForm';
import { assignments, calculations, comparisons } from '../src/engine/state/operators';
import { anyValue, boolean, type Codec, integer, map, milliseconds, real, seconds, text } from '../src/records/codecs';
import { type Fields, type RecordType, recordTypeOf } from '../src/records/record';
import { findFieldComment, findTableComment } from './comments';

/** One row of a record's table, in the words of those who write documents. */
export interface Property {
  readonly name: string;
  readonly about: string | undefined;
  readonly takes: AcceptedValues;
  readonly isRequired: boolean;
  /** As documents write it. */
  readonly fallback: unknown;
  readonly followsState: boolean;
  readonly olderNames: readonly string[];
}

/** What a property may hold. */
export interface AcceptedValues {
  readonly word: string;
  /** 1 for an array, 2 for an array of arrays. */
  readonly lists?: number;
  readonly members?: readonly string[];
  /** The page of the gallery that tells more. */
  readonly page?: string;
  /** A record of its own, by the name of its table. */
  readonly table?: string;
}

export interface Table {
  readonly name: string;
  /** Where in the parameters the record stands: "icon.styleOverrides"; empty for the parameters themselves. */
  readonly path: string;
  readonly about: string | undefined;
  readonly properties: readonly Property[];
}

/** The table of any record, and after it those of the records in it. */
export function describeRecordTables(record: object, olderForm?: OlderForm, startPath = ''): readonly Table[] {
  const type = record as RecordType<Fields>;
  const tables = new Map<string, Table>();
  const hasState = 'context' in type.fields;
  const add = (record: RecordType<Fields>, path: string): void => {
    if (tables.has(record.name)) return;
    const own = Object.entries(record.fields).filter(([, field]) => record === anyNode || !common.includes(field));
    const properties = own.map(([name, field]) => ({
      name,
      about: findFieldComment(record.name, name),
      takes: valuesOfField(record.name, name, field.codec),
      isRequired: field.required,
      // What is required has none to rely on.
      fallback: field.required || field.fallback === undefined ? undefined : field.codec.write(field.fallback),
      followsState: hasState && field.codec.structure?.[0] === 'bound',
      olderNames: [...(field.aliases ?? []), ...olderNamesInRule(olderForm?.rules?.[joinPath(path, name)])].filter(
        (key) => key !== name,
      ),
    }));
    tables.set(record.name, { name: record.name, path, about: findTableComment(record.name), properties });
    for (const [name, field] of own) {
      const inner = findNestedRecord(field.codec);
      if (inner && !pages.has(inner.name)) add(inner, joinPath(path, name));
    }
  };
  add(type, startPath);
  return [...tables.values()];
}

/** What every component has is told on the page of the node. */
const common: readonly unknown[] = Object.values(header);
const anyNode = NodeDefinition as unknown as RecordType<Fields>;

/** Records that have a page of their own in the gallery, by their names. */
const pages = new Map([
  [NodeDefinition.name, 'node'],
  [ActionDefinition.name, 'action'],
]);

const words = new Map<unknown, string>([
  [toText, 'string'],
  [text.read, 'string'],
  [real.read, 'number'],
  [toInteger, 'integer'],
  [integer.read, 'integer'],
  [toMilliseconds, 'milliseconds'],
  [milliseconds.read, 'milliseconds'],
  [seconds.read, 'seconds'],
  [boolean.read, 'boolean'],
  [toBoolean, 'boolean'],
  [parameter.boolean.read, 'boolean'],
  [toMap, 'object'],
  [map.read, 'object'],
  [anyValue.read, 'any value'],
  [textOrNode.read, 'string or node'],
]);

/** Kinds of values that are told on the page of the design tokens. */
const tokenWords = new Map<unknown, string>([
  [tokens.color.names, 'color'],
  [tokens.space.names, 'space'],
  [tokens.radius.names, 'radius'],
  [tokens.border.names, 'border'],
  [tokens.elevation.names, 'elevation'],
  [tokens.opacity.names, 'opacity'],
  [tokens.fontFamily.names, 'fontFamily'],
  [tokens.fontSize.names, 'fontSize'],
  [tokens.fontWeight.names, 'fontWeight'],
  [tokens.lineHeight.names, 'lineHeight'],
]);

/** All operators can be read wherever there is an operation, but each does something in some of these records only. */
const operators: Readonly<Record<string, object>> = {
  Expression: assignments,
  ExpressionDocument: assignments,
  LogicReaction: comparisons,
  LogicCondition: comparisons,
  Calculation: calculations,
  CalculationStep: calculations,
};

function valuesOfField(record: string, name: string, codec: Codec<unknown>): AcceptedValues {
  // What stands for all other parameters of an action holds strings.
  if (name === '*') return { word: 'string' };
  const does = name === 'operation' && operators[record];
  return does ? { word: 'one of', members: Object.keys(does) } : valuesOfCodec(codec);
}

function joinPath(path: string, name: string): string {
  return path === '' ? name : `${path}.${name}`;
}

function valuesOfCodec(codec: Codec<unknown>): AcceptedValues {
  if (canRead(codec, 'qx-color-neutral-10') && !canRead(codec, 'any')) return { word: 'color', page: 'tokens#color' };
  if (codec.read === bound.spacing.read) return { word: 'space', page: 'tokens#space' };
  const word = words.get(codec.read);
  if (word) return { word };
  const [how, what] = codec.structure ?? [];
  if (how === 'one of') {
    const token = tokenWords.get(what);
    return token ? { word: token, page: `tokens#${token}` } : { word: 'one of', members: what as readonly string[] };
  }
  if (how === 'list' || how === 'places') {
    const inner = valuesOfCodec(what as Codec<unknown>);
    return { ...inner, lists: (inner.lists ?? 0) + 1 };
  }
  if (how === 'map') return { word: 'object' };
  if (how === 'bound' || how === 'written') return valuesOfCodec(what as Codec<unknown>);
  const record = findNestedRecord(codec);
  const page = record && pages.get(record.name);
  if (page) return { word: page, page };
  return record
    ? { word: 'object', table: record.name }
    : { word: samples.find(([, value]) => canRead(codec, value))?.[0] ?? 'object' };
}

/** What a kind of its own reading is taken for: the first of these that it reads. */
const samples: readonly (readonly [word: string, value: unknown])[] = [
  ['string', 'any'],
  ['number', 1.5],
  ['boolean', true],
];

function canRead(codec: Codec<unknown>, value: unknown): boolean {
  try {
    return codec.read(value) !== undefined;
  } catch {
    return false;
  }
}

function findNestedRecord(codec: Codec<unknown>): RecordType<Fields> | undefined {
  const [how, what] = codec.structure ?? [];
  if (how) return how === 'one of' ? undefined : findNestedRecord(what as Codec<unknown>);
  if ('fields' in codec) return codec as RecordType<Fields>;
  try {
    return recordTypeOf(codec.read({}));
  } catch {
    return undefined;
  }
}

function olderNamesInRule({ from = [], first = [], each = [] }: OlderFieldRule = {}): readonly string[] {
  return [...new Set([from, first.map(([key]) => key), each].flat())];
}
