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
  /** Converts the older value to today's format. Undefined means that there is no value. */
  readonly as?: (value: never, report: Report) => unknown;
  /**
   * Pairs of an older key and a new value. The first key that is given, or true if it is a boolean, decides the value.
   */
  readonly first?: readonly (readonly [key: string, value: unknown])[];
  /** Older boolean keys. The value is the list of those that are true. */
  readonly each?: readonly string[];
  /** The value if neither version gives one. */
  readonly else?: unknown;
  /** Whether the older value is used even if the document also gives the current one. */
  readonly wins?: boolean;
  readonly when?: (older: Values, current: Values) => boolean;
}

export interface OlderForm {
  /** The older keys with their types and defaults. Rules may use the defaults, too. */
  readonly record: RecordType<Fields>;
  /** Rules by field name. "styleOverrides.color" is the field of a nested record. */
  readonly rules?: Readonly<Record<string, OlderFieldRule>>;
  /** If given, the older keys are only used in documents that have one of these keys. */
  readonly onlyWith?: readonly string[];
  /** Whether older keys set styles only if the document has no `styleOverrides`, or only if it has them. */
  readonly style?: 'if absent' | 'if present';
}

/**
 * Reads a component's properties from documents of the current and of an older version. A property that is missing or
 * invalid in one version is taken from the other.
 */
export function readWithOlderForm<F extends Fields>(
  type: RecordType<F>,
  older: OlderForm,
  parameters: JsonMap,
  report: Report,
): RecordOf<RecordType<F>> {
  const faults = new Map<string, unknown>();
  const given: Values = type.readGiven(parameters, (key, fault) => faults.set(key, fault), report);
  const counts = !older.onlyWith || older.onlyWith.some((key) => Object.hasOwn(parameters, key));
  const former = counts ? readOlder(older.record, parameters, type.fields) : { values: {}, faults: [] };
  for (const fault of former.faults) report(fault);

  const merged: Record<string, unknown> = { ...type.defaults, ...given };
  const rules = counts ? Object.entries(older.rules ?? {}) : [];
  for (const rule of rules) applyRule(merged, type.fields, rule, older.style, given, former.values, report);
  for (const [key, fault] of faults) {
    const isMissing = parameters[key] === undefined;
    // If the older key was given but invalid, its error is more helpful than "missing".
    if (type.fields[key]?.isEssential && merged[key] === undefined) throw (isMissing && former.faults[0]) || fault;
    if (!isMissing || merged[key] === type.defaults[key]) report(fault);
  }
  return merged as RecordOf<RecordType<F>>;
}

/**
 * Reads the older keys. If a required older key is missing, none of them is used. Errors in keys that both versions
 * share are omitted here, as they are reported for the current version.
 */
function readOlder(record: RecordType<Fields>, parameters: JsonMap, today: Fields) {
  const faults: unknown[] = [];
  const tell = (fault: unknown) => {
    const [key = ''] = fault instanceof ReadError ? fault.path.split('.') : [];
    if (!(key in today)) faults.push(fault);
  };
  const pass = (key: string, fault: unknown) => {
    if (parameters[key] === undefined) throw fault;
    tell(fault);
  };
  try {
    return { values: { ...record.defaults, ...record.readGiven(parameters, pass, tell) }, faults };
  } catch {
    return { values: {}, faults: [] };
  }
}

function applyRule(
  merged: Record<string, unknown>,
  fields: Fields,
  [path, rule]: readonly [path: string, rule: OlderFieldRule],
  style: OlderForm['style'],
  given: Values,
  before: Values,
  report: Report,
): void {
  if (rule.when && !rule.when(before, given)) return;
  const [key = '', inner] = path.split('.');
  const codec = fields[key]?.codec;
  if (!inner) {
    merged[key] = chooseValue(rule, codec, given[key], before, report) ?? merged[key];
  } else if (!style || (style === 'if present') === (given[key] !== undefined)) {
    const looks = (merged[key] ?? codec?.read({})) as Values;
    const value = chooseValue(rule, recordTypeOf(looks)?.fields[inner]?.codec, looks[inner], before, report);
    if (value !== undefined) merged[key] = copyWith(looks, { [inner]: value });
  }
}

function chooseValue(
  rule: OlderFieldRule,
  codec: Codec<unknown> | undefined,
  current: unknown,
  before: Values,
  report: Report,
): unknown {
  const value = convertOrOmit(codec, olderValue(rule, before, report));
  return (rule.wins ? (value ?? current) : (current ?? value)) ?? rule.else;
}

function olderValue(rule: OlderFieldRule, before: Values, report: Report): unknown {
  const found = rule.first?.find(([key]) => before[key] !== undefined && before[key] !== false);
  if (found) return found[1];
  if (rule.each) return rule.each.filter((key) => before[key] === true);
  const keys = typeof rule.from === 'string' ? [rule.from] : (rule.from ?? []);
  const value = keys.map((key) => readPath(before, key)).find((candidate) => candidate !== undefined);
  return value === undefined || !rule.as ? value : rule.as(value as never, report);
}

function readPath(value: unknown, path: string): unknown {
  return path
    .split('.')
    .reduce<unknown>((at, key) => (isMap(at) && Object.hasOwn(at, key) ? at[key] : undefined), value);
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
