import { runWhenVisible } from '../../platform/runWhenVisible';
import { deepEqual } from '../../records/values';
import { CauseChain } from '../state/causeChain';
import type { ActionItem, ActionResult, TimedAction } from './response';

const pageAndAppEvents = [
  'onAppPaused',
  'onAppResumed',
  'onPagePaused',
  'onPageResumed',
  'onPageClosed',
  'onPagePopped',
] as const;
/** An event, such as leaving the page or returning to the app, for which responses can define actions. */
export type PageOrAppEvent = (typeof pageAndAppEvents)[number];

interface WaitingAction {
  readonly timedAction: TimedAction;
  readonly cancel: () => void;
}

/** The shortest delay, which also applies to actions with a delay of 0. */
const minDelayMs = 32;
/** Actions with a shorter delay are slowed down if their responses keep scheduling the same actions. */
const shortDelayMs = 250;

/**
 * Actions that a response has postponed until an event, such as the page closing, or until a given time has passed.
 * Timed actions run once. While the app is in the background, they wait.
 */
export class PostponedActions {
  private readonly actionsByEvent = new Map<PageOrAppEvent, ActionItem[]>(pageAndAppEvents.map((event) => [event, []]));
  private waitingActions: readonly WaitingAction[] = [];

  constructor(private readonly run: (action: ActionItem) => void) {}

  get hasTimedActions(): boolean {
    return this.waitingActions.length > 0;
  }

  /** Adds the actions that a response defines for events. Actions that are already there aren't added twice. */
  addActionsForEvents(result: Pick<ActionResult, PageOrAppEvent>): void {
    for (const [event, actions] of this.actionsByEvent) {
      for (const action of result[event]) {
        if (!actions.some((other) => deepEqual(other, action))) actions.push(action);
      }
    }
  }

  actionsFor(event: PageOrAppEvent): readonly ActionItem[] {
    return this.actionsByEvent.get(event) ?? [];
  }

  /**
   * Schedules the timed actions of a response. If the same action is already scheduled, the new one replaces it. If the
   * app is in the background after the delay, the action waits until the app is visible again.
   */
  scheduleAndReplaceSameActions(timedActions: readonly TimedAction[], causeChain?: CauseChain): void {
    this.cancelWhere((waiting) => timedActions.some((timedAction) => isSameAction(waiting.timedAction, timedAction)));
    for (const timedAction of timedActions) {
      const run = () => {
        this.waitingActions = this.waitingActions.filter((waiting) => waiting.timedAction !== timedAction);
        this.run(timedAction);
      };
      const cancel = runAfterDelayThenWhenVisible(run, determineDelayMs(timedAction, causeChain));
      this.waitingActions = [...this.waitingActions, { timedAction, cancel }];
    }
  }

  /** Called when the page is closed. Actions for events, such as `onPageClosed`, can still run. */
  cancelAllTimedActions(): void {
    this.cancelWhere(() => true);
  }

  private cancelWhere(isCancelled: (waiting: WaitingAction) => boolean): void {
    for (const waiting of this.waitingActions.filter(isCancelled)) waiting.cancel();
    this.waitingActions = this.waitingActions.filter((waiting) => !isCancelled(waiting));
  }
}

/**
 * Runs a function after a delay or, if the app is in the background by then, when the app is visible again. Returns a
 * function that cancels the run.
 */
function runAfterDelayThenWhenVisible(run: () => void, delayMs: number): () => void {
  let cancel = () => clearTimeout(timer);
  const timer = setTimeout(() => {
    cancel = runWhenVisible(run);
  }, delayMs);
  return () => cancel();
}

/**
 * Returns the delay of a timed action, which is longer if the action is part of an endless loop. `causeChain` contains
 * the requests and actions that led to this action. The response to the last request has scheduled the action.
 */
function determineDelayMs({ timeInMilliseconds }: TimedAction, causeChain: CauseChain | undefined): number {
  const delayMs = Math.max(timeInMilliseconds, minDelayMs);
  if (timeInMilliseconds >= shortDelayMs) return delayMs;
  // The response to the action may schedule the same action again. Without a longer delay, requests would then follow
  // each other without a pause.
  const chainWithAction = new CauseChain(causeChain);
  return Math.max(delayMs, chainWithAction.remainingLoopDelayMs);
}

/** Whether both actions send the same request. When they run doesn't matter. */
function isSameAction(one: ActionItem, other: ActionItem): boolean {
  return one.type === other.type && one.action === other.action && deepEqual(one.parameters, other.parameters);
}
