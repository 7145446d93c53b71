/*
 * Checks which React keys survive when `StableNodeKeys` gets a second version of a list, and that
 * comparing long lists stays cheap. The helpers build nodes that differ in just one respect, such
 * as form id, key, product or total, so that a case shows what a node is recognised by. The table
 * cases run both versions through one instance, because the previous nodes and keys are held
 * there.
 */
import { expect, test, vi } from 'vitest';
import { NodeDefinition } from './node';
import { StableNodeKeys } from './stableNodeKeys';

const node = (type: string, more: object = {}) => NodeDefinition.read({ type, ...more });
/**
 * The key is separate from the form id, so that a case can change a field's key between versions
 * while the form id still identifies it.
 */
const field = (formId: string, key?: string) => node('inputText', { key, parameters: { formId } });
/** A row of a cart. Its controls have no keys, so only the parameters of their actions identify the product. */
const row = (product: string, count = 1, more: object = {}) =>
  node('column', {
    parameters: {
      children: [
        {
          type: 'checkbox',
          parameters: { text: 'Wrap it', onChanged: { type: 'post', url: '/wrap', parameters: { product } } },
        },
        { type: 'text', parameters: { text: `${count} pieces` } },
        {
          type: 'button',
          parameters: { onTap: { type: 'post', url: '/cart', parameters: { count: String(count), product } } },
        },
      ],
    },
    ...more,
  });
/**
 * The total also appears in the parameter named "key", so the orders for 27 and 31 have no
 * parameter value in common. Only the type and the URL stay the same.
 */
const order = (total: string, key?: string) =>
  node('button', {
    key,
    parameters: { onTap: { type: 'post', url: '/order', parameters: { total, key: `order ${total}` } } },
  });
const option = (value: string) => node('optionSelect', { parameters: { formId: 'pay', value } });

// The last list holds, for each node of the new version, the index of the previous node whose key
// it has. This is about keys, not only about recognised nodes: the icon that replaces a text gets
// index 0, because no text is left in the list and its key "0" can be reused. The column whose id
// changes from "p2" to "p9" gets undefined instead, because columns still occur and so the old key
// isn't free for reuse.
test.each<[what: string, before: NodeDefinition[], after: NodeDefinition[], previousIndexes: (number | undefined)[]]>([
  ['fields below a new one', [field('a'), field('b')], [field('c'), field('a'), field('b')], [undefined, 0, 1]],
  [
    'fields whose keys change with each response',
    [field('a', '1'), field('b', '2')],
    [field('b', '3'), field('a', '4')],
    [1, 0],
  ],
  [
    'options of one choice that were sorted',
    [option('card'), option('cash')],
    [option('cash'), option('card')],
    [1, 0],
  ],
  ['nodes with keys', [node('a', { key: '1' }), node('a', { key: '2' })], [node('a', { key: '2' })], [1]],
  [
    'several fields with the same name',
    [field('a'), field('a')],
    [field('a'), field('b'), field('a')],
    [0, undefined, 1],
  ],
  [
    'toggles without any name',
    [node('toggle'), node('toggle')],
    [node('text'), node('toggle'), node('toggle')],
    [undefined, 0, 1],
  ],
  ['rows below a removed one', [row('rice'), row('beans', 2)], [row('beans', 1)], [1]],
  [
    'rows that were sorted, with other amounts',
    [row('a', 1), row('b', 2), row('c', 3)],
    [row('c', 2), row('a', 3), row('b', 1)],
    [2, 0, 1],
  ],
  [
    'rows whose keys are numbered',
    [row('a', 1, { key: 'row_0' }), row('b', 1, { key: 'row_1' }), row('c', 1, { key: 'row_2' })],
    [row('b', 1, { key: 'row_0' }), row('c', 1, { key: 'row_1' })],
    [1, 2],
  ],
  [
    'rows after one was removed, with two rows of the same product',
    [row('a'), row('b'), row('b'), node('column'), row('c'), row('d')],
    [row('b'), row('b'), node('column'), row('c'), row('d')],
    [1, 2, 3, 4, 5],
  ],
  [
    'rows that send the numbers of products and positions',
    ['1', '2', '3', '4'].map((product, place) => row(product, place)),
    ['7', '8', '2', '9'].map((product, place) => row(product, place)),
    [undefined, undefined, 1, undefined],
  ],
  [
    'rows whose ids are numbers',
    [1, 2, 3].map((nodeId) => node('column', { parameters: { nodeId } })),
    [2, 3].map((nodeId) => node('column', { parameters: { nodeId } })),
    [1, 2],
  ],
  [
    'a row with another id as new',
    [node('column', { parameters: { nodeId: 'p2' } })],
    [node('column', { parameters: { nodeId: 'p9' } })],
    [undefined],
  ],
  [
    'rows of another page as new',
    [row('a'), row('b'), row('c')],
    [row('d'), row('e'), row('f')],
    [undefined, undefined, undefined],
  ],
  [
    'rows of another page with numbers for products as new',
    [row('17'), row('4'), row('25')],
    [row('31'), row('8')],
    [undefined, undefined],
  ],
  ['a button with another total', [order('27')], [order('31')], [0]],
  ['a button with another total beside a new one', [order('27')], [order('31'), order('31')], [0, undefined]],
  [
    'a button with another total in its key',
    [node('button', { key: 'back' }), order('27', '27')],
    [node('button', { key: 'back' }), order('31', '31')],
    [0, 1],
  ],
  [
    'a new type in the position of a removed one',
    [node('text'), node('toggle')],
    [node('icon'), node('toggle')],
    [0, 1],
  ],
])('StableNodeKeys recognises %s', (_, before, after, previousIndexes) => {
  const stableKeys = new StableNodeKeys();
  // The instance is empty before this call, so there is no key to keep or reuse, and the nodes are
  // numbered from "0".
  const first = stableKeys.assignStableKeys(before);
  const next = stableKeys.assignStableKeys(after);
  // Translates keys back into positions in the first list. For the field added above two others,
  // the keys "2", "0", "1" become undefined, 0, 1.
  expect(next.map((key) => (first.includes(key) ? first.indexOf(key) : undefined))).toEqual(previousIndexes);
  // React needs distinct keys among siblings, so one previous node may pass its key to a single
  // new node. When one order becomes two with the same total, the first keeps "0" and the second
  // gets "1".
  expect(new Set(next).size).toBe(after.length);
  // Drawing the same list again keeps all keys.
  expect(stableKeys.assignStableKeys(after)).toEqual(next);
});

test('the time to compare two lists doesn’t grow with the square of their length', () => {
  // Puts the index into the parameter name, so 300 rows bring 300 different names, each used by a
  // single row. The amount differs between the two versions, so no row sends the same value as
  // before.
  const rows = (amount: string) =>
    Array.from({ length: 300 }, (_, index) =>
      node('column', {
        parameters: { onTap: { type: 'post', url: '/cart', parameters: { [`product ${index}`]: amount } } },
      }),
    );
  const stableKeys = new StableNodeKeys();
  // Runs before the spy is installed, so that the lookups for the first list don't count towards
  // the comparison.
  stableKeys.assignStableKeys(rows('1'));
  const lookups = vi.spyOn(Map.prototype, 'get');
  stableKeys.assignStableKeys(rows('2'));
  lookups.mockRestore();
  // The limit is 30,000 lookups, or 100 per row. Looking up each of the 300 names in each of the
  // 300 rows would already take 90,000.
  expect(lookups.mock.calls.length).toBeLessThan(300 * 100);
});
