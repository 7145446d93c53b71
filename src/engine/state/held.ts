import { equal } from '../../records/values';
import { Deed, type Moment } from './timeline';

/** A value with what has brought it, and what holds again should the backend refuse that. */
export interface Held<T = unknown> {
  readonly value: T;
  /** None for what documents declare. */
  readonly by?: Moment | undefined;
  readonly before?: Held<T> | undefined;
}

/** Whether the value stands there, or has stood there before: who says it once more says nothing new. */
export function hasHeld(held: Held | undefined, value: unknown): boolean {
  return held !== undefined && (equal(held.value, value) || hasHeld(held.before, value));
}

/** A value that takes the place of another one. */
export function heldAfter<T>(last: Held<T> | undefined, value: T, by: Moment | undefined): Held<T> {
  if (!(by instanceof Deed) || !last) return { value, by };
  if (last.by === by) return { ...last, value };
  const before = withoutRefused(last);
  const isPassed = before.by instanceof Deed && before.by.isPassed;
  // An order may have taken it along.
  if (isPassed && !before.by.toldBy) return heldAfter(before.before, value, by);
  // What can't be refused any more needs no way back of its own.
  const isSettled = before.by instanceof Deed && !before.by.isOpen && !isPassed;
  return { value, by, before: isSettled ? { value: before.value, by: before.by } : before };
}

/** The backend has said so without knowing of the latest deed. It holds once that was refused. */
export function heldBelow<T>(last: Held<T>, value: T, by: Moment): Held<T> {
  if (!(last.by instanceof Deed)) return last;
  const before = last.before && withoutRefused(last.before);
  const isLate = before?.by !== undefined && !by.knows(before.by);
  return { ...last, before: isLate ? heldBelow(before, value, by) : { value, by } };
}

/** What holds without all that was refused. */
export function withoutRefused<T>(held: Held<T>): Held<T> {
  return held.by instanceof Deed && held.by.isRefused ? lastTold(held) : held;
}

/** Nobody goes back to what was never told by itself. */
function lastTold<T>(held: Held<T>): Held<T> {
  const { by, before } = held;
  return before && by instanceof Deed && (by.isRefused || by.isPassed) ? lastTold(before) : held;
}
