import { between, type Examples, node, open, space } from '../../../../sample-backend/nodes';

export const about = 'A short text behind an icon in a coloured circle, which may be pressed.';

export const examples: Examples = {
  'The colours, each with its icon': between(space(8), [
    node('badgeCategory', { text: 'Offers' }),
    node('badgeCategory', { text: 'In season', color: 'green' }),
    node('badgeCategory', { text: 'Last chance', color: 'error' }),
    node('badgeCategory', { text: 'Free delivery', color: 'orange' }),
    node('badgeCategory', { text: 'Gifts', color: 'purple' }),
    node('badgeCategory', { text: 'In 15 minutes', color: 'yellow' }),
  ]),
  'An icon of its own': node('badgeCategory', { text: 'Favourites', icon: 'heart', color: 'purple' }),
  'To be pressed, and disabled': between(space(8), [
    node('badgeCategory', { text: 'All offers', badgeType: 'interactive', onPressed: open('/offers') }, 'offers'),
    node('badgeCategory', {
      text: 'No offers today',
      badgeType: 'interactive',
      status: 'disabled',
      onPressed: open('/offers'),
    }),
  ]),
};
