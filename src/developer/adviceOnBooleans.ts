import { isMap } from '../records/codecs';
import type { Fields, RecordType } from '../records/record';
import { quoteShortened } from './adviceOnUnreadableResponses';

/** What a state holds, by the names of its entries. */
export type StateEntries = ReadonlyMap<unknown, unknown>;

/** What a property begins with, where it follows a state, too. */
export function initialValueOf(property: unknown, state?: StateEntries): unknown {
  const isBound = isMap(property) && 'reactivePath' in property;
  return isBound ? (state?.get(property.reactivePath) ?? property.value) : property;
}

/** Databases and languages have other words for what is true, and a product that is sold out would stay on sale. */
export function warnAboutInvalidBoolean(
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
