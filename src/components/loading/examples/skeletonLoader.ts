import { column, type Examples, expanded, gap, node, row, space } from '../../../../sample-backend/nodes';

export const about = 'Holds the place of something that is still loading.';

export const examples: Examples = {
  'A text and a picture on their way': row([
    node('skeletonLoader', { variant: 'image', styleOverrides: { imageSize: 56 } }, 'picture'),
    gap(12),
    expanded(
      column(
        [
          node('skeletonLoader', { styleOverrides: { width: 220 } }, 'title'),
          space(8),
          node('skeletonLoader', { styleOverrides: { height: 12 } }, 'note'),
        ],
        { crossAxisAlignment: 'start' },
      ),
    ),
  ]),
  'As wide and high as what comes': node('skeletonLoader', { styleOverrides: { width: 320, height: 96 } }, 'card'),
  'A square picture': node('skeletonLoader', { variant: 'image', imageVariant: 'square' }, 'square'),
  'It fades instead of shimmering': node('skeletonLoader', { fade: true, semanticLabel: 'Loading' }, 'fading'),
};
