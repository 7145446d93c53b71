import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { Call } from './call';
import { changeCart } from './cartPage';
import { dayLine, deliveryDays } from './deliveryDays';
import { changeGifts } from './gifts';
import { search } from './search';
import { shopPage } from './shop';

const call = (name: string, fields: Readonly<Record<string, string>> = {}): Call => ({
  origin: '',
  language: 'en-US',
  name,
  fields,
  device: 'phone',
  phone: 'phone',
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
  changeCart(call('change', { identifier: 'cola', quantity: '1' }));
  const addresses = new Set(['/home']);
  // The app has it itself.
  const isShops = (url: string) => /^\/(?!api\/|licenses$)/.test(url);
  const pictures = new Set<string>();
  for (const address of addresses) {
    const { pathname, searchParams } = new URL(address, 'http://shop');
    const page = shopPage(call(pathname.slice(1), Object.fromEntries(searchParams)));
    expect(page, address).toBeDefined();
    for (const url of valuesOf('url', page)) if (isShops(url)) addresses.add(url);
    for (const path of valuesOf('path', page)) if (path.startsWith('/api/pictures/')) pictures.add(path);
  }
  expect(addresses.size).toBeGreaterThan(30);
  const missing = [...pictures].filter((path) => !existsSync(new URL(path.replace('/api/', './'), import.meta.url)));
  expect(missing).toEqual([]);
});

test('a change of the cart reaches what the pages show of it', () => {
  const shown = ['home', 'product', 'cart', 'checkout'].flatMap((name) =>
    valuesOf('nodeId', shopPage(call(name, { id: 'cola' }))),
  );
  const changed = valuesOf('targetNodeId', changeCart(call('change', { identifier: 'cola', quantity: '1' })));
  expect(changed).toHaveLength(7);
  expect(shown).toEqual(expect.arrayContaining(changed));
});

test.each([
  ['COLA', 'One product'],
  ['whole  milk', 'One product'],
  ['ola', 'Nothing found'],
])('a search for "%s" looks at how words begin: %s', (searchString, said) => {
  expect(JSON.stringify(search(call('', { searchString })))).toContain(said);
});

/** Presses the button of the checkout. */
const placeOrder = (fields: Readonly<Record<string, string>>) => {
  const [after = ''] = valuesOf('after', shopPage(call('checkout')));
  return changeCart(call('order', { after, ...fields }))?.action ?? {};
};

const order = {
  name: 'Ana',
  street: '1 Mill Lane',
  phone: '555 0100',
  time: 'As soon as possible',
  payment: 'card',
  total: '2239',
};

test.each<[why: string, said: string, fields: Readonly<Record<string, string>>]>([
  ['too little in the cart', 'We deliver from $10.00.', order],
  ['a total that the screen did not say', 'Your cart has changed', { ...order, total: '1' }],
  ['no address', 'look at your address', { ...order, street: ' ' }],
  ['a street without a number', 'look at your address', { ...order, street: 'Mill Lane' }],
  ['a day that is over', 'Choose a time', { ...order, date: '2026-01-01T00:00:00.000Z' }],
  ['a time that nobody offers', 'Choose a time', { ...order, time: 'Yesterday' }],
  ['a way to pay that nobody offers', 'a way to pay', { ...order, payment: 'toString' }],
])('there is no order with %s', (_, said, fields) => {
  changeCart(call('empty'));
  changeCart(call('change', { identifier: 'cola', quantity: said.startsWith('We deliver') ? '1' : '3' }));
  changeCart(call('change', { identifier: 'cola', quantity: '1.5' }));
  changeCart(call('change', { identifier: 'milk', quantity: said.startsWith('We deliver') ? '0' : '7' }));
  expect(placeOrder(fields)).toMatchObject({
    overlayMessage: { message: expect.stringContaining(said) },
  });
  expect(JSON.stringify(shopPage(call('cart')))).not.toContain('Your cart is empty');
});

