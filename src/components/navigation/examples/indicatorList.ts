/*
 * Supplies sample "indicatorList" nodes for short and long rows of dots.
 */
import { column, type Examples, node, verticalSpace } from '../../../../sample-backend/nodes';

/**
 * `current` is counted from 0: `dots(1, 3)` marks the second of three pages, and `dots(9, 10)` the
 * last of ten. Without a third argument, the node gets empty `styleOverrides`.
 */
const dots = (current: number, itemCount: number, styleOverrides = {}) =>
  node('indicatorList', { current, itemCount, styleOverrides });

export const about =
  'A row of dots that shows which of several pages is the current one. If there are many pages, only the nearest ones have a dot.';

export const examples: Examples = {
  'Three pages': dots(1, 3),
  'Ten pages: the first, one in the middle, and the last': column([
    dots(0, 10),
    verticalSpace(12),
    dots(5, 10),
    verticalSpace(12),
    dots(9, 10),
  ]),
  'Custom colours and spaces': dots(0, 3, {
    indicatorBetweenPadding: 'qx-space-2',
    selectedIndicatorColor: 'qx-color-brand-primary-basis',
    unselectedIndicatorColor: 'qx-color-neutral-40',
  }),
};
