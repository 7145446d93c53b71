import { isMap, type JsonMap } from '../../records/kinds';
import { equal } from '../../records/values';
import { isAction } from './replace';

/**
 * Whether a page that has come anew still says what the shopper had read when they pressed a button: the button does, word
 * for word, or every price and other number.
 */
export function readsAlike(before: unknown, now: unknown, button: JsonMap | undefined): boolean {
  return (button !== undefined && hasAlike(now, button)) || equal(numbersIn(before), numbersIn(now));
}

function hasAlike(part: unknown, wanted: JsonMap): boolean {
  if (typeof part !== 'object' || part === null) return false;
  return equal(part, wanted) || Object.values(part).some((inner) => hasAlike(inner, wanted));
}

/** What nobody reads. */
const names: ReadonlySet<string> = new Set(['key', 'scrollKey', 'nodeId', 'formId', 'identifier', 'id', 'path']);
const address = /^(\/|\w+:\/\/)/;

function numbersIn(part: unknown, name = ''): readonly string[] {
  if (names.has(name)) return [];
  // Components have numbers of their own, such as a width. Those of the page's state are for the shopper.
  if (typeof part === 'number') return name === 'value' ? [String(part)] : [];
  if (typeof part === 'string') return /\p{Nd}/u.test(part) && !address.test(part) ? [part] : [];
  if (typeof part !== 'object' || part === null || (isMap(part) && isAction(part))) return [];
  return Object.entries(part).flatMap(([inner, value]) => numbersIn(value, inner));
}
