import * as tokens from '../src/design/tokens';
import { parameter } from '../src/engine/actions/parameters';
import { ActionDefinition } from '../src/engine/actions/records';
import {
  readBooleanOrTrueTextOrThrow,
  readIntegerTruncatingNumbersOrThrow,
  readMapOrJsonOrThrow,
  readWholeMillisecondsOrThrow,
  toTextOrThrowIfNull,
} from '../src/engine/nodes/convert';
import { bound } from '../src/engine/nodes/fields';
import { header, NodeDefinition, textOrNode } from '../src/engine/nodes/node';
import type { OlderFieldRule, OlderForm } from '../src/engine/nodes/readWithOlderForm';
import { assignments, calculations, comparisons } from '../src/engine/state/operators';
import { anyValue, boolean, type Codec, integer, map, milliseconds, real, seconds, text } from '../src/records/codecs';
import { type Fields, type RecordType, recordTypeOf } from '../src/records/record';
import { findFieldDescription, findRecordDescription } from './comments';

/** The documentation of one property of a record: a row in the table of the record. */
export interface Property {
  readonly name: string;
  readonly about: string | undefined;
  readonly takes: AcceptedValues;
  readonly isRequired: boolean;
  /** The default value, as it would be written in a document. */
  readonly fallback: unknown;
  readonly followsState: boolean;
  readonly olderNames: readonly string[];
}

/** The values that a property accepts. */
export interface AcceptedValues {
  readonly typeName: string;
  /** How deeply arrays are nested: 1 for an array, 2 for an array of arrays. */
  readonly arrayDepth?: number;
  readonly members?: readonly string[];
  /** The gallery page that describes this type. */
  readonly page?: string;
  /** If the type is an object, the name of the table that lists its properties. */
  readonly table?: string;
}

export interface Table {
  readonly name: string;
  /**
   * The path from the parameters to this record, such as "icon.styleOverrides". It is empty for the parameters
   * themselves.
   */
  readonly path: string;
  readonly about: string | undefined;
  readonly properties: readonly Property[];
}

/**
 * Creates one table for a record, such as the parameters of a component, and one for each record nested in it.
 * `startPath` is the path of the outer record in a document, such as "parameters". `olderForm` lists the property names
 * that older documents use.
 */
export function createRecordDocumentationTables(
  record: AnyRecord,
  olderForm?: OlderForm,
  startPath = '',
): readonly Table[] {
  // If a component has the property "context", its properties can be bound to the page's state. This also applies to
  // the properties of nested records.
  const hasState = 'context' in record.fields;
  return listWithNestedRecords({ record, path: startPath }).map(({ record, path }) => ({
    name: record.name,
    path,
    about: findRecordDescription(record.name),
    properties: listDescribedFields(record).map(([name, field]) => {
      const olderRule = olderForm?.rules?.[joinPath(path, name)];
      return describeProperty(record, name, field, { hasState, olderRule });
    }),
  }));
}

/** The parts of a record type that this file needs. */
export type AnyRecord = Pick<RecordType<Fields>, 'name' | 'fields'>;

interface RecordAtPath {
  readonly record: AnyRecord;
  readonly path: string;
}

/** Returns a record, followed by all records nested in it that get a table of their own on the same page. */
function listWithNestedRecords(outerRecord: RecordAtPath): readonly RecordAtPath[] {
  const found = new Map<string, RecordAtPath>();
  const addWithNested = ({ record, path }: RecordAtPath) => {
    // Skips records that were found before: a record may contain itself, and several fields may have the same type.
    if (found.has(record.name)) return;
    found.set(record.name, { record, path });
    for (const [name, field] of listDescribedFields(record)) {
      const nestedRecord = findNestedRecord(field.codec);
      const needsTable = nestedRecord && !recordPages.has(nestedRecord.name);
      if (needsTable) addWithNested({ record: nestedRecord, path: joinPath(path, name) });
    }
  };
  addWithNested(outerRecord);
  return [...found.values()];
}

/** Returns the fields to list in a record's table. The common fields are listed only in the table of `anyNode`. */
function listDescribedFields(record: AnyRecord): readonly [name: string, field: Fields[string]][] {
  const fields = Object.entries(record.fields);
  return record === anyNode ? fields : fields.filter(([, field]) => !commonFields.includes(field));
}

interface PropertyContext {
  /** Whether the component can bind its properties to the page's state. */
  readonly hasState: boolean;
  readonly olderRule: OlderFieldRule | undefined;
}

function describeProperty(
  record: AnyRecord,
  name: string,
  field: Fields[string],
  { hasState, olderRule }: PropertyContext,
): Property {
  const olderNames = [...(field.aliases ?? []), ...olderNamesInRule(olderRule)];
  const hasDefault = !field.required && field.fallback !== undefined;
  return {
    name,
    about: findFieldDescription(record.name, name),
    takes: valuesOfField(record.name, name, field.codec),
    isRequired: field.required,
    fallback: hasDefault ? field.codec.write(field.fallback) : undefined,
    followsState: hasState && field.codec.structure?.[0] === 'bound',
    olderNames: olderNames.filter((olderName) => olderName !== name),
  };
}

/**
 * The properties that every component has. The gallery page "node" describes them, so the other tables leave them out.
 */
const commonFields: readonly unknown[] = Object.values(header);
const anyNode: AnyRecord = NodeDefinition;

/**
 * The gallery describes each of these records on a separate page. Other pages link there instead of repeating the
 * record's table.
 */
const recordPages = new Map([
  [NodeDefinition.name, 'node'],
  [ActionDefinition.name, 'action'],
]);

