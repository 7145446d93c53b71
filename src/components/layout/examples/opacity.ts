/*
 * Maps four opacity values to copies of one picture in a row; at 0, the invisible picture still
 * takes its place.
 */
import { type Examples, node, row, smallPicture } from '../../../../sample-backend/nodes';

export const about = 'Makes its child transparent.';

export const examples: Examples = {
  'Values of "opacity": 1, 0.6, 0.3 and 0': row(
    [1, 0.6, 0.3, 0].map((opacity) =>
      node('opacity', {
        opacity,
        child: smallPicture('avocado'),
      }),
    ),
    { mainAxisAlignment: 'spaceBetween' },
  ),
};
