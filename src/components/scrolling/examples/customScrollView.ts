/*
 * Builds sample documents for "customScrollView" in the places where it behaves differently: in a
 * page with a pull-to-refresh action, in a page that doesn't scroll, and in a box with a fixed
 * height. One more uses the older parameter names.
 */
import { type Examples, heading, node, note, openPageAction, type PageNode } from '../../../../sample-backend/nodes';

const names = ['Cola', 'Sparkling water', 'Orange juice', 'Lager beer', 'Sea salt chips', 'Dark chocolate', 'Coffee'];

/**
 * The names repeat after seven rows, so row 7 is "Cola" again. The index in the third argument
 * keeps such rows distinct.
 */
const rows = (count: number): PageNode[] =>
  Array.from({ length: count }, (_, index) =>
    node('listItem', { text: names[index % names.length], onPressed: openPageAction('/cart') }, `row ${index}`),
  );

/**
 * As the first child of the view, it stays in place while the rows are pulled down: the view
 * places its pull control right after its first child.
 */
const head = node('container', {
  color: 'qx-custom-component-surface',
  padding: '16',
  child: heading('Your orders'),
});

const refreshable = { pullToRefresh: true, pullToRefreshAction: { type: 'get', url: 'action:reload_page' } };

export const about = 'A view whose parts, such as headings and lists, scroll together.';

/**
 * The older document is recognised by `slivers`, which is read as `children`, and its `shrinkWrap`
 * as `shrink`.
 */
export const examples: Examples = {
  'In a page that can be pulled down to reload': {
    type: 'page',
    ...refreshable,
    body: [
      node('customScrollView', {
        semanticLabel: 'Orders',
        children: [head, node('sliverList', { children: rows(20) })],
      }),
    ],
  },
  "In a page that doesn't scroll by itself": {
    type: 'page',
    physics: 'never',
    body: [node('customScrollView', { children: [head, node('sliverList', { children: rows(20) })] })],
  },
  'An older document: "slivers"': node('customScrollView', {
    shrinkWrap: true,
    slivers: [node('sliverList', { topPadding: 0, horizontalPadding: 0, extendList: false, children: rows(2) })],
  }),
  'In a box with a fixed height, only the view scrolls': node('sizedBox', {
    height: 200,
    child: node('customScrollView', {
      children: [
        note('All that follows scrolls with this line'),
        node('sliverList', { topPadding: 8, children: rows(8) }),
      ],
    }),
  }),
};
