import { type Codec, isMap, type JsonMap, type Report } from '../../records/codecs';
import { ReadError } from '../../records/errors';
import { copyWith, type Fields, type RecordOf, type RecordType, recordTypeOf } from '../../records/record';

type Values = Readonly<Record<string, unknown>>;

/** Says where a field's value comes from when a document uses the property names of an older version. */
export interface OlderFieldRule {
  /**
   * The older key, or several: the first one with a value is used. A dot leads to a nested value, as in "style.color".
   */
  readonly from?: string | readonly string[];
  /** Converts the older value to today's format. If the result is undefined, the older value counts as missing. */
  readonly as?: (value: never, report: Report) => unknown;
  /**
   * Pairs of an older key and a new value. The first pair whose key is given sets the value. A boolean key only counts
   * if it is true.
   */
  readonly valueByKey?: readonly (readonly [key: string, value: unknown])[];
  /** The older boolean keys that this field replaces. The new value is a list of the keys that are true. */
  readonly trueKeys?: readonly string[];
  /** The value if the document has neither the current nor the older property. */
  readonly else?: unknown;
  /** Whether the older value is used even if the document also gives the current one. */
  readonly wins?: boolean;
  /** Whether the rule applies to a document with these values. */
  readonly when?: (older: Values, current: Values) => boolean;
}

export interface OlderForm {
  /** The older keys with their types and defaults. Rules may use the defaults, too. */
  readonly record: RecordType<Fields>;
  /** Rules by field name. "styleOverrides.color" is the field of a nested record. */
  readonly rules?: Readonly<Record<string, OlderFieldRule>>;
  /** If given, the older keys are only used in documents that have one of these keys. */
  readonly onlyWith?: readonly string[];
  /**
   * When older keys may set nested styles: only in documents without `styleOverrides`, or only in documents with them.
   * Default: always.
   */
  readonly style?: 'if absent' | 'if present';
}

/**
 * Reads a component's properties from documents of the current and of an older version. A property that is missing or
 * invalid in one version is taken from the other.
 */
export function readMergedWithOlderForm<F extends Fields>(
  type: RecordType<F>,
  older: OlderForm,
  parameters: JsonMap,
  report: Report,
): RecordOf<RecordType<F>> {
  const errors = new Map<string, unknown>();
  const given: Values = type.readGiven(parameters, (key, error) => errors.set(key, error), report);
  const mayBeOlder = !older.onlyWith || older.onlyWith.some((key) => Object.hasOwn(parameters, key));
  const olderForm = mayBeOlder ? readOlder(older.record, parameters, type.fields) : { values: {}, errors: [] };
  for (const error of olderForm.errors) report(error);

  const merged: Record<string, unknown> = { ...type.defaults, ...given };
  if (mayBeOlder) {
    const documentValues = { given, older: olderForm.values };
    for (const [path, rule] of Object.entries(older.rules ?? {}))
      applyRule(merged, type.fields, path, rule, older.style, documentValues, report);
  }

  for (const [key, error] of errors) {
    const isMissing = parameters[key] === undefined;
    const isRequired = type.fields[key]?.isEssential;
    if (isRequired && merged[key] === undefined) {
      // If the older key was given but invalid, its error is more helpful than "missing".
      throw (isMissing && olderForm.errors[0]) || error;
    }
    const hasOlderValue = merged[key] !== type.defaults[key];
    if (!isMissing || !hasOlderValue) report(error);
  }
  return merged as RecordOf<RecordType<F>>;
}

/**
 * Reads the older keys. If a required older key is missing, none of them is used. Errors in keys that both versions
 * share are omitted here, as they are reported for the current version.
 */
function readOlder(record: RecordType<Fields>, parameters: JsonMap, currentFields: Fields) {
  const errors: unknown[] = [];
  const addUnlessShared = (error: unknown) => {
    const [key = ''] = error instanceof ReadError ? error.path.split('.') : [];
    if (!(key in currentFields)) errors.push(error);
  };
  const throwIfMissing = (key: string, error: unknown) => {
    if (parameters[key] === undefined) throw error;
    addUnlessShared(error);
  };
  try {
    const given = record.readGiven(parameters, throwIfMissing, addUnlessShared);
    return { values: { ...record.defaults, ...given }, errors };
  } catch {
    // A required older key is missing, so this document doesn't have the older form.
    return { values: {}, errors };
  }
}

/** The values that a document gives under the current keys, and under the older ones. */
interface DocumentValues {
  readonly given: Values;
  readonly older: Values;
}

/** Sets the field at `path` to the value that the rule finds in the document, if the rule applies to this document. */
function applyRule(
  merged: Record<string, unknown>,
  fields: Fields,
  path: string,
  rule: OlderFieldRule,
  style: OlderForm['style'],
  { given, older }: DocumentValues,
  report: Report,
): void {
  if (rule.when && !rule.when(older, given)) return;
  const [key = '', innerKey] = path.split('.');
  const codec = fields[key]?.codec;
  if (!innerKey) {
    // If the document has neither a current nor an older value, the field keeps its default.
    merged[key] = chooseValue(rule, codec, given[key], older, report) ?? merged[key];
    return;
  }
  const hasStyles = given[key] !== undefined;
  if (style && hasStyles !== (style === 'if present')) return;
  const styles = (merged[key] ?? codec?.read({})) as Values;
  const innerCodec = recordTypeOf(styles)?.fields[innerKey]?.codec;
  const value = chooseValue(rule, innerCodec, styles[innerKey], older, report);
  if (value !== undefined) merged[key] = copyWith(styles, { [innerKey]: value });
}

function chooseValue(
  rule: OlderFieldRule,
  codec: Codec<unknown> | undefined,
  currentValue: unknown,
  olderValues: Values,
  report: Report,
): unknown {
  const olderValue = convertOrOmit(codec, findOlderValue(rule, olderValues, report));
  const value = rule.wins ? (olderValue ?? currentValue) : (currentValue ?? olderValue);
  return value ?? rule.else;
}

/** Returns the value that the older keys of a rule give. Undefined if the document has none of them. */
function findOlderValue(rule: OlderFieldRule, olderValues: Values, report: Report): unknown {
  const isSet = (key: string) => olderValues[key] !== undefined && olderValues[key] !== false;
  const firstSet = rule.valueByKey?.find(([key]) => isSet(key));
  if (firstSet) return firstSet[1];
  if (rule.trueKeys) return rule.trueKeys.filter((key) => olderValues[key] === true);

  const paths = typeof rule.from === 'string' ? [rule.from] : (rule.from ?? []);
  const value = paths.map((path) => readPath(olderValues, path)).find((candidate) => candidate !== undefined);
  return value === undefined || !rule.as ? value : rule.as(value as never, report);
}

function readPath(values: unknown, path: string): unknown {
  let value = values;
  for (const key of path.split('.')) {
    value = isMap(value) && Object.hasOwn(value, key) ? value[key] : undefined;
  }
  return value;
}

/**
 * Checks an older value against the field's current type. A value that the field no longer accepts counts as missing.
 */
function convertOrOmit(codec: Codec<unknown> | undefined, value: unknown): unknown {
  if (!codec || value === undefined || typeof value === 'object') return value;
  try {
    return codec.read(value);
  } catch {
    return undefined;
  }
}
