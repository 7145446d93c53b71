import { type Examples, node, open } from '../../../../sample-backend/nodes';

export const about = 'A "topNavigation" under its older name. It lies flat on the page, without a shadow.';

export const examples: Examples = {
  'A title and an action': {
    type: 'page',
    appBar: node(
      'appBar',
      {
        title: 'Your orders',
        semanticBack: 'Back',
        actions: [
          node('appBarAction', { icon: { iconName: 'search' }, semanticLabel: 'Search', onPressed: open('/search') }),
        ],
      },
      'top',
    ),
    body: [],
  },
};
