import { type Field, readNestedAndReportOrThrow } from '../../records/codecs';
import { ReadError } from '../../records/errors';
import { type Fields, type RecordOf, type RecordType, recordTypeOf } from '../../records/record';
import type { ActionEvent } from '../actions/actionEvent';
import { ActionDefinition } from '../actions/records';
import { type header, NodeDefinition } from './node';
import { ReactiveValue } from './reactiveValue';

/**
 * Runs an action of the page document, for example after a tap. `values` are sent with the action's request, and
 * `input` replaces `[var:system:inputResult]` in the document. The result is a promise that resolves when the app has
 * run the action, without waiting for the backend's response.
 */
export interface Trigger {
  (
    values?: ActionEvent['values'],
    input?: string,
    options?: Pick<
      ActionEvent,
      'edit' | 'isChoice' | 'isTyped' | 'callbacks' | 'retry' | 'layer' | 'sendsOnlyOwnValues' | 'isFromForm'
    >,
  ): unknown;
  /** The parameters that the action sends in addition to the page's input values. */
  readonly parameters?: ActionDefinition['parameters'];
  /** The URL to which the action sends its request. */
  readonly url?: ActionDefinition['url'];
}

/**
 * The type of a field as the component's `draw` function receives it: bindings are already replaced by their current
 * values, and actions by functions that run them.
 */
export type Resolved<V> =
  V extends ReactiveValue<infer T>
    ? Resolved<T>
    : V extends ActionDefinition
      ? Trigger
      : NodeDefinition extends V
        ? V
        : V extends readonly (infer I)[]
          ? readonly Resolved<I>[]
          : V extends object
            ? { readonly [K in keyof V]: Resolved<V[K]> }
            : V;

/**
 * The props of a component that works both in JSX and in documents. Each field of the component's record becomes an
 * optional prop. `Own` adds props that a document can't contain, or replaces props that come from the record.
 */
export type Props<R, Own = object> = Omit<Given<Omit<Resolved<RecordOf<R>>, keyof typeof header>>, keyof Own> &
  Own & { readonly testId?: string | undefined };

type Given<V> = V extends Trigger | readonly unknown[]
  ? V
  : V extends object
    ? { readonly [K in keyof V]?: Given<V[K]> | undefined }
    : V;

export interface PropertySource {
  /** Returns an entry of the component's state, or undefined if the state has no such entry. */
  readCurrentStateValue(path: string): unknown;
  /** Reports a state value of the wrong type. The property that is bound to this value then counts as missing. */
  report(error: unknown): void;
  createTriggerInContext(action: ActionDefinition): Trigger;
}

/**
 * Whether a value contains bindings or actions that must be resolved before drawing. Most records contain none and are
 * drawn as they are. The bindings and actions of child nodes don't count: each node resolves its own.
 */
export function needsResolving(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  if (value instanceof ReactiveValue) return true;
  if (Array.isArray(value)) return value.some(needsResolving);
  const type = recordTypeOf(value);
  if (!type || type === asAnyRecordType(NodeDefinition)) return false;
  if (type === asAnyRecordType(ActionDefinition)) return true;
  // Use a `for…in` loop, because this function runs for every field of every node. `Object.values` would create an
  // array each time, which is slower.
  for (const key in value) if (needsResolving(value[key as keyof typeof value])) return true;
  return false;
}

/** Collects the names of the state entries to which a record's properties are bound. */
export function collectStatePathsForDrawing(value: unknown): readonly string[] {
  if (value instanceof ReactiveValue) return [value.reactivePath];
  // Skip the bindings inside actions. Actions read the state only when they run, so their component looks the same
  // after a change of the state.
  const isAction = recordTypeOf(value) === asAnyRecordType(ActionDefinition);
  if (isAction || !needsResolving(value)) return [];
  return Object.values(value as object).flatMap((inner) => collectStatePathsForDrawing(inner));
}

export function resolveBindingsAndActions<V>(value: V, source: PropertySource): Resolved<V> {
  return resolveValue(value, source) as Resolved<V>;
}

function resolveValue(value: unknown, source: PropertySource, field?: Field<unknown>, path = ''): unknown {
  if (!needsResolving(value)) return value;
  if (value instanceof ReactiveValue) return resolveBinding(value, source, field, path);
  if (Array.isArray(value)) return resolveItems(value, source, field, path);
  const type = recordTypeOf(value);
  if (type === asAnyRecordType(ActionDefinition)) return source.createTriggerInContext(value as ActionDefinition);
  return resolveFields(value as Readonly<Record<string, unknown>>, type, source, path);
}

function resolveBinding(
  binding: ReactiveValue<unknown>,
  source: PropertySource,
  field: Field<unknown> | undefined,
  path: string,
): unknown {
  const value = readBoundValue(binding, source, path) ?? field?.fallback;
  if (value === undefined && field?.isEssential)
    throw new ReadError(`The entry "${binding.reactivePath}" is empty.`, path);
  return value;
}

function resolveItems(
  items: readonly unknown[],
  source: PropertySource,
  field: Field<unknown> | undefined,
  path: string,
): readonly unknown[] {
  const resolved = items.map((item, index) => resolveOrOmit(item, source, undefined, `${path}.${index}`));
  const mayHaveGaps = field?.codec.structure?.[0] === 'places';
  return mayHaveGaps ? resolved : resolved.filter((item) => item !== undefined);
}

function resolveFields(
  record: Readonly<Record<string, unknown>>,
  type: RecordType<Fields> | undefined,
  source: PropertySource,
  path: string,
): unknown {
  const resolved = { ...record };
  for (const key of Object.keys(record)) {
    const value = record[key];
    if (typeof value !== 'object') continue;
    const fieldPath = path ? `${path}.${key}` : key;
    resolved[key] = resolveOrOmit(value, source, type?.fields[key], fieldPath);
  }
  return resolved;
}

/**
 * Resolves a value. An invalid value is reported and omitted. If the field is required, throws the error instead, so
 * that the whole record around the field is omitted.
 */
function resolveOrOmit(
  value: unknown,
  source: PropertySource,
  field: Field<unknown> | undefined,
  path: string,
): unknown {
  try {
    return resolveValue(value, source, field, path);
  } catch (error) {
    if (field?.isEssential) throw error;
    source.report(error);
    return undefined;
  }
}

/**
 * Returns the value of the state entry. If the state has no such entry, returns the value from the document. If the
 * entry is null or has the wrong type, returns undefined.
 */
function readBoundValue(
  { value, reactivePath, convert }: ReactiveValue<unknown>,
  source: PropertySource,
  path: string,
) {
  const stateValue = source.readCurrentStateValue(reactivePath);
  if (stateValue === undefined) return value;
  return stateValue === null
    ? undefined
    : readNestedAndReportOrThrow({ read: convert }, stateValue, path, source.report);
}

function asAnyRecordType(type: unknown): RecordType<Fields> {
  return type as RecordType<Fields>;
}
