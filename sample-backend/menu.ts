import type { Answer, Call } from './call';
import { node, type PageNode } from './nodes';

interface Place {
  readonly title: string;
  readonly iconName: string;
  readonly address: string;
  readonly isTab?: boolean;
}

/** Where the menu of the shop's main pages leads. */
export const places: readonly Place[] = [
  { title: 'Home', iconName: 'home', address: '/home', isTab: true },
  { title: 'Categories', iconName: 'grid', address: '/categories', isTab: true },
  { title: 'All products', iconName: 'shopping_bag', address: '/products' },
  { title: 'Gifts for your points', iconName: 'gift', address: '/gifts' },
  { title: 'Your orders', iconName: 'package', address: '/orders', isTab: true },
  { title: 'Account', iconName: 'user', address: '/account', isTab: true },
];
export const lasting: readonly Place[] = [
  { title: 'Language and country', iconName: 'globe', address: '/languages' },
  { title: 'Your data', iconName: 'lock', address: '/privacy' },
  { title: 'Licenses', iconName: 'file_text', address: '/licenses' },
];

export function menu({ origin }: Call, address: string): PageNode {
  const entry = ({ title, iconName }: Place) => node('item', { title, icon: { iconName } });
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
