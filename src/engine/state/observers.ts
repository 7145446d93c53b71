import type { StateObserver } from '../nodes/node';
import type { ContextState } from './contextData';

/** So many runs in a row, each set off by observers only, are a cycle. */
const cycleLength = 22;
const cycleFound =
  'Cyclomatic stateObservers detected. This means that the logic applied in stateObservers is endlessly interleaving between true and false making infinite calls.';

/** What changes now was changed by observers, not by the shopper or the backend. */
let atWork = false;

/**
 * Runs a node's observers when its state changes, once for all changes of a frame. An observer takes part when its
 * path is an entry of the state, whichever entry changed. Observers that keep setting each other off are reported once
 * and rest until something else changes the state. The result ends the watch.
 */
export function observe(
  state: ContextState,
  observers: readonly StateObserver[],
  run: (triggered: readonly StateObserver[]) => void,
  report: (error: unknown) => void,
): () => void {
  let frame: number | undefined;
  let runs = 0;
  let isReported = false;

  const fire = () => {
    frame = undefined;
    atWork = true;
    // Their actions have done their work when this task ends.
    setTimeout(() => {
      atWork = false;
    });
    run(observers.filter(({ pathToListen }) => state.has(pathToListen)));
  };
  const end = state.subscribeAll(() => {
    if (!atWork) runs = 0;
    if (frame !== undefined) return;
    if (runs < cycleLength) {
      runs++;
      frame = requestAnimationFrame(fire);
    } else if (!isReported) {
      isReported = true;
      report(new Error(cycleFound));
    }
  });
  return () => {
    end();
    if (frame !== undefined) cancelAnimationFrame(frame);
  };
}
