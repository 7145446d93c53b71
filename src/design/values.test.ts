/*
 * Sends tables of inputs through the codecs, token lookups and colour conversions. A codec row is
 * read and then written again, so it shows both the value inside the app and the normal form that
 * goes back into a document. Other rows hold input that must make a codec throw, or for which a
 * lookup returns undefined.
 */
import { expect, test } from 'vitest';
import type { Codec } from '../records/codecs';
import { findColorTokenByAnyName, parseArgbToCss } from './colors';
import { camelCaseTokenToKebabCase, findNearestFontSize, findSpaceTokenNearPixels, tokenToCamelCase } from './tokens';
import { tokenValues } from './tokenValues';
import { argb, dimensions, durationMs, offset, scrollMode } from './values';

// The written text can differ from the document, because reading already normalises it: "#a2c8"
// has its alpha digit last, so it becomes "#88aa22cc". The offset drops its third number. "never"
// is a mode's key and not its document text, so it falls back to "scrollPhysics".
test.each<[Codec<unknown>, unknown, unknown, unknown]>([
  [argb, '#047AF1', '#ff047af1', '#ff047af1'],
  [argb, '047af1', '#ff047af1', '#ff047af1'],
  [argb, '#80047af1', '#80047af1', '#80047af1'],
  [argb, '#a2C', '#ffaa22cc', '#ffaa22cc'],
  [argb, '#a2c8', '#88aa22cc', '#88aa22cc'],
  [offset, '2,-4,7', { x: 2, y: -4 }, '2.0,-4.0'],
  [dimensions, '28.0,26.0', { width: 28, height: 26 }, '28.0,26.0'],
  [durationMs, 250000, 250, 250000],
  [scrollMode, 'neverScrollableScrollPhysics', 'never', 'neverScrollableScrollPhysics'],
  [scrollMode, 'never', 'scrollPhysics', 'scrollPhysics'],
])('reads and writes %#: %j', (codec, document, value, written) => {
  expect(codec.read(document)).toEqual(value);
  expect(codec.write(codec.read(document))).toEqual(written);
});

// "abc" fails because a short colour needs its "#". In "2,", the empty part must be refused
// explicitly, since Number('') would give 0.
test.each<[Codec<unknown>, unknown]>([
  [argb, ''],
  [argb, '#'],
  [argb, 'white'],
  [argb, '#b3261'],
  [argb, '#b3261e0'],
  [argb, 'abc'],
  [offset, '2'],
  [offset, '2,'],
  [dimensions, [1, 2]],
  [durationMs, 0.5],
])('refuses %#: %j', (codec, document) => {
  expect(() => codec.read(document)).toThrow();
});

test('the name of each token can be converted to camel case and back', () => {
  const tokens = Object.values(tokenValues).flatMap((family) => Object.keys(family));
  expect(tokens.map(tokenToCamelCase).map(camelCaseTokenToKebabCase)).toEqual(tokens);
  expect(tokenToCamelCase('qx-color-interface-datavis-mono-cold-100')).toBe('qxColorInterfaceDatavisMonoCold100');
  expect(camelCaseTokenToKebabCase('qx-space4')).toBeUndefined();
});

// Plain objects inherit "constructor", so a lookup must not take it for a colour name.
test.each([
  ['qxColorNeutral10', 'qx-color-neutral-10'],
  ['qx-custom-white', 'qx-custom-white'],
  ['qx-white', undefined],
  ['black', 'qx-custom-label-oncolor-primary'],
  ['Primary', undefined],
  ['constructor', undefined],
  [null, undefined],
])('the colour name %j means %j', (name, token) => {
  expect(findColorTokenByAnyName(name)).toBe(token);
});

test('a colour in a document is converted to CSS, with the alpha value last', () => {
  expect(parseArgbToCss('#80047af1')).toBe('#047af180');
  expect(parseArgbToCss('dark blue')).toBeUndefined();
});

// The ranges have gaps: 3.5 lies between 2–3 and 4–6, and 86 between 72–83 and 89–99.
test.each([
  [0, 'qx-space-0'],
  [3, 'qx-space-05'],
  [3.5, undefined],
  [86, undefined],
  [999, 'qx-space-28'],
])('a space of %d pixels in an older document is %s', (pixels, token) => {
  expect(findSpaceTokenNearPixels(pixels)).toBe(token);
});

test.each([
  [8, 'qx-font-size-1'],
  [17.5, 'qx-font-size-4'],
  [30, 'qx-font-size-7'],
  [100, 'qx-font-size-12'],
])('the nearest font size to %d pixels is %s', (pixels, token) => {
  expect(findNearestFontSize(pixels)).toBe(token);
});
