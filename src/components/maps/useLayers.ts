import { useMemo, useState } from 'react';
import type { Self } from '../../engine/nodes/component';
import type { Settled } from '../../engine/nodes/settle';
import type { Of } from '../../records/record';
import { useMistake } from '../useMistake';
import type { MapsDefinition } from './definitions';
import { type Layers, readGeoJson } from './geoJson';
import { isOnEarth, onEarth, type Position } from './positions';

/** What a map in view mode draws: its GeoJSON text or, without one, the lists of its document. */
export function useLayers({ geojsonString, pins, polylines }: Settled<Of<typeof MapsDefinition>>, self: Self): Layers {
  const read = useMemo(() => tryToRead(geojsonString), [geojsonString]);
  const [last, setLast] = useState<Layers>();
  if (read?.layers && read.layers !== last) setLast(read.layers);
  useMistake('maps', self, read?.mistake);

  // A text that can't be read leaves what the map has shown so far.
  const lists = { pins, lines: polylines.map(({ points }) => points), areas: [] };
  const layers = read ? (read.layers ?? last ?? nothing) : lists;
  const positions = [layers.pins.map(({ point }) => point), ...layers.lines, ...layers.areas.flat()].flat();
  useStrayPositions(positions, self);
  return {
    pins: layers.pins.map((pin) => ({ ...pin, point: onEarth(pin.point) })),
    lines: layers.lines.map((line) => line.map(onEarth)),
    areas: layers.areas.map((rings) => rings.map((ring) => ring.map(onEarth))),
  };
}

/** One mistake for all of them: a map is drawn with them, where they would be found on the earth. */
export function useStrayPositions(positions: readonly Position[], self: Self): void {
  const stray = positions.filter((position) => !isOnEarth(position)).length;
  useMistake('maps', self, stray > 0 ? `${stray} of its positions lie off the earth.` : undefined);
}

const nothing: Layers = { pins: [], lines: [], areas: [] };

function tryToRead(text: string | undefined): Partial<ReturnType<typeof readGeoJson>> | undefined {
  if (!text) return undefined;
  try {
    return readGeoJson(text);
  } catch {
    return { mistake: 'The GeoJSON text can’t be read.' };
  }
}
