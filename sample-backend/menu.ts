import { node, type PageNode } from './nodes';
import type { ShopRequest, ShopResponse } from './shopRequest';

interface MenuEntry {
  readonly title: string;
  readonly iconName: string;
  readonly path: string;
  readonly isTab?: boolean;
}

/** The entries of the menu. Entries with `isTab` are also in the tab bar at the bottom. */
export const menuEntries: readonly MenuEntry[] = [
  { title: 'Home', iconName: 'home', path: '/home', isTab: true },
  { title: 'Categories', iconName: 'grid', path: '/categories', isTab: true },
  { title: 'All products', iconName: 'shopping_bag', path: '/products' },
  { title: 'Gifts for your points', iconName: 'gift', path: '/gifts' },
  { title: 'Your orders', iconName: 'package', path: '/orders', isTab: true },
  { title: 'Account', iconName: 'user', path: '/account', isTab: true },
];
export const footerEntries: readonly MenuEntry[] = [
  { title: 'Language and country', iconName: 'globe', path: '/languages' },
  { title: 'Your data', iconName: 'lock', path: '/privacy' },
  { title: 'Licenses', iconName: 'file_text', path: '/licenses' },
];

export function sideMenu({ baseUrl }: ShopRequest, currentPath: string): PageNode {
  const entry = ({ title, iconName }: MenuEntry) => node('item', { title, icon: { iconName } });
  return node(
    'sideNav',
    {
      semanticLabel: 'Menu',
      selectedIndex: menuEntries.findIndex((menuEntry) => menuEntry.path === currentPath),
      body: menuEntries.map(entry),
      footer: footerEntries.map(entry),
      onChanged: { type: 'get', url: `${baseUrl}/api/menu` },
    },
    'menu',
  );
}

/**
 * GET /api/menu: opens the page of the tapped menu entry. The request contains the index of this entry in the menu. The
 * footer entries come after the others.
 */
export function openMenuEntry({ fields }: ShopRequest): ShopResponse | undefined {
  const entry = [...menuEntries, ...footerEntries][Number(fields.index)];
  return entry && { action: { goTo: entry.path } };
}
