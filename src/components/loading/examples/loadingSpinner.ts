/*
 * Builds sample nodes for the loading spinner in several sizes, with an image, and on a dark
 * background. The node with the key "large" gives no size, so it shows what the component does by
 * default.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'Moving dots while something is loading, with an optional image.';

export const examples: Examples = {
  'Values of "size"': node('wrap', {
    spacing: 32,
    runSpacing: 16,
    crossAxisAlignment: 'center',
    children: [
      node('loadingSpinner', { size: 'small' }, 'small'),
      node('loadingSpinner', { size: 'medium' }, 'medium'),
      node('loadingSpinner', {}, 'large'),
      node('loadingSpinner', { size: 'xlarge' }, 'xlarge'),
    ],
  }),
  'With an image': node('loadingSpinner', { image: 'on', size: 'xlarge' }, 'picture'),
  'On a dark background': node('container', {
    color: 'qx-color-neutral-100',
    child: node('loadingSpinner', { scheme: 'onDark' }, 'dark'),
    padding: '16',
  }),
};
