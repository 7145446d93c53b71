/*
 * Builds sample documents for "listView": short lists, a list that scrolls in a fixed box, a
 * horizontal one and one with a thousand rows. `row` makes the entries of the vertical lists from
 * an index alone, so a list of any length needs no further data. `offer` makes the cards of the
 * horizontal list.
 */
import {
  between,
  column,
  type Examples,
  heading,
  horizontalSpace,
  node,
  note,
  openPageAction,
  type PageNode,
  text,
} from '../../../../sample-backend/nodes';

const names = ['Cola', 'Sparkling water', 'Orange juice', 'Lager beer', 'Sea salt chips', 'Dark chocolate', 'Coffee'];

/**
 * The order number falls as the index rises: row 7 is "Cola" again with "Order 4793", and row 999
 * has "Order 3801".
 */
function row(index: number): PageNode {
  // The remainder is in range for each index from 0 up. The fallback only gives `name` the type
  // string where indexed reads count as possibly undefined.
  const name = names[index % names.length] ?? '';
  return node(
    'listItem',
    { text: name, subText: `Order ${4800 - index}`, onPressed: openPageAction('/cart') },
    `row ${index}`,
  );
}

/**
 * `picture` serves both as the file name of the image and as the product id in the link, so the
 * two have to be the same word. `maxLines: 1` keeps the cards equally high when a name is long.
 */
function offer(name: string, picture: string): PageNode {
  return node('card', {
    bottomPadding: 0,
    onPressed: openPageAction(`/product?id=${picture}`),
    child: column([
      node('image', { path: `/api/pictures/${picture}.svg`, width: 112, height: 88 }),
      text(name, { maxLines: 1, fontWeight: 'qx-font-weight-semibold' }),
    ]),
    styleOverrides: { padding: 12 },
  });
}

const offers = [
  offer('Cola', 'cola'),
  offer('Coffee', 'coffee'),
  offer('Avocado', 'avocado'),
  offer('Cookies', 'cookies'),
  offer('Cheese', 'cheese'),
];

export const about = 'A list whose items are below each other or next to each other.';

/**
 * `itemCount: 2` cuts off the third child, whose text says so. The thousand rows are all part of
 * the document: what is put off until the shopper comes near is the drawing.
 */
export const examples: Examples = {
  'On a page: the page scrolls, not the list': node('listView', {
    topPadding: 0,
    horizontalPadding: 0,
    children: [row(0), row(1), row(2)],
  }),
  'In a box with a fixed height: only the list scrolls, here with a scroll bar': node('sizedBox', {
    height: 200,
    child: node('listView', {
      topPadding: 0,
      horizontalPadding: 0,
      isAlwaysShown: true,
      children: Array.from({ length: 12 }, (_, index) => row(index)),
    }),
  }),
  Horizontal: node('listView', {
    scrollDirection: 'horizontal',
    topPadding: 0,
    children: between(horizontalSpace(12), offers),
  }),
  'Centred, with two children at most': node('listView', {
    center: true,
    itemCount: 2,
    children: [text('Thank you for your order'), note('It is on its way'), note('Nobody sees this')],
  }),
  'A thousand items, which are drawn when the shopper comes near them': {
    type: 'page',
    body: [
      column([heading('All orders')], { padding: 'qx-space-4' }),
      node('listView', { topPadding: 0, children: Array.from({ length: 1000 }, (_, index) => row(index)) }),
    ],
  },
};
