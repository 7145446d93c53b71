import { type Examples, node, text } from '../../../../sample-backend/nodes';

export const about = 'Places its child in the middle of the room that there is.';

export const examples: Examples = {
  'In a page': node('center', {
    child: node('container', {
      padding: '12,6,12,6',
      decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
      child: text('Middle'),
    }),
  }),
  'In a box of a fixed height': node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    height: 120,
    child: node('center', {
      child: node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Middle'),
      }),
    }),
  }),
  'Twice as high as its child': node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    child: node('center', {
      heightFactor: 2,
      child: node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('Middle'),
      }),
    }),
  }),
};
