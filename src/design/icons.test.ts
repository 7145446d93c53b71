/*
 * Checks how icons are found by name and by code point, both in the app's own set and in sets that
 * are loaded as files.
 */
import { expect, test } from 'vitest';
import { createIconIfNameIsValid, findSvgIconByCodePoint } from './icons';

test.each([
  [createIconIfNameIsValid('add', 'MaterialIcons'), '/icons/MaterialIcons/add.svg'],
  [createIconIfNameIsValid('add_shopping_cart'), undefined],
  [createIconIfNameIsValid('Check'), undefined],
  [createIconIfNameIsValid('../../secret', 'FeatherIcons'), undefined],
  [createIconIfNameIsValid('', 'MaterialIcons'), undefined],
  [findSvgIconByCodePoint(0xf0004, 'MaterialCommunityIcons'), '/icons/MaterialCommunityIcons/u-f0004.svg'],
])('%o has the URL %s', (icon, url) => {
  expect(icon?.url).toBe(url);
});

// The code points 0xf101 and 0xf1c5 are the first and the last: 0xf1c5 − 0xf101 = 196, the index
// of "zoom_out". The next one has no name.
test('the app’s own icons are found by name and by code point', () => {
  expect(createIconIfNameIsValid('alarm_clock')).toEqual({ lines: expect.stringMatching(/^M/) });
  expect(findSvgIconByCodePoint(0xf101, 'PavoIcons')).toEqual(createIconIfNameIsValid('alarm_clock'));
  expect(findSvgIconByCodePoint(0xf1c5, 'PavoIcons')).toEqual(createIconIfNameIsValid('zoom_out'));
  expect(findSvgIconByCodePoint(0xf1c6, 'PavoIcons')).toBeUndefined();
});