/** The names of simple types, by the function that reads their values. */
const typeNames = new Map<unknown, string>([
  [toTextOrThrowIfNull, 'string'],
  [text.read, 'string'],
  [real.read, 'number'],
  [readIntegerTruncatingNumbersOrThrow, 'integer'],
  [integer.read, 'integer'],
  [readWholeMillisecondsOrThrow, 'milliseconds'],
  [milliseconds.read, 'milliseconds'],
  [seconds.read, 'seconds'],
  [boolean.read, 'boolean'],
  [readBooleanOrTrueTextOrThrow, 'boolean'],
  [parameter.boolean.read, 'boolean'],
  [readMapOrJsonOrThrow, 'object'],
  [map.read, 'object'],
  [anyValue.read, 'any value'],
  [textOrNode.read, 'string or node'],
]);

/** The names of the types of design tokens, as the gallery page "tokens" shows them. */
const tokenTypeNames = new Map<unknown, string>([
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

/** The operators that each record supports. The parser accepts all other operators too, but they have no effect. */
const operators: Readonly<Record<string, object>> = {
  Expression: assignments,
  ExpressionDocument: assignments,
  LogicReaction: comparisons,
  LogicCondition: comparisons,
  Calculation: calculations,
  CalculationStep: calculations,
};

function valuesOfField(record: string, name: string, codec: Codec<unknown>): AcceptedValues {
  // "*" stands for all other parameters of an action, which are strings.
  if (name === '*') return { typeName: 'string' };
  const recordOperators = name === 'operation' && operators[record];
  return recordOperators ? { typeName: 'one of', members: Object.keys(recordOperators) } : valuesOfCodec(codec);
}

function joinPath(path: string, name: string): string {
  return path === '' ? name : `${path}.${name}`;
}

/**
 * Describes the values that a codec reads. Simple types, such as "string", have a name in `typeNames`. All other types
 * are described by their structure.
 */
function valuesOfCodec(codec: Codec<unknown>): AcceptedValues {
  if (isColor(codec)) return { typeName: 'color', page: 'tokens#color' };
  if (codec.read === bound.spacing.read) return { typeName: 'space', page: 'tokens#space' };
  const typeName = typeNames.get(codec.read);
  return typeName ? { typeName } : valuesOfStructure(codec);
}

/**
 * Whether a codec reads colors. Color codecs have no list of names to check, so this function tests whether the codec
 * accepts the name of a color, but no other text.
 */
function isColor(codec: Codec<unknown>): boolean {
  return canRead(codec, 'qx-color-neutral-10') && !canRead(codec, 'any');
}

/** Uses the structure of a codec, such as "list", to describe which values the codec accepts. */
function valuesOfStructure(codec: Codec<unknown>): AcceptedValues {
  const [kind, content] = codec.structure ?? [];
  switch (kind) {
    case 'one of':
      return valuesOfEnumeration(content);
    case 'list':
    // A list that keeps the positions of its entries, even if some of them are invalid.
    case 'places': {
      const itemValues = valuesOfCodec(content);
      return { ...itemValues, arrayDepth: (itemValues.arrayDepth ?? 0) + 1 };
    }
    case 'map':
      return { typeName: 'object' };
    // A value that can be bound to the page's state.
    case 'bound':
    // The app uses the value as it is written in the document. The page's state never replaces it.
    case 'written':
      return valuesOfCodec(content);
    default:
      return valuesOfRecord(codec) ?? { typeName: guessTypeName(codec) };
  }
}

function valuesOfEnumeration(members: readonly string[]): AcceptedValues {
  const token = tokenTypeNames.get(members);
  return token ? { typeName: token, page: `tokens#${token}` } : { typeName: 'one of', members };
}

function valuesOfRecord(codec: Codec<unknown>): AcceptedValues | undefined {
  const record = findNestedRecord(codec);
  if (!record) return undefined;
  const page = recordPages.get(record.name);
  return page ? { typeName: page, page } : { typeName: 'object', table: record.name };
}

/** Finds a name for a type that isn't in `typeNames`, by letting the type's codec read sample values. */
function guessTypeName(codec: Codec<unknown>): string {
  if (canRead(codec, 'any')) return 'string';
  if (canRead(codec, 1.5)) return 'number';
  return canRead(codec, true) ? 'boolean' : 'object';
}

function canRead(codec: Codec<unknown>, value: unknown): boolean {
  try {
    return codec.read(value) !== undefined;
  } catch {
    return false;
  }
}

/** Returns the record type that a codec reads, even if the record is inside a list or a bound value. */
function findNestedRecord(codec: Codec<unknown>): AnyRecord | undefined {
  const { structure } = codec;
  // An enumeration only contains names, and no record. All other structures contain another codec.
  if (structure?.[0] === 'one of') return undefined;
  if (structure) return findNestedRecord(structure[1]);
  return 'fields' in codec ? (codec as unknown as AnyRecord) : findRecordOfEmptyValue(codec);
}

/**
 * Returns the record type of a codec that doesn't list its fields. Every object that a codec has read knows its record
 * type. So this function lets the codec read an empty object, and returns the record type of the result.
 */
function findRecordOfEmptyValue(codec: Codec<unknown>): AnyRecord | undefined {
  try {
    return recordTypeOf(codec.read({}));
  } catch {
    // The codec has refused the empty object: it accepts no objects, or its record has required fields.
    return undefined;
  }
}

function olderNamesInRule({ from = [], valueByKey = [], trueKeys = [] }: OlderFieldRule = {}): readonly string[] {
  return [...new Set([from, valueByKey.map(([key]) => key), trueKeys].flat())];
}
