/*
 * Sample category badges: the six colours with their default icons, a custom icon, and two badges
 * with actions, of which one is disabled.
 */
import { between, type Examples, node, openPageAction, verticalSpace } from '../../../../sample-backend/nodes';

export const about = 'A short text with an icon in a coloured circle. It can react to a tap.';

/**
 * The first badge leaves out `color` and so shows the default, black. "heart" replaces "gift", the
 * icon that purple would bring. The disabled badge keeps its action, which shows that a tap on it
 * does nothing.
 */
export const examples: Examples = {
  'Values of "color", each with its default icon': between(verticalSpace(8), [
    node('badgeCategory', { text: 'Offers' }),
    node('badgeCategory', { text: 'In season', color: 'green' }),
    node('badgeCategory', { text: 'Last chance', color: 'error' }),
    node('badgeCategory', { text: 'Free delivery', color: 'orange' }),
    node('badgeCategory', { text: 'Gifts', color: 'purple' }),
    node('badgeCategory', { text: 'In 15 minutes', color: 'yellow' }),
  ]),
  'A custom icon': node('badgeCategory', { text: 'Favourites', icon: 'heart', color: 'purple' }),
  'With an action, and disabled': between(verticalSpace(8), [
    node(
      'badgeCategory',
      { text: 'All offers', badgeType: 'interactive', onPressed: openPageAction('/offers') },
      'offers',
    ),
    node('badgeCategory', {
      text: 'No offers today',
      badgeType: 'interactive',
      status: 'disabled',
      onPressed: openPageAction('/offers'),
    }),
  ]),
};
