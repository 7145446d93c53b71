import { isMap } from '../records/codecs';
import type { Fields, RecordType } from '../records/record';
import { quoteShortened } from './adviceOnUnreadableResponses';

/** The values of a state, keyed by the names of its entries. */
export type StateEntries = ReadonlyMap<unknown, unknown>;

/**
 * Returns the initial value of a property. For a property that is bound to a state, this is the initial value in the
 * state.
 */
export function initialValueOf(property: unknown, state?: StateEntries): unknown {
  const isBound = isMap(property) && 'reactivePath' in property;
  return isBound ? (state?.get(property.reactivePath) ?? property.value) : property;
}

/**
 * Returns a warning about a text such as "1" or "True" where "true" is expected. The app reads such a text as false, so
 * a product that is marked as sold out in this way would stay on sale.
 */
export function describeInvalidBooleanReadAsFalse(
  record: RecordType<Fields>,
  key: string,
  property: unknown,
  state?: StateEntries,
): string | undefined {
  const value = initialValueOf(property, state);
  if (typeof value !== 'string' || ['', 'true', 'false'].includes(value)) return undefined;
  const isFalse = record.readGiven({ [key]: value }, () => {})[key] === false;
  return isFalse
    ? `"${key}" is ${quoteShortened(value)}, which counts as false. Send true or "true" instead.`
    : undefined;
}
