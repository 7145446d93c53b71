import { useMemo, useState } from 'react';
import type { Self } from '../../engine/nodes/component';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import type { RecordOf } from '../../records/record';
import { useReportDocumentError } from '../useReportDocumentError';
import type { MapsDefinition } from './definitions';
import { type MapLayers, parseGeoJson } from './parseGeoJson';

/** What a map in view mode draws: its GeoJSON text or, without one, the lists of its document. */
export function useMapLayers(
  { geojsonString, pins, polylines }: Resolved<RecordOf<typeof MapsDefinition>>,
  self: Self,
): MapLayers {
  const read = useMemo(() => tryToParse(geojsonString), [geojsonString]);
  const [last, setLast] = useState<MapLayers>();
  if (read?.layers && read.layers !== last) setLast(read.layers);
  useReportDocumentError(self, read?.mistake);

  // A text that can't be read leaves what the map has shown so far.
  const lists = { pins, lines: polylines.map(({ points }) => points), areas: [] };
  return read ? (read.layers ?? last ?? noLayers) : lists;
}

const noLayers: MapLayers = { pins: [], lines: [], areas: [] };

function tryToParse(text: string | undefined): Partial<ReturnType<typeof parseGeoJson>> | undefined {
  if (!text) return undefined;
  try {
    return parseGeoJson(text);
  } catch {
    return { mistake: 'The GeoJSON is not valid JSON.' };
  }
}
