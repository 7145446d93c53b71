/*
 * Exercises the page stores and the states they hand out, from a node's first render through
 * mounting, updates and unmounting. Most tests go through `mount`, which makes the store calls in
 * their required order and returns the state with its unmount function. Pages that should see each
 * other's states come from `createPageStoreWithSharedStates`, while a separate `new
 * ContextDataStore()` shares nothing. The last group drives a `ContextState` directly, because
 * notifications need no store.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { NodeContext } from '../nodes/node';
import { ContextDataStore } from './contextDataStore';
import { ContextState } from './contextState';
import { Edit } from './timeline';

/**
 * Start values are applied once per context object, not per id. So a second call with the same
 * arguments stands for a new document, and a test that means the same node must reuse the returned
 * object.
 */
function context(id: string, values: Record<string, unknown> = {}, keepState = false): NodeContext {
  const contextData = Object.entries(values).map(([path, value]) => ({ path, value }));
  return NodeContext.read({ id, contextData, keepState });
}

/** Mounts a node on a page. */
function mount(page: ContextDataStore, node: NodeContext) {
  // This must come before `keepStateWhileMounted`, which turns the prepared state into a mounted
  // one. The function that `applyStartValuesOncePerMount` returns is dropped, so the context still
  // counts as applied after `unmount`.
  const state = page.takeOverOrCreateStateForNode(node);
  const unmount = page.keepStateWhileMounted(state);
  state.applyStartValuesOncePerMount(node);
  return { state, unmount };
}

// Creating a state starts a 10-second timer. With fake timers it fires only when a test runs it.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

