import { deepEqual } from '../../records/values';
import { Edit, type Source } from './timeline';

/** A value with what has brought it, and what holds again should the backend refuse that. */
export interface OptimisticValue<T = unknown> {
  readonly value: T;
  /** None for what documents declare. */
  readonly source?: Source | undefined;
  readonly rollBackTo?: OptimisticValue<T> | undefined;
}

/** Whether the value stands there, or has stood there before: who says it once more says nothing new. */
export function hasHadValue(held: OptimisticValue | undefined, value: unknown): boolean {
  return held !== undefined && (deepEqual(held.value, value) || hasHadValue(held.rollBackTo, value));
}

/** A value that takes the place of another one. */
export function withNewValue<T>(
  last: OptimisticValue<T> | undefined,
  value: T,
  source: Source | undefined,
): OptimisticValue<T> {
  if (!(source instanceof Edit) || !last) return { value, source };
  if (last.source === source) return { ...last, value };
  const before = rollBackRefused(last);
  const isPassed = before.source instanceof Edit && before.source.isIntermediate;
  // An order may have taken it along.
  if (isPassed && !before.source.sentIn) return withNewValue(before.rollBackTo, value, source);
  // What can't be refused any more needs no way back of its own.
  const isSettled = before.source instanceof Edit && !before.source.isPending && !isPassed;
  return { value, source, rollBackTo: isSettled ? { value: before.value, source: before.source } : before };
}

/** The backend has said so without knowing of the latest edit. It holds once that was refused. */
export function rebase<T>(last: OptimisticValue<T>, value: T, source: Source): OptimisticValue<T> {
  if (!(last.source instanceof Edit)) return last;
  const before = last.rollBackTo && rollBackRefused(last.rollBackTo);
  const isLate = before?.source !== undefined && !source.reflects(before.source);
  return { ...last, rollBackTo: isLate ? rebase(before, value, source) : { value, source } };
}

/** What holds without all that was refused. */
export function rollBackRefused<T>(held: OptimisticValue<T>): OptimisticValue<T> {
  return held.source instanceof Edit && held.source.isRefused ? lastSent(held) : held;
}

/** Nobody goes back to what was never told by itself. */
function lastSent<T>(held: OptimisticValue<T>): OptimisticValue<T> {
  const { source, rollBackTo } = held;
  return rollBackTo && source instanceof Edit && (source.isRefused || source.isIntermediate)
    ? lastSent(rollBackTo)
    : held;
}
