import { deepEqual } from '../../records/values';
import { Edit, RoundTrip, type Source } from './timeline';

/**
 * A value that is shown before the backend has confirmed it. `rollBackTo` is the value to restore if the backend
 * refuses this one. The value to restore can have a `rollBackTo` of its own, so that the values form a chain.
 */
export interface OptimisticValue<T = unknown> {
  readonly value: T;
  /** The edit or response that has set the value. Undefined for a default value. */
  readonly source?: Source | undefined;
  readonly rollBackTo?: OptimisticValue<T> | undefined;
}

/**
 * Whether the value in a new document only repeats the value of the previous document, or a value that the shopper had
 * set. Example: the shopper chooses Monday and then Tuesday. The response to the first choice says Monday, which isn't
 * a new value.
 * `declared` is the value in the previous document. Its `rollBackTo` chain contains the shopper's earlier values.
 */
export function isDeclaredOrEarlierUserValue(declared: OptimisticValue, value: unknown): boolean {
  return deepEqual(declared.value, value) || wasSetByUser(declared.rollBackTo, value);
}

/**
 * Whether the shopper had set this value before. Values of responses don't count, because the shopper may never have
 * seen them.
 */
function wasSetByUser(current: OptimisticValue | undefined, value: unknown): boolean {
  if (!current) return false;
  const isFromResponse = current.source instanceof RoundTrip;
  return (!isFromResponse && deepEqual(current.value, value)) || wasSetByUser(current.rollBackTo, value);
}

/**
 * Returns the new value with its source. If an edit has set the value, the result also contains the value to restore if
 * the backend refuses the edit.
 */
export function createValueWithRollBackIfEdit<T>(
  current: OptimisticValue<T> | undefined,
  value: T,
  source: Source | undefined,
): OptimisticValue<T> {
  if (!(source instanceof Edit)) return { value, source };
  return { value, source, rollBackTo: current && findValueToRestore(source, current) };
}

/**
 * Returns the value to restore if the backend refuses a new edit. Usually, this is the current value. If the current
 * value must not come back, returns the value before it.
 */
function findValueToRestore<T>(edit: Edit, current: OptimisticValue<T>): OptimisticValue<T> | undefined {
  // One edit can set several values in a row. If the current value comes from the same edit as the new value, a refusal
  // undoes both.
  const isSetBySameEdit = current.source === edit;
  if (isSetBySameEdit || wasNeverSent(current.source)) return current.rollBackTo;
  return withoutUnneededOlderValues(current);
}

/**
 * Whether the shopper replaced this value before any request contained it. Example: a slider passes $5 on its way to
 * $8. If the backend refuses $8, the slider returns to the value from before $5. But if an order was sent while the
 * slider was at $5, the backend knows $5. A later document may then repeat $5, so the app must still remember this
 * value.
 */
function wasNeverSent(source: Source | undefined): boolean {
  return source instanceof Edit && source.wasReplacedBeforeOwnRequest && !source.includingCall;
}

/** Removes the values from before `current`, unless a rollback may still go back further than `current`. */
function withoutUnneededOlderValues<T>(current: OptimisticValue<T>): OptimisticValue<T> {
  const { value, source } = current;
  // A rollback stops at an edit that hasn't failed and can't fail any more.
  const isFinalEdit = source instanceof Edit && !source.mayStillFail && !isSkippedByRollBack(source);
  return isFinalEdit ? { value, source } : current;
}

/**
 * Changes which value is restored if the backend refuses the current value. The current value itself stays. This is
 * needed when a response arrives late. Example: the shopper chooses Tuesday while a page is loading, and then the page
 * arrives with Friday. Tuesday stays on the screen, but if the backend refuses Tuesday, Friday is shown.
 */
export function insertIntoRollBackChain<T>(
  current: OptimisticValue<T>,
  olderValue: T,
  source: Source,
): OptimisticValue<T> {
  // If the current value doesn't come from an edit, the backend can't refuse it. So no earlier value is needed.
  if (!(current.source instanceof Edit)) return current;
  const earlier = current.rollBackTo && findLatestUnrefusedValue(current.rollBackTo);
  // If the current value and the value before it are both newer than this response, put the response's value behind
  // them in the chain. The page then shows the response's value only if the backend refuses both newer values.
  if (earlier?.source && !source.reflects(earlier.source))
    return { ...current, rollBackTo: insertIntoRollBackChain(earlier, olderValue, source) };
  // Keep the shopper's earlier values in the `rollBackTo` chain. If a later document contains one of these values, the
  // app can then tell that the value isn't new.
  const valuesOfShopper = earlier?.source instanceof Edit ? earlier : earlier?.rollBackTo;
  return { ...current, rollBackTo: { value: olderValue, source, rollBackTo: valuesOfShopper } };
}

/** Applies `change` to the current value, and to all earlier values that a rollback could restore. */
export function mapWithRollBackValues<T>(current: OptimisticValue<T>, change: (value: T) => T): OptimisticValue<T> {
  const { value, source, rollBackTo } = current;
  return { value: change(value), source, rollBackTo: rollBackTo && mapWithRollBackValues(rollBackTo, change) };
}

/**
 * Returns the current value, unless the backend has refused it. In that case, returns the latest earlier value that can
 * be restored, or the oldest value if there is none.
 */
export function findLatestUnrefusedValue<T>(current: OptimisticValue<T>): OptimisticValue<T> {
  if (!(current.source instanceof Edit && current.source.isRefusedOrLost)) return current;
  let earlier = current;
  while (earlier.rollBackTo && isSkippedByRollBack(earlier.source)) earlier = earlier.rollBackTo;
  return earlier;
}

/**
 * Whether a rollback skips this value, because the backend refused it or the shopper replaced it before it was sent.
 * Example: a slider passes $5 on its way to $8, so $5 is never sent.
 */
function isSkippedByRollBack(source: Source | undefined): boolean {
  return source instanceof Edit && (source.isRefusedOrLost || source.wasReplacedBeforeOwnRequest);
}
