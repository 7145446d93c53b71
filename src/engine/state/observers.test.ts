import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NodeContext, StateObserver } from '../nodes/node';
import { ContextState } from './contextData';
import { observe } from './observers';

const observers = ['count', 'missing', 'total'].map((pathToListen) => StateObserver.read({ pathToListen }));

function cart() {
  const state = new ContextState(NodeContext.read({ id: 'cart' }));
  state.setAll([
    ['count', 1],
    ['total', 10],
    ['note', ''],
  ]);
  return state;
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('requestAnimationFrame', (run: (now: number) => void) => setTimeout(() => run(Date.now()), 16));
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('any change sets off the observers whose entry is there, once a frame', () => {
  const state = cart();
  const run = vi.fn();
  const end = observe(state, observers, run, () => {});
  vi.runAllTimers();
  expect(run).not.toHaveBeenCalled();

  state.set('note', 'hello');
  state.set('count', 2);
  state.set('count', 2);
  vi.runAllTimers();
  expect(run).toHaveBeenCalledExactlyOnceWith([observers[0], observers[2]]);

  state.write('note', 'typing');
  state.set('count', 3);
  end();
  state.set('count', 4);
  vi.runAllTimers();
  expect(run).toHaveBeenCalledOnce();
});

test('observers that keep setting each other off are reported once and rest until something else changes', () => {
  const state = cart();
  const report = vi.fn();
  const run = vi.fn(() => state.set('count', Number(state.get('count')) + 1));
  observe(state, observers, run, report);
  for (const runs of [22, 44]) {
    state.set('note', runs);
    vi.advanceTimersByTime(16 * 100);
    expect(run).toHaveBeenCalledTimes(runs);
  }
  expect(report).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ message: expect.stringContaining('Cyclomatic stateObservers detected.') }),
  );
});

test('observers keep up with a shopper who changes the state all the time', () => {
  const state = cart();
  const report = vi.fn();
  const run = vi.fn(() => state.set('total', Number(state.get('count')) * 10));
  observe(state, observers, run, report);
  for (let count = 2; count < 100; count++) {
    vi.advanceTimersByTime(10);
    state.set('count', count);
  }
  vi.runAllTimers();
  expect(state.get('total')).toBe(990);
  expect(report).not.toHaveBeenCalled();
});
