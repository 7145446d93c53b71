import { type Examples, node, row } from '../../../../sample-backend/nodes';

export const about = 'Turns its child. What stands around it stays where it is.';

export const examples: Examples = {
  'About the middle, a corner, a point': row(
    [
      node('transformRotate', {
        angle: 0.5,
        child: node('sizedBox', { width: 64, height: 64, child: node('image', { path: '/api/pictures/beer.svg' }) }),
      }),
      node('transformRotate', {
        angle: 0.5,
        alignment: 'topLeft',
        child: node('sizedBox', { width: 64, height: 64, child: node('image', { path: '/api/pictures/beer.svg' }) }),
      }),
      node('transformRotate', {
        angle: -0.5,
        origin: { dx: 0, dy: 32 },
        child: node('sizedBox', { width: 64, height: 64, child: node('image', { path: '/api/pictures/beer.svg' }) }),
      }),
    ],
    { mainAxisAlignment: 'spaceBetween' },
  ),
};
