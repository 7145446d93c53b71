import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NodeContext, StateObserver } from '../nodes/node';
import { ContextState } from './contextState';
import { type Listener, Listeners } from './listeners';
import { type Observation, runObserversOnChange, ScheduledObserverRuns } from './observers';
import { type Edit, RoundTrip } from './timeline';

const observers = ['count', 'missing', 'total'].map((pathToListen) => StateObserver.read({ pathToListen }));

function watch(state: ContextState, run: Observation['run']) {
  const listeners = new Listeners();
  const page = { isPaused: false, subscribe: (listener: Listener) => listeners.add(listener) };
  const report = vi.fn();
  const end = runObserversOnChange({
    state,
    observers: () => observers,
    page,
    runs: new ScheduledObserverRuns(),
    run,
    report,
  });
  const cover = (paused: boolean) => {
    page.isPaused = paused;
    listeners.notify();
  };
  return { cover, report, end };
}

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
  const { end } = watch(state, run);
  vi.runAllTimers();
  expect(run).not.toHaveBeenCalled();

  state.set('note', 'hello');
  state.set('count', 2);
  state.set('count', 2);
  vi.runAllTimers();
  expect(run).toHaveBeenCalledExactlyOnceWith([observers[0], observers[2]], expect.anything());

  state.setWithoutNotifying('note', 'typing');
  state.set('count', 3);
  end();
  state.set('count', 4);
  vi.runAllTimers();
  expect(run).toHaveBeenCalledOnce();
});

test('observers that keep setting each other off are reported once and rest until something else changes', () => {
  const state = cart();
  const run = vi.fn<Observation['run']>((_, edit) => state.set('count', Number(state.get('count')) + 1, edit));
  const { report } = watch(state, run);
  for (const runs of [22, 44]) {
    state.set('note', runs);
    vi.advanceTimersByTime(16 * 100);
    expect(run).toHaveBeenCalledTimes(runs);
  }
  expect(report).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ message: expect.stringContaining('Cyclomatic stateObservers detected.') }),
  );
});

test('observers that keep asking the backend because of its answers rest sooner, however long each takes', () => {
  const state = cart();
  const answer = (edit: Edit) => state.set('count', Number(state.get('count')) + 1, new RoundTrip(true, edit));
  const run = vi.fn<Observation['run']>((_, edit) => void setTimeout(answer, 300, edit));
  const { report } = watch(state, run);
  state.set('count', 2);
  vi.advanceTimersByTime(10_000);
  expect(run).toHaveBeenCalledTimes(4);
  expect(report).toHaveBeenCalledOnce();
  state.set('count', 2);
  vi.advanceTimersByTime(1000);
  expect(run.mock.calls.length).toBeGreaterThan(4);
});

test('observers keep up with a shopper who changes the state all the time', () => {
  const state = cart();
  const { report } = watch(state, () => state.set('total', Number(state.get('count')) * 10));
  for (let count = 2; count < 100; count++) {
    vi.advanceTimersByTime(10);
    state.set('count', count);
  }
  vi.runAllTimers();
  expect(state.get('total')).toBe(990);
  expect(report).not.toHaveBeenCalled();
});

test('observers of a covered page rest, and on return act on what is different then', () => {
  const state = cart();
  const run = vi.fn();
  const { cover } = watch(state, run);
  const comeBackTo = (count: number) => {
    cover(true);
    for (const value of [7, 8, count]) {
      state.set('count', value);
      vi.runAllTimers();
    }
    const before = run.mock.calls.length;
    cover(false);
    vi.runAllTimers();
    return [before, run.mock.calls.length];
  };
  expect([comeBackTo(1), comeBackTo(2), comeBackTo(2)]).toEqual([
    [0, 0],
    [0, 1],
    [1, 1],
  ]);
});

test('many nodes that observe a large state cost no more than what has changed in it', () => {
  const state = cart();
  state.setAll(Array.from({ length: 1000 }, (_, index) => [`row ${index}`, index]));
  const run = vi.fn<Observation['run']>();
  for (let node = 0; node < 100; node++) watch(state, run);
  const compare = vi.spyOn(Object, 'is');
  state.set('row 999', 'other');
  vi.runAllTimers();
  expect(run).toHaveBeenCalledTimes(100);
  expect(compare.mock.calls.length).toBeLessThan(1000);
  compare.mockRestore();
});
