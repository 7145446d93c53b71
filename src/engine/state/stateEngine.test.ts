/*
 * Checks how bindings, conditions and calculations from documents act on the entries of a state.
 * Each test gets a state and an engine from `page`. Bindings change the state, conditions return
 * their result, and calculations only leave theirs in the variables. The tables also cover input
 * that doesn't suit an operation: a binding then leaves the entry alone, a condition gives false,
 * and a calculation gives 0.
 */
import { describe, expect, test, vi } from 'vitest';
import { Calculation, ExpressionBinding, LogicReaction } from '../actions/records';
import { NodeContext } from '../nodes/node';
import { ContextDataStore } from './contextDataStore';
import { StateEngine, type Variables } from './stateEngine';
import { Edit, RoundTrip } from './timeline';

/**
 * The engine finds this state by the id "page", so the helpers below use that id as their
 * `targetId`.
 */
function page(values: Record<string, unknown>) {
  const store = new ContextDataStore();
  const contextData = Object.entries(values).map(([path, value]) => ({ path, value }));
  const context = NodeContext.read({ id: 'page', contextData });
  const state = store.takeOverOrCreateStateForNode(context);
  store.keepStateWhileMounted(state);
  const report = vi.fn();
  return { state, report, engine: new StateEngine(store, report) };
}

function binding(path: string, operation: string, value?: unknown, args: unknown[] = []) {
  return ExpressionBinding.read({ targetId: 'page', path, expression: { operation, value, args } });
}

describe('assignments', () => {
  const list = ['a', 'b', 'c', 'd'];
  // Where the expected value equals the current one, the entry must stay as it is. A set value
  // takes on the type of the entry: 7 becomes "7" for a text, but "4x2" is no number, so 1 stays.
  // The list has positions 0 to 3, so `insertAt` 4 doesn't append. `replaceRange` [1, 2] includes
  // its end and replaces both b and c. `update` needs an existing key, and the inherited
  // "toString" isn't one.
  test.each([
    [1, 'set', '42', [], 42],
    [1, 'set', '4x2', [], 1],
    ['yes', 'set', 7, [], '7'],
    [false, 'set', 'true', [], true],
    [{ a: 1 }, 'set', '{"b":2}', [], { b: 2 }],
    [list, 'set', 'e', [], list],
    ['qx-space-4', 'set', 'qx-space-8', [], 'qx-space-8'],
    ['qx-space-4', 'set', 'qx-color-neutral-10', [], 'qx-space-4'],
    [1, 'sum', 1, [], 1],

    [list, 'insert', 'e', [], [...list, 'e']],
    [list, 'insertAll', ['e', 'f'], [], [...list, 'e', 'f']],
    [list, 'insertAt', 'x', [3], ['a', 'b', 'c', 'x', 'd']],
    [list, 'insertAt', 'x', [4], list],
    [list, 'insertAt', 'x', [-1], list],
    [list, 'replaceAt', 'x', [0], ['x', 'b', 'c', 'd']],
    [list, 'replaceRange', ['x'], [1, 2], ['a', 'x', 'd']],
    [list, 'replaceRange', ['x'], [1, 1], list],
    [list, 'removeLast', null, [], ['a', 'b', 'c']],
    [list, 'removeAt', null, [1], ['a', 'c', 'd']],
    [list, 'removeAll', null, [], []],
    ['text', 'insert', 'e', [], 'text'],

    [{ k: 1 }, 'add', 2, ['k'], { k: 1 }],
    [{ k: 1 }, 'add', 2, ['l'], { k: 1, l: 2 }],
    [{ k: 1 }, 'addAll', { k: 2, l: 3 }, [], { k: 2, l: 3 }],
    [{ k: 1 }, 'update', 2, ['k'], { k: 2 }],
    [{ k: 1 }, 'update', 2, ['toString'], { k: 1 }],
    [{ a: 1, b: 2 }, 'remove', null, ['a', 'z'], { b: 2 }],
    [{ a: 1 }, 'clear', null, [], {}],
  ])('%j %s %j %j gives %j', (current, operation, value, args, expected) => {
    const { engine, state } = page({ entry: current });
    engine.applyBinding(binding('entry', operation, value, args), new Map());
    expect(state.get('entry')).toEqual(expected);
  });

  test('a value that the shopper sets again is not changed by an older response', () => {
    const { engine, state } = page({ fault: '' });
    const older = new RoundTrip(true);
    // The result is false because the value stays the same, but the edit still becomes the source
    // of the entry. That makes the response below count as older.
    expect(engine.applyBinding(binding('fault', 'set', ''), new Map())).toBe(false);
    older.recordResult('accepted');
    engine.applyBinding(binding('fault', 'set', 'No such street'), new Map(), older);
    expect(state.get('fault')).toBe('');
  });

  test('of an older response stay when the shopper’s newer edit of the same list is refused', () => {
    const { engine, state } = page({ favourites: ['tea'] });
    const [older, refused] = [new RoundTrip(true), new RoundTrip(true)];
    const edit = new Edit();
    edit.markSentInOwnCall(refused);
    engine.applyBinding(binding('favourites', 'insert', 'cola'), new Map(), edit);
    older.recordResult('accepted');
    // The response doesn't reflect the edit, so beer is added both to the shown list and to the
    // list behind it, which becomes ["tea", "beer"]. The rollback brings back that second list,
    // without cola.
    engine.applyBinding(binding('favourites', 'insert', 'beer'), new Map(), older);
    expect(state.get('favourites')).toEqual(['tea', 'cola', 'beer']);
    refused.recordResult('refused');
    edit.rollBack();
    expect(state.get('favourites')).toEqual(['tea', 'beer']);
  });

  test('use other entries and variables, and create no entries', () => {
    const { engine, state } = page({ count: 1, limit: 12, label: '' });
    engine.applyBinding(binding('count', 'set', '[path:limit]'), new Map());
    engine.applyBinding(binding('label', 'set', '[var:note]'), new Map([['note', 'full']]));
    engine.applyBinding(binding('missing', 'set', 1), new Map());
    expect([...state.values()]).toEqual([
      ['count', 12],
      ['limit', 12],
      ['label', 'full'],
    ]);
  });

  test('of a response are applied even if one of them fails', () => {
    const { engine, state, report } = page({ count: 1 });
    // Each binding of a response gets its own empty variables, so "[var:none]" throws before
    // anything is stored. The loop then goes on to the second binding.
    engine.applyBindings([binding('count', 'set', '[var:none]'), binding('count', 'set', 2)]);
    expect(state.get('count')).toBe(2);
    expect(report).toHaveBeenCalledExactlyOnceWith(new Error("The provided var name doesn't exists."));
  });
});

