import { type Examples, heading, node, open, type PageDocument } from '../../../../sample-backend/nodes';

const tab = (semanticLabel: string, iconName: string, more: Readonly<Record<string, unknown>> = {}) =>
  node('item', { semanticLabel, icon: { iconName }, ...more });

const tabs = [tab('Home', 'home'), tab('Categories', 'grid'), tab('Cart', 'shopping_cart', { counter: 3 })];

function page(parameters: Readonly<Record<string, unknown>>): PageDocument {
  const bottomBar = node(
    'navBottomBar',
    { children: tabs, actions: tabs.map(() => open('/cart')), ...parameters },
    'tabs',
  );
  return { type: 'page', body: [heading('Today’s offers', { padding: 'qx-space-4' })], bottomBar };
}

export const about =
  'The tabs of the app. Each page that belongs to one has the bar at its bottom, with its own tab selected. The pages behind the first such bar keep their place and what was typed into them when the shopper changes tabs.';

export const examples: Examples = {
  'Three tabs': page({}),
  'Many things in the cart': page({
    selectedIndex: 3,
    children: [
      ...tabs.slice(0, 2),
      tab('Orders', 'list', { counter: 42 }),
      tab('Cart', 'shopping_cart', { counter: 128 }),
    ],
  }),
  'A counter that follows the state of the page': page({
    children: [
      tab('Home', 'home'),
      tab('Cart', 'shopping_cart', {
        context: { id: 'example', contextData: [{ path: 'count', value: 7 }] },
        counter: { value: 0, reactivePath: 'count' },
        styleOverrides: { backgroundColor: 'qx-color-semantic-error-basis', textColor: 'qx-custom-white' },
      }),
    ],
  }),
};