test('an order holds what the checkout said, and empties the cart', () => {
  changeCart(call('empty'));
  changeCart(call('change', { identifier: 'cola', quantity: '3' }));
  // Four and more cost 99 cents instead of 119.
  changeCart(call('change', { identifier: 'milk', quantity: '7' }));
  const total = String(3 * 449 + 7 * 99 + 199);
  expect(JSON.stringify(shopPage(call('checkout')))).toContain(`"total":"${total}"`);
  const [after = ''] = valuesOf('after', shopPage(call('checkout')));
  const { goTo } = placeOrder({ ...order, total });
  // The shopper has pressed again, because the answer was lost. Later there is something new in the cart.
  expect(changeCart(call('order', { ...order, total, after }))?.action).toMatchObject({ goTo });
  changeCart(call('change', { identifier: 'cola', quantity: '9' }));
  expect(changeCart(call('order', { ...order, total: String(9 * 449 + 199), after }))?.action?.goTo).toBeUndefined();
  changeCart(call('empty'));
  const number = String(goTo).replace('/thanks?number=', '');
  const thanks = JSON.stringify(shopPage(call('thanks', { number })));
  expect(['7 × Whole milk', '$6.93', '1 Mill Lane', '$22.39'].filter((words) => !thanks.includes(words))).toEqual([]);
  expect(JSON.stringify(shopPage({ ...call('thanks', { number }), device: 'another' }))).not.toContain('1 Mill Lane');
  expect(JSON.stringify(shopPage(call('cart')))).toContain('Your cart is empty');
  expect(JSON.stringify(shopPage(call('product', { id: 'cola' })))).toContain('Add to cart');
});

test('the day that the shopper chooses stays at the checkout and goes into the order, but not into the next one', () => {
  const day = deliveryDays()[5] ?? '';
  const line = dayLine(day, 'en-US');
  const answer = changeCart(call('delivery', { date: `${day}T00:00:00.000Z` }));
  changeCart(call('change', { identifier: 'cola', quantity: '3' }));
  const before = JSON.stringify(shopPage(call('checkout')));
  const { goTo } = placeOrder({ ...order, total: String(3 * 449 + 199) });
  const thanks = JSON.stringify(shopPage(call('thanks', { number: String(goTo).replace('/thanks?number=', '') })));
  const after = JSON.stringify(shopPage(call('checkout')));
  expect([JSON.stringify(answer), before, thanks, after].map((text) => text.includes(line))).toEqual([
    ...[true, true, true, false],
  ]);
  // The shopper's calendar has it, too.
  expect(thanks).toContain(`"start":"${day}"`);
});

test('gifts go out with the order, as many as the points are enough for', () => {
  const gift = (identifier: string, quantity: string) =>
    changeGifts(call('', { agregated: JSON.stringify([{ identifier, quantity }]) })).responseCode ?? 200;
  changeCart(call('empty'));
  changeCart(call('change', { identifier: 'cola', quantity: '3' }));
  expect([gift('gift-towel', '2'), gift('gift-mug', '1'), gift('gift-cap', '-3'), gift('cola', '1')]).toEqual([
    200, 409, 409, 409,
  ]);
  const total = String(3 * 449 + 199);
  const { goTo } = placeOrder({ ...order, total });
  const number = String(goTo).replace('/thanks?number=', '');
  expect(JSON.stringify(shopPage(call('thanks', { number })))).toContain('2 × Beach towel');
});

test('what is filled in at the checkout is there again, and all pages say where the order goes', () => {
  changeCart(call('delivery', { street: 'Mill Lane 7', note: 'Ring twice 😀', time: 'Today, 18:00 – 18:30' }));
  changeCart(call('change', { identifier: 'cola', quantity: '1' }));
  const checkout = JSON.stringify(shopPage(call('checkout')));
  const kept = ['Mill Lane 7', 'Ring twice 😀', '"groupValue":"Today, 18:00 – 18:30"'];
  expect(kept.filter((words) => !checkout.includes(words))).toEqual([]);
  const others = ['home', 'cart'].map((name) => JSON.stringify(shopPage(call(name))));
  expect(others.map((page) => page.includes('"Mill Lane 7"'))).toEqual([true, true]);
});