function condition(path: string, operation?: string, value?: unknown, rest: object = {}) {
  return LogicReaction.read({ targetId: 'page', path, operation, value, ...rest });
}

describe('conditions', () => {
  // False can also mean that the values can't be compared, so `ne` isn't simply the opposite of
  // `eq`: "abc" and 3 give false for it, and so do two different lists. `gt` and `eq` accept
  // numbers in texts, but `range` doesn't accept the text "5". Both ends belong to a range: 5 lies
  // in "1|:|5", and 5.01 doesn't. Texts aren't ordered alphabetically: "apple" counts as greater
  // than "fig".
  test.each([
    [5, 'gt', 3, true],
    ['5', 'gt', 3, true],
    ['abc', 'gt', 3, false],
    ['abc', 'ne', 3, false],
    ['apple', 'gt', 'fig', true],
    ['10', 'lt', '9', false],
    [3, 'gte', 3, true],
    [3, 'lte', 2, false],
    [2, 'eq', '2', true],
    [2, 'eq', 2.9, false],
    ['no', 'eq', false, true],
    [true, 'gt', false, false],
    [[1], 'ne', [2], false],
    [5, 'range', '1|:|5', true],
    [5.01, 'range', '1|:|5', false],
    [5, 'range', '1|:|5|:|9', false],
    [5, 'range', '1|:|x', false],
    ['5', 'range', '1|:|5', false],
    [5, 'sum', 3, false],
  ])('%j %s %j is %s', (current, operation, value, expected) => {
    const { engine } = page({ entry: current });
    expect(engine.evaluateConditionIntoVariables(condition('entry', operation, value), new Map())).toBe(expected);
  });

  test('swap their operands with "reverse"', () => {
    const { engine } = page({ entry: 5 });
    expect(engine.evaluateConditionIntoVariables(condition('entry', 'gt', 3, { reverse: true }), new Map())).toBe(
      false,
    );
  });

  test('have no result without their entry; without an operation the entry itself is the result', () => {
    const { engine } = page({ open: false });
    expect(engine.evaluateConditionIntoVariables(condition('open'), new Map())).toBe(false);
    expect(engine.evaluateConditionIntoVariables(condition('missing', 'eq', 1), new Map())).toBeUndefined();
    expect(
      engine.evaluateConditionIntoVariables(condition('open', 'eq', false, { targetId: 'other' }), new Map()),
    ).toBeUndefined();
  });

  // With n at 1, these give true, false and undefined. Their order matters for "or": an undefined
  // result after a true one does no harm, but before it, the whole condition becomes false.
  const [yes, no, none] = [condition('n', 'eq', 1), condition('n', 'eq', 2), condition('missing', 'eq', 1)];
  test.each([
    ['and', [], true],
    ['and', [yes, yes], true],
    ['and', [yes, no], false],
    ['and', [yes, none], false],
    ['or', [], false],
    ['or', [no, yes], true],
    ['or', [yes, none], true],
    ['or', [none, yes], false],
  ])('%s of %j', (operation, inner, expected) => {
    const { engine } = page({ n: 1 });
    const additionalOperations = inner.map(LogicReaction.write);
    const variables: Variables = new Map();
    const all = LogicReaction.read({ operation, additionalOperations, tempVarName: 'all' });
    expect(engine.evaluateConditionIntoVariables(all, variables)).toBe(expected);
    expect(variables.get('all')).toBe(expected);
  });
});

