/*
 * Builds sample documents for "gridView": grids whose rows adapt to their content, a grid of
 * square cells, a grid that scrolls in a fixed box, and one with older parameters. The first kind
 * uses the shared `tiles`, while the square cells are filled through `cell` and `item`.
 */
import { type Examples, node, note, openPageAction, type PageNode } from '../../../../sample-backend/nodes';

const tile = (text: string, picture: string): PageNode =>
  node('gridTile', { text, path: `/api/pictures/${picture}.svg`, onPressed: openPageAction('/categories') });

/**
 * Four tiles fill two rows of two. The example with three columns adds two more, so that its six
 * tiles also fill two rows.
 */
const tiles = [
  tile('Drinks', 'cola'),
  tile('Beer & wine', 'red_wine'),
  tile('Snacks', 'chips'),
  tile('Fresh', 'avocado'),
];

/** A coloured box that fills its cell. */
const cell = (words: string): PageNode =>
  node('container', { color: 'qx-color-neutral-30', alignment: 'center', child: note(words) });

/**
 * `fit` here makes a single item as high as its content. It is a different switch from the `fit`
 * of the grid, which has to be false for column counts to matter.
 */
const item = (crossAxisCellCount: number, child: PageNode, fit = false): PageNode =>
  node('gridItem', { crossAxisCellCount, fit, child });

export const about = 'A grid with columns of equal width.';

/**
 * The square cells add up by columns: 2 + 1 fill the first row, 1 + 2 the second, and the last
 * item takes 2 of the third. The older document gives its padding as the number 0 and puts
 * `crossAxisSpacing` directly among the parameters, not in `stylesOverrides`.
 */
export const examples: Examples = {
  'Two columns': node('gridView', { horizontalPadding: 'qx-space-0', children: tiles }),
  'Three columns with less space': node('gridView', {
    crossAxisCount: 3,
    horizontalPadding: 'qx-space-0',
    stylesOverrides: { crossAxisSpacing: 8, mainAxisSpacing: 8 },
    children: [...tiles, tile('Bakery', 'bread'), tile('Breakfast', 'eggs')],
  }),
  'With "fit" set to false: square cells, and tiles that take several of them': node('gridView', {
    fit: false,
    crossAxisCount: 3,
    horizontalPadding: 'qx-space-0',
    children: [
      item(2, cell('Two cells')),
      cell('One'),
      item(
        1,
        node('card', { bottomPadding: 0, child: note('As high as what it says, which is more than a cell') }),
        true,
      ),
      item(2, cell('Two cells')),
      item(2, cell('Two cells')),
    ],
  }),
  'In a box with a fixed height, only the grid scrolls': node('sizedBox', {
    height: 240,
    child: node('gridView', { horizontalPadding: 'qx-space-0', isAlwaysShown: true, children: tiles }),
  }),
  'An older document with spaces in pixels': node('gridView', {
    horizontalPadding: 0,
    crossAxisSpacing: 24,
    shrink: true,
    children: tiles.slice(0, 2),
  }),
};
