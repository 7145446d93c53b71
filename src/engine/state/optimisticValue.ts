import { deepEqual } from '../../records/values';
import { Edit, type Source } from './timeline';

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
 * Whether this is the current value, or one of those to which it may be rolled back. A document with such a value says
 * nothing new.
 */
export function hasOrHadValue(current: OptimisticValue | undefined, value: unknown): boolean {
  return current !== undefined && (deepEqual(current.value, value) || hasOrHadValue(current.rollBackTo, value));
}

/** Sets a new value. If it comes from an edit, the current value becomes the one to roll back to. */
export function withNewValue<T>(
  current: OptimisticValue<T> | undefined,
  value: T,
  source: Source | undefined,
): OptimisticValue<T> {
  if (!(source instanceof Edit) || !current) return { value, source };
  if (current.source === source) return { ...current, value };
  const earlier = rollBackIfFailed(current);
  const earlierEdit = earlier.source instanceof Edit ? earlier.source : undefined;
  // A value that was never sent is no value to roll back to. Example: a slider passes $5 on its way to $8. If $8 is
  // refused, the slider returns to where it was before $5. If an order has sent the $5, the value stays: the next
  // document may contain it.
  if (earlierEdit?.isReplacedWithoutOwnCall && !earlierEdit.sentIn)
    return withNewValue(earlier.rollBackTo, value, source);
  // An accepted value can't be refused any more, so the values before it aren't needed.
  const isAccepted = earlierEdit && !earlierEdit.isPending && !earlierEdit.isReplacedWithoutOwnCall;
  return { value, source, rollBackTo: isAccepted ? { value: earlier.value, source: earlierEdit } : earlier };
}

/**
 * Stores a value from a response that doesn't reflect the latest edit. It is shown only if that edit is refused.
 * Example: a page is requested at 0 ms, and the shopper chooses Tuesday at 100 ms. At 400 ms the response says Friday.
 * Tuesday stays, but if the backend refuses Tuesday, Friday is shown.
 */
export function withNewRollBackValue<T>(current: OptimisticValue<T>, value: T, source: Source): OptimisticValue<T> {
  if (!(current.source instanceof Edit)) return current;
  const earlier = current.rollBackTo && rollBackIfFailed(current.rollBackTo);
  // An earlier edit may be unknown to the response, too. Then the value belongs below that edit.
  if (earlier?.source && !source.reflects(earlier.source))
    return { ...current, rollBackTo: withNewRollBackValue(earlier, value, source) };
  return { ...current, rollBackTo: { value, source } };
}

/** Returns the current value or, if the backend has refused it, the latest earlier value that wasn't refused. */
export function rollBackIfFailed<T>(current: OptimisticValue<T>): OptimisticValue<T> {
  return current.source instanceof Edit && current.source.hasFailed ? findLastSentValue(current) : current;
}

/** Skips values that were refused, and those that were never sent alone. */
function findLastSentValue<T>(current: OptimisticValue<T>): OptimisticValue<T> {
  const { source, rollBackTo } = current;
  const isSkipped = source instanceof Edit && (source.hasFailed || source.isReplacedWithoutOwnCall);
  return isSkipped && rollBackTo ? findLastSentValue(rollBackTo) : current;
}
