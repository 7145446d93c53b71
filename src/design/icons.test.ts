import { expect, test } from 'vitest';
import { iconByCode, iconFor } from './icons';

test.each([
  [iconFor('add', 'MaterialIcons'), '/icons/MaterialIcons/add.svg'],
  [iconFor('add_shopping_cart'), undefined],
  [iconFor('Check'), undefined],
  [iconFor('../../secret', 'FeatherIcons'), undefined],
  [iconFor('', 'MaterialIcons'), undefined],
  [iconByCode(0xf0004, 'MaterialCommunityIcons'), '/icons/MaterialCommunityIcons/u-f0004.svg'],
])('%o', (icon, url) => {
  expect(icon?.url).toBe(url);
});

test('our own icons are known by their names and by their places in the font', () => {
  expect(iconFor('alarm_clock')).toEqual({ lines: expect.stringMatching(/^M/) });
  expect(iconByCode(0xf101, 'PavoIcons')).toEqual(iconFor('alarm_clock'));
  expect(iconByCode(0xf1c5, 'PavoIcons')).toEqual(iconFor('zoom_out'));
  expect(iconByCode(0xf1c6, 'PavoIcons')).toBeUndefined();
});
