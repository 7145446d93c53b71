import {
  type Examples,
  node,
  note,
  open,
  type PageDocument,
  type PageNode,
  text,
} from '../../../../sample-backend/nodes';

const names = ['Cola', 'Sparkling water', 'Orange juice', 'Lager beer', 'Sea salt chips', 'Dark chocolate', 'Coffee'];

const list = node('sliverList', {
  children: Array.from({ length: 24 }, (_, index) =>
    node('listItem', { text: names[index % names.length], onPressed: open('/cart') }, `row ${index}`),
  ),
});

const page = (head: PageNode): PageDocument => ({
  type: 'page',
  body: [node('customScrollView', { children: [head, list] })],
});

const bar = (parameters: Readonly<Record<string, unknown>>) => node('sliverTopNavigation', parameters, 'head');

const cart = node('topNavigationAction', {
  icon: { iconName: 'shopping_cart' },
  semanticLabel: 'Open the cart',
  onPressed: open('/cart'),
});

const search = node('container', {
  color: 'qx-color-neutral-20',
  padding: '12,8,12,8',
  decoration: { borderRadius: 8 },
  child: note('What are you looking for?'),
});

const picture = node('flexibleSpaceBar', {
  background: node('image', { path: '/api/pictures/banner_groceries.svg', fill: 'fill' }),
});

export const about = 'The top bar of a page that scrolls away, collapses or comes back with the page.';

export const examples: Examples = {
  'It stays while the page scrolls': page(bar({ title: 'Groceries', actions: [cart] })),
  'A picture that goes as it collapses': page(
    bar({ title: '', expandedHeight: 220, flexibleSpace: picture, actions: [cart] }),
  ),
  'With a search field that stays': page(bar({ title: 'Groceries', bottom: search, expandedHeight: 160 })),
  'It scrolls away, and comes back as soon as the shopper turns round': page(
    bar({ title: 'Groceries', pinned: false, floating: true, actions: [cart] }),
  ),
  'It comes back whole, or not at all': page(bar({ title: 'Groceries', pinned: false, floating: true, snap: true })),
  'It scrolls away and stands out only where something lies below it': page(
    bar({ title: 'Groceries', forceElevated: false, styleOverrides: { backgroundColor: 'qx-color-neutral-10' } }),
  ),
  'At the top of the page’s own body, where more can follow as the shopper scrolls': {
    type: 'page',
    body: [bar({ title: 'Groceries', expandedHeight: 220, flexibleSpace: picture }), list],
  },
  'A line that opens what the shopper can choose from': page(
    bar({
      title: 'Groceries',
      selectorPosition: 'bottom',
      bottomSelectorText: '12 Harbour Street',
      selectorItems: ['12 Harbour Street', '3 Mill Lane'].map((address) => text(address, { padding: 'qx-space-4' })),
      selectorAction: open('/home'),
      styleOverrides: {
        backgroundColor: 'qx-color-brand-primary-basis',
        titleColor: 'qx-custom-label-oncolor-primary',
      },
    }),
  ),
};
