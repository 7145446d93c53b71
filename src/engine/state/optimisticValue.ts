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
export function hasOrHadValue(current: OptimisticValue | undefined, value: unknown): boolean {
  return current !== undefined && (deepEqual(current.value, value) || hasOrHadValue(current.rollBackTo, value));
}

/** A value that takes the place of another one. */
export function withNewValue<T>(
  current: OptimisticValue<T> | undefined,
  value: T,
  source: Source | undefined,
): OptimisticValue<T> {
  if (!(source instanceof Edit) || !current) return { value, source };
  if (current.source === source) return { ...current, value };
  const before = rollBackIfFailed(current);
  const wasNeverSentAlone = before.source instanceof Edit && before.source.isReplacedWithoutOwnCall;
  // An order may have taken it along.
  if (wasNeverSentAlone && !before.source.sentIn) return withNewValue(before.rollBackTo, value, source);
  // What can't be refused any more needs no way back of its own.
  const isSettled = before.source instanceof Edit && !before.source.isPending && !wasNeverSentAlone;
  return { value, source, rollBackTo: isSettled ? { value: before.value, source: before.source } : before };
}

/** The backend has said so without knowing of the latest edit. It holds once that was refused. */
export function withNewRollBackValue<T>(current: OptimisticValue<T>, value: T, source: Source): OptimisticValue<T> {
  if (!(current.source instanceof Edit)) return current;
  const before = current.rollBackTo && rollBackIfFailed(current.rollBackTo);
  const isLate = before?.source !== undefined && !source.reflects(before.source);
  return { ...current, rollBackTo: isLate ? withNewRollBackValue(before, value, source) : { value, source } };
}

/** What holds without all that was refused. */
export function rollBackIfFailed<T>(current: OptimisticValue<T>): OptimisticValue<T> {
  return current.source instanceof Edit && current.source.hasFailed ? findLastSentValue(current) : current;
}

/** Nobody goes back to what was never told by itself. */
function findLastSentValue<T>(current: OptimisticValue<T>): OptimisticValue<T> {
  const { source, rollBackTo } = current;
  return rollBackTo && source instanceof Edit && (source.hasFailed || source.isReplacedWithoutOwnCall)
    ? findLastSentValue(rollBackTo)
    : current;
}
