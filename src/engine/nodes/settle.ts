import { ReadError } from '../../records/errors';
import type { Field } from '../../records/kinds';
import { type Fields, type Of, type RecordType, tableOf } from '../../records/record';
import type { ActionEvent } from '../actions/event';
import { ActionDefinition } from '../actions/records';
import { type header, NodeDefinition } from './node';
import { ReactiveValue } from './reactive';

/**
 * Runs the action that the document ties to an event. The values go out with it, and the document has the input as
 * `[var:system:inputResult]`. A promise that comes back ends when the app has done what the action asks of it.
 */
export interface Trigger {
  (
    values?: ActionEvent['values'],
    input?: string,
    more?: Pick<ActionEvent, 'isChoice' | 'onCall' | 'askAgain' | 'isByItself' | 'typedIn' | 'isAlone' | 'isFromForm'>,
  ): unknown;
  /** What the action itself adds to the page's input values. */
  readonly parameters?: ActionDefinition['parameters'];
}

/** What a drawing function gets for a field: the value that holds now, and for an action its trigger. */
export type Settled<V> =
  V extends ReactiveValue<infer T>
    ? Settled<T>
    : V extends ActionDefinition
      ? Trigger
      : NodeDefinition extends V
        ? V
        : V extends readonly (infer I)[]
          ? readonly Settled<I>[]
          : V extends object
            ? { readonly [K in keyof V]: Settled<V[K]> }
            : V;

/**
 * The props of a component that other components use too: the properties of its record's table, with their comments, of
 * which none must be given. `Own` has what only code can say, or says in another way than documents.
 */
export type Props<R, Own = object> = Omit<Given<Omit<Settled<Of<R>>, keyof typeof header>>, keyof Own> &
  Own & { readonly testId?: string | undefined };

type Given<V> = V extends Trigger | readonly unknown[]
  ? V
  : V extends object
    ? { readonly [K in keyof V]?: Given<V[K]> | undefined }
    : V;

export interface Surroundings {
  /** The entry of the component's state, or undefined when it has none under the path. */
  stateValue(path: string): unknown;
  trigger(action: ActionDefinition): Trigger;
}

/** Whether a record needs settling at all. Most don't, and are drawn as they were read. */
export function isLive(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  if (value instanceof ReactiveValue) return true;
  if (Array.isArray(value)) return value.some(isLive);
  const table = tableOf(value);
  if (!table || table === anyTable(NodeDefinition)) return false;
  if (table === anyTable(ActionDefinition)) return true;
  // Every node comes by here with all its fields: a list of them would be made for nothing.
  for (const key in value) if (isLive(value[key as keyof typeof value])) return true;
  return false;
}

/** The state entries that a record follows. */
export function pathsOf(value: unknown, paths = new Set<string>()): Set<string> {
  if (value instanceof ReactiveValue) paths.add(value.reactivePath);
  else if (isLive(value) && tableOf(value) !== anyTable(ActionDefinition)) {
    for (const inner of Object.values(value as object)) pathsOf(inner, paths);
  }
  return paths;
}

export function settle<V>(value: V, around: Surroundings): Settled<V> {
  return settleValue(value, around) as Settled<V>;
}

function settleValue(value: unknown, around: Surroundings, field?: Field<unknown>): unknown {
  if (!isLive(value)) return value;
  if (value instanceof ReactiveValue) {
    const held = around.stateValue(value.reactivePath);
    if (held === undefined) return value.value ?? field?.fallback;
    if (held === null && field?.required && !field.nullable)
      throw new ReadError(`"${value.reactivePath}" holds nothing.`);
    return (held === null ? undefined : value.convert(held)) ?? field?.fallback;
  }
  if (Array.isArray(value)) return value.map((item) => settleValue(item, around));
  const table = tableOf(value);
  if (table === anyTable(ActionDefinition)) return around.trigger(value as ActionDefinition);
  const settled = { ...(value as Record<string, unknown>) };
  for (const key of Object.keys(settled)) {
    const inner = settled[key];
    if (typeof inner === 'object') settled[key] = settleValue(inner, around, table?.fields[key]);
  }
  return settled;
}

function anyTable(type: unknown): RecordType<Fields> {
  return type as RecordType<Fields>;
}
