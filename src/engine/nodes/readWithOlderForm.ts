import { type Codec, isMap, type JsonMap, type Report } from '../../records/codecs';
import { ReadError } from '../../records/errors';
import { copyWith, type Fields, type RecordOf, type RecordType, recordTypeOf } from '../../records/record';

type Values = Readonly<Record<string, unknown>>;

/** Where a field's value comes from when a document uses another key for it than today's. */
export interface OlderFieldRule {
  /** The older key; of several, the first that has a value. Dots lead into a value. */
  readonly from?: string | readonly string[];
  /** Turns the older value into today's; undefined counts as no value. */
  readonly as?: (value: never, report: Report) => unknown;
  /** The value of the first older key that has one (a truth must be true). */
  readonly first?: readonly (readonly [key: string, value: unknown])[];
  /** The names of the older truths that are true. */
  readonly each?: readonly string[];
  /** What holds when neither form gives a value. */
  readonly else?: unknown;
  /** The older value stands even when the current form has one. */
  readonly wins?: boolean;
  readonly when?: (older: Values, current: Values) => boolean;
}

export interface OlderForm {
  /** The older keys. Their defaults count too, where a rule asks for them. */
  readonly record: RecordType<Fields>;
  /** Rules by field; "styleOverrides.color" is a field of a nested record. */
  readonly rules?: Readonly<Record<string, OlderFieldRule>>;
  /** The older form counts only when the document has one of these keys, or can't be read otherwise. */
  readonly onlyWith?: readonly string[];
  /** Whether the older keys reach into "styleOverrides" that the document leaves out, or gives. */
  readonly style?: 'if absent' | 'if present';
}

/**
 * Reads a component's properties in their current and in their older form. What one of them lacks, or can't read, stands in
 * the other.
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
    // What is wrong with its older name has been told.
    if (type.fields[key]?.isEssential && merged[key] === undefined) throw (isMissing && former.faults[0]) || fault;
    if (!isMissing || merged[key] === type.defaults[key]) report(fault);
  }
  return merged as RecordOf<RecordType<F>>;
}

/** Without a key that the older form needs, none of its values count. What is wrong with today's keys is told there. */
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

/** An older value must be one that the field takes today; a word that means nothing any more counts as not given. */
function convertOrOmit(codec: Codec<unknown> | undefined, value: unknown): unknown {
  if (!codec || value === undefined || typeof value === 'object') return value;
  try {
    return codec.read(value);
  } catch {
    return undefined;
  }
}
