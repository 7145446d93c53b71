import { column, type Examples, node, space } from '../../../../sample-backend/nodes';

const dots = (current: number, itemCount: number, styleOverrides = {}) =>
  node('indicatorList', { current, itemCount, styleOverrides });

export const about = 'Which of several pages shows. Of many pages only the nearest have a dot.';

export const examples: Examples = {
  'Three pages': dots(1, 3),
  'Ten pages: the first, one in the middle, and the last': column([
    dots(0, 10),
    space(12),
    dots(5, 10),
    space(12),
    dots(9, 10),
  ]),
  'Colours of its own, and further apart': dots(0, 3, {
    indicatorBetweenPadding: 'qx-space-2',
    selectedIndicatorColor: 'qx-color-brand-primary-basis',
    unselectedIndicatorColor: 'qx-color-neutral-40',
  }),
};
