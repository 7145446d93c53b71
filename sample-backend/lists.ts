import type { Call } from './call';
import { type Category, categories, type Product, products } from './catalogue';
import { choose, column, gap, node, note, type PageNode, row, set, space, text, wrap } from './nodes';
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
    choices(call),
    space(12),
    offered.length > 0
      ? productList(call, offered.sort(orders[orderOf(call)]?.compare))
      : note('No offers here today.'),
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

interface Way {
  readonly name: string;
  compare(one: Product, other: Product): number;
}

const orders: Readonly<Record<string, Way>> = {
  choice: { name: 'Our choice', compare: () => 0 },
  cheapest: { name: 'Cheapest first', compare: (one, other) => one.price - other.price },
  dearest: { name: 'Dearest first', compare: (one, other) => other.price - one.price },
  name: { name: 'By name', compare: (one, other) => one.name.localeCompare(other.name) },
};

function orderOf({ fields: { sort = '' } }: Call): string {
  return Object.hasOwn(orders, sort) ? sort : 'choice';
}

function onlyOffers({ fields }: Call): boolean {
  return fields.offers === 'true';
}

/** Both choices stand in the page's state. Each changes its own there, and the page is asked for with both as they are then. */
function choices(call: Call): PageNode {
  const contextData = [
    { path: 'sort', value: orderOf(call) },
    { path: 'offers', value: String(onlyOffers(call)) },
  ];
  return wrap([sorting(call), filter(call)], { alignment: 'spaceBetween', context: { id: 'list', contextData } });
}

function ask({ fields }: Call) {
  const parameters = { id: fields.id, fromContext: 'list' };
  return { type: 'get', url: 'action:update_page_parameters', parameters };
}

function filter(call: Call): PageNode {
  const onTap = { ...ask(call), reactions: [set('list', 'offers', '[var:system:inputResult]')] };
  return node('chip', { label: 'Offers', selected: onlyOffers(call), onTap }, 'offers');
}

/** Says how the products are sorted, and opens the other ways. */
function sorting(call: Call): PageNode {
  const chosen = orderOf(call);
  const ways = Object.entries(orders).map(([id, { name }]) =>
    node('listItem', {
      text: name,
      selected: id === chosen,
      ...(id === chosen && { trailingIcon: { iconName: 'check' } }),
      onPressed: { ...ask(call), ...choose('list', 'sort', id) },
      last: true,
    }),
  );
  const icon = node('icon', { iconName: 'sliders', semanticLabel: 'Order of the products' });
  return node(
    'tray',
    {
      trayType: 'pulldown',
      child: row([icon, gap(8), text(orders[chosen]?.name ?? '')], { mainAxisSize: 'min' }),
      content: list(ways),
    },
    'sort',
  );
}
