/*
 * Samples of the same action inside and outside a card. The second has no `flipper` around it, so
 * a tap has nothing to turn.
 */
import { chip, type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'Turns the "flipper" that contains it when it is tapped.';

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
  'Outside a card it does nothing': node('flipperAction', {
    child: chip('Turn'),
  }),
};
