import { type Field, readNested } from '../../records/codecs';
import { ReadError } from '../../records/errors';
import { type Fields, type RecordOf, type RecordType, recordTypeOf } from '../../records/record';
import type { ActionEvent } from '../actions/actionEvent';
import { ActionDefinition } from '../actions/records';
import { type header, NodeDefinition } from './node';
import { ReactiveValue } from './reactiveValue';

/**
 * Runs the action that the document ties to an event. The values go out with it, and the document has the input as
 * `[var:system:inputResult]`. A promise that comes back ends when the app has done what the action asks of it.
 */
export interface Trigger {
  (
    values?: ActionEvent['values'],
    input?: string,
    more?: Pick<
      ActionEvent,
      'edit' | 'isChoice' | 'isTyped' | 'callbacks' | 'retry' | 'layer' | 'sendsOnlyOwnValues' | 'isFromForm'
    >,
  ): unknown;
  /** What the action itself adds to the page's input values. */
  readonly parameters?: ActionDefinition['parameters'];
  /** Who hears of it. */
  readonly url?: ActionDefinition['url'];
}

/** What a drawing function gets for a field: the value that holds now, and for an action its trigger. */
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
 * The props of a component that other components use too: the properties of its record's table, with their comments, of
 * which none must be given. `Own` has what only code can say, or says in another way than documents.
 */
export type Props<R, Own = object> = Omit<Given<Omit<Resolved<RecordOf<R>>, keyof typeof header>>, keyof Own> &
  Own & { readonly testId?: string | undefined };

type Given<V> = V extends Trigger | readonly unknown[]
  ? V
  : V extends object
    ? { readonly [K in keyof V]?: Given<V[K]> | undefined }
    : V;

export interface PropertySource {
  /** The entry of the component's state, or undefined when it has none under the path. */
  readStateValue(path: string): unknown;
  /** Gets what is wrong with the values that the state holds. They count as not given. */
  report(error: unknown): void;
  createTrigger(action: ActionDefinition): Trigger;
}

/** Whether a record needs settling at all. Most don't, and are drawn as they were read. */
export function hasBindingsOrActions(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  if (value instanceof ReactiveValue) return true;
  if (Array.isArray(value)) return value.some(hasBindingsOrActions);
  const table = recordTypeOf(value);
  if (!table || table === asAnyRecordType(NodeDefinition)) return false;
  if (table === asAnyRecordType(ActionDefinition)) return true;
  // Every node comes by here with all its fields: a list of them would be made for nothing.
  for (const key in value) if (hasBindingsOrActions(value[key as keyof typeof value])) return true;
  return false;
}

/** The state entries that a record follows. */
export function collectStatePaths(value: unknown, paths = new Set<string>()): Set<string> {
  if (value instanceof ReactiveValue) paths.add(value.reactivePath);
  else if (hasBindingsOrActions(value) && recordTypeOf(value) !== asAnyRecordType(ActionDefinition)) {
    for (const inner of Object.values(value as object)) collectStatePaths(inner, paths);
  }
  return paths;
}

export function resolveProperties<V>(value: V, source: PropertySource): Resolved<V> {
  return resolveValue(value, source) as Resolved<V>;
}

function resolveValue(value: unknown, source: PropertySource, field?: Field<unknown>, path = ''): unknown {
  if (!hasBindingsOrActions(value)) return value;
  if (value instanceof ReactiveValue) {
    const settled = readBoundValue(value, source, path) ?? field?.fallback;
    if (settled === undefined && field?.isEssential)
      throw new ReadError(`The entry "${value.reactivePath}" is empty.`, path);
    return settled;
  }
  if (Array.isArray(value)) {
    const settled = value.map((item, index) => resolveOrOmit(item, source, undefined, `${path}.${index}`));
    return field?.codec.structure?.[0] === 'places' ? settled : settled.filter((item) => item !== undefined);
  }
  const table = recordTypeOf(value);
  if (table === asAnyRecordType(ActionDefinition)) return source.createTrigger(value as ActionDefinition);
  const settled = { ...(value as Record<string, unknown>) };
  for (const key of Object.keys(settled)) {
    const inner = settled[key];
    if (typeof inner === 'object')
      settled[key] = resolveOrOmit(inner, source, table?.fields[key], path ? `${path}.${key}` : key);
  }
  return settled;
}

/** What the state leaves without sense takes no more with it than what makes none without it. */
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

/** The state's value. What it can't be counts as not given, like one that is null. */
function readBoundValue(
  { value, reactivePath, convert }: ReactiveValue<unknown>,
  source: PropertySource,
  path: string,
) {
  const stateValue = source.readStateValue(reactivePath);
  if (stateValue === undefined) return value;
  return stateValue === null ? undefined : readNested({ read: convert }, stateValue, path, source.report);
}

function asAnyRecordType(type: unknown): RecordType<Fields> {
  return type as RecordType<Fields>;
}
