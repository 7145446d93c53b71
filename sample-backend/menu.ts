import type { Answer, Call } from './call';
import { node, type PageNode } from './nodes';

/** Where the menu of the shop's first pages leads. */
const places = [
  { title: 'Home', iconName: 'home', address: '/home' },
  { title: 'Categories', iconName: 'grid', address: '/categories' },
  { title: 'All products', iconName: 'shopping_bag', address: '/products' },
  { title: 'Gifts for your points', iconName: 'gift', address: '/gifts' },
  { title: 'Your orders', iconName: 'package', address: '/orders' },
];
const lasting = [
  { title: 'Language and country', iconName: 'globe', address: '/languages' },
  { title: 'Your data', iconName: 'lock', address: '/privacy' },
  { title: 'Licenses', iconName: 'file_text', address: '/licenses' },
];

export function menu({ origin }: Call, address: string): PageNode {
  const entry = ({ title, iconName }: (typeof places)[number]) => node('item', { title, icon: { iconName } });
  return node(
    'sideNav',
    {
      semanticLabel: 'Menu',
      selectedIndex: places.findIndex((place) => place.address === address),
      body: places.map(entry),
      footer: lasting.map(entry),
      onChanged: { type: 'get', url: `${origin}/api/menu` },
    },
    'menu',
  );
}

/** GET /api/menu: the menu tells which of its entries was tapped, those of its foot counted on. */
export function followMenu({ fields }: Call): Answer | undefined {
  const place = [...places, ...lasting][Number(fields.index)];
  return place && { action: { goTo: place.address } };
}
