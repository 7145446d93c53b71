import { isMap } from '../records/codecs';
import type { Fields, RecordType } from '../records/record';
import { quoted } from './unreadable';

/** What a state holds, by the names of its entries. */
export type State = ReadonlyMap<unknown, unknown>;

/** What a property begins with, where it follows a state, too. */
export function firstValue(given: unknown, state?: State): unknown {
  const isBound = isMap(given) && 'reactivePath' in given;
  return isBound ? (state?.get(given.reactivePath) ?? given.value) : given;
}

/** Databases and languages have other words for what is true, and a product that is sold out would stay on sale. */
export function oddTruth(record: RecordType<Fields>, key: string, given: unknown, state?: State): string | undefined {
  const value = firstValue(given, state);
  if (typeof value !== 'string' || ['', 'true', 'false'].includes(value)) return undefined;
  const isFalse = record.readGiven({ [key]: value }, () => {})[key] === false;
  return isFalse ? `"${key}" is ${quoted(value)}, which counts as false. Send true or "true" instead.` : undefined;
}
