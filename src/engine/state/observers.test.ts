/*
 * Checks when changes of a state run the observers of a node, from the first change to the frame
 * in which they run. Each test fills a state, starts observing it, and then moves a fake clock,
 * because nothing runs before a frame is due. The `run` callback stands for the effect of the
 * observers, so a test creates a loop by changing the state in it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { NodeContext, StateObserver } from '../nodes/node';
import { ContextState } from './contextState';
import { type Listener, Listeners } from './listeners';
import { type Observation, runObserversAfterChangeWhenVisible, ScheduledObserverRuns } from './observers';
import { type Edit, RoundTrip } from './timeline';

/**
 * The state from `cart` has no entry `missing`, so a run is expected to get the first and the last
 * of these.
 */
const observers = ['count', 'missing', 'total'].map((pathToListen) => StateObserver.read({ pathToListen }));

function observe(state: ContextState, run: Observation['run']) {
  const listeners = new Listeners();
  const page = { isCoveredByOtherPage: false, subscribe: (listener: Listener) => listeners.add(listener) };
  const report = vi.fn();
  const end = runObserversAfterChangeWhenVisible({
    state,
    observers: () => observers,
    page,
    runs: new ScheduledObserverRuns(),
    run,
    report,
  });
  const setCovered = (paused: boolean) => {
    // The flag has to change before the notification, because the subscriber reads it to decide
    // whether to schedule a run.
    page.isCoveredByOtherPage = paused;
    listeners.notify();
  };
  return { setCovered, report, end };
}

function cart() {
  const state = new ContextState(NodeContext.read({ id: 'cart' }));
  state.setAllAllowingRollBack([
    ['count', 1],
    ['total', 10],
    ['note', ''],
  ]);
  return state;
}

beforeEach(() => {
  vi.useFakeTimers();
  // A frame is a timer of 16 ms, so advancing the fake clock also runs frames. The fake timers
  // must be installed first, since the next stub takes `clearTimeout` as it is at that moment.
  vi.stubGlobal('requestAnimationFrame', (run: (now: number) => void) => setTimeout(() => run(Date.now()), 16));
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a change runs all observers whose entry exists, once per frame', () => {
  const state = cart();
  const run = vi.fn();
  const { end } = observe(state, run);
  vi.runAllTimers();
  expect(run).not.toHaveBeenCalled();

  state.set('note', 'hello');
  state.set('count', 2);
  state.set('count', 2);
  vi.runAllTimers();
  expect(run).toHaveBeenCalledExactlyOnceWith([observers[0], observers[2]], expect.anything());

  state.setWithoutNotifying('note', 'typing');
  state.set('count', 3);
  // The change to 3 still waits for its frame here, so ending must also cancel a scheduled run.
  end();
  state.set('count', 4);
  vi.runAllTimers();
  expect(run).toHaveBeenCalledOnce();
});

test('observers that keep triggering each other are reported once, and stop until something else changes', () => {
  const state = cart();
  const run = vi.fn<Observation['run']>((_, edit) => state.set('count', Number(state.get('count')) + 1, edit));
  const { report } = observe(state, run);
  // Each run passes on its edit, so the depth grows by 1 per run: runs 1 to 22 happen, and the
  // next one is reported instead. The new note starts again at depth 1, which gives 44 in total.
  for (const runs of [22, 44]) {
    state.set('note', runs);
    vi.advanceTimersByTime(16 * 100);
    expect(run).toHaveBeenCalledTimes(runs);
  }
  expect(report).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ message: expect.stringContaining('Cyclomatic stateObservers detected.') }),
  );
});

test('observers that send a request for each response are stopped sooner, however slow the responses are', () => {
  const state = cart();
  const respond = (edit: Edit) => state.set('count', Number(state.get('count')) + 1, new RoundTrip(true, edit));
  const run = vi.fn<Observation['run']>((_, edit) => void setTimeout(respond, 300, edit));
  const { report } = observe(state, run);
  state.set('count', 2);
  // A round takes 316 ms, so this is time for about 31 of them. It's the limit that ends the chain
  // after 4.
  vi.advanceTimersByTime(10_000);
  expect(run).toHaveBeenCalledTimes(4);
  expect(report).toHaveBeenCalledOnce();
  // The four responses have raised the count to 6, so 2 is a change again.
  state.set('count', 2);
  vi.advanceTimersByTime(1000);
  expect(run.mock.calls.length).toBeGreaterThan(4);
});

test('observers keep running while the shopper changes the state all the time', () => {
  const state = cart();
  const { report } = observe(state, () => state.set('total', Number(state.get('count')) * 10));
  // Changes come every 10 ms, faster than frames. A scheduled frame isn't postponed by further
  // changes, or the observers would never get their turn.
  for (let count = 2; count < 100; count++) {
    vi.advanceTimersByTime(10);
    state.set('count', count);
  }
  vi.runAllTimers();
  expect(state.get('total')).toBe(990);
  expect(report).not.toHaveBeenCalled();
});

test('observers wait while another page covers theirs, and then run only if a value is different', () => {
  const state = cart();
  const run = vi.fn();
  const { setCovered } = observe(state, run);
  const coverUntilCountIs = (count: number) => {
    setCovered(true);
    for (const value of [7, 8, count]) {
      state.set('count', value);
      vi.runAllTimers();
    }
    const before = run.mock.calls.length;
    setCovered(false);
    vi.runAllTimers();
    return [before, run.mock.calls.length];
  };
  // The first value before covering is what counts: 1, 7, 8, 1 runs nothing, 1, 7, 8, 2 runs once,
  // and 2, 7, 8, 2 adds no run.
  expect([coverUntilCountIs(1), coverUntilCountIs(2), coverUntilCountIs(2)]).toEqual([
    [0, 0],
    [0, 1],
    [1, 1],
  ]);
});

test('a change in a large state with many observing nodes compares only what has changed', () => {
  const state = cart();
  state.setAllAllowingRollBack(Array.from({ length: 1000 }, (_, index) => [`row ${index}`, index]));
  const run = vi.fn<Observation['run']>();
  for (let node = 0; node < 100; node++) observe(state, run);
  const compare = vi.spyOn(Object, 'is');
  state.set('row 999', 'other');
  vi.runAllTimers();
  expect(run).toHaveBeenCalledTimes(100);
  // Comparing all entries for each of the 100 nodes would take over 100,000 calls.
  expect(compare.mock.calls.length).toBeLessThan(1000);
  compare.mockRestore();
});
