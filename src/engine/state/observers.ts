import type { StateObserver } from '../nodes/node';
import type { ContextState } from './contextState';
import { combineCleanups, type Listener } from './listeners';
import { Edit, type Source } from './timeline';

/** How many runs of observers may trigger each other in a row. A longer cascade counts as a cycle. */
const maxCascadeDepth = 22;
const cycleMessage =
  'Cyclomatic stateObservers detected. This means that the logic applied in stateObservers is endlessly interleaving between true and false making infinite calls.';

export interface Observation {
  readonly state: ContextState;
  /** Returns the node's current observers. A response may have replaced them. */
  readonly observers: () => readonly StateObserver[];
  readonly page: { readonly isCoveredByOtherPage: boolean; readonly subscribe: (listener: Listener) => () => void };
  /** The page's observer runs that are scheduled for the next frame. */
  readonly runs: ScheduledObserverRuns;
  /** Runs observers. The promise resolves when they have changed the state. */
  run(triggered: readonly StateObserver[], edit: Edit): Promise<void> | void;
  report(error: unknown): void;
}

/**
 * The runs of a page's observers that are scheduled for the next frame. An order runs them at once, so that it is sent
 * with the new sum.
 */
export class ScheduledObserverRuns {
  private readonly frames = new Map<() => unknown, number>();
  private allDone: Promise<void> | undefined;

  /** Schedules a function for the next frame. It runs once, however often it was scheduled. */
  scheduleForNextFrame(run: () => unknown): void {
    if (this.frames.has(run)) return;
    const frame = requestAnimationFrame(() => this.runNow(run));
    this.frames.set(run, frame);
  }

  cancel(run: () => unknown): void {
    const frame = this.frames.get(run);
    if (frame !== undefined) cancelAnimationFrame(frame);
    this.frames.delete(run);
  }

  /**
   * Runs everything that is scheduled, and what these runs schedule in turn. Returns undefined if nothing is scheduled.
   */
  runUntilNoneIsScheduled(): Promise<void> | undefined {
    if (this.frames.size > 0) this.allDone ??= this.runInRounds();
    return this.allDone;
  }

  private async runInRounds(): Promise<void> {
    while (this.frames.size > 0) await Promise.all([...this.frames.keys()].map((run) => this.runNow(run)));
    this.allDone = undefined;
  }

  private runNow(run: () => unknown): unknown {
    this.cancel(run);
    return run();
  }
}

/** The changes of a state since its observers last ran. */
interface PendingChanges {
  /** The entries that have changed, with their values from before. */
  readonly previousValues: Map<string, unknown>;
  /**
   * Of all these changes, the one with the fewest observer runs behind it. A change by the shopper has none, so it takes
   * precedence over changes by observers.
   */
  cause: Source | undefined;
}

/**
 * Runs a node's observers after changes of its state, at most once per frame. Every change runs all observers whose
 * path exists in the state, not only those of the changed entry. While another page covers this one, observers wait.
 * When this page is visible again, they run if a value differs from before. Observers that keep triggering each other
 * are reported once, and wait for a change from elsewhere. Returns a function that stops observing.
 */
export function runObserversOnChange({ state, observers, page, runs, run, report }: Observation): () => void {
  let pending: PendingChanges | undefined;
  let isCycleReported = false;

  const runIfChanged = () => {
    const changes = pending;
    pending = undefined;
    if (!changes || !differsFrom(state, changes.previousValues)) return;
    const edit = new Edit(cascadeDepthOf(changes.cause) + 1, undefined, changes.cause);
    if (edit.cascadeDepth <= maxCascadeDepth) {
      const triggered = observers().filter(({ pathToListen }) => state.has(pathToListen));
      return run(triggered, edit);
    }
    if (!isCycleReported) report(new Error(cycleMessage));
    isCycleReported = true;
  };
  const scheduleUnlessCovered = () => {
    if (pending && !page.isCoveredByOtherPage) runs.scheduleForNextFrame(runIfChanged);
  };
  const noteChange = (changed: ReadonlyMap<string, unknown>) => {
    pending ??= { previousValues: new Map(), cause: state.sourceOfLatestChange };
    addChange(pending, changed, state.sourceOfLatestChange);
    scheduleUnlessCovered();
  };
  const unsubscribe = combineCleanups([state.subscribeToAllEntries(noteChange), page.subscribe(scheduleUnlessCovered)]);
  return () => {
    unsubscribe();
    runs.cancel(runIfChanged);
  };
}

/** Whether any of the entries has another value than before. An entry may have changed back in the meantime. */
function differsFrom(state: ContextState, previousValues: ReadonlyMap<string, unknown>): boolean {
  return [...previousValues].some(([path, value]) => !Object.is(state.get(path), value));
}

/** Of several changes to the same entry, the value from before the first one is kept. */
function addChange(pending: PendingChanges, changed: ReadonlyMap<string, unknown>, cause: Source | undefined): void {
  for (const [path, value] of changed) if (!pending.previousValues.has(path)) pending.previousValues.set(path, value);
  if (cascadeDepthOf(cause) < cascadeDepthOf(pending.cause)) pending.cause = cause;
}

/** Returns how many runs of observers have led to a change. */
function cascadeDepthOf(source: Source | undefined): number {
  return source?.cascadeDepth ?? 0;
}
