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
/** The page or the app goes away, or comes back. */
export type PageOrAppEvent = (typeof pageAndAppEvents)[number];

interface WaitingAction {
  readonly timedAction: TimedAction;
  cancel(): void;
}

/** What runs at once does so after so many milliseconds. */
const minDelayMs = 32;
/** Answers that ask on and on for the next one so soon get it less often. */
const shortDelayMs = 250;

/**
 * What a page's answers want run later: at certain moments, or after a time, once each. While another app is in front of this
 * one those wait, however often that time has passed.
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

  /** Takes up what is for certain moments. An action that is there already is not added again. */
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

  /** Takes up the list of an answer. It replaces what earlier answers have scheduled for the same requests. */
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

  /** The page has closed. */
  cancelTimedActions(): void {
    this.cancelWhere(() => true);
  }

  private cancelWhere(isDropped: (waiting: WaitingAction) => boolean): void {
    for (const waiting of this.waitingActions.filter(isDropped)) waiting.cancel();
    this.waitingActions = this.waitingActions.filter((waiting) => !isDropped(waiting));
  }
}

/** Whether both send the same request, at whatever time. */
function isSameAction(one: ActionItem, other: ActionItem): boolean {
  return one.type === other.type && one.action === other.action && deepEqual(one.parameters, other.parameters);
}
