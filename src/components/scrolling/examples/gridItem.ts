/*
 * Builds one sample grid that shows how "gridItem" tiles take up columns.
 */
import { type Examples, node, note, type PageNode } from '../../../../sample-backend/nodes';

/**
 * `child` comes after the spread, so `parameters` can't replace it.
 */
const tile = (words: string, parameters: Readonly<Record<string, unknown>>): PageNode =>
  node('gridItem', {
    ...parameters,
    child: node('container', { color: 'qx-color-neutral-30', padding: '12', child: note(words) }),
  });

export const about = 'A tile of a "gridView". It can take several columns, or be as high as its content.';

/**
 * The tiles take 1 + 2 columns, which fill the first row of three, and then 3 columns for a row of
 * their own.
 */
export const examples: Examples = {
  'In a grid whose "fit" is false': node('gridView', {
    fit: false,
    crossAxisCount: 3,
    horizontalPadding: 'qx-space-0',
    children: [
      tile('One cell', {}),
      tile('Two columns', { crossAxisCellCount: 2 }),
      tile('As high as it needs to be, and no more', { crossAxisCellCount: 3, fit: true }),
    ],
  }),
};
