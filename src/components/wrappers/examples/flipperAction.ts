import { type Examples, node, text } from '../../../../sample-backend/nodes';

export const about = 'A tap on it turns the card that it stands on.';

export const examples: Examples = {
  'On a card': node('flipper', {
    front: node(
      'flipperAction',
      {
        child: node('container', {
          padding: '12,6,12,6',
          decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
          child: text('Turn'),
        }),
      },
      'turn',
    ),
    back: node('container', {
      padding: '12,6,12,6',
      decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
      child: text('Back'),
    }),
  }),
  'Elsewhere it does nothing': node('flipperAction', {
    child: node('container', {
      padding: '12,6,12,6',
      decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
      child: text('Turn'),
    }),
  }),
};
