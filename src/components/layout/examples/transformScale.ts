import { type Examples, node, row } from '../../../../sample-backend/nodes';

export const about = 'Makes its child smaller or larger. What stands around it stays where it is.';

export const examples: Examples = {
  'Smaller, larger, squeezed': row(
    [
      node('transformScale', {
        scale: 0.6,
        child: node('sizedBox', { width: 64, height: 64, child: node('image', { path: '/api/pictures/lemons.svg' }) }),
      }),
      node('transformScale', {
        scale: 1.3,
        child: node('sizedBox', { width: 64, height: 64, child: node('image', { path: '/api/pictures/lemons.svg' }) }),
      }),
      node('transformScale', {
        scaleX: 0.5,
        child: node('sizedBox', { width: 64, height: 64, child: node('image', { path: '/api/pictures/lemons.svg' }) }),
      }),
      node('transformScale', {
        scale: 0.5,
        alignment: 'bottomRight',
        child: node('sizedBox', { width: 64, height: 64, child: node('image', { path: '/api/pictures/lemons.svg' }) }),
      }),
    ],
    { mainAxisAlignment: 'spaceBetween' },
  ),
};
