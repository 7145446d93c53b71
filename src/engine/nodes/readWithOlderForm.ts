import { type Codec, isMap, type JsonMap, type Report } from '../../records/codecs';
import { ReadError } from '../../records/errors';
import { copyWith, type Fields, type RecordOf, type RecordType, recordTypeOf } from '../../records/record';

type Values = Readonly<Record<string, unknown>>;

/** Describes how to get a property's value from a document that uses the property names of an older version. */
export interface OlderFieldRule {
  /**
   * The key that older documents use for this value, or a list of such keys. The first key that has a value is used. A
   * dot separates the keys of a nested value, as in "style.color".
   */
  readonly from?: string | readonly string[];
  /** Converts the older value to the current format. If the result is undefined, the older value counts as missing. */
  as?(value: unknown, report: Report): unknown;
  /**
   * Older boolean keys, each with the value that it stands for now: ["bold", "semibold"] reads the older `bold: true`
   * as "semibold". If a document contains several of these keys, the first one that isn't false is used.
   */
  readonly valueByKey?: readonly (readonly [key: string, value: unknown])[];
  /**
   * Older boolean keys that this property replaces. The new value is a list of the keys that are true in the document.
   * Example: `"underline": true` becomes ["underline"].
   */
  readonly trueKeys?: readonly string[];
  /** The value if the document has neither the current nor the older property. */
  readonly else?: unknown;
  /** Whether the older property is used if a document contains both the older and the current property. */
  readonly wins?: boolean;
  /**
   * Returns whether the rule applies to a document. `older` contains the document's values in the older format, and
   * `current` those in the current format. Without this function, the rule applies to all documents.
   */
  readonly when?: (older: Values, current: Values) => boolean;
}

export interface OlderForm {
  /** The keys of the older document format, with their types and default values. */
  readonly record: RecordType<Fields>;
  /** The rules by property name. The name "styleOverrides.color" means the property `color` inside `styleOverrides`. */
  readonly rules?: Readonly<Record<string, OlderFieldRule>>;
  /** If this list is given, only documents with at least one of these keys are read in the older format. */
  readonly onlyWith?: readonly string[];
  /**
   * Whether older style properties are copied into `styleOverrides`. "if absent": only if the document has no
   * `styleOverrides` yet. "if present": only if the document already has `styleOverrides`. Default: always.
   */
  readonly style?: 'if absent' | 'if present';
}

/**
 * Reads a component's properties from a document that may use the current property names, the older ones, or both. If
 * only one of the two forms of a property is present and valid, that one is used.
 */
export function readWithOlderForm<F extends Fields>(
  type: RecordType<F>,
  olderForm: OlderForm,
  parameters: JsonMap,
  report: Report,
): RecordOf<RecordType<F>> {
  const { onlyWith } = olderForm;
  const mayBeOlder = !onlyWith || onlyWith.some((key) => Object.hasOwn(parameters, key));
  if (!mayBeOlder) return type.read(parameters, report);

  const errors = new Map<string, unknown>();
  const given: Values = type.readGiven(parameters, (key, error) => errors.set(key, error), report);
  const older = readOlderKeys(olderForm.record, parameters, type.fields);
  for (const error of older.errors) report(error);
  const merged = mergeOlderValues(type, given, older.values, olderForm, report);

  for (const [key, error] of errors) {
    const isMissing = parameters[key] === undefined;
    // A missing property isn't an error if the document gives its value in the older format.
    const isGivenInOlderFormat = isMissing && merged[key] !== type.defaults[key];
    if (isGivenInOlderFormat) continue;
    const lacksRequiredValue = type.fields[key]?.isEssential && merged[key] === undefined;
    // If the document gives the required value in the older format, but that value is invalid, throw the error about
    // the invalid value. It is more helpful than "missing".
    const mostHelpfulError = isMissing ? (older.errors[0] ?? error) : error;
    if (lacksRequiredValue) throw mostHelpfulError;
    report(error);
  }
  return merged as RecordOf<RecordType<F>>;
}

