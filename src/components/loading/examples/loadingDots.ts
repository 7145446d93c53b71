/*
 * Builds sample nodes for the loading dots: all sizes in one row that can wrap, the dark scheme on
 * a dark container, and a slower variant.
 */
import { type Examples, node, wrap } from '../../../../sample-backend/nodes';

export const about = 'Three dots that light up one after the other while something is loading.';

/**
 * The slow example keeps the default scheme "onLight", so it must set `colorHighlightMono`;
 * `colorHighlightColorful` would have no effect there.
 */
export const examples: Examples = {
  'Values of "size"': wrap(
    [
      node('loadingDots', { size: 'small' }, 'small'),
      node('loadingDots', { size: 'medium' }, 'medium'),
      node('loadingDots', {}, 'large'),
      node('loadingDots', { size: 'xlarge' }, 'xlarge'),
    ],
    { spacing: 32 },
  ),
  'On a dark background': node('container', {
    color: 'qx-color-neutral-100',
    padding: '16',
    child: node('loadingDots', { scheme: 'onDark' }, 'dark'),
  }),
  'Slower, with custom colours': node(
    'loadingDots',
    {
      durationInMilliseconds: 600,
      styleOverrides: {
        colorHighlightMono: 'qx-color-semantic-success-basis',
        colorNotHighlight: 'qx-color-semantic-success-background',
      },
    },
    'slow',
  ),
};
