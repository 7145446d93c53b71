import { type Examples, node, row, smallPicture } from '../../../../sample-backend/nodes';

export const about = 'Lets what lies behind its child shine through.';

export const examples: Examples = {
  'From solid to gone': row(
    [1, 0.6, 0.3, 0].map((opacity) =>
      node('opacity', {
        opacity,
        child: smallPicture('avocado'),
      }),
    ),
    { mainAxisAlignment: 'spaceBetween' },
  ),
};
