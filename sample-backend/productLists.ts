import { type Category, categories, type Product, products } from './catalogue';
import {
  chosenValue,
  column,
  declareState,
  horizontalSpace,
  node,
  note,
  type PageDocument,
  type PageNode,
  row,
  setEntry,
  setEntryAndCloseSheet,
  text,
  verticalSpace,
  wrap,
} from './nodes';
import { cartButtonWithPrice, listCard, listItem, productGrid, productList, topBar } from './parts';
import { svgPictureUrl } from './pictures';
import type { ShopRequest } from './shopRequest';

/** Each request loads this many rows, with two products per row. */
const rowsPerRequest = 4;

/** The page with all products. The app loads the next part when the shopper scrolls near the end. */
export function pageWithNextBatchOfProducts(request: ShopRequest): PageDocument {
  const from = Number(request.fields.from) || 0;
  const next = from + rowsPerRequest * 2;
  const part = products.slice(from, next);
  return {
    type: 'page',
    appBar: topBar('All products', [cartButtonWithPrice(request)]),
    body: [
      node('container', { padding: from === 0 ? '16,16,16,12' : '16,0,16,12', child: productGrid(request, part) }),
    ],
    loadMore: next < products.length,
    updatePageUrl: next < products.length ? `${request.baseUrl}/api/shop/products?from=${next}` : '',
  };
}

/** The page of a category. The shopper can sort its products and filter them by special offers. */
export function categoryPage(request: ShopRequest): PageDocument | undefined {
  const category = categories.find(({ id }) => id === request.fields.id);
  if (!category) return undefined;
  const shownProducts = filterAndSortProducts(request, category);
  const content = [
    sortAndFilterBar(request),
    verticalSpace(12),
    shownProducts.length > 0 ? productList(request, shownProducts) : note('No offers here today.'),
  ];
  return {
    type: 'page',
    body: [
      node('customScrollView', {
        children: [pictureHeader(request, category), column(content, { padding: 'qx-space-4' })],
      }),
    ],
  };
}

/** Returns the products of a category, filtered and sorted as the shopper has chosen. */
function filterAndSortProducts(request: ShopRequest, { id }: Category): readonly Product[] {
  const inCategory = products.filter(({ category }) => category === id);
  const filtered = showsOnlyOffers(request) ? inCategory.filter(({ oldPrice }) => oldPrice) : inCategory;
  return filtered.toSorted(sortOrders[chosenSortOrder(request)]?.compare);
}

/**
 * A header with a picture that collapses while the shopper scrolls. The back button and the cart button stay visible.
 */
function pictureHeader(request: ShopRequest, { name, banner }: Category): PageNode {
  const picture = node('image', { path: svgPictureUrl(request.baseUrl, banner), fill: 'fill' });
  // A gradient makes the category's name readable on every picture, in light and dark mode.
  const colors = ['qx-custom-component-surface', 'qx-color-interface-surface-clear'];
  const gradient = node('container', { decoration: { gradient: { colors, begin: 'topCenter', end: 'center' } } });
  return node('sliverTopNavigation', {
    title: name,
    semanticBack: 'Back',
    alignment: 'centerLeft',
    expandedHeight: 200,
    flexibleSpace: node('flexibleSpaceBar', {
      background: node('stack', { fit: 'expand', children: [picture, gradient] }),
    }),
    actions: [cartButtonWithPrice(request)],
  });
}

interface SortOrder {
  readonly name: string;
  compare(one: Product, other: Product): number;
}

const sortOrders: Readonly<Record<string, SortOrder>> = {
  choice: { name: 'Our choice', compare: () => 0 },
  cheapest: { name: 'Cheapest first', compare: (one, other) => one.price - other.price },
  dearest: { name: 'Dearest first', compare: (one, other) => other.price - one.price },
  name: { name: 'By name', compare: (one, other) => one.name.localeCompare(other.name) },
};

function chosenSortOrder({ fields: { sort = '' } }: ShopRequest): string {
  return Object.hasOwn(sortOrders, sort) ? sort : 'choice';
}

function showsOnlyOffers({ fields }: ShopRequest): boolean {
  return fields.offers === 'true';
}

/**
 * The sort order and the filter are entries of the page's state. Each control changes its own entry and then reloads
 * the page. The request for the page contains both entries.
 */
function sortAndFilterBar(request: ShopRequest): PageNode {
  return wrap([sortMenu(request), offersFilter(request)], {
    alignment: 'spaceBetween',
    context: declareState('list', { sort: chosenSortOrder(request), offers: String(showsOnlyOffers(request)) }),
  });
}

function reloadListAction({ fields }: ShopRequest) {
  const parameters = { id: fields.id, fromContext: 'list' };
  return { type: 'get', url: 'action:update_page_parameters', parameters };
}

function offersFilter(request: ShopRequest): PageNode {
  const onTap = { ...reloadListAction(request), reactions: [setEntry('list', 'offers', chosenValue)] };
  return node('chip', { label: 'Offers', selected: showsOnlyOffers(request), onTap }, 'offers');
}

/** A button that shows the current sort order, and opens a menu with all sort orders. */
function sortMenu(request: ShopRequest): PageNode {
  const chosen = chosenSortOrder(request);
  const entries = Object.entries(sortOrders).map(([id, { name }]) =>
    listItem({
      text: name,
      selected: id === chosen,
      ...(id === chosen && { trailingIcon: { iconName: 'check' } }),
      onPressed: { ...reloadListAction(request), ...setEntryAndCloseSheet('list', 'sort', id) },
    }),
  );
  const icon = node('icon', { iconName: 'sliders', semanticLabel: 'Order of the products' });
  return node(
    'tray',
    {
      trayType: 'pulldown',
      child: row([icon, horizontalSpace(8), text(sortOrders[chosen]?.name ?? '')], { mainAxisSize: 'min' }),
      content: listCard(entries),
    },
    'sort',
  );
}