/**
 * Reads the keys of the older format. If a required key is missing, the document isn't in the older format, and the
 * result is empty.
 */
function readOlderKeys(record: RecordType<Fields>, parameters: JsonMap, currentFields: Fields) {
  const isRequiredKeyMissing = Object.entries(record.fields).some(
    ([key, { required }]) => required && parameters[key] === undefined,
  );
  if (isRequiredKeyMissing) return { values: {}, errors: [] };

  const errors: unknown[] = [];
  const addError = (error: unknown) => errors.push(error);
  const addFieldError = (_key: string, error: unknown) => addError(error);
  const given = record.readGiven(parameters, addFieldError, addError);
  // Skip errors in keys that both formats have. They are already reported for the current format.
  const errorsInOlderKeys = errors.filter((error) => !isErrorInField(error, currentFields));
  return { values: { ...record.defaults, ...given }, errors: errorsInOlderKeys };
}

function isErrorInField(error: unknown, fields: Fields): boolean {
  const [key = ''] = error instanceof ReadError ? error.path.split('.') : [];
  return key in fields;
}

/**
 * Merges the properties of a document that may still use old property names. `given` has the values under current
 * names, `older` the values under old names, and `rules` describes how to get each current property from the old ones.
 */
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
    const [key = '', styleKey] = path.split('.');
    const codec = type.fields[key]?.codec;
    const isRuleForStyle = styleKey !== undefined;
    if (!isRuleForStyle) {
      // If the document sets the field neither in the current format nor in an older one, the field keeps its default.
      merged[key] = chooseValue(rule, given[key], readOlderValue(rule, codec, older, report)) ?? merged[key];
    } else if (mayChangeStyles(style, given[key] !== undefined)) {
      const styles = (merged[key] ?? codec?.read({})) as Values;
      const changedStyles = applyRuleToStyle(rule, styleKey, styles, older, report);
      if (changedStyles !== styles) merged[key] = changedStyles;
    }
  }
  return merged;
}

/**
 * Returns a copy of `styles` in which `styleKey` has the value that the rule gives. If the rule gives no value, returns
 * `styles` unchanged.
 */
function applyRuleToStyle(
  rule: OlderFieldRule,
  styleKey: string,
  styles: Values,
  older: Values,
  report: Report,
): Values {
  const codec = recordTypeOf(styles)?.fields[styleKey]?.codec;
  const value = chooseValue(rule, styles[styleKey], readOlderValue(rule, codec, older, report));
  return value === undefined ? styles : copyWith(styles, { [styleKey]: value });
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
 * Reads a field from a document that uses the older property names, as `rule` describes. A value that the field no
 * longer accepts counts as missing.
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

/** Returns a field's value for a document that uses the property names of an older version. */
function findOlderValue(rule: OlderFieldRule, older: Values, report: Report): unknown {
  const { valueByKey = [], trueKeys, from = [], as: convert } = rule;
  // `valueByKey` lists older true/false properties, each with the new value that replaces it. Example: with the pair
  // ["bold", "semibold"], `"bold": true` becomes "semibold". If none of these properties is set, try `trueKeys` and
  // `from` below.
  const chosen = valueByKey.find(([key]) => older[key] !== undefined && older[key] !== false);
  if (chosen) return chosen[1];
  // `trueKeys` are the names of older true/false properties. They are converted to one list, which contains the names
  // of the properties that are true. Example: `"underline": true` becomes ["underline"].
  if (trueKeys) return trueKeys.filter((key) => older[key] === true);
  // `from` names older keys, such as "prefixIcon" and "icon". Use the first key that has a value, and convert this
  // value to the current format.
  const values = [from].flat().map((path) => readPath(older, path));
  const value = values.find((candidate) => candidate !== undefined);
  return value !== undefined && convert ? convert(value, report) : value;
}

/** Returns the value at a path such as "style.color". */
function readPath(values: unknown, path: string): unknown {
  let value = values;
  for (const key of path.split('.')) {
    value = isMap(value) && Object.hasOwn(value, key) ? value[key] : undefined;
  }
  return value;
}
