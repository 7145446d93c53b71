import type { Position } from '../platform/phone/position';
import { isProtectedSetting } from '../platform/settings';
import { anyValue, isMap, type JsonMap, listOf, real } from '../records/codecs';
import { parseJson, toPlainText } from '../records/values';
import type { NetworkDependencies, Texts } from './dependencies';

type Sources = Pick<NetworkDependencies, 'device' | 'report'>;

/**
 * Gives parameters the values that only the phone knows: "geo:lat" becomes "lat", "user:email" becomes "email".
 * The key "agregated" (the backend's spelling) holds a JSON array of parameter maps, each of which is filled by itself.
 */
export async function fillParameters(parameters: Texts, sources: Sources, defaults: Texts = {}): Promise<Texts> {
  const filled = await fillParameterSet(parameters, sources, defaults);
  if (filled.agregated === undefined) return filled;
  const filledSets = parseParameterSets(filled.agregated).map((set) => fillParameterSet(set, sources, defaults));
  return { ...filled, agregated: JSON.stringify(await Promise.all(filledSets)) };
}

interface Parameters {
  readonly parameters?: Texts;
  /** Those that hold hidden text, also in each set of "agregated". */
  readonly secretKeys?: readonly string[] | undefined;
}

/** The parameters without hidden text, for strangers and for whatever is written down: addresses, caches, the way back. */
export function omitSecrets({ parameters = {}, secretKeys = [] }: Parameters): Texts {
  if (secretKeys.length === 0) return parameters;
  const omit = (values: Texts) =>
    Object.fromEntries(Object.entries(values).filter(([key]) => key === 'agregated' || !secretKeys.includes(key)));
  const { agregated } = parameters;
  if (agregated === undefined) return omit(parameters);
  return { ...omit(parameters), agregated: JSON.stringify(parseParameterSets(agregated).map(omit)) };
}

/** Several sets of parameters, as they come together under "agregated". */
export function parseParameterSets(agregated: string): readonly Texts[] {
  const sets = listOf(anyValue).read(parseJson(agregated));
  return sets.map((set) => (isMap(set) ? toTexts(set) : {}));
}

/** The values as texts. Null becomes the empty text. */
export function toTexts(values: JsonMap): Texts {
  return Object.fromEntries(
    Object.entries(values).map(([key, value]) => [key, value === null ? '' : toPlainText(value)]),
  );
}

async function fillParameterSet(parameters: Texts, { device, report }: Sources, defaults: Texts): Promise<Texts> {
  const filled = new Map(Object.entries(parameters));

  for (const [key, own] of Object.entries(parameters)) {
    const prefix = ['url_user:', 'user:'].find((start) => key.startsWith(start));
    if (!prefix) continue;
    const name = key.replaceAll(prefix, '');
    filled.delete(key);
    const stored = isProtectedSetting(name) ? undefined : device.store.read(name);
    filled.set(name, stored || own || defaults[key] || defaults[name] || '');
  }

  const places = Object.keys(parameters).filter((key) => key.startsWith('geo:'));
  if (places.length > 0) {
    const { findPosition } = await device.loadPhone();
    const position = await findPosition(places.every((key) => key.startsWith('geo:silent_'))).catch(report);
    for (const key of places) {
      const name = key.replaceAll('geo:', '');
      const coordinate = coordinates.get(name);
      const value = coordinate && position?.[coordinate];
      filled.delete(key);
      if (value !== undefined) filled.set(name, real.format(value));
    }
  }
  return Object.fromEntries(filled);
}

const coordinates: ReadonlyMap<string, keyof Position> = new Map([
  ['lat', 'latitude'],
  ['latitude', 'latitude'],
  ['silent_lat', 'latitude'],
  ['long', 'longitude'],
  ['longitude', 'longitude'],
  ['silent_long', 'longitude'],
  ['alt', 'altitude'],
  ['altitude', 'altitude'],
  ['silent_alt', 'altitude'],
]);