describe('calculations', () => {
  // An expected 0 can also mean that there is no valid result, as for a division by 0 or the text
  // "abc". Later steps can't tell it from a real 0.
  test.each([
    [1, 'sum', 2, 3],
    ['1.5', 'sum', '2', 3.5],
    ['abc', 'sum', '3', 0],
    [7, 'subtract', 2, 5],
    [7, 'multiply', 2, 14],
    [7, 'divide', 2, 3.5],
    [1, 'divide', 0, 0],
    [1, 'sum', true, 0],
    [1, 'gt', 0, 0],
  ])('%j %s %j is %j', (current, operation, value, expected) => {
    const { engine } = page({ entry: current });
    const variables: Variables = new Map();
    engine.calculateIntoVariables(
      Calculation.read({ targetId: 'page', path: 'entry', operation, value, tempVarName: 'result' }),
      variables,
    );
    expect(variables.get('result')).toBe(expected);
  });

  test('have no floating-point errors', () => {
    const { engine, state } = page({ entry: 0 });
    for (let count = 1; count <= 2000; count++) {
      // The remainders give the same varied pairs in each run. Both numbers are whole hundredths,
      // so the expected results are exact until the single division at the end. For count 1, 79.19
      // and 47.29 must give 126.48, 31.9 and 3744.8951.
      const [a, b] = [(count * 7919) % 100_000, (count * 104_729) % 10_000];
      state.set('entry', a / 100);
      const results = ['sum', 'subtract', 'multiply'].map((operation) => {
        const variables: Variables = new Map();
        const parts = { targetId: 'page', path: 'entry', operation, value: b / 100, tempVarName: 'result' };
        engine.calculateIntoVariables(Calculation.read(parts), variables);
        return variables.get('result');
      });
      expect(results, `${a / 100} and ${b / 100}`).toEqual([(a + b) / 100, (a - b) / 100, (a * b) / 10_000]);
    }
  });

  test('continue with their result step by step, and don’t change the state', () => {
    const { engine, state } = page({ price: 4, count: 3 });
    const variables: Variables = new Map();
    const total = Calculation.read({
      targetId: 'page',
      path: 'price',
      operation: 'multiply',
      value: '[path:count]',
      tempVarName: 'sum',
      additionalOperations: [
        { operation: 'subtract', value: 20, reverse: true, tempVarName: 'left' },
        { operation: 'divide', value: '[var:sum]', tempVarName: 'share' },
      ],
    });
    // The steps are 4 * 3 = 12, then 20 - 12 = 8 because of `reverse`, then 8 / 12. Each step
    // stores its result before the next one starts, so the last step can still read 12 as
    // "[var:sum]".
    engine.calculateIntoVariables(total, variables);
    expect(Object.fromEntries(variables)).toEqual({ sum: 12, left: 8, share: 0.666666666666667 });
    expect(state.get('price')).toBe(4);
  });
});
