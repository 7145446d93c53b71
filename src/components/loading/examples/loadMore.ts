import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'Stands at the end of a list while more of it loads, in the shape of what comes.';

export const examples: Examples = {
  Dots: node('loadMore', { semanticLabel: 'Loading' }, 'dots'),
  'A row of a list': node('loadMore', { loaderType: 'listTile' }, 'tile'),
  'A product': node('loadMore', { loaderType: 'listProduct' }, 'product'),
  'Tiles of a grid': node('loadMore', { loaderType: 'gridTile' }, 'tiles'),
};
