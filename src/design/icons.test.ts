import { expect, test } from 'vitest';
import { iconByCode, iconFor } from './icons';

test.each([
  [iconFor('alarm_clock'), '/icons/PavoIcons/all-197.svg', '0%'],
  [iconFor('add', 'MaterialIcons'), '/icons/MaterialIcons/add.svg'],
  [iconFor('add_shopping_cart'), undefined],
  [iconFor('Check'), undefined],
  [iconFor('../../secret', 'FeatherIcons'), undefined],
  [iconFor('', 'MaterialIcons'), undefined],
  [iconByCode(0xf0004, 'MaterialCommunityIcons'), '/icons/MaterialCommunityIcons/u-f0004.svg'],
  [iconByCode(0xf101, 'PavoIcons'), '/icons/PavoIcons/all-197.svg', '0%'],
  [iconByCode(0xf1c5, 'PavoIcons'), '/icons/PavoIcons/all-197.svg', '100%'],
  [iconByCode(0xf1c6, 'PavoIcons'), undefined],
])('%o', (icon, url, place?) => {
  expect([icon?.url, icon?.place]).toEqual([url, place]);
});
