import { expect, test } from 'vitest';
import { findIcon, findIconByCodePoint } from './icons';

test.each([
  [findIcon('add', 'MaterialIcons'), '/icons/MaterialIcons/add.svg'],
  [findIcon('add_shopping_cart'), undefined],
  [findIcon('Check'), undefined],
  [findIcon('../../secret', 'FeatherIcons'), undefined],
  [findIcon('', 'MaterialIcons'), undefined],
  [findIconByCodePoint(0xf0004, 'MaterialCommunityIcons'), '/icons/MaterialCommunityIcons/u-f0004.svg'],
])('%o has the URL %s', (icon, url) => {
  expect(icon?.url).toBe(url);
});

test('the app’s own icons are found by name and by code point', () => {
  expect(findIcon('alarm_clock')).toEqual({ lines: expect.stringMatching(/^M/) });
  expect(findIconByCodePoint(0xf101, 'PavoIcons')).toEqual(findIcon('alarm_clock'));
  expect(findIconByCodePoint(0xf1c5, 'PavoIcons')).toEqual(findIcon('zoom_out'));
  expect(findIconByCodePoint(0xf1c6, 'PavoIcons')).toBeUndefined();
});
