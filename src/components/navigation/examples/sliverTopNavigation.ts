/*
 * Supplies sample pages for the ways a "sliverTopNavigation" can behave while the page scrolls.
 * `bar` builds the top bar, and `page` puts it before a shared list in a "customScrollView". The
 * list is long so that there is something to scroll.
 */
import {
  type Examples,
  node,
  note,
  openPageAction,
  type PageDocument,
  type PageNode,
  text,
} from '../../../../sample-backend/nodes';

const names = ['Cola', 'Sparkling water', 'Orange juice', 'Lager beer', 'Sea salt chips', 'Dark chocolate', 'Coffee'];

/**
 * The 24 rows repeat seven names: row 7 is "Cola" again. The last argument contains the index, so
 * it differs between rows even where the text is the same.
 */
const list = node('sliverList', {
  children: Array.from({ length: 24 }, (_, index) =>
    node('listItem', { text: names[index % names.length], onPressed: openPageAction('/cart') }, `row ${index}`),
  ),
});

/**
 * The bar has to be a child of the same scroll view as the list, and stand before it, to be at the
 * top of the content that scrolls.
 */
const page = (head: PageNode): PageDocument => ({
  type: 'page',
  body: [node('customScrollView', { children: [head, list] })],
});

const bar = (parameters: Readonly<Record<string, unknown>>) => node('sliverTopNavigation', parameters, 'head');

const cart = node('topNavigationAction', {
  icon: { iconName: 'shopping_cart' },
  semanticLabel: 'Open the cart',
  onPressed: openPageAction('/cart'),
});

const search = node('container', {
  color: 'qx-color-neutral-20',
  padding: '12,8,12,8',
  decoration: { borderRadius: 8 },
  child: note('What are you looking for?'),
});

/**
 * Has no title of its own, unlike the nodes in the examples of "flexibleSpaceBar", so only the
 * image lies behind the bar.
 */
const picture = node('flexibleSpaceBar', {
  background: node('image', { path: '/api/pictures/banner_groceries.svg', fill: 'fill' }),
});

export const about = 'A top bar that changes while the page scrolls: it can collapse, scroll away or come back.';

/**
 * The example for `snap` also sets `floating`, because `controlCollapsingHeader` reads `snap` only
 * for a floating header. Both floating examples turn `pinned` off, and in that case the same
 * function sets no scroll padding for the header. The example without a "customScrollView" doesn't
 * use `page`, since it places the bar and the list directly in the body.
 */
export const examples: Examples = {
  'Stays at the top': page(bar({ title: 'Groceries', actions: [cart] })),
  'With an image that disappears when the bar collapses': page(
    bar({ title: '', expandedHeight: 220, flexibleSpace: picture, actions: [cart] }),
  ),
  'With a search field below the title': page(bar({ title: 'Groceries', bottom: search, expandedHeight: 160 })),
  'Scrolls away, and comes back when the shopper scrolls up': page(
    bar({ title: 'Groceries', pinned: false, floating: true, actions: [cart] }),
  ),
  'With "snap": is never half visible': page(bar({ title: 'Groceries', pinned: false, floating: true, snap: true })),
  'Has a shadow only while content is behind it': page(
    bar({ title: 'Groceries', forceElevated: false, styleOverrides: { backgroundColor: 'qx-color-neutral-10' } }),
  ),
  'In the body of a page, without a "customScrollView"': {
    type: 'page',
    body: [bar({ title: 'Groceries', expandedHeight: 220, flexibleSpace: picture }), list],
  },
  'With a text that opens a list': page(
    bar({
      title: 'Groceries',
      selectorPosition: 'bottom',
      bottomSelectorText: '12 Harbour Street',
      selectorItems: ['12 Harbour Street', '3 Mill Lane'].map((address) => text(address, { padding: 'qx-space-4' })),
      selectorAction: openPageAction('/home'),
      styleOverrides: {
        backgroundColor: 'qx-color-brand-primary-basis',
        titleColor: 'qx-custom-label-oncolor-primary',
      },
    }),
  ),
};
