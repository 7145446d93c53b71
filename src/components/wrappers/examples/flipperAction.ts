import { chip, type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'A tap on it turns the card that it stands on.';

export const examples: Examples = {
  'On a card': node('flipper', {
    front: node(
      'flipperAction',
      {
        child: chip('Turn'),
      },
      'turn',
    ),
    back: chip('Back'),
  }),
  'Elsewhere it does nothing': node('flipperAction', {
    child: chip('Turn'),
  }),
};
