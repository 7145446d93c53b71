/*
 * Builds two sample pages for "refreshIndicator": one where the list fills the page, and one where
 * only a box inside the page can be pulled down. Both run the same `onRefresh` action.
 */
import { column, type Examples, node, note, text } from '../../../../sample-backend/nodes';

const onRefresh = { type: 'get', url: 'action:reload_page' };
const orders = ['Order 4711', 'Order 4710', 'Order 4709'].map((name) => text(name, { padding: 'qx-space-4' }));

export const about = 'Runs an action when its child is pulled down.';

/**
 * The second page has `physics: 'never'`, so that the pull belongs to the list in the box.
 * Repeating the three orders gives nine rows for its height of 300.
 */
export const examples: Examples = {
  'A list that can be pulled down': {
    type: 'page',
    body: [node('refreshIndicator', { onRefresh, child: node('listView', { children: orders }) })],
  },
  'In a part of a page, with a custom colour': {
    type: 'page',
    physics: 'never',
    body: [
      column([
        note('Only the list below can be pulled down', { padding: 'qx-space-4' }),
        node('sizedBox', {
          height: 300,
          child: node('refreshIndicator', {
            onRefresh,
            styleOverrides: { backgroundColor: 'qx-color-neutral-30' },
            child: node('listView', { children: [...orders, ...orders, ...orders] }),
          }),
        }),
      ]),
    ],
  },
};
