import type { Texts } from '../../network/parts';
import { isMap, type JsonMap } from '../../records/kinds';
import { plainText } from '../../records/values';

/** Calls that waited in a queue come as one: a list of their parameters under "agregated", as the backend spells it. */
export function isGathered(parameters: Texts): boolean {
  return parameters.agregated !== undefined;
}

export function gathered({ agregated = '[]' }: Texts): readonly Texts[] {
  const list = JSON.parse(agregated);
  if (!Array.isArray(list)) throw new Error('"agregated" is no list.');
  return list.map((item) => (isMap(item) ? texts(item) : {}));
}

/** The values as texts. Null becomes the empty text. */
export function texts(values: JsonMap): Texts {
  return Object.fromEntries(
    Object.entries(values).map(([key, value]) => [key, value === null ? '' : plainText(value)]),
  );
}
