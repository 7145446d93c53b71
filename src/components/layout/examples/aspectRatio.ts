import { type Examples, expanded, node, row, text } from '../../../../sample-backend/nodes';

export const about = 'A box with a fixed ratio of width to height.';

export const examples: Examples = {
  'Twice as wide as high': node('aspectRatio', {
    aspectRatio: 2,
    child: node('image', { path: '/api/pictures/banner_groceries.svg' }),
  }),
  'A square in a row': row([
    expanded(
      node('aspectRatio', {
        aspectRatio: 1,
        child: node('container', { color: 'qx-color-neutral-20', alignment: 'center', child: text('1 : 1') }),
      }),
    ),
    expanded(text('The square is as wide as its share of the row.', { paddingLeft: 'qx-space-4' })),
  ]),
};
