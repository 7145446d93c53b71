/*
 * Feeds GeoJSON text to the parser and checks the layers and the description of mistakes. A wrong
 * feature is left out on its own, whereas text that is not a collection of features makes the
 * parser throw.
 */
import { expect, test } from 'vitest';
import { parseGeoJsonLayersAndMistakes } from './parseGeoJson';

const feature = (type: string, coordinates: unknown, properties?: object) => ({
  type: 'Feature',
  properties,
  geometry: { type, coordinates },
});
const read = (...features: readonly unknown[]) =>
  parseGeoJsonLayersAndMistakes(JSON.stringify({ type: 'FeatureCollection', features }));

test('points become pins with their names, styles and images, and lines and polygons become layers', () => {
  const asset = { path: 'assets/maps/bike.png', height: 40 };
  // The third number of a position is ignored. In a line, an entry that is not an array is dropped
  // without a mistake, and '4.5' becomes 4.5.
  const { layers, mistake } = read(
    feature('Point', [-74.1, 4.6, 2600], { name: 'Kiosk', styleOverrides: { iconName: 'store' } }),
    feature('LineString', [[1, 2], 'no position', ['3', '4.5']]),
    feature('Point', [5, 6], { asset }),
    feature('MultiPolygon', [[[[0, 0]], [[1, 1]]], [[[2, 2]]]]),
  );
  expect(mistake).toBeUndefined();
  expect(layers.pins).toMatchObject([
    { point: { latitude: 4.6, longitude: -74.1 }, semanticLabel: 'Kiosk', styleOverrides: { iconName: 'store' } },
    { point: { latitude: 6, longitude: 5 }, asset },
  ]);
  expect(layers.lines).toEqual([
    [
      { latitude: 2, longitude: 1 },
      { latitude: 4.5, longitude: 3 },
    ],
  ]);
  // Each polygon becomes one area: the first has an outline and a hole, the second only an
  // outline.
  expect(layers.areas.map((rings) => rings.length)).toEqual([2, 1]);
});

test.each([
  ['of an unknown type', feature('Circle', [0, 0]), '"Circle"'],
  ['of a type that maps don’t support', feature('MultiPoint', [[0, 0]]), '"MultiPoint"'],
  ['without a geometry', { type: 'Feature', geometry: null }, 'no geometry'],
  ['with a word for a coordinate', feature('Point', ['east', 0]), 'not a number'],
  ['whose picture has no path', feature('Point', [0, 0], { asset: null }), 'path'],
  ['that is a number', 7, 'no geometry'],
])('a feature %s is left out and reported, and the others are drawn', (_, wrong, message) => {
  // The wrong feature comes first, so the message must name index 0.
  const { layers, mistake } = read(wrong, feature('Point', [1, 1]));
  expect(layers.pins).toHaveLength(1);
  expect(mistake).toContain('features.0');
  expect(mistake).toContain(message);
});

// In order: broken JSON, an array, an object without `features`, and `features` that is not an
// array.
test.each(['{', '[]', '{"type": "Point"}', '{"features": {}}'])(
  'throws if the text is not a collection of features: %s',
  (text) => {
    expect(() => parseGeoJsonLayersAndMistakes(text)).toThrow();
  },
);
