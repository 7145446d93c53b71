import type { Position } from '../platform/phone/position';
import { isProtectedSetting } from '../platform/settings';
import { anyValue, isMap, type JsonMap, listOf, real } from '../records/codecs';
import { parseJson, toPlainText } from '../records/values';
import type { NetworkDependencies, Texts } from './dependencies';

type Sources = Pick<NetworkDependencies, 'device' | 'report'>;

/**
 * Fills in parameters whose values only the phone knows: "geo:lat" becomes "lat" with the latitude of the phone, and
 * "user:email" becomes "email" with the stored setting. The key "agregated" (the backend's spelling) contains a JSON
 * array of parameter maps, and each of these maps is filled in separately.
 */
export async function fillParameters(parameters: Texts, sources: Sources, defaults: Texts = {}): Promise<Texts> {
  const filled = await fillParameterSet(parameters, sources, defaults);
  if (filled.agregated === undefined) return filled;
  const filledSets = parseParameterSets(filled.agregated).map((set) => fillParameterSet(set, sources, defaults));
  return { ...filled, agregated: JSON.stringify(await Promise.all(filledSets)) };
}

interface Parameters {
  readonly parameters?: Texts;
  /** The names of the parameters that contain secrets, also within the maps of "agregated". */
  readonly secretKeys?: readonly string[] | undefined;
}

/**
 * Returns the parameters without secrets, for everything that is stored or that others can read: URLs, caches and the
 * navigation history.
 */
export function omitSecrets({ parameters = {}, secretKeys = [] }: Parameters): Texts {
  if (secretKeys.length === 0) return parameters;
  const omit = (values: Texts) =>
    Object.fromEntries(Object.entries(values).filter(([key]) => key === 'agregated' || !secretKeys.includes(key)));
  const { agregated } = parameters;
  if (agregated === undefined) return omit(parameters);
  return { ...omit(parameters), agregated: JSON.stringify(parseParameterSets(agregated).map(omit)) };
}

/** Parses the value of "agregated": a JSON array with several sets of parameters. */
export function parseParameterSets(agregated: string): readonly Texts[] {
  const sets = listOf(anyValue).read(parseJson(agregated));
  return sets.map((set) => (isMap(set) ? toTexts(set) : {}));
}

/** Converts all values to strings. null becomes an empty string. */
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
