import { type Examples, node, row } from '../../../../sample-backend/nodes';

export const about = 'Lets what lies behind its child shine through.';

export const examples: Examples = {
  'From solid to gone': row(
    [1, 0.6, 0.3, 0].map((opacity) =>
      node('opacity', {
        opacity,
        child: node('sizedBox', { width: 64, height: 64, child: node('image', { path: '/api/pictures/avocado.svg' }) }),
      }),
    ),
    { mainAxisAlignment: 'spaceBetween' },
  ),
};
