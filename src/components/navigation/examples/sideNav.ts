/*
 * Supplies sample pages whose `drawer` holds a "sideNav". All of them share the same top bar and
 * text, and the parameters given to `page` change only the menu.
 */
import { type Examples, node, openPageAction, type PageDocument, text } from '../../../../sample-backend/nodes';

const place = (title: string, iconName: string, styleOverrides = {}) =>
  node('item', { title, icon: { iconName }, styleOverrides });

const body = [place('Home', 'home'), place('Orders', 'list'), place('Delivery points', 'map_pin')];

function page(parameters: Readonly<Record<string, unknown>>): PageDocument {
  // Parameters come last, so a `body` given by an example replaces the three shared entries
  // instead of adding to them. To keep them, the example has to spread `body` itself.
  const menu = { semanticLabel: 'Menu', selectedIndex: 0, body, onChanged: openPageAction('/home'), ...parameters };
  return {
    type: 'page',
    appBar: node('topNavigation', { title: 'Zuvo' }),
    body: [
      text('The button in the head opens the menu, and so does a swipe from the edge.', { padding: 'qx-space-4' }),
    ],
    drawer: node('sideNav', menu, 'menu'),
  };
}

export const about = 'A menu for the `drawer` of a page.';

/**
 * The long menu has 3 + 17 = 20 entries in its body. Counted from 0, index 12 is "Store 10", an
 * entry far down the list. In the last example, index 1 selects "Offers", the entry that has the
 * colours for the selected state.
 */
export const examples: Examples = {
  'A menu': page({}),
  'With entries that stay at the bottom': page({
    selectedIndex: 12,
    body: [...body, ...Array.from({ length: 17 }, (_, index) => place(`Store ${index + 1}`, 'store'))],
    footer: [place('Settings', 'settings'), place('Sign out', 'log_out')],
  }),
  'Custom colours': page({
    selectedIndex: 1,
    body: [
      place('Home', 'home'),
      place('Offers', 'tag', {
        itemColorSelected: 'qx-color-brand-primary-basis',
        iconColorSelected: 'qx-custom-white',
        fontColor: 'qx-custom-white',
      }),
    ],
  }),
};
