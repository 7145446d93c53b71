/*
 * Drives a real `ProductList` through picker changes, sends and responses, and checks its button
 * state, request values and points. A table of step sequences covers the button state, and
 * separate tests cover overlapping requests, product order and points. Both the table and the
 * later tests use `addPicker` to put products into the list. Each test builds its own list, so no
 * amounts carry over.
 */
import { expect, test } from 'vitest';
import type { ChangeCallbacks } from '../../engine/actions/actionEvent';
import { Timeline } from '../../engine/state/timeline';
import type { JsonMap } from '../../records/codecs';
import { Amount } from './amount';
import { Product } from './product';
import { type ListState, ProductList } from './productList';

/** Adds a picker to the list, and returns the amount that it shows. */
function addPicker(list: ProductList, identifier: string, values: JsonMap = {}): Amount {
  const amount = Number(values.quantity ?? 0);
  const own = new Amount(new Timeline(), { amount, amountInCart: amount });
  // If the identifier is already listed, the entry can hold an earlier picker's amount instead of
  // `own`. Steps must change the entry's amount, because the list's totals follow that one.
  return list.addOrUpdateFromFirstPicker(identifier, new Product(values), own).amount;
}

/**
 * Sends the list, answers the request, changes the amount of a product, or adds pickers for products with these values.
 */
type Step =
  | 'send'
  | 'arrive'
  | 'refuse'
  | readonly [identifier: string, quantity: number]
  | { readonly [identifier: string]: JsonMap };

// `states` has one entry more than `steps`, for the state before the first step. In the group
// case, 2 + 2 = 4 is below the minimum of 5, and raising `a` to 3 reaches it. In the last case,
// the first refusal leaves no sent request, so the state is "enabled". The second leaves the
// accepted request, so it stays "update".
test.each<[what: string, data: JsonMap, steps: readonly Step[], states: readonly ListState[]]>([
  ['an empty list can not be sent', {}, [], ['disabled']],
  [
    'a list can be sent if the document gives it amounts',
    { productsQuantity: { a: 2 } },
    ['send'],
    ['enabled', 'pressed'],
  ],
  [
    'a list can be sent if its products have amounts',
    {},
    [{ a: { quantity: 2 } }, 'send'],
    ['disabled', 'enabled', 'pressed'],
  ],
  [
    'a list can be sent again after a change, but not after the change was undone',
    {},
    [{ a: {} }, ['a', 1], 'send', ['a', 3], ['a', 1], ['a', 0], 'send'],
    ['disabled', 'disabled', 'enabled', 'pressed', 'update', 'pressed', 'update', 'disabled'],
  ],
  [
    'a suggested amount after sending counts as a new list',
    { productsQuantity: { a: 2 } },
    ['send', { b: { quantity: 1, suggested: true } }, 'send', ['b', 2]],
    ['enabled', 'pressed', 'enabled', 'pressed', 'update'],
  ],
  [
    'a list can not be sent before a group has its minimum',
    { combinations: [{ minQuantity: 5, products: [{ id: 'a' }, { id: 'b' }] }], productsQuantity: { a: 2, b: 2 } },
    [['a', 3]],
    ['disabled', 'enabled'],
  ],
  [
    'a list can be sent again after the request has failed',
    { productsQuantity: { a: 2 } },
    ['send', 'refuse', 'send', 'arrive', ['a', 3], 'send', ['a', 4], 'refuse'],
    ['enabled', 'pressed', 'enabled', 'pressed', 'pressed', 'update', 'pressed', 'update', 'update'],
  ],
])('%s', (_, data, steps, states) => {
  const list = new ProductList(data);
  // Holds the callbacks of the latest "send" only, so "arrive" and "refuse" always answer that
  // request.
  let callbacks: ChangeCallbacks = {};
  const seen = [list.state()];
  for (const step of steps) {
    if (step === 'send') callbacks = list.markAsSent();
    else if (step === 'arrive') callbacks.onAccepted?.();
    else if (step === 'refuse') callbacks.onRefused?.();
    else if (Array.isArray(step)) addPicker(list, step[0]).set(step[1]);
    else for (const [identifier, values] of Object.entries(step)) addPicker(list, identifier, values);
    seen.push(list.state());
  }
  expect(seen).toEqual(states);
});

test('the failure of a request does not matter if a later one with all amounts was accepted', () => {
  const list = new ProductList({ productsQuantity: { a: 1, b: 1 } });
  list.findAmount('a')?.set(2);
  const first = list.markAsSent();
  list.findAmount('b')?.set(3);
  const second = list.markAsSent();
  // The second request is newer and contains both products, so this refusal must not mark `a` as
  // changed again.
  first.onRefused?.();
  second.onAccepted?.();
  expect(list.state()).toBe('pressed');
  // The last request sent 2 for `a`, so going back to the initial 1 counts as a change.
  list.findAmount('a')?.set(1);
  expect(list.state()).toBe('update');
});

test('sends the products in the order in which they were added', () => {
  const list = new ProductList({ identifier: 'weekly', type: 'combo' });
  // Pairs keep this order, whereas an object would list the integer-like keys first and ascending:
  // 7, 30, a.
  for (const [identifier, quantity] of [
    ['30', 2],
    ['7', 0],
    ['a', 12],
  ] as const) {
    addPicker(list, identifier, { quantity });
  }
  // `toEqual` ignores the order of keys, so only `itemIdentifiers` proves the order.
  expect(list.createRequestValues()).toEqual({
    identifier: 'weekly',
    type: 'combo',
    itemIdentifiers: '30,7,a',
    30: '2',
    7: '0',
    a: '12',
  });
});

test('texts can show the points that are used', () => {
  const list = new ProductList({ enablePoints: true, maxPoints: 50, points: 8, name: 'Bonus' });
  // Without products, the document's own 8 points stay visible.
  expect(list.current()).toMatchObject({ points: 8, name: 'Bonus' });
  const cola = addPicker(list, 'cola', { points: 3, quantity: 2 });
  // The used points, 2 × 3 = 6, replace the 8 and aren't added to it.
  expect(list.current()).toMatchObject({ points: 6 });
  cola.set(5);
  expect(list.current()).toMatchObject({ points: 15, maxPoints: 50 });
});
