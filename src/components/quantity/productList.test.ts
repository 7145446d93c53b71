import { expect, test } from 'vitest';
import type { JsonMap } from '../../records/kinds';
import { Product } from './product';
import { type ListState, ProductList } from './productList';

/** Sends the list, or gives a product another amount. */
type Step =
  'send' | 'undo' | readonly [identifier: string, quantity: number] | { readonly [identifier: string]: JsonMap };

test.each<[what: string, data: JsonMap, steps: readonly Step[], states: readonly ListState[]]>([
  ['an empty list', {}, [], ['disabled']],
  ['a list that comes with amounts', { productsQuantity: { a: 2 } }, ['send'], ['enabled', 'pressed']],
  ['products that come with amounts', {}, [{ a: { quantity: 2 } }, 'send'], ['disabled', 'enabled', 'pressed']],
  [
    'a first choice, sent, changed and taken back',
    {},
    [{ a: {} }, ['a', 1], 'send', ['a', 3], ['a', 1], ['a', 0], 'send'],
    ['disabled', 'disabled', 'enabled', 'pressed', 'update', 'pressed', 'update', 'disabled'],
  ],
  [
    'a suggestion after the list was sent',
    { productsQuantity: { a: 2 } },
    ['send', { b: { quantity: 1, suggested: true } }, 'send', ['b', 2]],
    ['enabled', 'pressed', 'enabled', 'pressed', 'update'],
  ],
  [
    'a combination that needs five',
    { combinations: [{ minQuantity: 5, products: [{ id: 'a' }, { id: 'b' }] }], productsQuantity: { a: 2, b: 2 } },
    [['a', 3]],
    ['disabled', 'enabled'],
  ],
  [
    'a list that did not arrive',
    { productsQuantity: { a: 2 } },
    ['send', 'undo', 'send', ['a', 3], 'send', ['a', 4], 'undo'],
    ['enabled', 'pressed', 'enabled', 'pressed', 'update', 'pressed', 'update', 'update'],
  ],
])('%s', (_, data, steps, states) => {
  const list = new ProductList(data);
  let undo = () => {};
  const seen = [list.state()];
  for (const step of steps) {
    if (step === 'send') undo = list.send().undo;
    else if (step === 'undo') undo();
    else if (Array.isArray(step)) list.register(step[0], new Product()).set(step[1]);
    else for (const [identifier, values] of Object.entries(step)) list.register(identifier, new Product(values));
    seen.push(list.state());
  }
  expect(seen).toEqual(states);
});

test('what is sent names the products in the order in which they came', () => {
  const list = new ProductList({ identifier: 'weekly', type: 'combo' });
  for (const [identifier, quantity] of [
    ['30', 2],
    ['7', 0],
    ['a', 12],
  ] as const) {
    list.register(identifier, new Product({ quantity }));
  }
  expect(list.send().values).toEqual({
    identifier: 'weekly',
    type: 'combo',
    itemIdentifiers: '30,7,a',
    30: '2',
    7: '0',
    a: '12',
  });
});

test('texts see the points that are spent', () => {
  const list = new ProductList({ enablePoints: true, maxPoints: 50, points: 8, name: 'Bonus' });
  expect(list.current()).toMatchObject({ points: 8, name: 'Bonus' });
  const cola = list.register('cola', new Product({ points: 3, quantity: 2 }));
  expect(list.current()).toMatchObject({ points: 6 });
  cola.set(5);
  expect(list.current()).toMatchObject({ points: 15, maxPoints: 50 });
});
