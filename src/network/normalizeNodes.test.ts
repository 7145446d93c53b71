/*
 * Verifies that normalizing a response numbers equal keys, leaves actions alone, converts map
 * parameters, limits the depth and passes through a response without a page. `normalized` wraps a
 * root in a response and hands back what became of it, while the tests for time and for missing
 * pages call `normalizeNodes` directly. `column` nests nodes under `parameters.children`, which
 * serves for long lists as well as deep pages.
 */
import { expect, test } from 'vitest';
import { normalizeNodes } from './normalizeNodes';

function freeze<T>(value: T): T {
  // `typeof null` is "object" too, and `Object.values` throws on null, so null has to be ruled out
  // first.
  if (typeof value === 'object' && value !== null) Object.values(Object.freeze(value)).forEach(freeze);
  return value;
}

/** Returns the root of the normalized response. The original is frozen, so the test fails if it is changed. */
function normalized(root: object): unknown {
  const { render } = normalizeNodes(freeze({ render: [root, { type: 'second' }] }));
  expect(render).toHaveLength(1);
  return (render as unknown[])[0];
}

const column = (...children: object[]) => ({ type: 'column', parameters: { children } });

test.each([
  ['breadth-first', ['item', 'item', 'item'], ['item', 'item.1', 'item.2']],
  ['by their last number', ['row3', 'row3', 'row3'], ['row3', 'row4', 'row5']],
  ['at the first place where the last number occurs', ['a1b1', 'a1b1'], ['a1b1', 'a2b1']],
  ['and skip keys that other nodes have', ['x', 'x.1', 'x', 'x.1', 'x'], ['x', 'x.1', 'x.2', 'x.3', 'x.4']],
  [
    'with a new number after very long ones',
    ['12345678901234567890', '12345678901234567890'],
    ['12345678901234567890', '12345678901234567890.1'],
  ],
])('numbers equal keys %s', (_how, keys, unique) => {
  // The number in the last row is beyond the safe integers, where adding 1 is not exact, so ".1"
  // is appended instead.
  const root = normalized(column(...keys.map((key) => ({ type: 'text', key }))));
  expect(root).toEqual(column(...unique.map((key) => ({ type: 'text', key }))));
});

test('makes the keys of all nodes in a page unique, but not those of actions', () => {
  const node = (key: unknown, parameters = {}) => ({ type: 'card', key, parameters });
  // Both keys in the action must still be "a" afterwards, although three nodes compete for that
  // key.
  const action = { type: 'post', key: 'a', parameters: { key: 'a' } };
  const page = (first: unknown, second: unknown, third: unknown, fourth: unknown) => ({
    type: 'page',
    body: [node(second, { onTap: action, child: node(fourth) })],
    appBar: { type: 'appBar', uniqueKey: first, parameters: { title: null, tags: ['a', 'a'] } },
    drawer: node(third, { data: { key: 'a' } }),
  });
  expect(normalized(page('a', 'a', 'a', 7))).toEqual(page('a', 'a.2', 'a.1', '7'));
  const split = (first: unknown, second: unknown) => ({
    type: 'page',
    parameters: { appBar: node(second) },
    body: [node(first)],
  });
  // The properties of the page itself are collected before those in `parameters`, so the body
  // keeps "a" even though it is a list.
  expect(normalized(split('a', 'a'))).toEqual(split('a', 'a.1'));
});

test.each([
  [
    { urlTemplate: 'u', headers: null },
    { provider: 'generic', generalMapsProviderConfig: { urlTemplate: 'u' } },
  ],
  [
    { provider: 'own', gestures: ['zoom'], generalMapsProviderConfig: { urlTemplate: 'u', gestures: [] } },
    { provider: 'own', generalMapsProviderConfig: { urlTemplate: 'u', gestures: ['zoom'] } },
  ],
  [{ zoom: 3 }, { zoom: 3, provider: 'generic' }],
])('moves the provider settings of a map to one place: %j', (parameters, gathered) => {
  expect(normalized({ type: 'maps', parameters })).toEqual({ type: 'maps', parameters: gathered });
});

test('normalizes 20,000 equal keys in less than two seconds of CPU time', () => {
  const many = Array.from({ length: 20_000 }, (_, i) => ({
    type: 'text',
    key: i < 10_000 ? 'item' : `item.${i - 9_999}`,
  }));
  // CPU time doesn't depend on what else runs on the computer.
  const start = process.cpuUsage();
  normalizeNodes({ render: [column(...many)] });
  // `cpuUsage` counts in microseconds. If each search began at the wanted key and tried every
  // number in turn, this list would take about 150 million steps.
  expect(process.cpuUsage(start).user).toBeLessThan(2_000_000);
});

test('cuts off nodes below the maximum depth', () => {
  const nested = (levels: number, end: object) => {
    let root = end;
    for (let level = 0; level < levels; level++) root = column(root);
    return root;
  };
  // Of the 300 columns, those at depths 0 to 250 stay. The one at depth 251 is emptied, and
  // everything inside it goes, too.
  expect(normalized(nested(300, { type: 'text' }))).toEqual(nested(251, { type: 'tooDeep' }));
});

test.each([[{}], [{ render: [] }], [{ render: null, lifeTime: 3 }]])(
  'doesn’t change a response without a page: %j',
  (response) => {
    // With `render` absent, empty or null there is no root, so the response is returned before
    // anything is copied.
    expect(normalizeNodes(response)).toEqual(response);
  },
);
