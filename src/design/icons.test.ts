import { expect, test } from 'vitest';
import { iconByCode, iconFor } from './icons';

test.each([
  [iconFor('chevron_right'), '/icons/PavoIcons/chevron_right.svg'],
  [iconFor('add', 'MaterialIcons'), '/icons/MaterialIcons/add.svg'],
  [iconFor('add_shopping_cart'), undefined],
  [iconFor('Check'), undefined],
  [iconFor('../../secret', 'FeatherIcons'), undefined],
  [iconFor('', 'MaterialIcons'), undefined],
  [iconByCode(0xf0004, 'MaterialCommunityIcons'), '/icons/MaterialCommunityIcons/u-f0004.svg'],
  [iconByCode(0xf101, 'PavoIcons'), '/icons/PavoIcons/alarm_clock.svg'],
  [iconByCode(0xf1c5, 'PavoIcons'), '/icons/PavoIcons/zoom_out.svg'],
  [iconByCode(0xf1c6, 'PavoIcons'), undefined],
])('%o', (icon, url) => {
  expect(icon?.url).toBe(url);
});
