/*
 * Scales four copies of one picture in a row, so that the results can be compared. Setting
 * `scaleX` alone changes the width and keeps the height, while `alignment` chooses the point that
 * stays in place, here the bottom right corner.
 */
import { type Examples, node, row, smallPicture } from '../../../../sample-backend/nodes';

export const about = "Makes its child smaller or larger. The nodes around it don't move.";

export const examples: Examples = {
  'Smaller, larger, half as wide, and towards a corner': row(
    [
      node('transformScale', {
        scale: 0.6,
        child: smallPicture('lemons'),
      }),
      node('transformScale', {
        scale: 1.3,
        child: smallPicture('lemons'),
      }),
      node('transformScale', {
        scaleX: 0.5,
        child: smallPicture('lemons'),
      }),
      node('transformScale', {
        scale: 0.5,
        alignment: 'bottomRight',
        child: smallPicture('lemons'),
      }),
    ],
    { mainAxisAlignment: 'spaceBetween' },
  ),
};
