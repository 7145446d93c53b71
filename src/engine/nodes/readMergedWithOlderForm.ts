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
  as?(value: unknown, report: Report): unknown;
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
  olderForm: OlderForm,
  parameters: JsonMap,
  report: Report,
): RecordOf<RecordType<F>> {
  const errors = new Map<string, unknown>();
  const given: Values = type.readGiven(parameters, (key, error) => errors.set(key, error), report);
  const { onlyWith } = olderForm;
  const mayBeOlder = !onlyWith || onlyWith.some((key) => Object.hasOwn(parameters, key));
  const older = mayBeOlder ? readOlderKeys(olderForm.record, parameters, type.fields) : undefined;
  for (const error of older?.errors ?? []) report(error);
  const merged = older
    ? mergeOlderValues(type, given, older.values, olderForm, report)
    : { ...type.defaults, ...given };

  for (const [key, error] of errors) {
    const isMissing = parameters[key] === undefined;
    const isRequired = type.fields[key]?.isEssential;
    // If the older key was given but invalid, its error is more helpful than "missing".
    if (isRequired && merged[key] === undefined) throw (isMissing && older?.errors[0]) || error;
    const hasOlderValue = merged[key] !== type.defaults[key];
    if (!isMissing || !hasOlderValue) report(error);
  }
  return merged as RecordOf<RecordType<F>>;
}

/**
 * Reads the older keys. If a required one is missing, the document doesn't have the older form, and none is used. Errors
 * in keys that both versions share are left out, as they are reported for the current version.
 */
function readOlderKeys(record: RecordType<Fields>, parameters: JsonMap, currentFields: Fields) {
  const errors: unknown[] = [];
  const missingKeys: string[] = [];
  const addError = (error: unknown) => errors.push(error);
  const given = record.readGiven(
    parameters,
    (key, error) => (parameters[key] === undefined ? missingKeys.push(key) : addError(error)),
    addError,
  );
  if (missingKeys.length > 0) return { values: {}, errors: [] };
  const isShared = (error: unknown) => {
    const [key = ''] = error instanceof ReadError ? error.path.split('.') : [];
    return key in currentFields;
  };
  return { values: { ...record.defaults, ...given }, errors: errors.filter((error) => !isShared(error)) };
}

/** Returns the properties that a document gives, with the values that the rules find under the older keys. */
function mergeOlderValues(
  type: RecordType<Fields>,
  given: Values,
  older: Values,
  { rules = {}, style }: OlderForm,
  report: Report,
): Values {
  const merged: Record<string, unknown> = { ...type.defaults, ...given };
  for (const [path, rule] of Object.entries(rules)) {
    if (rule.when && !rule.when(older, given)) continue;
    const [key = '', innerKey] = path.split('.');
    const codec = type.fields[key]?.codec;
    if (innerKey === undefined) {
      // If the document has neither a current nor an older value, the field keeps its default.
      merged[key] = chooseValue(rule, given[key], readOlderValue(rule, codec, older, report)) ?? merged[key];
    } else if (mayChangeStyles(style, given[key] !== undefined)) {
      const styles = (merged[key] ?? codec?.read({})) as Values;
      const innerCodec = recordTypeOf(styles)?.fields[innerKey]?.codec;
      const value = chooseValue(rule, styles[innerKey], readOlderValue(rule, innerCodec, older, report));
      if (value !== undefined) merged[key] = copyWith(styles, { [innerKey]: value });
    }
  }
  return merged;
}

function mayChangeStyles(condition: OlderForm['style'], hasStyles: boolean): boolean {
  if (condition === 'if absent') return !hasStyles;
  return condition === undefined || hasStyles;
}

function chooseValue(rule: OlderFieldRule, currentValue: unknown, olderValue: unknown): unknown {
  const value = rule.wins ? (olderValue ?? currentValue) : (currentValue ?? olderValue);
  return value ?? rule.else;
}

/**
 * Returns the value that a rule finds under the older keys. A value that the field no longer accepts counts as missing.
 */
function readOlderValue(
  rule: OlderFieldRule,
  codec: Codec<unknown> | undefined,
  older: Values,
  report: Report,
): unknown {
  const value = findOlderValue(rule, older, report);
  if (!codec || value === undefined || typeof value === 'object') return value;
  try {
    return codec.read(value);
  } catch {
    return undefined;
  }
}

function findOlderValue(rule: OlderFieldRule, older: Values, report: Report): unknown {
  const { valueByKey = [], trueKeys, from = [] } = rule;
  const isSet = (key: string) => older[key] !== undefined && older[key] !== false;
  const firstSetKey = valueByKey.find(([key]) => isSet(key));
  if (firstSetKey) return firstSetKey[1];
  if (trueKeys) return trueKeys.filter((key) => older[key] === true);

  const values = [from].flat().map((path) => readPath(older, path));
  const value = values.find((candidate) => candidate !== undefined);
  return value !== undefined && rule.as ? rule.as(value, report) : value;
}

/** Returns the value at a path such as "style.color". */
function readPath(values: unknown, path: string): unknown {
  let value = values;
  for (const key of path.split('.')) {
    value = isMap(value) && Object.hasOwn(value, key) ? value[key] : undefined;
  }
  return value;
}
