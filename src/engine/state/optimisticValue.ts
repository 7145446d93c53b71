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
 * Whether a value in a document is nothing new. Example: the response to choosing Monday arrives after the shopper has
 * gone on to Tuesday. `declared` is the value of the previous document. Its `rollBackTo` chain has the values that the
 * shopper had set.
 */
export function isDeclaredOrSetByUser(declared: OptimisticValue, value: unknown): boolean {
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
export function makeValueWithRollBackIfEdit<T>(
  current: OptimisticValue<T> | undefined,
  value: T,
  source: Source | undefined,
): OptimisticValue<T> {
  if (!(source instanceof Edit)) return { value, source };
  return { value, source, rollBackTo: findValueBefore(source, current) };
}

/**
 * Returns the value to restore if the backend refuses a new edit. If the backend may refuse that value, too, its own
 * `rollBackTo` is kept.
 */
function findValueBefore<T>(edit: Edit, current: OptimisticValue<T> | undefined): OptimisticValue<T> | undefined {
  // The edit sets the value a second time, so the value from before the first time is restored.
  if (current?.source === edit) return current.rollBackTo;
  const earlier = current && findLatestUnrefusedValue(current);
  if (!(earlier?.source instanceof Edit)) return earlier;
  const { value, source, rollBackTo } = earlier;
  if (source.isReplacedWithoutOwnCall) {
    // A slider passes $5 on its way to $8. If $8 is refused, the slider returns to the value before $5. But if an order
    // has included the $5, the next document may contain it, so it is kept with the values before it.
    return source.includingCall ? earlier : findValueBefore(edit, rollBackTo);
  }
  // Once the backend has accepted a value, the values before it are never restored.
  return source.mayStillFail ? earlier : { value, source };
}

/**
 * Stores a value from a response that doesn't reflect the latest edit. It is shown only if that edit is refused.
 * Example: a page is requested at 0 ms, and the shopper chooses Tuesday at 100 ms. At 400 ms the response says Friday.
 * Tuesday stays, but if the backend refuses Tuesday, Friday is shown.
 */
export function insertBelowNewerEdits<T>(current: OptimisticValue<T>, value: T, source: Source): OptimisticValue<T> {
  if (!(current.source instanceof Edit)) return current;
  const earlier = current.rollBackTo && findLatestUnrefusedValue(current.rollBackTo);
  const reflectsEarlier = !earlier?.source || source.reflects(earlier.source);
  if (reflectsEarlier) return { ...current, rollBackTo: { value, source } };
  // The response doesn't reflect the edit before the latest one either, so its value is only shown if both are refused.
  // Example: the shopper chose Tuesday and then Wednesday before Friday arrived. If only Wednesday is refused, Tuesday
  // is shown.
  return { ...current, rollBackTo: insertBelowNewerEdits(earlier, value, source) };
}

/**
 * Returns the current value or, if the backend has refused it, the latest earlier value that the backend hasn't
 * refused.
 */
export function findLatestUnrefusedValue<T>(current: OptimisticValue<T>): OptimisticValue<T> {
  const hasFailed = current.source instanceof Edit && current.source.hasFailed;
  return hasFailed ? findLastSentValue(current) : current;
}

/**
 * Returns the latest value that wasn't refused. Also skips values that got no request of their own before the shopper
 * replaced them, such as the $5 that a slider passes on its way to $8. If there is no other value, the oldest one is
 * returned.
 */
function findLastSentValue<T>(current: OptimisticValue<T>): OptimisticValue<T> {
  const { source, rollBackTo } = current;
  const isSkipped = source instanceof Edit && (source.hasFailed || source.isReplacedWithoutOwnCall);
  return isSkipped && rollBackTo ? findLastSentValue(rollBackTo) : current;
}