describe('a state in the store', () => {
  test('gets the start values of a document, except empty ones and unknown tokens', () => {
    const { state } = mount(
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
    // Only null and undefined are dropped, so `count` keeps its 0. "a|:|b" stays whole because its
    // first part isn't "key", whereas "key|:|header" is cut to "header".
    expect([...state.values()]).toEqual([
      ['count', 0],
      ['__proto__', 'just a name'],
      ['label', 'a|:|b'],
      ['key', 'header'],
      ['color', 'qx-color-neutral-10'],
      ['custom', 'qx-custom-label-primary'],
    ]);
  });

  test('is shared by the nodes of a page, and removed with the last of them', () => {
    const page = new ContextDataStore();
    const parent = mount(page, context('cart', { count: 1 }));
    parent.state.set('count', 2);
    const child = mount(page, context('cart', { count: 1, note: '' }));
    // The second context repeats the declared `count` of 1, so the edit to 2 stays. `note` is a
    // new entry and is added even though it is an empty string.
    expect([...parent.state.values()]).toEqual([
      ['count', 2],
      ['note', ''],
    ]);
    // Both nodes count towards one usage. It drops from 2 to 1 here, and the state goes only when
    // it reaches 0.
    parent.unmount();
    expect(page.findOrCreateDeclaredState('cart')).toBe(child.state);
    child.unmount();
    expect(page.listStatesCreatingMissing()).toEqual([]);
  });

  test('takes only new values from an updated node, but all values from a node that replaces the last one', () => {
    const page = new ContextDataStore();
    const { state, unmount } = mount(page, context('row', { count: 1, loading: false }));
    state.set('count', 3);
    state.set('loading', true);
    const update = context('row', { count: 5, loading: false });
    state.applyStartValuesOncePerMount(update);
    // `count` was declared as 1 and is now 5, which replaces the edited 3. `loading` is declared
    // as false again, so the edited true stays.
    expect([state.get('count'), state.get('loading')]).toEqual([5, true]);

    const other = context('row', { loading: false });
    // Asking for the state before the old node is unmounted reserves it. `unmount` then forgets
    // the declared values, so the repeated `loading: false` counts as new and replaces true.
    // `count` stays 5 because the new node doesn't declare it.
    expect(page.takeOverOrCreateStateForNode(other)).toBe(state);
    unmount();
    page.keepStateWhileMounted(state);
    state.applyStartValuesOncePerMount(other);
    expect([state.get('count'), state.get('loading')]).toEqual([5, false]);
  });

  test('stays without nodes when it is global, and can’t be replaced by a local one', () => {
    const page = new ContextDataStore();
    // The last usage of a global state is kept at a node count of 0, which is how the second page
    // still finds "Ana". "Eva" is ignored because only the first context's values apply.
    mount(page, context('user', { name: 'Ana' }, true)).unmount();
    const again = mount(page.createPageStoreWithSharedStates(), context('user', { name: 'Eva' }, true));
    expect(again.state.get('name')).toBe('Ana');
    again.unmount();
    expect(() => page.takeOverOrCreateStateForNode(context('user'))).toThrow(
      'contextData with id user is global in whole lifecycle',
    );
  });

  test('gets new values once when the current page replaces a stored one', () => {
    const page = new ContextDataStore();
    const { state } = mount(page, context('cart', { label: 'Cart' }, true));
    // The permission is used up by the first node that applies its values: "$4.49" replaces
    // "Cart", and "$8.98" on the next page is ignored.
    page.letNextPageResetStates();
    mount(page, context('cart', { label: '$4.49' }, true));
    mount(page.createPageStoreWithSharedStates(), context('cart', { label: '$8.98' }, true));
    expect(state.get('label')).toBe('$4.49');
  });

  test('is removed when its node is never mounted', () => {
    const page = new ContextDataStore();
    page.takeOverOrCreateStateForNode(context('user', {}, true));
    // The listing goes through mounted usages, so a state that is only prepared isn't in it. It
    // would still be found by id, and as a global state would make the local request below throw,
    // until the timer removes it.
    expect(page.listStatesCreatingMissing()).toEqual([]);
    vi.runAllTimers();
    expect(() => page.takeOverOrCreateStateForNode(context('user'))).not.toThrow();
  });

  test('keeps its values while its node is hidden', () => {
    const page = new ContextDataStore();
    const node = context('cart', { count: 1 });
    const { state, unmount } = mount(page, node);
    state.set('count', 5);
    // No other node has reserved the state, so its declared values are kept. Applying the same
    // `node` object again does nothing, and the 5 survives.
    unmount();
    page.keepStateWhileMounted(state);
    state.applyStartValuesOncePerMount(node);
    expect(page.findOrCreateDeclaredState('cart')).toBe(state);
    expect(state.get('count')).toBe(5);
  });
});

describe('a page above another one', () => {
  const filter = (value: string) => context('list', { filter: value });

  test('has a state of its own when it declares values, whichever page closes first', () => {
    const first = new ContextDataStore();
    const second = first.createPageStoreWithSharedStates();
    const below = mount(first, context('list', { filter: 'beer', page: 1 }));
    below.state.set('page', 2);
    // Without declared values, this state still reads the entries of the page below. `above` then
    // gets the same state object, and declaring "wine" gives it a copy of those entries: `page` is
    // copied as 2, and "beer" stays below.
    const title = mount(second, context('list'));
    const above = mount(second, filter('wine'));
    expect([title.state.get('filter'), above.state.get('page'), below.state.get('filter')]).toEqual([
      'wine',
      2,
      'beer',
    ]);
    above.state.set('page', 7);
    expect([first.findOrCreateDeclaredState('list'), second.findOrCreateDeclaredState('list')]).toEqual([
      below.state,
      above.state,
    ]);

    below.unmount();
    // The first page remembers that its own "list" has ended, so it doesn't fall back to the
    // second page's local state, which is still mounted.
    expect(first.findOrCreateDeclaredState('list')).toBeUndefined();
    above.unmount();
    title.unmount();
    expect(first.listStatesCreatingMissing()).toEqual([]);
    expect(below.state.get('page')).toBe(2);
  });

  test('uses the state of the page below when it declares no values', () => {
    const page = new ContextDataStore();
    const below = mount(page, filter('beer'));
    const listener = vi.fn();
    below.state.subscribeToEntry('filter', listener);
    const above = mount(page.createPageStoreWithSharedStates(), context('list'));
    // Both states use one set of entries, so the change notifies the listener of the page below.
    // Unmounting `above` leaves the value in place.
    above.state.set('filter', 'wine');
    above.unmount();
    expect([below.state.get('filter'), listener.mock.calls.length]).toEqual(['wine', 1]);
  });
});

test.each([
  ['is restored', () => {}, 3],
  ['stays as the shopper has set it since', (state: ContextState) => state.set('count', 4), 4],
  [
    'stays as a new document declares it',
    (state: ContextState) => void state.applyStartValuesOncePerMount(context('row', { count: 5 })),
    5,
  ],
])('an entry of a tray that opens again %s', (_, change, expected) => {
  const { state } = mount(new ContextDataStore(), context('row', { count: 1 }));
  change(state);
  // `seen` is the declared value from before the edit. It matches the mounted 1 in the first case,
  // so 3 is restored. In the second, the current value comes from a newer edit, and in the third
  // the declared value is now 5, so both are left alone.
  state.restoreUnlessRedeclaredOrEdited({ id: 'row', path: 'count', value: 3, seen: { value: 1 }, edit: new Edit() });
  expect(state.get('count')).toBe(expected);
});

describe('a change', () => {
  test('notifies the listeners of its entry, and once those of the whole state', () => {
    const state = new ContextState(context('page', {}));
    const [a, b, all] = [vi.fn(), vi.fn(), vi.fn()];
    const endA = state.subscribeToEntry('a', a);
    state.subscribeToEntry('b', b);
    state.subscribeToAllEntries(all);

    state.setAllAllowingRollBack([
      ['a', 1],
      ['c', 2],
    ]);
    // Setting an equal value stores the entry but notifies nobody, so the counts below come from
    // the first change alone.
    state.set('a', 1);
    expect([a, b, all].map((listener) => listener.mock.calls.length)).toEqual([1, 0, 1]);
    endA();
    state.set('a', 2);
    expect(a).toHaveBeenCalledOnce();
  });

  test('made without a notification reaches listeners with the next change', () => {
    const state = new ContextState(context('page', {}));
    const summary = vi.fn(() => state.get('name'));
    state.subscribeToEntry('name', summary);
    state.setWithoutNotifying('name', 'Ana');
    expect(summary).not.toHaveBeenCalled();
    // The silent change to `name` is added to this notification and then cleared. That is why the
    // change to 3 doesn't call `summary` a second time.
    state.set('step', 2);
    state.set('step', 3);
    expect(summary.mock.results).toEqual([{ type: 'return', value: 'Ana' }]);
  });
});
