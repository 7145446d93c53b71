import { deepEqual } from '../../records/values';
import { Edit, RoundTrip, type Source } from './timeline';

/**
 * A value that is shown before the backend has confirmed it, with its source and the value to restore if the backend
 * refuses it.
 */
export interface OptimisticValue<T = unknown> {
  readonly value: T;
  /** The edit or response that has set the value. Undefined for a default. */
  readonly source?: Source | undefined;
  readonly rollBackTo?: OptimisticValue<T> | undefined;
}

/**
 * Whether a document only repeats a value that an earlier document or the shopper had already set. Example: the shopper
 * chooses Monday and then Tuesday, and the response to the first choice says Monday. `declared` is the value in the
 * previous document. Its `rollBackTo` chain holds the shopper's earlier values.
 */
export function isDeclaredValueOrEarlierUserInput(declared: OptimisticValue, value: unknown): boolean {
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
 * Sets a new value. If it comes from an edit, an earlier value is kept, to be restored if the backend refuses the edit.
 */
export function createOptimisticValue<T>(
  current: OptimisticValue<T> | undefined,
  value: T,
  source: Source | undefined,
): OptimisticValue<T> {
  if (!(source instanceof Edit)) return { value, source };
  return { value, source, rollBackTo: findValueToRestore(source, current) };
}

/**
 * Returns the chain of values to restore if the backend refuses a new edit. Leaves out values that are no longer needed
 * for that.
 */
function findValueToRestore<T>(edit: Edit, current: OptimisticValue<T> | undefined): OptimisticValue<T> | undefined {
  if (!(current?.source instanceof Edit)) return current;
  const { value, source, rollBackTo } = current;
  // This edit has already set the value once. If it is refused, the value from before the edit is restored.
  if (source === edit) return rollBackTo;
  // A value that was never sent is left out. Example: a slider passes $5 on its way to $8. If $8 is refused, the value
  // from before $5 returns. But if an order has sent the $5, a later document may repeat it, so the $5 stays in the
  // `rollBackTo` chain, to be recognised as an old value.
  if (source.isReplacedWithoutOwnCall && !source.includingCall) return rollBackTo;
  const mayBeSkipped = isSkippedByRollBack(source) || source.mayStillFail;
  return mayBeSkipped ? current : { value, source };
}

/**
 * Inserts the value of a late response into the `rollBackTo` chain, below all edits that the response doesn't reflect.
 * The value is shown if the backend refuses these edits. Example: a page is requested at 0 ms, and the shopper chooses
 * Tuesday at 100 ms. At 400 ms, the response says Friday. Tuesday stays, but if the backend refuses Tuesday, Friday is
 * shown.
 */
export function withRollBackValue<T>(current: OptimisticValue<T>, value: T, source: Source): OptimisticValue<T> {
  // Only edits can be refused. The current value isn't an edit, so it is never rolled back, and needs no value to
  // restore.
  if (!(current.source instanceof Edit)) return current;
  const earlier = current.rollBackTo && findLatestUnrefusedValue(current.rollBackTo);
  const replacesEarlier = !earlier?.source || source.reflects(earlier.source);
  if (!replacesEarlier) return { ...current, rollBackTo: withRollBackValue(earlier, value, source) };
  // The shopper's earlier values stay in the chain, so that they are recognised when a later document repeats them.
  const valuesOfShopper = earlier?.source instanceof Edit ? earlier : earlier?.rollBackTo;
  return { ...current, rollBackTo: { value, source, rollBackTo: valuesOfShopper } };
}

/**
 * Returns the current value. If the backend has refused it, returns the latest earlier value that a rollback may
 * restore, or else the oldest value.
 */
export function findLatestUnrefusedValue<T>(current: OptimisticValue<T>): OptimisticValue<T> {
  if (!(current.source instanceof Edit && current.source.hasFailed)) return current;
  let earlier = current;
  while (earlier.rollBackTo && isSkippedByRollBack(earlier.source)) earlier = earlier.rollBackTo;
  return earlier;
}

/**
 * Whether a rollback skips the value of an edit: the backend has refused it, or the shopper replaced it before it got a
 * request of its own, such as the $5 that a slider passes on its way to $8.
 */
function isSkippedByRollBack(source: Source | undefined): boolean {
  return source instanceof Edit && (source.hasFailed || source.isReplacedWithoutOwnCall);
}
