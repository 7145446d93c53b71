import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { Call } from './call';
import { changeCart } from './checkout';
import { shopPage } from './shop';

const call = (name: string, fields: Readonly<Record<string, string>> = {}): Call => ({
  origin: '',
  name,
  fields,
  device: 'phone',
  pages: undefined,
});

/** All values under a key, however deep. */
function valuesOf(key: string, document: unknown): string[] {
  if (typeof document !== 'object' || document === null) return [];
  return Object.entries(document).flatMap(([name, value]) =>
    name === key && typeof value === 'string' ? [value] : valuesOf(key, value),
  );
}

test('every page that a tap opens is there, and so is every picture', () => {
  changeCart(call('change', { id: 'cola', by: '1' }));
  const addresses = new Set(['/home']);
  const pictures = new Set<string>();
  for (const address of addresses) {
    const { pathname, searchParams } = new URL(address, 'http://shop');
    const page = shopPage(call(pathname.slice(1), Object.fromEntries(searchParams)));
    expect(page, address).toBeDefined();
    for (const url of valuesOf('url', page)) if (/^\/(?!api\/)/.test(url)) addresses.add(url);
    for (const path of valuesOf('path', page)) if (path.startsWith('/api/pictures/')) pictures.add(path);
  }
  expect(addresses.size).toBeGreaterThan(30);
  const missing = [...pictures].filter((path) => !existsSync(new URL(path.replace('/api/', './'), import.meta.url)));
  expect(missing).toEqual([]);
});

test('a change of the cart reaches what the pages show of it', () => {
  const shown = ['home', 'product', 'cart'].flatMap((name) => valuesOf('nodeId', shopPage(call(name, { id: 'cola' }))));
  const changed = valuesOf('targetNodeId', changeCart(call('change', { id: 'cola', by: '1' })));
  expect(changed).toHaveLength(3);
  expect(shown).toEqual(expect.arrayContaining(changed));
});

test('an order empties the cart', () => {
  changeCart(call('change', { id: 'cola', by: '1' }));
  expect(changeCart(call('order'))?.action).toMatchObject({ goTo: '/thanks' });
  expect(JSON.stringify(shopPage(call('cart')))).toContain('Your cart is empty');
  expect(JSON.stringify(shopPage(call('product', { id: 'cola' })))).toContain('Add to cart');
});
