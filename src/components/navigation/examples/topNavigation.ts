/*
 * Supplies sample pages for the "topNavigation" bar: its title, actions, list of choices,
 * background and styles. `page` puts the given parameters into the `appBar` field, and the small
 * helpers build the buttons and addresses that the examples share.
 */
import {
  column,
  type Examples,
  heading,
  node,
  note,
  openPageAction,
  type PageDocument,
  type PageNode,
  text,
} from '../../../../sample-backend/nodes';

/**
 * The action is the same for every button made here, so the search button opens "/cart", too. Only
 * the icon and the label differ.
 */
const action = (iconName: string, semanticLabel: string) =>
  node('topNavigationAction', { icon: { iconName }, semanticLabel, onPressed: openPageAction('/cart') });

const search = action('search', 'Search');
const cart = action('shopping_cart', 'Cart');

function page(parameters: Readonly<Record<string, unknown>>, body: readonly PageNode[] = []): PageDocument {
  return { type: 'page', appBar: node('topNavigation', parameters, 'top'), body };
}

/**
 * Puts the name above the street in one column, so that both lines form a single entry of
 * `selectorItems`. The entries are counted from 0, which gives "Office" the position 1.
 */
const place = (name: string, street: string) =>
  column([text(name, { fontWeight: 'qx-font-weight-semibold' }), note(street)], { padding: 'qx-space-2' });

export const about =
  'The bar at the top of a page. It shows the title and buttons, with the logo on main pages and a back button on all others.';

/**
 * The title can be a string or a node, and "A node as the title" uses a column to show two lines.
 * The older document is written out instead of using `page`, because it needs the type "appBar".
 * It also has a single node in `action` where the others have a list in `actions`, and its colours
 * stand outside `styleOverrides`.
 */
export const examples: Examples = {
  'A title and actions': page({ title: 'Categories', semanticBack: 'Back', actions: [search, cart] }),
  'A title that opens a list': page({
    title: 'Harbour Street',
    selectorHeader: heading('Where to?'),
    selectorItems: [place('Harbour Street', '12, second floor'), place('Office', 'Market Square 3')],
    selectorAction: openPageAction('/home'),
    actions: [cart],
  }),
  'With a button below the title': page({
    title: 'Drinks',
    bottom: node('button', {
      text: 'Sort and filter',
      size: 'small',
      variant: 'secondary',
      onTap: openPageAction('/cart'),
    }),
  }),
  'In front of an image': page({
    title: 'Cold drinks',
    hideLogo: true,
    flexibleSpace: node('image', { path: '/api/pictures/banner_cold_drinks.svg', fill: 'fill' }),
    actions: [cart],
  }),
  'Custom styles': page({
    title: 'Members',
    alignment: 'center',
    logoAction: openPageAction('/home'),
    styleOverrides: {
      backgroundColor: 'qx-color-brand-primary-basis',
      titleColor: 'qx-custom-white',
      brandVariant: 'icon',
      brandSize: 'medium',
      hasElevation: false,
    },
    actions: [cart],
  }),
  'A node as the title': page({
    hideLogo: true,
    title: column([note('Delivery in 25 minutes'), text('12 Harbour Street')]),
    actions: [cart],
  }),
  'An older document': {
    type: 'page',
    appBar: node('appBar', { title: 'Pay', color: 'white', backgroundColor: 'blue_500', action: cart }),
    body: [],
  },
};
