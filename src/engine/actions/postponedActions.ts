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
/** An event for which responses can define actions, such as leaving the page or returning to the app. */
export type PageOrAppEvent = (typeof pageAndAppEvents)[number];

interface WaitingAction {
  readonly timedAction: TimedAction;
  cancel(): void;
}

/** The shortest delay, which also applies to actions with a delay of 0. */
const minDelayMs = 32;
/** Actions with a shorter delay are slowed down when their responses schedule them again and again. */
const shortDelayMs = 250;

/**
 * Actions that a response has scheduled for an event, such as closing the page, or for a time. Timed actions run once,
 * and wait while the app is in the background.
 */
export class PostponedActions {
  private readonly actionsByEvent = new Map<PageOrAppEvent, ActionItem[]>(
    pageAndAppEvents.map((moment) => [moment, []]),
  );
  private waitingActions: readonly WaitingAction[] = [];

  constructor(private readonly run: (action: ActionItem) => void) {}

  get hasTimedActions(): boolean {
    return this.waitingActions.length > 0;
  }

  /** Adds the actions that a response defines for events. Actions that are already there aren't added twice. */
  addActionsForEvents(result: Pick<ActionResult, PageOrAppEvent>): void {
    for (const [moment, known] of this.actionsByEvent) {
      for (const item of result[moment]) {
        if (!known.some((other) => deepEqual(other, item))) known.push(item);
      }
    }
  }

  actionsFor(event: PageOrAppEvent): readonly ActionItem[] {
    return this.actionsByEvent.get(event) ?? [];
  }

  /** Schedules the timed actions of a response. They replace scheduled actions with the same request. */
  scheduleOrReplace(timedActions: readonly TimedAction[], causeChain?: CauseChain): void {
    this.cancelWhere((waiting) => timedActions.some((polling) => isSameAction(waiting.timedAction, polling)));
    for (const timedAction of timedActions) {
      const isHurried = timedAction.timeInMilliseconds < shortDelayMs;
      const time = Math.max(
        timedAction.timeInMilliseconds,
        minDelayMs,
        isHurried ? new CauseChain(causeChain).requestDelayMs : 0,
      );
      const run = () => {
        this.cancelWhere((other) => other === waiting);
        this.run(timedAction);
      };
      const timer = setTimeout(() => {
        waiting.cancel = runWhenVisible(run);
      }, time);
      const waiting = { timedAction, cancel: () => clearTimeout(timer) };
      this.waitingActions = [...this.waitingActions, waiting];
    }
  }

  /** Called when the page is closed. */
  cancelTimedActions(): void {
    this.cancelWhere(() => true);
  }

  private cancelWhere(isDropped: (waiting: WaitingAction) => boolean): void {
    for (const waiting of this.waitingActions.filter(isDropped)) waiting.cancel();
    this.waitingActions = this.waitingActions.filter((waiting) => !isDropped(waiting));
  }
}

/** Whether both actions send the same request, even if at different times. */
function isSameAction(one: ActionItem, other: ActionItem): boolean {
  return one.type === other.type && one.action === other.action && deepEqual(one.parameters, other.parameters);
}
