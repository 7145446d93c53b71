import { expect, test } from 'vitest';
import { createIconFromCodePoint, createIconFromName } from './icons';

test.each([
  [createIconFromName('add', 'MaterialIcons'), '/icons/MaterialIcons/add.svg'],
  [createIconFromName('add_shopping_cart'), undefined],
  [createIconFromName('Check'), undefined],
  [createIconFromName('../../secret', 'FeatherIcons'), undefined],
  [createIconFromName('', 'MaterialIcons'), undefined],
  [createIconFromCodePoint(0xf0004, 'MaterialCommunityIcons'), '/icons/MaterialCommunityIcons/u-f0004.svg'],
])('%o has the URL %s', (icon, url) => {
  expect(icon?.url).toBe(url);
});

test('the app’s own icons are found by name and by code point', () => {
  expect(createIconFromName('alarm_clock')).toEqual({ lines: expect.stringMatching(/^M/) });
  expect(createIconFromCodePoint(0xf101, 'PavoIcons')).toEqual(createIconFromName('alarm_clock'));
  expect(createIconFromCodePoint(0xf1c5, 'PavoIcons')).toEqual(createIconFromName('zoom_out'));
  expect(createIconFromCodePoint(0xf1c6, 'PavoIcons')).toBeUndefined();
});
