/*
 * Sample documents for the older page frame, each wrapped by `page` in a page document whose only
 * node is the frame. Both share the same top bar and the same list.
 */
import { column, type Examples, heading, node, note, type PageDocument } from '../../../../sample-backend/nodes';

const list = node('listView', {
  children: Array.from({ length: 20 }, (_, index) =>
    node('listItem', { text: `Order ${4711 - index}` }, `order ${index}`),
  ),
});

const page = (parameters: Readonly<Record<string, unknown>>): PageDocument => ({
  type: 'page',
  physics: 'never',
  safeTop: false,
  body: [node('legacyScaffold', parameters)],
});

/**
 * The first example depends on this bar, because `pullToRefresh` has no effect in a frame without
 * an `appBar`.
 */
const appBar = node('appBar', { title: 'Your orders' });

export const about = 'The frame of a page in older documents, with bars at the top and at the bottom.';

export const examples: Examples = {
  'A list that can be pulled down to reload': page({
    appBar,
    pullToRefresh: true,
    onRefresh: { type: 'get', url: 'action:reload_page' },
    body: list,
  }),
  'A menu on the right': page({
    appBar,
    endDrawer: column([heading('Filters'), note('Last 30 days'), note('This year')], { padding: 'qx-space-4' }),
    body: list,
  }),
};
