import { type Examples, node, row, smallPicture } from '../../../../sample-backend/nodes';

export const about = 'Turns its child. What stands around it stays where it is.';

export const examples: Examples = {
  'About the middle, a corner, a point': row(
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
