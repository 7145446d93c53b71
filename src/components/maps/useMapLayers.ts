import { useMemo, useState } from 'react';
import type { Self } from '../../engine/nodes/component';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import type { RecordOf } from '../../records/record';
import { useReportDocumentError } from '../useReportDocumentError';
import type { MapsDefinition } from './definitions';
import { type MapLayers, parseGeoJson } from './parseGeoJson';

/**
 * Returns the pins, lines and areas of a map. They come from its GeoJSON string, or from the lists in the document if
 * there is none.
 */
export function useMapLayers(
  { geojsonString, pins, polylines }: Resolved<RecordOf<typeof MapsDefinition>>,
  self: Self,
): MapLayers {
  const read = useMemo(() => tryToParse(geojsonString), [geojsonString]);
  const [last, setLast] = useState<MapLayers>();
  if (read?.layers && read.layers !== last) setLast(read.layers);
  useReportDocumentError(self, read?.mistake);

  // If the GeoJSON string is invalid, the map keeps showing the last valid one.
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
