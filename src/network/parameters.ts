import type { Position } from '../platform/phone/position';
import { isSettingProtectedFromPages } from '../platform/settings';
import { anyValue, isMap, type JsonMap, listOf, real } from '../records/codecs';
import { formatWithoutQuotes, parseJsonOrThrow } from '../records/values';
import type { NetworkDependencies, Texts } from './dependencies';

type Sources = Pick<NetworkDependencies, 'device' | 'report'>;

/**
 * Fills in parameters whose values only the phone knows: "geo:lat" becomes "lat" with the latitude of the phone, and
 * "user:email" becomes "email" with the stored setting. The key "agregated" (the backend's spelling) contains a JSON
 * array of parameter maps, and each of these maps is filled in separately.
 */
export async function fillInParameters(parameters: Texts, sources: Sources, defaults: Texts = {}): Promise<Texts> {
  const filled = await fillParameterSet(parameters, sources, defaults);
  if (filled.agregated === undefined) return filled;
  const filledSets = parseJsonParameterSets(filled.agregated).map((set) => fillParameterSet(set, sources, defaults));
  return { ...filled, agregated: JSON.stringify(await Promise.all(filledSets)) };
}

interface Parameters {
  readonly parameters?: Texts;
  /**
   * The names of the parameters that contain secrets. Parameters with these names are also secret inside the parameter
   * "agregated" (the backend's spelling), which contains several sets of parameters.
   */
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
  return { ...omit(parameters), agregated: JSON.stringify(parseJsonParameterSets(agregated).map(omit)) };
}

/** Parses the value of "agregated": a JSON array with several sets of parameters. */
export function parseJsonParameterSets(json: string): readonly Texts[] {
  const sets = listOf(anyValue).read(parseJsonOrThrow(json));
  return sets.map((set) => (isMap(set) ? convertValuesToTexts(set) : {}));
}

/** Converts all values to strings. null becomes an empty string. */
export function convertValuesToTexts(values: JsonMap): Texts {
  return Object.fromEntries(
    Object.entries(values).map(([key, value]) => [key, value === null ? '' : formatWithoutQuotes(value)]),
  );
}

async function fillParameterSet(parameters: Texts, sources: Sources, defaults: Texts): Promise<Texts> {
  const others = Object.entries(parameters).filter(([key]) => !/^(user|url_user|geo):/.test(key));
  const settings = readSettings(parameters, sources, defaults);
  return {
    ...Object.fromEntries(others),
    ...settings,
    ...(await readCoordinates(parameters, sources)),
  };
}

/**
 * Returns the settings for the parameters "user:NAME" and "url_user:NAME". If a setting is missing or empty, the
 * parameter's own value is used. If that is empty, too, the value for NAME in `defaults` is used.
 */
function readSettings(parameters: Texts, { device }: Sources, defaults: Texts): Texts {
  const settings = new Map<string, string>();
  for (const [key, value] of Object.entries(parameters)) {
    const prefix = ['url_user:', 'user:'].find((start) => key.startsWith(start));
    if (!prefix) continue;
    const name = key.replaceAll(prefix, '');
    // Pages must not be able to read the shopper's tokens.
    const setting = isSettingProtectedFromPages(name) ? undefined : device.store.read(name);
    settings.set(name, setting || value || defaults[name] || '');
  }
  return Object.fromEntries(settings);
}

/**
 * Returns the phone's coordinates for all parameters whose names begin with "geo:". The result is empty if the position
 * is unknown.
 */
async function readCoordinates(parameters: Texts, sources: Sources): Promise<Texts> {
  const keys = Object.keys(parameters).filter((key) => key.startsWith('geo:'));
  if (keys.length === 0) return {};
  const { findPosition } = await sources.device.loadPhone();
  // Parameters such as "geo:silent_lat" never ask for permission. They are only filled in if the shopper has already
  // allowed the app to use the position.
  const isSilent = keys.every((key) => key.startsWith('geo:silent_'));
  const position = await findPosition(isSilent).catch(sources.report);
  const values = new Map<string, string>();
  for (const key of keys) {
    const name = key.replaceAll('geo:', '');
    const coordinate = coordinates.get(name);
    const value = coordinate && position?.[coordinate];
    if (value !== undefined) values.set(name, real.format(value));
  }
  return Object.fromEntries(values);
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
