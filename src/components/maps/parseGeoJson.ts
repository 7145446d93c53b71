import { type Resolved, resolveProperties } from '../../engine/nodes/resolveProperties';
import { isMap, type JsonMap, toNumber } from '../../records/codecs';
import { ReadError } from '../../records/errors';
import type { RecordOf } from '../../records/record';
import { parseJson } from '../../records/values';
import { MapsPin } from './definitions';
import type { Position } from './positions';

/** A pin of a map, as documents and GeoJSON strings describe it. */
export type Pin = Omit<Resolved<RecordOf<typeof MapsPin>>, 'point'> & { readonly point: Position };

export interface MapLayers {
  readonly pins: readonly Pin[];
  readonly lines: readonly (readonly Position[])[];
  /** Each with its outline first, and then its holes. */
  readonly areas: readonly (readonly (readonly Position[])[])[];
}

interface GeoJsonResult {
  readonly layers: MapLayers;
  /** Why some features are not drawn. */
  readonly mistake: string | undefined;
}

/**
 * The layers that a GeoJSON string describes: its points, lines and polygons. A feature that can't be drawn is left out.
 * Throws when the text is no collection of features.
 */
export function parseGeoJson(text: string): GeoJsonResult {
  const document: unknown = parseJson(text);
  if (!isMap(document) || !Array.isArray(document.features))
    throw new ReadError('The GeoJSON has no array "features".');
  const pins: Pin[] = [];
  const lines: MapLayers['lines'][number][] = [];
  const areas: MapLayers['areas'][number][] = [];
  const mistakes: string[] = [];
  for (const [index, feature] of document.features.entries()) {
    try {
      const { geometry, properties } = requireMap(feature);
      const { type, coordinates } = requireMap(geometry);
      const given = isMap(properties) ? properties : {};
      if (type === 'Point') pins.push(createPin(parsePosition(coordinates), given));
      else if (type === 'LineString') lines.push(parsePositions(coordinates));
      else if (type === 'Polygon') areas.push(requireList(coordinates).map(parsePositions));
      else if (type === 'MultiPolygon')
        areas.push(...requireList(coordinates).map((area) => requireList(area).map(parsePositions)));
      else throw new ReadError(`"${String(type).slice(0, 40)}" is not a supported GeoJSON geometry.`);
    } catch (error) {
      mistakes.push(`features.${index}: ${error instanceof Error ? error.message : error}`);
    }
  }
  return { layers: { pins, lines, areas }, mistake: mistakes.length > 0 ? mistakes.join(' ') : undefined };
}

function createPin(point: Position, { asset, styleOverrides, name }: JsonMap): Pin {
  // A picture that is named but not given is a mistake, unlike one that nobody mentions.
  const picture = asset === null ? {} : asset;
  const pin = MapsPin.read({ point, asset: picture, styleOverrides, semanticLabel: name });
  return { ...resolveProperties(pin, noState), point };
}

/** A GeoJSON string stands by itself: nothing in it follows the page's state. */
const noState = { readStateValue: () => undefined, createTrigger: () => () => {}, report() {} };

function parsePositions(value: unknown): readonly Position[] {
  return requireList(value).filter(Array.isArray).map(parsePosition);
}

/** GeoJSON puts the longitude first. */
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
