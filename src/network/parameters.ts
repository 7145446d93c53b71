import type { Position } from '../platform/phone/position';
import { isSecret } from '../platform/settings';
import { anyValue, isMap, type JsonMap, listOf, real } from '../records/codecs';
import { parseJson, toPlainText } from '../records/values';
import type { NetworkParts, Texts } from './parts';

type Sources = Pick<NetworkParts, 'device' | 'report'>;

/**
 * Gives parameters the values that only the phone knows: "geo:lat" becomes "lat", "user:email" becomes "email".
 * The key "agregated" (the backend's spelling) holds a JSON array of parameter maps, each of which is filled by itself.
 */
export async function fillParameters(parameters: Texts, sources: Sources, defaults: Texts = {}): Promise<Texts> {
  const filled = await fillOne(parameters, sources, defaults);
  if (filled.agregated === undefined) return filled;
  const filledSets = setsIn(filled.agregated).map((set) => fillOne(set, sources, defaults));
  return { ...filled, agregated: JSON.stringify(await Promise.all(filledSets)) };
}

interface Parameters {
  readonly parameters?: Texts;
  /** Those that hold hidden text, also in each set of "agregated". */
  readonly secretKeys?: readonly string[] | undefined;
}

/** The parameters without hidden text, for strangers and for whatever is written down: addresses, caches, the way back. */
export function withoutSecrets({ parameters = {}, secretKeys = [] }: Parameters): Texts {
  if (secretKeys.length === 0) return parameters;
  const shown = (values: Texts) =>
    Object.fromEntries(Object.entries(values).filter(([key]) => key === 'agregated' || !secretKeys.includes(key)));
  const { agregated } = parameters;
  if (agregated === undefined) return shown(parameters);
  return { ...shown(parameters), agregated: JSON.stringify(setsIn(agregated).map(shown)) };
}

/** Several sets of parameters, as they come together under "agregated". */
export function setsIn(agregated: string): readonly Texts[] {
  const sets = listOf(anyValue).read(parseJson(agregated));
  return sets.map((set) => (isMap(set) ? texts(set) : {}));
}

/** The values as texts. Null becomes the empty text. */
export function texts(values: JsonMap): Texts {
  return Object.fromEntries(
    Object.entries(values).map(([key, value]) => [key, value === null ? '' : toPlainText(value)]),
  );
}

async function fillOne(parameters: Texts, { device, report }: Sources, defaults: Texts): Promise<Texts> {
  const filled = new Map(Object.entries(parameters));

  for (const [key, own] of Object.entries(parameters)) {
    const prefix = ['url_user:', 'user:'].find((start) => key.startsWith(start));
    if (!prefix) continue;
    const name = key.replaceAll(prefix, '');
    filled.delete(key);
    const stored = isSecret(name) ? undefined : device.store.read(name);
    filled.set(name, stored || own || defaults[key] || defaults[name] || '');
  }

  const places = Object.keys(parameters).filter((key) => key.startsWith('geo:'));
  if (places.length > 0) {
    const { findPosition } = await device.phone();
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
