import type { StateObserver } from '../nodes/node';
import type { ContextState } from './contextState';
import { combineCleanups, type Listener } from './listeners';
import { Edit, type Source } from './timeline';

/** How many times observers may trigger each other in a row. A longer chain counts as an endless loop. */
const maxCascadeDepth = 22;
const cycleMessage =
  'Cyclomatic stateObservers detected. This means that the logic applied in stateObservers is endlessly interleaving between true and false making infinite calls.';

export interface Observation {
  readonly state: ContextState;
  /** Returns the node's current observers. This is a function, because a response can replace the observers. */
  readonly observers: () => readonly StateObserver[];
  readonly page: { readonly isCoveredByOtherPage: boolean; readonly subscribe: (listener: Listener) => () => void };
  /** Schedules the observers of the page for the next frame. */
  readonly runs: ScheduledObserverRuns;
  /** Runs observers. The promise resolves when the observers have changed the state. */
  run(triggered: readonly StateObserver[], edit: Edit): Promise<void> | void;
  report(error: unknown): void;
}

/**
 * The observers of a page that wait for the next frame. If an action is about to run, they run immediately before it,
 * so that an order, for example, contains the latest total.
 */
export class ScheduledObserverRuns {
  private readonly frames = new Map<() => unknown, number>();
  private allDone: Promise<void> | undefined;

  /** Schedules a function for the next frame. The function runs once, even if it is scheduled several times. */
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
   * Runs all scheduled observers immediately. If these observers schedule others, runs those as well, until none are
   * left. Returns undefined if no observers are scheduled.
   */
  runScheduledUntilNoneIsLeft(): Promise<void> | undefined {
    if (this.frames.size > 0) this.allDone ??= this.runUntilNoneIsLeft();
    return this.allDone;
  }

  private async runUntilNoneIsLeft(): Promise<void> {
    while (this.frames.size > 0) await Promise.all([...this.frames.keys()].map((run) => this.runNow(run)));
    this.allDone = undefined;
  }

  private runNow(run: () => unknown): unknown {
    this.cancel(run);
    return run();
  }
}

/**
 * Runs a node's observers after its state changes, at most once per frame. Any change runs every observer whose entry
 * exists in the state, even if that entry itself hasn't changed. Returns a function that stops observing.
 */
export function runObserversAfterChangeWhenVisible(observation: Observation): () => void {
  const { state, page } = observation;
  const trigger = new ObserverTrigger(observation);
  return combineCleanups([
    state.subscribeToAllEntries(trigger.recordChange),
    // `scheduleIfVisible` does nothing while another page covers this one. So also call it whenever the page notifies
    // its subscribers: once the page is visible again, this runs the observers for all changes that they have missed.
    page.subscribe(trigger.scheduleIfVisible),
    trigger.cancel,
  ]);
}

/** The changes of a state since its observers last ran. */
interface PendingChanges {
  /** The entries that have changed, with their previous values. */
  readonly previousValues: ReadonlyMap<string, unknown>;
  /**
   * The change that caused the observers to run. Observers can make changes, too, which run further observers. If there
   * were several changes, this is the one with the fewest observer runs before it, so a change by the shopper comes
   * first.
   */
  readonly cause: Source | undefined;
}

/**
 * Collects the changes of a state, and runs the observers of a node in the next frame. While another page covers this
 * one, the observers wait.
 */
class ObserverTrigger {
  private pending: PendingChanges | undefined;
  private hasReportedCycle = false;

  constructor(private readonly observation: Observation) {}

  readonly recordChange = (changed: ReadonlyMap<string, unknown>): void => {
    this.pending = mergeChanges(this.pending, {
      previousValues: changed,
      cause: this.observation.state.sourceOfLatestChange,
    });
    this.scheduleIfVisible();
  };

  /** Schedules the observers for the next frame if the state has changed and no other page covers this one. */
  readonly scheduleIfVisible = (): void => {
    const { page, runs } = this.observation;
    if (this.pending && !page.isCoveredByOtherPage) runs.scheduleForNextFrame(this.runPending);
  };

  readonly cancel = (): void => this.observation.runs.cancel(this.runPending);

  private readonly runPending = (): Promise<void> | void => {
    const { pending } = this;
    this.pending = undefined;
    if (!pending) return;
    // If all entries have changed back to their previous values in the meantime, the observers don't run.
    const { state } = this.observation;
    const isStillChanged = [...pending.previousValues].some(
      ([path, previous]) => !Object.is(state.get(path), previous),
    );
    if (isStillChanged) return this.runObserversOrReportCycle(pending.cause);
  };

  /**
   * Runs the node's observers, except those that listen to a missing entry. If observers have triggered each other too
   * many times in a row, reports an error instead.
   */
  private runObserversOrReportCycle(cause: Source | undefined): Promise<void> | void {
    const { state, observers, run } = this.observation;
    const edit = new Edit(undefined, cause, cascadeDepthOf(cause) + 1);
    if (edit.cascadeDepth > maxCascadeDepth) return this.reportFirstCycle();
    const triggered = observers().filter(({ pathToListen }) => state.has(pathToListen));
    return run(triggered, edit);
  }

  /**
   * Reports that observers trigger each other in an endless loop. Only the first loop of a node is reported, because
   * every change of the state could start another one.
   */
  private reportFirstCycle(): void {
    if (!this.hasReportedCycle) this.observation.report(new Error(cycleMessage));
    this.hasReportedCycle = true;
  }
}

/** Merges two sets of changes. If an entry is in both sets, the previous value from the earlier set is kept. */
function mergeChanges(earlier: PendingChanges | undefined, later: PendingChanges): PendingChanges {
  if (!earlier) return later;
  return {
    previousValues: new Map([...later.previousValues, ...earlier.previousValues]),
    cause: cascadeDepthOf(later.cause) < cascadeDepthOf(earlier.cause) ? later.cause : earlier.cause,
  };
}

/** Returns the length of the chain of observer runs that caused a change. It is 0 if the shopper made the change. */
function cascadeDepthOf(source: Source | undefined): number {
  return source?.cascadeDepth ?? 0;
}
