import { useMemo, useState } from 'react';
import type { Self } from '../../engine/nodes/component';
import type { Settled } from '../../engine/nodes/resolveProperties';
import type { RecordOf } from '../../records/record';
import { useMistake } from '../useMistake';
import type { MapsDefinition } from './definitions';
import { type Layers, readGeoJson } from './geoJson';

/** What a map in view mode draws: its GeoJSON text or, without one, the lists of its document. */
export function useLayers(
  { geojsonString, pins, polylines }: Settled<RecordOf<typeof MapsDefinition>>,
  self: Self,
): Layers {
  const read = useMemo(() => tryToRead(geojsonString), [geojsonString]);
  const [last, setLast] = useState<Layers>();
  if (read?.layers && read.layers !== last) setLast(read.layers);
  useMistake(self, read?.mistake);

  // A text that can't be read leaves what the map has shown so far.
  const lists = { pins, lines: polylines.map(({ points }) => points), areas: [] };
  return read ? (read.layers ?? last ?? nothing) : lists;
}

const nothing: Layers = { pins: [], lines: [], areas: [] };

function tryToRead(text: string | undefined): Partial<ReturnType<typeof readGeoJson>> | undefined {
  if (!text) return undefined;
  try {
    return readGeoJson(text);
  } catch {
    return { mistake: 'The GeoJSON is not valid JSON.' };
  }
}
