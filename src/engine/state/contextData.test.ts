/*
 * Checks how long a shared state lives, whose values win when two pages use the same id, and when
 * listeners hear of a change. In the store tests a node takes two steps: `prepare` yields the
 * state for its context, then `enter` marks the node as shown and returns the function that ends
 * this use. `show` does both at once, and tests that need the steps apart call the store directly.
 * The last group works on a `ContextState` without a store.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { NodeContext } from '../nodes/node';
import { ContextDataStore, ContextState } from './contextData';

/**
 * Turns `{ count: 1 }` into `[{ path: 'count', value: 1 }]`, the list form in which a context
 * declares its values.
 */
function context(id: string, values: Record<string, unknown> = {}, keepState = false): NodeContext {
  const contextData = Object.entries(values).map(([path, value]) => ({ path, value }));
  return NodeContext.read({ id, contextData, keepState });
}

function show(store: ContextDataStore, node: NodeContext) {
  const state = store.prepare(node);
  return { state, leave: store.enter(node, state) };
}

// A state that is prepared but never entered is dropped by a timer. With fake timers a test can
// trigger that at once.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

describe('a state in the store', () => {
  test('starts with the values that documents may declare', () => {
    // `__proto__` has to be a computed key: written plainly, it would address the object's
    // prototype, and `Object.entries` would not list it.
    const { state } = show(
      new ContextDataStore(),
      context('form', {
        count: 0,
        ['__proto__']: 'just a name',
        label: 'a|:|b',
        key: 'key|:|header',
        color: 'qx-color-neutral-10',
        custom: 'qx-custom-label-primary',
        unknownToken: 'qx-color-nowhere',
        nothing: null,
      }),
    );
    // `key|:|header` is reduced to `header`, while `a|:|b` stays whole. The unknown colour token
    // and the null leave no entry at all.
    expect([...state.values()]).toEqual([
      ['count', 0],
      ['__proto__', 'just a name'],
      ['label', 'a|:|b'],
      ['key', 'header'],
      ['color', 'qx-color-neutral-10'],
      ['custom', 'qx-custom-label-primary'],
    ]);
  });

  test('is shared by its nodes and goes with the last of them', () => {
    const store = new ContextDataStore();
    const parent = context('cart', { count: 1 });
    const child = context('cart');
    const state = store.prepare(parent);
    expect(store.prepare(child)).toBe(state);
    // Children come on screen before their parents.
    const leaveChild = store.enter(child, state);
    const leaveParent = store.enter(parent, state);
    state.set('count', 2);

    leaveChild();
    // A repeated call must not count again. Otherwise two calls would use up both nodes, and the
    // state would vanish while the parent is still shown.
    leaveChild();
    expect(store.find('cart')?.get('count')).toBe(2);
    leaveParent();
    expect(store.find('cart')).toBeUndefined();
    expect(store.all()).toEqual([]);
  });

  test('outlives its nodes when it is global, and no local one may take its place', () => {
    const store = new ContextDataStore();
    show(store, context('user', { name: 'Ana' }, true)).leave();
    const again = show(store, context('user', { name: 'Eva' }, true));
    // The global state outlived its only node, so the newly declared `Eva` doesn't replace `Ana`.
    expect(again.state.get('name')).toBe('Ana');
    expect(() => store.prepare(context('user'))).toThrow('contextData with id user is global in whole lifecycle');
  });

  test('is forgotten when its node never comes on screen', () => {
    const store = new ContextDataStore();
    store.prepare(context('user', {}, true));
    expect(store.all()).toEqual([]);
    // Once the timers have run, the id is free again. A remaining global state would make the
    // local context throw.
    vi.runAllTimers();
    expect(() => store.prepare(context('user'))).not.toThrow();
  });

  test('comes back as it was when its node is hidden for a while', () => {
    const store = new ContextDataStore();
    const node = context('cart', { count: 1 });
    const { state, leave } = show(store, node);
    state.set('count', 5);
    leave();
    // Enters the same state without preparing it again, so the declared count of 1 doesn't
    // overwrite the 5.
    store.enter(node, state);
    expect(store.find('cart')).toBe(state);
    expect(state.get('count')).toBe(5);
  });
});

describe('a state that a second page takes over', () => {
  const first = context('list', { filter: 'beer', page: 1 });
  const second = context('list', { filter: 'wine' });

  test('returns to its former values when that page goes', () => {
    const store = new ContextDataStore();
    const { state } = show(store, first);
    state.set('filter', 'cider');
    const { leave } = show(store, second);
    expect(state.get('filter')).toBe('wine');
    leave();
    // The value to return to is the one set last, `cider`, not the declared `beer`.
    expect(state.get('filter')).toBe('cider');
  });

  test('stays with that page when the first one goes', () => {
    const store = new ContextDataStore();
    const old = show(store, first);
    const { state, leave } = show(store, second);
    old.leave();
    expect(store.find('list')).toBe(state);
    expect(state.get('filter')).toBe('wine');
    leave();
    expect(store.find('list')).toBeUndefined();
  });

  test('returns past a page in between that has gone before', () => {
    const store = new ContextDataStore();
    const { state } = show(store, first);
    const between = show(store, second);
    const last = show(store, context('list', { filter: 'rum' }));
    between.leave();
    expect(state.get('filter')).toBe('rum');
    // The page with `wine` has already gone, so its value must be skipped on the way back from
    // `rum` to `beer`.
    last.leave();
    expect(state.get('filter')).toBe('beer');
  });

  test('tells nobody when it brings no new values', () => {
    const store = new ContextDataStore();
    const { state } = show(store, first);
    const listener = vi.fn();
    state.subscribeAll(listener);
    show(store, context('list')).leave();
    show(store, context('list', { filter: 'beer' })).leave();
    expect(listener).not.toHaveBeenCalled();
  });
});

describe('a change', () => {
  test('is told to those who follow its path, and once to those who follow all', () => {
    const state = new ContextState(context('page', {}));
    const [a, b, all] = [vi.fn(), vi.fn(), vi.fn()];
    const endA = state.subscribe('a', a);
    state.subscribe('b', b);
    state.subscribeAll(all);

    // Two paths change in one batch, yet the listener for everything is called once.
    state.setAll([
      ['a', 1],
      ['c', 2],
    ]);
    // Setting an equal value is no change, so the counts stay at 1, 0 and 1.
    state.set('a', 1);
    expect([a, b, all].map((listener) => listener.mock.calls.length)).toEqual([1, 0, 1]);
    endA();
    state.set('a', 2);
    expect(a).toHaveBeenCalledOnce();
  });

  test('made by typing is told with the next one', () => {
    const state = new ContextState(context('page', {}));
    const summary = vi.fn(() => state.get('name'));
    state.subscribe('name', summary);
    state.write('name', 'Ana');
    expect(summary).not.toHaveBeenCalled();
    // This change to another path also delivers the pending `name`. The next one finds nothing
    // pending, which leaves a single call.
    state.set('step', 2);
    state.set('step', 3);
    expect(summary.mock.results).toEqual([{ type: 'return', value: 'Ana' }]);
  });
});
