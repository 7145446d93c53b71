/*
 * Builds one sample page in which a "sliverRefreshIndicator" stands between a heading and a list.
 */
import { type Examples, heading, node, note, text } from '../../../../sample-backend/nodes';

const list = node('sliverList', {
  children: ['Order 4711', 'Order 4710', 'Order 4709'].map((name) => text(name, { padding: 'qx-space-4' })),
});

export const about =
  'Runs an action when the content below it is pulled down, and shows its child in the gap. Use it in a "customScrollView".';

/**
 * The order of the children matters: the heading stays above the gap, and the list below it moves.
 * The indicator is a direct child because "customScrollView" looks only there before it adds a
 * pull control of its own.
 */
export const examples: Examples = {
  'A text that appears when the list is pulled down': {
    type: 'page',
    body: [
      node('customScrollView', {
        children: [
          heading('Your orders', { padding: 'qx-space-4' }),
          node('sliverRefreshIndicator', {
            onRefresh: { type: 'get', url: 'action:reload_page' },
            child: note('Looking for newer ones …', { padding: 'qx-space-4' }),
          }),
          list,
        ],
      }),
    ],
  },
};
