/*
 * Runs one function that calls many hooks twice, once under React and once with the simulated
 * hooks, and compares what both runs have noted. An EventLog carries the hooks to use, serves as
 * the external store and collects the lines, so useAllHooks is the same code in both runs. Each
 * run renders an outer and an inner component with the inputs 1, 2 and 3, changes the store after
 * each input, and cleans up at the end.
 */
import * as react from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { Listeners } from '../../engine/state/listeners';
import { cleanUpAndRunPendingEffects, hooks, RenderedComponent } from './hooks';

/** Records the events of all components of a test, in order. */
class EventLog {
  readonly lines: string[] = [];
  private count = 0;
  private readonly listeners = new Listeners();

  constructor(readonly use: typeof hooks) {}

  /**
   * This stays the same function in every render, so the subscription, which depends on it, isn't
   * renewed.
   */
  readonly subscribe = (listener: () => void) => this.listeners.add(listener);
  readonly read = () => this.count;
  readonly change = () => {
    this.count++;
    this.listeners.notify();
  };
}

interface Props {
  readonly log: EventLog;
  readonly name: string;
  readonly input: number;
}

function useAllHooks({ log, name, input }: Props): void {
  const { use, lines } = log;
  const note = (what: string) => void lines.push(`${name} ${what}`);
  const [state, setState] = use.useState(() => input);
  const storeValue = use.useSyncExternalStore(log.subscribe, log.read);
  const renderCount = use.useRef(0);
  renderCount.current++;
  const double = use.useMemo(() => {
    note(`doubles ${input}`);
    return 2 * input;
  }, [input]);
  const noteLatest = use.useEffectEvent((what: string) => note(`${what} with ${input} and ${storeValue}`));
  use.useLayoutEffect(() => {
    noteLatest('begins');
    // With the simulated hooks, a cleanup runs after the new render and so notes the new input:
    // when 1 becomes 2, it says "ends with 2 and 1".
    return () => noteLatest('ends');
  }, [input]);
  use.useLayoutEffect(() => {
    note('is shown');
    // The state keeps the first input, so it is still 1 at input 2. Input 3 sets it to 3 and
    // causes another render, after which the condition is false.
    if (input > 2 && state !== input) setState(input);
    return () => note('is over');
  });
  note(`has ${state}, ${double} and ${storeValue} in render ${renderCount.current}`);
}

function Outer({ log, input }: Omit<Props, 'name'>) {
  useAllHooks({ log, name: 'outer', input });
  return <Inner log={log} input={input} />;
}

function Inner({ log, input }: Omit<Props, 'name'>) {
  useAllHooks({ log, name: 'inner', input });
  return null;
}

function runWithReact(): readonly string[] {
  const log = new EventLog(react as unknown as typeof hooks);
  const root = createRoot(document.createElement('div'));
  for (const input of [1, 2, 3]) {
    flushSync(() => root.render(<Outer log={log} input={input} />));
    flushSync(log.change);
  }
  root.unmount();
  return log.lines;
}

function runWithoutReact(): readonly string[] {
  const log = new EventLog(hooks);
  let needsRender = false;
  const requestRender = () => {
    needsRender = true;
  };
  const outer = new RenderedComponent(useAllHooks, new Map(), requestRender);
  const inner = new RenderedComponent(useAllHooks, new Map(), requestRender);
  const render = (input: number) => {
    do {
      // Reset before rendering, so that a request from an effect leads to another round.
      needsRender = false;
      outer.render({ log, name: 'outer', input });
      inner.render({ log, name: 'inner', input });
      cleanUpAndRunPendingEffects([inner, outer]);
    } while (needsRender);
  };
  for (const input of [1, 2, 3]) {
    render(input);
    log.change();
    render(input);
  }
  outer.cleanUpAllEffects();
  inner.cleanUpAllEffects();
  return log.lines;
}

test('the simulated hooks run effects and renders in the same order as React', () => {
  const lines = runWithReact();
  // Two empty logs would be equal, too.
  expect(lines.length).toBeGreaterThan(50);
  expect(runWithoutReact()).toEqual(lines);
});
