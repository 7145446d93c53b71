/*
 * Supplies sample pages with a "navBottomBar". Each call of `tab` keeps an item and its action
 * together, and `page` then splits these pairs into the two lists that the node takes.
 */
import { type Examples, heading, node, openPageAction, type PageDocument } from '../../../../sample-backend/nodes';

/**
 * The address of the action comes from the label: "Categories" opens "/categories". A new label
 * therefore also changes the page that the tab opens.
 */
const tab = (semanticLabel: string, iconName: string, more: Readonly<Record<string, unknown>> = {}) => ({
  item: node('item', { semanticLabel, icon: { iconName }, ...more }),
  action: openPageAction(`/${semanticLabel.toLowerCase()}`),
});

const tabs = [tab('Home', 'home'), tab('Categories', 'grid'), tab('Cart', 'shopping_cart', { counter: 3 })];

function page(tabs: readonly ReturnType<typeof tab>[], selectedIndex?: number): PageDocument {
  // Both lists must keep the same order, because an item and its action are matched only by their
  // position.
  const [children, actions] = [tabs.map(({ item }) => item), tabs.map(({ action }) => action)];
  const bottomBar = node('navBottomBar', { children, actions, selectedIndex }, 'tabs');
  return { type: 'page', body: [heading('Today’s offers', { padding: 'qx-space-4' })], bottomBar };
}

export const about =
  'The tabs of the app, at the bottom of each main page. When the shopper changes tabs, the other pages keep their scroll position and the text that was typed.';

/**
 * In "High numbers", `slice(0, 2)` leaves out the shared cart tab, so that the one with the
 * counter 128 takes its place. Index 3 then selects this cart, the last of four tabs.
 */
export const examples: Examples = {
  'Three tabs': page(tabs),
  'High numbers': page(
    [...tabs.slice(0, 2), tab('Orders', 'list', { counter: 42 }), tab('Cart', 'shopping_cart', { counter: 128 })],
    3,
  ),
  'A counter that follows the state of the page': page([
    tab('Home', 'home'),
    tab('Cart', 'shopping_cart', {
      context: { id: 'example', contextData: [{ path: 'count', value: 7 }] },
      counter: { value: 0, reactivePath: 'count' },
      styleOverrides: { backgroundColor: 'qx-color-semantic-error-basis', textColor: 'qx-custom-white' },
    }),
  ]),
};
