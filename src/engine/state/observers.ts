import type { StateObserver } from '../nodes/node';
import type { ContextState } from './contextState';
import { combineCleanups, type Listener } from './listeners';
import { Edit, type Source } from './timeline';

/** So many runs in a row, each set off by observers only, are a cycle. */
const maxCascadeDepth = 22;
const cycleMessage =
  'Cyclomatic stateObservers detected. This means that the logic applied in stateObservers is endlessly interleaving between true and false making infinite calls.';

export interface Observation {
  readonly state: ContextState;
  /** The observers that the node has at the time: a partial update may have brought others. */
  readonly observers: () => readonly StateObserver[];
  readonly page: { readonly isPaused: boolean; readonly subscribe: (listener: Listener) => () => void };
  /** The page's runs that wait for the next frame. */
  readonly runs: ScheduledObserverRuns;
  /** Ends when the observers have changed the state. */
  run(triggered: readonly StateObserver[], edit: Edit): Promise<void> | void;
  report(error: unknown): void;
}

/** Runs of observers that wait for the next frame. An action that sends what they calculate lets them run before. */
export class ScheduledObserverRuns {
  private readonly frames = new Map<() => unknown, number>();
  private allDone: Promise<void> | undefined;

  /** Runs it in the next frame, once however often it was scheduled. */
  scheduleForNextFrame(run: () => unknown): void {
    if (!this.frames.has(run))
      this.frames.set(
        run,
        requestAnimationFrame(() => this.runNow(run)),
      );
  }

  cancel(run: () => unknown): void {
    const frame = this.frames.get(run);
    if (frame !== undefined) cancelAnimationFrame(frame);
    this.frames.delete(run);
  }

  /** Runs all that wait now, and what these set off. Returns undefined when there is nothing to wait for. */
  runAllNow(): Promise<void> | undefined {
    if (this.frames.size > 0) this.allDone ??= this.runUntilNoneIsScheduled();
    return this.allDone;
  }

  private async runUntilNoneIsScheduled(): Promise<void> {
    while (this.frames.size > 0) await Promise.all([...this.frames.keys()].map((run) => this.runNow(run)));
    this.allDone = undefined;
  }

  private runNow(run: () => unknown): unknown {
    this.cancel(run);
    return run();
  }
}

/**
 * Runs a node's observers when its state changes, once for all changes of a frame. An observer takes part when its
 * path is an entry of the state, whichever entry changed. While another page covers theirs they rest; on return they
 * act on what is different then. Observers that keep setting each other off are reported once and rest until something
 * else changes the state. The result ends the watch.
 */
export function runObserversOnChange({ state, observers, page, runs, run, report }: Observation): () => void {
  /** What has changed since the last run, with the values from before. */
  const before = new Map<string, unknown>();
  let isWaiting = false;
  let isReported = false;
  /** Of all that has changed since the last run, what is closest to the shopper. */
  let smallestCascadeDepth = Number.POSITIVE_INFINITY;
  let cause: Source | undefined;

  const runIfChanged = () => {
    const isSame = [...before].every(([path, value]) => Object.is(state.get(path), value));
    before.clear();
    if (isSame) return;
    const edit = new Edit(smallestCascadeDepth + 1, undefined, cause);
    smallestCascadeDepth = Number.POSITIVE_INFINITY;
    if (edit.cascadeDepth <= maxCascadeDepth) {
      const triggered = observers().filter(({ pathToListen }) => state.has(pathToListen));
      return run(triggered, edit);
    }
    if (!isReported) report(new Error(cycleMessage));
    isReported = true;
  };
  const noteChange = (changed: ReadonlyMap<string, unknown>) => {
    for (const [path, value] of changed) if (!before.has(path)) before.set(path, value);
    const { sourceOfLatestChange } = state;
    if ((sourceOfLatestChange?.cascadeDepth ?? 0) < smallestCascadeDepth)
      [smallestCascadeDepth, cause] = [sourceOfLatestChange?.cascadeDepth ?? 0, sourceOfLatestChange];
    isWaiting = page.isPaused;
    if (!isWaiting) runs.scheduleForNextFrame(runIfChanged);
  };
  const resume = () => {
    if (isWaiting && !page.isPaused) noteChange(before);
  };
  const end = combineCleanups([state.subscribeToAllEntries(noteChange), page.subscribe(resume)]);
  return () => {
    end();
    runs.cancel(runIfChanged);
  };
}
