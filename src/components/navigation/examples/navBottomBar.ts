import { type Examples, heading, node, open, type PageDocument } from '../../../../sample-backend/nodes';

const tab = (semanticLabel: string, iconName: string, more: Readonly<Record<string, unknown>> = {}) => ({
  item: node('item', { semanticLabel, icon: { iconName }, ...more }),
  action: open(`/${semanticLabel.toLowerCase()}`),
});

const tabs = [tab('Home', 'home'), tab('Categories', 'grid'), tab('Cart', 'shopping_cart', { counter: 3 })];

function page(tabs: readonly ReturnType<typeof tab>[], selectedIndex?: number): PageDocument {
  const [children, actions] = [tabs.map(({ item }) => item), tabs.map(({ action }) => action)];
  const bottomBar = node('navBottomBar', { children, actions, selectedIndex }, 'tabs');
  return { type: 'page', body: [heading('Today’s offers', { padding: 'qx-space-4' })], bottomBar };
}

export const about =
  'The tabs of the app. Each page that belongs to one has the bar at its bottom, with its own tab selected. The pages behind the first such bar keep their place and what was typed into them when the shopper changes tabs.';

export const examples: Examples = {
  'Three tabs': page(tabs),
  'Many things in the cart': page(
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
