/*
 * Checks how an answer is normalized: which root is kept, how equal keys are numbered, where map
 * settings end up and where deep pages end. Except for the timing test and the answers without a
 * page, inputs pass through `normalized`, which freezes them first. Inputs and expected results
 * share their builders, so the cases spell out only what changes.
 */
import { expect, test } from 'vitest';
import { normalizeAnswer } from './normalizeAnswer';

/**
 * Freezes in place and at every level, because `Object.freeze` covers only one. Modules are
 * strict, so writing to a frozen object throws.
 */
function freeze<T>(value: T): T {
  if (typeof value === 'object' && value !== null) Object.values(Object.freeze(value)).forEach(freeze);
  return value;
}

/** The root of the normalized answer, which was frozen before. */
function normalized(root: object): unknown {
  const { render } = normalizeAnswer(freeze({ render: [root, { type: 'second' }] }));
  expect(render).toHaveLength(1);
  return (render as unknown[])[0];
}

const column = (...children: object[]) => ({ type: 'column', parameters: { children } });

test.each([
  ['breadth first', ['item', 'item', 'item'], ['item', 'item.1', 'item.2']],
  ['by their last number', ['row3', 'row3', 'row3'], ['row3', 'row4', 'row5']],
  ['where the number stands first', ['a1b1', 'a1b1'], ['a1b1', 'a2b1']],
  ['past keys that others have', ['x', 'x.1', 'x', 'x.1', 'x'], ['x', 'x.1', 'x.2', 'x.3', 'x.4']],
  [
    'with very long numbers',
    ['12345678901234567890', '12345678901234567890'],
    ['12345678901234567890', '12345678901234567890.1'],
  ],
])('equal keys are numbered %s', (_how, keys, unique) => {
  // The column itself has no key, so it uses up none. In the fourth row, the second "x" finds "x"
  // and "x.1" taken and gets "x.2".
  const root = normalized(column(...keys.map((key) => ({ type: 'text', key }))));
  expect(root).toEqual(column(...unique.map((key) => ({ type: 'text', key }))));
});

test('nodes are found wherever a page holds them, actions are left alone', () => {
  const node = (key: unknown, parameters = {}) => ({ type: 'card', key, parameters });
  const action = { type: 'post', key: 'a', parameters: { key: 'a' } };
  const page = (first: unknown, second: unknown, third: unknown, fourth: unknown) => ({
    type: 'page',
    body: [node(second, { onTap: action, child: node(fourth) })],
    appBar: { type: 'appBar', uniqueKey: first, parameters: { title: null, tags: ['a', 'a'] } },
    drawer: node(third, { data: { key: 'a' } }),
  });
  // Single nodes come before lists: the app bar keeps "a", the drawer gets "a.1" and the body
  // "a.2". The 7 is free, but becomes text.
  expect(normalized(page('a', 'a', 'a', 7))).toEqual(page('a', 'a.2', 'a.1', '7'));
  const split = (first: unknown, second: unknown) => ({
    type: 'page',
    parameters: { appBar: node(second) },
    body: [node(first)],
  });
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
])('a map finds the settings of its provider in one place: %j', (parameters, gathered) => {
  // A null setting is dropped, and a setting outside the config wins over the one inside, so
  // "zoom" replaces the empty list.
  expect(normalized({ type: 'maps', parameters })).toEqual({ type: 'maps', parameters: gathered });
});

test('a long list of equal keys takes no more than its share of time', () => {
  // The second half asks for "item.1" to "item.10000", and the first half has already taken all of
  // these but the last.
  const many = Array.from({ length: 20_000 }, (_, i) => ({
    type: 'text',
    key: i < 10_000 ? 'item' : `item.${i - 9_999}`,
  }));
  // Not what a clock says: others may use the machine, too.
  const start = process.cpuUsage();
  normalizeAnswer({ render: [column(...many)] });
  expect(process.cpuUsage(start).user).toBeLessThan(2_000_000);
});

test('a page that lies deeper than browsers can draw ends there', () => {
  const nested = (levels: number, end: object) => {
    let root = end;
    for (let level = 0; level < levels; level++) root = column(root);
    return root;
  };
  // The root has depth 0 and depth 250 is the last one kept, which makes 251 columns above the end
  // node.
  expect(normalized(nested(300, { type: 'text' }))).toEqual(nested(251, { type: 'tooDeep' }));
});

test.each([[{}], [{ render: [] }], [{ render: null, lifeTime: 3 }]])(
  'an answer without a page stays as it is: %j',
  (answer) => {
    expect(normalizeAnswer(answer)).toEqual(answer);
  },
);
