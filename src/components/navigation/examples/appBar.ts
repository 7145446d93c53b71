/*
 * Supplies one sample page whose `appBar` field holds an "appBar" node. Its only action is a
 * search button that opens "/search", and the body is empty because only the bar matters here.
 */
import { type Examples, node, openPageAction } from '../../../../sample-backend/nodes';

export const about = 'The older name of "topNavigation". An "appBar" has no shadow.';

export const examples: Examples = {
  'A title and an action': {
    type: 'page',
    appBar: node(
      'appBar',
      {
        title: 'Your orders',
        semanticBack: 'Back',
        actions: [
          node('appBarAction', {
            icon: { iconName: 'search' },
            semanticLabel: 'Search',
            onPressed: openPageAction('/search'),
          }),
        ],
      },
      'top',
    ),
    body: [],
  },
};
