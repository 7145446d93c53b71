/*
 * Builds sample nodes for the grey placeholders, alone and combined into the outline of a list
 * item.
 */
import {
  column,
  type Examples,
  expanded,
  horizontalSpace,
  node,
  row,
  verticalSpace,
} from '../../../../sample-backend/nodes';

export const about = 'A grey placeholder for something that is still loading.';

/**
 * In the first example, the picture takes 56 pixels and the gap 12, and `expanded` gives the rest
 * of the row to the two bars. Each bar sets only one dimension and leaves the other to the
 * component.
 */
export const examples: Examples = {
  'Placeholders for an image and two texts': row([
    node('skeletonLoader', { variant: 'image', styleOverrides: { imageSize: 56 } }, 'picture'),
    horizontalSpace(12),
    expanded(
      column(
        [
          node('skeletonLoader', { styleOverrides: { width: 220 } }, 'title'),
          verticalSpace(8),
          node('skeletonLoader', { styleOverrides: { height: 12 } }, 'note'),
        ],
        { crossAxisAlignment: 'start' },
      ),
    ),
  ]),
  'With a given size': node('skeletonLoader', { styleOverrides: { width: 320, height: 96 } }, 'card'),
  'A square image': node('skeletonLoader', { variant: 'image', imageVariant: 'square' }, 'square'),
  Fading: node('skeletonLoader', { fade: true, semanticLabel: 'Loading' }, 'fading'),
};
