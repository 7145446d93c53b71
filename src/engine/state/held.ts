import { Deed, type Moment } from './timeline';

/** A value with what has brought it, and what holds again should the backend refuse that. */
export interface Held<T = unknown> {
  readonly value: T;
  /** None for what documents declare. */
  readonly by?: Moment | undefined;
  readonly before?: Held<T> | undefined;
}

/** A value that takes the place of another one. */
export function heldAfter<T>(last: Held<T> | undefined, value: T, by: Moment | undefined): Held<T> {
  if (!(by instanceof Deed) || !last) return { value, by };
  if (last.by === by) return { ...last, value };
  // Nothing leads back behind what is no longer at stake.
  const isAtStake = last.by instanceof Deed && last.by.isOpen;
  return { value, by, before: isAtStake ? last : { value: last.value, by: last.by } };
}

/** What holds without all that was refused. */
export function withoutRefused<T>(held: Held<T>): Held<T> {
  const { by, before } = held;
  return before && by instanceof Deed && by.isRefused ? withoutRefused(before) : held;
}
