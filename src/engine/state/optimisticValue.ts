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
 * Whether a document only repeats a value that the previous document or the shopper had already set. Example: the
 * shopper chooses Monday and then Tuesday, and the response to the first choice says Monday. `declared` is the value in
 * the previous document. Its `rollBackTo` chain contains the shopper's earlier values.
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
  return { value, source, rollBackTo: findValueToRestore(source, current) };
}

/** Returns the value to restore if the backend refuses a new edit: the current value, or an earlier one. */
function findValueToRestore<T>(edit: Edit, current: OptimisticValue<T> | undefined): OptimisticValue<T> | undefined {
  // Only edits can be refused, so any other value can be restored.
  if (!(current?.source instanceof Edit)) return current;
  const { value, source, rollBackTo } = current;
  // If the same edit sets the value twice, a rollback has to restore the value from before the first time.
  if (source === edit) return rollBackTo;
  // Skip values that were never sent. Example: a slider passes $5 on its way to $8. If the backend refuses $8, the
  // value from before $5 is restored. But if an order was sent while the slider was at $5, keep the $5: a later
  // document that still says $5 is then recognised as outdated.
  const wasNeverSent = source.isReplacedWithoutOwnCall && !source.includingCall;
  if (wasNeverSent) return rollBackTo;
  // The backend may refuse the current value, too. A rollback then restores an even older value, so keep the older
  // values. If the current value can no longer be refused, drop them.
  const mayNeedOlderValues = isSkippedByRollBack(source) || source.mayStillFail;
  return mayNeedOlderValues ? current : { value, source };
}

/**
 * Keeps the current value, but replaces the value to restore if the backend refuses the current one. The new value to
 * restore comes from a late response. Example: a page is requested, and the shopper chooses Tuesday. Then the response
 * arrives and says Friday. Tuesday stays, but if the backend refuses Tuesday, Friday is shown.
 */
export function insertIntoRollBackChain<T>(
  current: OptimisticValue<T>,
  olderValue: T,
  source: Source,
): OptimisticValue<T> {
  // Only edits can be refused. If the current value doesn't come from an edit, it is never rolled back, so it needs no
  // earlier value.
  if (!(current.source instanceof Edit)) return current;
  const earlier = current.rollBackTo && findLatestUnrefusedValue(current.rollBackTo);
  // Both the current value and the one before it are newer than this response. The response's value is only needed if
  // the backend refuses both of them.
  if (earlier?.source && !source.reflects(earlier.source))
    return { ...current, rollBackTo: insertIntoRollBackChain(earlier, olderValue, source) };
  // Keep the shopper's earlier values in the `rollBackTo` chain. If a later document contains one of them, it is then
  // recognised as the shopper's own older value.
  const valuesOfShopper = earlier?.source instanceof Edit ? earlier : earlier?.rollBackTo;
  return { ...current, rollBackTo: { value: olderValue, source, rollBackTo: valuesOfShopper } };
}

/** Changes the current value, and in the same way all values that a rollback could restore. */
export function mapWithRollBackValues<T>(current: OptimisticValue<T>, change: (value: T) => T): OptimisticValue<T> {
  const { value, source, rollBackTo } = current;
  return { value: change(value), source, rollBackTo: rollBackTo && mapWithRollBackValues(rollBackTo, change) };
}

/**
 * Returns the current value if the backend hasn't refused it. Otherwise, goes back through the earlier values to the
 * latest one that can be restored. If none can be restored, returns the oldest value anyway.
 */
export function findLatestUnrefusedValue<T>(current: OptimisticValue<T>): OptimisticValue<T> {
  if (!(current.source instanceof Edit && current.source.hasFailed)) return current;
  let earlier = current;
  while (earlier.rollBackTo && isSkippedByRollBack(earlier.source)) earlier = earlier.rollBackTo;
  return earlier;
}

/**
 * Whether a rollback skips this value, because the backend refused it or the shopper replaced it before it was sent.
 * Example: a slider passes $5 on its way to $8, so $5 is never sent.
 */
function isSkippedByRollBack(source: Source | undefined): boolean {
  return source instanceof Edit && (source.hasFailed || source.isReplacedWithoutOwnCall);
}
