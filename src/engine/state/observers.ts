import type { StateObserver } from '../nodes/node';
import type { ContextState } from './contextData';

/** So many runs, each less than this many milliseconds after the one before, are a cycle. */
const cycleLength = 22;
const cycleGap = 20;
const cycleFound =
  'Cyclomatic stateObservers detected. This means that the logic applied in stateObservers is endlessly interleaving between true and false making infinite calls.';

/**
 * Runs a node's observers when its state changes, once for all changes of a frame. An observer takes part when its
 * path is an entry of the state, whichever entry changed. Observers that keep setting each other off are named in the
 * log once; they go on at one run a frame. The result ends the watch.
 */
export function observe(
  state: ContextState,
  observers: readonly StateObserver[],
  run: (triggered: readonly StateObserver[]) => void,
  log?: (message: string) => void,
): () => void {
  let frame: number | undefined;
  let lastRun = Number.NEGATIVE_INFINITY;
  let quickRuns = 0;

  const fire = (now: number) => {
    frame = undefined;
    quickRuns = now - lastRun < cycleGap ? quickRuns + 1 : 0;
    lastRun = now;
    if (quickRuns === cycleLength) log?.(cycleFound);
    run(observers.filter(({ pathToListen }) => state.has(pathToListen)));
  };
  const end = state.subscribeAll(() => {
    frame ??= requestAnimationFrame(fire);
  });
  return () => {
    end();
    if (frame !== undefined) cancelAnimationFrame(frame);
  };
}
