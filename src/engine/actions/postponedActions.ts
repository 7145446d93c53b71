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
/** An event for which a response can define actions, such as `onPageClosed`. */
export type PageOrAppEvent = (typeof pageAndAppEvents)[number];

interface WaitingAction {
  readonly timedAction: TimedAction;
  readonly cancel: () => void;
}

/** The minimum delay of a timed action. It also applies to actions with a delay of 0. */
const minDelayMs = 32;
/**
 * If an action has a shorter delay than this, and the response to the action schedules the same action again and again,
 * the delay is extended.
 */
const shortDelayMs = 250;

/**
 * Actions that a response has postponed until an event, such as the closing of the page, or for a given time. Timed
 * actions run once. If the app is in the background when the time is over, they run when the app is visible again.
 */
export class PostponedActions {
  private readonly actionsByEvent = new Map<PageOrAppEvent, ActionItem[]>(pageAndAppEvents.map((event) => [event, []]));
  private waitingActions: readonly WaitingAction[] = [];

  constructor(private readonly run: (action: ActionItem) => void) {}

  get hasTimedActions(): boolean {
    return this.waitingActions.length > 0;
  }

  /**
   * Adds the actions that a response defines for events. If an event already has the same action, it isn't added twice.
   */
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
   * Schedules the timed actions of a response. If the same action is already scheduled, the new action replaces it. If
   * the app is in the background after the delay, the action runs when the app is visible again.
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

  /**
   * Called when the page is closed. Only cancels timed actions: actions for events, such as `onPageClosed`, can still
   * run.
   */
  cancelAllTimedActions(): void {
    this.cancelWhere(() => true);
  }

  private cancelWhere(isCancelled: (waiting: WaitingAction) => boolean): void {
    for (const waiting of this.waitingActions.filter(isCancelled)) waiting.cancel();
    this.waitingActions = this.waitingActions.filter((waiting) => !isCancelled(waiting));
  }
}

/**
 * Runs a function after a delay. If the app is in the background by then, the function runs when the app is visible
 * again. Returns a function that cancels the run.
 */
function runAfterDelayThenWhenVisible(run: () => void, delayMs: number): () => void {
  let cancel = () => clearTimeout(timer);
  const timer = setTimeout(() => {
    cancel = runWhenVisible(run);
  }, delayMs);
  return () => cancel();
}

/**
 * Returns the delay of a timed action. The delay is extended if the action is part of an endless loop. `causeChain`
 * lists the requests and actions that led to this action, and ends with the request whose response scheduled it.
 */
function determineDelayMs({ timeInMilliseconds }: TimedAction, causeChain: CauseChain | undefined): number {
  const delayMs = Math.max(timeInMilliseconds, minDelayMs);
  if (timeInMilliseconds >= shortDelayMs) return delayMs;
  // The response to the action may schedule the same action again. Without a longer delay, the app would send one
  // request after the other without a pause.
  const chainWithAction = new CauseChain(causeChain);
  return Math.max(delayMs, chainWithAction.remainingLoopDelayMs);
}

/** Whether both actions send the same request. Ignores their delays. */
function isSameAction(one: ActionItem, other: ActionItem): boolean {
  return one.type === other.type && one.action === other.action && deepEqual(one.parameters, other.parameters);
}
