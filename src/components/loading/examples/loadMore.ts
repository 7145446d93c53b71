/*
 * Builds one sample node for each `loaderType`; the first leaves it out and so gets the default,
 * "spinner".
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'A placeholder at the end of a list while its next part loads. It has the shape of what comes.';

export const examples: Examples = {
  Dots: node('loadMore', { semanticLabel: 'Loading' }, 'dots'),
  'List items': node('loadMore', { loaderType: 'listTile' }, 'tile'),
  Products: node('loadMore', { loaderType: 'listProduct' }, 'product'),
  'Tiles of a grid': node('loadMore', { loaderType: 'gridTile' }, 'tiles'),
};
