import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { NodeContext } from '../nodes/node';
import { ContextDataStore } from './contextDataStore';
import { ContextState } from './contextState';

function context(id: string, values: Record<string, unknown> = {}, keepState = false): NodeContext {
  const contextData = Object.entries(values).map(([path, value]) => ({ path, value }));
  return NodeContext.read({ id, contextData, keepState });
}

/** Shows a node on a page. */
function show(page: ContextDataStore, node: NodeContext) {
  const state = page.getOrCreate(node);
  const leave = page.keepStateWhileMounted(state);
  state.applyStartValuesUnlessChanged(node);
  return { state, leave };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

describe('a state in the store', () => {
  test('starts with the values that documents may declare', () => {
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
    expect([...state.values()]).toEqual([
      ['count', 0],
      ['__proto__', 'just a name'],
      ['label', 'a|:|b'],
      ['key', 'header'],
      ['color', 'qx-color-neutral-10'],
      ['custom', 'qx-custom-label-primary'],
    ]);
  });

  test('is shared by the nodes of a page and goes with the last of them', () => {
    const page = new ContextDataStore();
    const parent = show(page, context('cart', { count: 1 }));
    parent.state.set('count', 2);
    const child = show(page, context('cart', { count: 1, note: '' }));
    expect([...parent.state.values()]).toEqual([
      ['count', 2],
      ['note', ''],
    ]);
    parent.leave();
    expect(page.findOwnOrLatestState('cart')).toBe(child.state);
    child.leave();
    expect(page.listStatesOfAllPages()).toEqual([]);
  });

  test('takes what the backend declares anew, and from whoever replaces its last node everything', () => {
    const page = new ContextDataStore();
    const { state, leave } = show(page, context('row', { count: 1, loading: false }));
    state.set('count', 3);
    state.set('loading', true);
    const update = context('row', { count: 5, loading: false });
    state.applyStartValuesUnlessChanged(update);
    expect([state.get('count'), state.get('loading')]).toEqual([5, true]);

    const other = context('row', { loading: false });
    expect(page.getOrCreate(other)).toBe(state);
    leave();
    page.keepStateWhileMounted(state);
    state.applyStartValuesUnlessChanged(other);
    expect([state.get('count'), state.get('loading')]).toEqual([5, false]);
  });

  test('outlives its nodes when it is global, and no local one may take its place', () => {
    const page = new ContextDataStore();
    show(page, context('user', { name: 'Ana' }, true)).leave();
    const again = show(page.createViewForPage(), context('user', { name: 'Eva' }, true));
    expect(again.state.get('name')).toBe('Ana');
    again.leave();
    expect(() => page.getOrCreate(context('user'))).toThrow('contextData with id user is global in whole lifecycle');
  });

  test('of a page that was remembered gets the values of the one that comes, once', () => {
    const page = new ContextDataStore();
    const { state } = show(page, context('cart', { label: 'Cart' }, true));
    page.acceptNextStartValuesInAllStates();
    show(page, context('cart', { label: '$4.49' }, true));
    show(page.createViewForPage(), context('cart', { label: '$8.98' }, true));
    expect(state.get('label')).toBe('$4.49');
  });

  test('is forgotten when its node never comes on screen', () => {
    const page = new ContextDataStore();
    page.getOrCreate(context('user', {}, true));
    expect(page.listStatesOfAllPages()).toEqual([]);
    vi.runAllTimers();
    expect(() => page.getOrCreate(context('user'))).not.toThrow();
  });

  test('comes back as it was when its node is hidden for a while', () => {
    const page = new ContextDataStore();
    const node = context('cart', { count: 1 });
    const { state, leave } = show(page, node);
    state.set('count', 5);
    leave();
    page.keepStateWhileMounted(state);
    state.applyStartValuesUnlessChanged(node);
    expect(page.findOwnOrLatestState('cart')).toBe(state);
    expect(state.get('count')).toBe(5);
  });
});

describe('a page above another one', () => {
  const filter = (value: string) => context('list', { filter: value });

  test('has its own state where it declares one, whichever of them goes first', () => {
    const first = new ContextDataStore();
    const second = first.createViewForPage();
    const below = show(first, context('list', { filter: 'beer', page: 1 }));
    below.state.set('page', 2);
    const title = show(second, context('list'));
    const above = show(second, filter('wine'));
    expect([title.state.get('filter'), above.state.get('page'), below.state.get('filter')]).toEqual([
      'wine',
      2,
      'beer',
    ]);
    above.state.set('page', 7);
    expect([first.findOwnOrLatestState('list'), second.findOwnOrLatestState('list')]).toEqual([
      below.state,
      above.state,
    ]);

    below.leave();
    expect(first.findOwnOrLatestState('list')).toBeUndefined();
    above.leave();
    title.leave();
    expect(first.listStatesOfAllPages()).toEqual([]);
    expect(below.state.get('page')).toBe(2);
  });

  test('sees and changes what lies below where it declares nothing', () => {
    const page = new ContextDataStore();
    const below = show(page, filter('beer'));
    const listener = vi.fn();
    below.state.subscribeToEntry('filter', listener);
    const above = show(page.createViewForPage(), context('list'));
    above.state.set('filter', 'wine');
    above.leave();
    expect([below.state.get('filter'), listener.mock.calls.length]).toEqual(['wine', 1]);
  });
});

describe('a change', () => {
  test('is told to those who follow its path, and once to those who follow all', () => {
    const state = new ContextState(context('page', {}));
    const [a, b, all] = [vi.fn(), vi.fn(), vi.fn()];
    const endA = state.subscribeToEntry('a', a);
    state.subscribeToEntry('b', b);
    state.subscribeToAllEntries(all);

    state.setAll([
      ['a', 1],
      ['c', 2],
    ]);
    state.set('a', 1);
    expect([a, b, all].map((listener) => listener.mock.calls.length)).toEqual([1, 0, 1]);
    endA();
    state.set('a', 2);
    expect(a).toHaveBeenCalledOnce();
  });

  test('made by typing is told with the next one', () => {
    const state = new ContextState(context('page', {}));
    const summary = vi.fn(() => state.get('name'));
    state.subscribeToEntry('name', summary);
    state.setWithoutNotifying('name', 'Ana');
    expect(summary).not.toHaveBeenCalled();
    state.set('step', 2);
    state.set('step', 3);
    expect(summary.mock.results).toEqual([{ type: 'return', value: 'Ana' }]);
  });
});
