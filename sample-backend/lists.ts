import type { Call } from './call';
import { type Category, categories, type Product, products } from './catalogue';
import { column, gap, node, note, type PageNode, row, space, text, wrap } from './nodes';
import { cartButton, list, productGrid, productList, topBar } from './parts';
import { pictureAddress } from './pictures';

/** So many rows of two products come at a time. */
const portion = 4;

/** All that the shop has. The app asks for the next part when the shopper nears the end of this one. */
export function productsPage(call: Call) {
  const from = Number(call.fields.from) || 0;
  const next = from + portion * 2;
  const part = products.slice(from, next);
  return {
    type: 'page',
    appBar: topBar('All products', [cartButton(call)]),
    body: [node('container', { padding: from === 0 ? '16,16,16,12' : '16,0,16,12', child: productGrid(call, part) })],
    loadMore: next < products.length,
    updatePageUrl: next < products.length ? `${call.origin}/api/shop/products?from=${next}` : '',
  };
}

/** What a category has, in the order and with the filter that the shopper likes. */
export function categoryPage(call: Call) {
  const category = categories.find(({ id }) => id === call.fields.id);
  if (!category) return undefined;
  const offered = products.filter(
    (product) => product.category === category.id && (!onlyOffers(call) || product.oldPrice),
  );
  const content = [
    wrap([sorting(call), filter(call)], { alignment: 'spaceBetween' }),
    space(12),
    offered.length > 0 ? productList(call, offered.sort(orders[orderOf(call)])) : note('No offers here today.'),
  ];
  return {
    type: 'page',
    body: [
      node('customScrollView', { children: [pictureHead(call, category), column(content, { padding: 'qx-space-4' })] }),
    ],
  };
}

/** The picture goes as the shopper scrolls; the way back and the cart stay. */
function pictureHead(call: Call, { name, banner }: Category): PageNode {
  const picture = node('image', { path: pictureAddress(call.origin, banner), fill: 'fill' });
  // The name can be read on every picture, in the dark too.
  const colors = ['qx-custom-component-surface', 'qx-color-interface-surface-clear'];
  const veil = node('container', { decoration: { gradient: { colors, begin: 'topCenter', end: 'center' } } });
  return node('sliverTopNavigation', {
    title: name,
    semanticBack: 'Back',
    alignment: 'centerLeft',
    expandedHeight: 200,
    flexibleSpace: node('flexibleSpaceBar', {
      background: node('stack', { fit: 'expand', children: [picture, veil] }),
    }),
    actions: [cartButton(call)],
  });
}

const orders: Readonly<Record<string, (one: Product, other: Product) => number>> = {
  'Our choice': () => 0,
  'Cheapest first': (one, other) => one.price - other.price,
  'Dearest first': (one, other) => other.price - one.price,
  'By name': (one, other) => one.name.localeCompare(other.name),
};

function orderOf({ fields: { sort = '' } }: Call): string {
  return Object.hasOwn(orders, sort) ? sort : 'Our choice';
}

function onlyOffers({ fields }: Call): boolean {
  return fields.offers === 'true';
}

/** What the shopper has chosen on the page so far. */
function choices(call: Call) {
  return { id: call.fields.id, sort: orderOf(call), offers: String(onlyOffers(call)) };
}

function filter(call: Call): PageNode {
  const parameters = { ...choices(call), offers: String(!onlyOffers(call)) };
  const onTap = { type: 'get', url: 'action:update_page_parameters', parameters };
  return node('chip', { label: 'Offers', selected: onlyOffers(call), onTap }, 'offers');
}

/** Says how the products are sorted, and opens the other ways. */
function sorting(call: Call): PageNode {
  const names = Object.keys(orders);
  const ways = names.map((name) =>
    node('listItem', {
      text: name,
      selected: name === orderOf(call),
      ...(name === orderOf(call) && { trailingIcon: { iconName: 'check' } }),
      onPressed: { type: 'get', url: 'action:update_page_parameters', parameters: { ...choices(call), sort: name } },
      last: true,
    }),
  );
  return node(
    'tray',
    {
      trayType: 'pulldown',
      child: row([node('icon', { iconName: 'sliders' }), gap(8), text(orderOf(call))], { mainAxisSize: 'min' }),
      content: list(ways),
    },
    'sort',
  );
}
