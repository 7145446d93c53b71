/*
 * Checks `dotWidth` on whole rows: the widths of all dots are joined into one string, one digit
 * per dot, and compared with the expected row.
 */
import { expect, test } from 'vitest';
import { IndicatorStyle } from '../../design/styles/navigation';
import { copy } from '../../records/record';
import { dotWidth } from './dotWidth';

/**
 * The three diameters must be different single digits, otherwise the joined string couldn't be
 * read dot by dot.
 */
const sizes = { indicatorDiameterDefault: 7, indicatorDiameterMedium: 5, indicatorDiameterSmall: 2 };

test.each([
  ['few', 5, 4, 0, '7777'],
  ['the first of many', 5, 10, 0, '7777752000'],
  ['one near the end', 5, 10, 7, '0002577777'],
  ['one in the middle', 3, 10, 5, '0002575200'],
])('dots of %s', (_, minimumSizeDotList, itemCount, current, widths) => {
  const style = copy(IndicatorStyle.defaults, { ...sizes, minimumSizeDotList });
  const dots = Array.from({ length: itemCount }, (_, index) => dotWidth(index, { current, itemCount }, style));
  expect(dots.join('')).toBe(widths);
});
