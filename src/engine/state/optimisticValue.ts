import { deepEqual } from '../../records/values';
import { Edit, RoundTrip, type Source } from './timeline';

/**
 * A value that is shown before the backend has confirmed it. `rollBackTo` is the value to restore if the backend
 * refuses this one. It may have a `rollBackTo` of its own, so that the values form a chain.
 */
export interface OptimisticValue<T = unknown> {
  readonly value: T;
  /** The edit or response that has set the value. Undefined for a default. */
  readonly source?: Source | undefined;
  readonly rollBackTo?: OptimisticValue<T> | undefined;
}

/**
 * Whether a value in a document isn't new, because the previous document or the shopper had already set it. Example:
 * the shopper chooses Monday and then Tuesday, and the response to the first choice says Monday. `declared` is the
 * value in the previous document. Its `rollBackTo` chain contains the shopper's earlier values.
 */
export function isRepeatedValue(declared: OptimisticValue, value: unknown): boolean {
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
export function createOptimisticValue<T>(
  current: OptimisticValue<T> | undefined,
  value: T,
  source: Source | undefined,
): OptimisticValue<T> {
  if (!(source instanceof Edit)) return { value, source };
  return { value, source, rollBackTo: findValueToRestore(source, current) };
}

/**
 * Returns the value to restore if the backend refuses a new edit. Its `rollBackTo` chain only contains values that may
 * still be needed.
 */
function findValueToRestore<T>(edit: Edit, current: OptimisticValue<T> | undefined): OptimisticValue<T> | undefined {
  if (!(current?.source instanceof Edit)) return current;
  const { value, source, rollBackTo } = current;
  // The same edit sets the value a second time, so the value from before its first change is restored.
  if (source === edit) return rollBackTo;
  // Values that were never sent are skipped. Example: a slider passes $5 on its way to $8. If the $8 is refused, the
  // value from before $5 is restored. If an order has sent the $5, it is kept, so that a document that repeats it is
  // recognised as outdated.
  const wasNeverSent = source.isReplacedWithoutOwnCall && !source.includingCall;
  if (wasNeverSent) return rollBackTo;
  const needsOlderValues = isSkippedByRollBack(source) || source.mayStillFail;
  return needsOlderValues ? current : { value, source };
}

/**
 * Returns the current value with a new value to restore, which comes from a late response. Example: a page is
 * requested, and the shopper chooses Tuesday. Then the response arrives and says Friday. Tuesday stays, but if the
 * backend refuses Tuesday, Friday is shown.
 */
export function withRollBackValue<T>(current: OptimisticValue<T>, value: T, source: Source): OptimisticValue<T> {
  // Only edits can be refused, so any other value needs no value to restore.
  if (!(current.source instanceof Edit)) return current;
  const earlier = current.rollBackTo && findLatestUnrefusedValue(current.rollBackTo);
  // The earlier value is newer than the response, too. The value of the response is only needed if the backend refuses
  // both.
  if (earlier?.source && !source.reflects(earlier.source))
    return { ...current, rollBackTo: withRollBackValue(earlier, value, source) };
  // The shopper's earlier values stay in the chain, so that they are recognised when a later document repeats them.
  const valuesOfShopper = earlier?.source instanceof Edit ? earlier : earlier?.rollBackTo;
  return { ...current, rollBackTo: { value, source, rollBackTo: valuesOfShopper } };
}

/** Changes the current value, and in the same way all values that a rollback could restore. */
export function mapWithRollBackValues<T>(current: OptimisticValue<T>, change: (value: T) => T): OptimisticValue<T> {
  const { value, source, rollBackTo } = current;
  return { value: change(value), source, rollBackTo: rollBackTo && mapWithRollBackValues(rollBackTo, change) };
}

/**
 * Returns the current value, unless the backend has refused it. In that case, returns the latest earlier value that can
 * be restored. If there is none, returns the oldest value.
 */
export function findLatestUnrefusedValue<T>(current: OptimisticValue<T>): OptimisticValue<T> {
  if (!(current.source instanceof Edit && current.source.hasFailed)) return current;
  let earlier = current;
  while (earlier.rollBackTo && isSkippedByRollBack(earlier.source)) earlier = earlier.rollBackTo;
  return earlier;
}

/**
 * Whether a rollback doesn't restore this value, because the backend has refused it, or because the shopper replaced it
 * before it was sent. Example: a slider passes $5 on its way to $8.
 */
function isSkippedByRollBack(source: Source | undefined): boolean {
  return source instanceof Edit && (source.hasFailed || source.isReplacedWithoutOwnCall);
}
