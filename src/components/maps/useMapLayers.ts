import { useMemo, useState } from 'react';
import type { Self } from '../../engine/nodes/component';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import type { RecordOf } from '../../records/record';
import { useReportDocumentError } from '../useReportDocumentError';
import type { MapsDefinition } from './definitions';
import { type MapLayers, parseGeoJsonLayersAndMistakes } from './parseGeoJson';

/**
 * Returns the pins, lines and areas of a map, from its GeoJSON string or, without such a string, from the lists in the
 * document.
 */
export function useMapLayers(
  { geojsonString, pins, polylines }: Resolved<RecordOf<typeof MapsDefinition>>,
  self: Self,
): MapLayers {
  const parsed = useMemo(() => tryParseGeoJson(geojsonString), [geojsonString]);
  // If the GeoJSON string becomes invalid, the map keeps showing the last valid layers.
  const [lastValidLayers, setLastValidLayers] = useState<MapLayers>();
  if (parsed?.layers && parsed.layers !== lastValidLayers) setLastValidLayers(parsed.layers);
  useReportDocumentError(self, parsed?.mistake);

  if (!parsed) return { pins, lines: polylines.map(({ points }) => points), areas: [] };
  return parsed.layers ?? lastValidLayers ?? noLayers;
}

const noLayers: MapLayers = { pins: [], lines: [], areas: [] };

function tryParseGeoJson(
  text: string | undefined,
): Partial<ReturnType<typeof parseGeoJsonLayersAndMistakes>> | undefined {
  if (!text) return undefined;
  try {
    return parseGeoJsonLayersAndMistakes(text);
  } catch {
    return { mistake: 'The GeoJSON is not valid JSON.' };
  }
}
