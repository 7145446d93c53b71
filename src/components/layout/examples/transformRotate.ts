/*
 * Turns three copies of one picture in a row: two by the same angle around different points, and
 * one the opposite way around an `origin` shifted by 32 vertically, which makes the turning points
 * comparable.
 */
import { type Examples, node, row, smallPicture } from '../../../../sample-backend/nodes';

export const about = "Rotates its child. The nodes around it don't move.";

export const examples: Examples = {
  'Around the centre, a corner and a custom point': row(
    [
      node('transformRotate', {
        angle: 0.5,
        child: smallPicture('beer'),
      }),
      node('transformRotate', {
        angle: 0.5,
        alignment: 'topLeft',
        child: smallPicture('beer'),
      }),
      node('transformRotate', {
        angle: -0.5,
        origin: { dx: 0, dy: 32 },
        child: smallPicture('beer'),
      }),
    ],
    { mainAxisAlignment: 'spaceBetween' },
  ),
};
