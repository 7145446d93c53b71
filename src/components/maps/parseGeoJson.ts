import { type Resolved, resolveBindingsAndActions } from '../../engine/nodes/resolveProperties';
import { isMap, type JsonMap, toNumber } from '../../records/codecs';
import { ReadError } from '../../records/errors';
import type { RecordOf } from '../../records/record';
import { parseJsonOrThrow } from '../../records/values';
import { MapsPin } from './definitions';
import type { Position } from './positions';

/** A pin from a page document or from a GeoJSON string. */
export type Pin = Omit<Resolved<RecordOf<typeof MapsPin>>, 'point'> & { readonly point: Position };

export interface MapLayers {
  readonly pins: readonly Pin[];
  readonly lines: readonly (readonly Position[])[];
  /** The areas of the map. The first ring of each area is its outline, and the others are holes in it. */
  readonly areas: readonly (readonly (readonly Position[])[])[];
}

interface ParsedGeoJson {
  readonly layers: MapLayers;
  /** Which features are not drawn, and why. */
  readonly mistake: string | undefined;
}

/**
 * Reads the points, lines and polygons from a GeoJSON string. Invalid features are left out and described in `mistake`.
 * Throws if the string is not a collection of features.
 */
export function parseGeoJsonLayersAndMistakes(text: string): ParsedGeoJson {
  const document: unknown = parseJsonOrThrow(text);
  if (!isMap(document) || !Array.isArray(document.features))
    throw new ReadError('The GeoJSON has no array "features".');
  const features = document.features.map(tryParseFeature);
  const mistakes = features.flatMap(({ mistake }, index) => (mistake ? [`features.${index}: ${mistake}`] : []));
  return {
    layers: {
      pins: features.flatMap(({ pins = [] }) => pins),
      lines: features.flatMap(({ lines = [] }) => lines),
      areas: features.flatMap(({ areas = [] }) => areas),
    },
    mistake: mistakes.length > 0 ? mistakes.join(' ') : undefined,
  };
}

function tryParseFeature(feature: unknown): Partial<MapLayers> & { readonly mistake?: string } {
  try {
    return parseFeature(feature);
  } catch (error) {
    return { mistake: error instanceof Error ? error.message : String(error) };
  }
}

/** Returns the pin, the line or the areas that a feature describes. Throws if the feature is invalid. */
function parseFeature(feature: unknown): Partial<MapLayers> {
  const { geometry, properties } = requireMap(feature);
  const { type, coordinates } = requireMap(geometry);
  switch (type) {
    case 'Point':
      return { pins: [createPin(parsePosition(coordinates), isMap(properties) ? properties : {})] };
    case 'LineString':
      return { lines: [parsePositions(coordinates)] };
    case 'Polygon':
      return { areas: [parseRings(coordinates)] };
    case 'MultiPolygon':
      return { areas: requireList(coordinates).map(parseRings) };
    default:
      throw new ReadError(`"${String(type).slice(0, 40)}" is not a supported GeoJSON geometry.`);
  }
}

function createPin(point: Position, { asset, styleOverrides, name }: JsonMap): Pin {
  // `asset: null` is a mistake in the document: it asks for an image without naming one. The empty object makes
  // `MapsPin.read` report the mistake. If `asset` is missing, the pin has no image, which is fine.
  const assetOrEmpty = asset === null ? {} : asset;
  const pin = MapsPin.read({ point, asset: assetOrEmpty, styleOverrides, semanticLabel: name });
  return { ...resolveBindingsAndActions(pin, noState), point };
}

/**
 * An empty page state for parsing GeoJSON strings. `resolveBindingsAndActions` requires a state, but GeoJSON contains
 * no actions and no values bound to a state.
 */
const noState = { readCurrentStateValue: () => undefined, createTriggerInContext: () => () => {}, report() {} };

function parseRings(value: unknown): readonly (readonly Position[])[] {
  return requireList(value).map(parsePositions);
}

function parsePositions(value: unknown): readonly Position[] {
  return requireList(value).filter(Array.isArray).map(parsePosition);
}

/** In GeoJSON, the longitude comes first. */
function parsePosition(value: unknown): Position {
  const [longitude, latitude] = requireList(value);
  return { latitude: parseDegrees(latitude), longitude: parseDegrees(longitude) };
}

function parseDegrees(value: unknown): number {
  const number = toNumber(value);
  if (number === undefined) throw new ReadError('A coordinate is not a number.');
  return number;
}

function requireList(value: unknown): readonly unknown[] {
  if (Array.isArray(value)) return value;
  throw new ReadError('The coordinates are not an array.');
}

function requireMap(value: unknown): JsonMap {
  if (isMap(value)) return value;
  throw new ReadError('The feature has no geometry.');
}
