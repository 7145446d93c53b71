import { type Edit, RoundTrip } from '../state/timeline';
import type { ActionCall } from './actionCall';
import { type ActionResult, endsSession, isRefused, isUnansweredOrUnreadable, mayHaveSucceeded } from './response';
import { roles } from './roles';

/** The possible reasons why a call isn't sent. */
export type SendingRule =
  /** An earlier call has no response yet, and this call has to wait for it. */
  | 'waits'
  /** An earlier change, on which the call depends, has failed. */
  | 'failedChange'
  /** The shopper has switched to another account or shop since the tap. */
  | 'otherShopper'
  /** The values on the page have changed since the tap. */
  | 'otherValues'
  /** The page on which the shopper tapped is outdated, and can't be reloaded. */
  | 'lostPage'
  /** The call of an earlier, identical tap isn't finished yet. */
  | 'repeatedTap'
  /** The code of a form field has not been loaded yet. */
  | 'missingField'
  /** The app itself has thrown an error, not the backend. The queue has already reported the error. */
  | 'fault';

/** The reason why a call isn't sent, with details. */
export interface Obstacle {
  readonly rule: SendingRule;
  /** The earlier call that blocks this call, because the earlier call has no response yet or has failed. */
  readonly other?: ActionCall | undefined;
  /** The result that the page gets if the call will never be sent. Undefined if the call may still be sent later. */
  readonly result?: ActionResult;
  /**
   * Reloads the outdated page on which the shopper pressed the order button. The order waits until the new page has
   * arrived.
   */
  readonly reloadPage?: () => void;
}

/** Tells developers in the console why an order, or another change that the shopper made with a tap, isn't sent. */
export type ExplainObstacle = (url: string, obstacle: Obstacle) => void;

/** The page that makes a call and receives its response. */
export interface Caller {
  /**
   * Applies the response that `entry` has received. The promise resolves when all effects of the response, such as page
   * updates, are finished.
   */
  applyAnswerAndWaitUntilSeen(entry: QueueEntry): Promise<void>;
  /** Sends a lost call again. The new call takes the place of the lost call in the queue. */
  retry(lost: QueueEntry): void;
  /**
   * Updates the page again if the response to `entry` may lack earlier changes. Called once the backend has responded
   * to all of these changes.
   */
  refetchContentOf?(entry: QueueEntry): void;
  /**
   * If the page doesn't allow the order to be sent, returns the reason. Example: the total price on the page has
   * changed since the tap.
   */
  findOrderObstacleAndRemedy?(order: QueueEntry): Obstacle | undefined;
}

/** A call in the queue. The entry exists from the shopper's tap until the response to the call is drawn. */
export class QueueEntry {
  /** The times at which the call was created, sent and answered. */
  readonly roundTrip: RoundTrip;
  /**
   * "gathered": the call waits until the current event handler has finished, so that calls of one queue can be sent
   * together. "waiting": the call is sent as soon as no earlier call blocks it. "lost": the call is a change that must
   * be sent again, for example because there was no response.
   */
  state: 'gathered' | 'waiting' | 'sent' | 'lost' | 'ended' = 'gathered';
  answer: ActionResult | undefined;
  /** Whether a newer call has replaced this call. If so, the response to this call is ignored. */
  isReplaced = false;
  /**
   * Whether another component has started a search after this call. The newer search may be for another part of the
   * page, so the nodes in this call's response are still shown. But a message such as "12 products found" is not.
   */
  hasNewerSearch = false;
  /**
   * Whether this call repeats a lost call. If the repeated call gets lost as well, the shopper doesn't see a second
   * message.
   */
  isRetry = false;
  /** Whether this page load or search has waited long enough for earlier changes. */
  hasWaitedEnough = false;
  /** Why the call hasn't been sent yet, or why it is never sent. */
  obstacle: Obstacle | undefined;
  /**
   * Earlier changes that had no response when this call was sent. The response to this call may lack them, so the data
   * may have to be requested again.
   */
  unansweredBefore: readonly QueueEntry[] = [];
  /** A later call that replaces this call, with the same value or a newer one. */
  successor: QueueEntry | undefined;
  /** Called once, when the page stops waiting for the response to this call. */
  onWaitEnd = () => {};
  /** Resolves when all effects of the response are finished, and the page is drawn. */
  readonly done: Promise<void>;
  isDone = false;
  private resolveDone = () => {};

  constructor(
    readonly call: ActionCall,
    /** Returns whether the shopper still uses the same account and shop as at the time of the tap. */
    public isSameSession: () => boolean,
    readonly caller: Caller,
  ) {
    this.roundTrip = call.roundTrip ?? new RoundTrip(roles[call.role].changeBy !== undefined);
    this.done = new Promise((resolve) => {
      this.resolveDone = resolve;
    });
  }

  markSent(requestId: symbol): void {
    this.state = 'sent';
    this.roundTrip.markSent(requestId);
  }

  /** Called when all effects of the response are finished, and the page is drawn. */
  markDoneAndResolvePromise(): void {
    this.isDone = true;
    this.resolveDone();
  }

  /**
   * Whether the response has arrived, or the call was cancelled. Also true for a lost call: another call will send the
   * same change again.
   */
  get isAttemptOver(): boolean {
    return this.state === 'ended' || this.needsRetry;
  }

  /** Whether this call is a change that must be sent again, for example because there was no response. */
  get needsRetry(): boolean {
    return this.state === 'lost';
  }

  /**
   * Whether this change is obsolete: its control has a newer value, or the shopper has switched to another account or
   * shop.
   */
  get hasNewerValueOrOtherSession(): boolean {
    const { callbacks, edit } = this.call;
    const hasNewerValue = callbacks?.isReplaced?.() ?? edit?.isReplaced ?? false;
    return hasNewerValue || !this.isSameSession();
  }

  get isUnsent(): boolean {
    return this.state === 'gathered' || this.state === 'waiting';
  }

  /** Whether the call will never be sent. Example: an order that depends on a failed change. */
  get isBlockedForGood(): boolean {
    return this.obstacle?.result !== undefined;
  }

  /** Whether the call sends a change that the shopper has made. */
  get isUserChange(): boolean {
    return roles[this.call.role].changeBy === 'shopper';
  }

  /**
   * Whether later orders are blocked if this call fails. True for amounts, choices, and buttons that set a value on the
   * page, such as "Gift wrap".
   */
  get blocksOrdersWhenFailed(): boolean {
    const { role, edit } = this.call;
    const setsValueOnPage = edit !== undefined && edit.holders.size > 0;
    return roles[role].blocksOrdersWhenFailed === true || (role === 'order' && setsValueOnPage);
  }

  /** The last call in the chain of calls that replaced this call, or this call itself if it wasn't replaced. */
  get latestSuccessorOrSelf(): QueueEntry {
    return this.successor?.latestSuccessorOrSelf ?? this;
  }

  /**
   * Whether this call has ended and won't be sent again. If newer calls have replaced this call, returns whether the
   * last of them has ended.
   */
  get hasEndedIncludingRetries(): boolean {
    return this.latestSuccessorOrSelf.state === 'ended';
  }

  /** The shopper's edits whose values this call sends. */
  private get edits(): readonly Edit[] {
    const { callbacks, edit } = this.call;
    return callbacks?.edits ?? (edit ? [edit] : []);
  }

  /** Whether this call has to wait for the call `other`, which is ahead of it in the queue. */
  mustWaitFor(other: QueueEntry, isAppInBackground = false): boolean {
    if (other.isAttemptOver || !this.mustArriveAfter(other)) return false;
    if (!isAppInBackground) return this.mustWaitForAnswerTo(other);
    // Only wait until `other` has been sent, not for its response: the phone may close a background app at any time,
    // and this call would then be lost. Orders do wait for the responses to earlier changes of amounts and choices,
    // because an order must not be sent if one of these changes fails.
    return other.isUnsent || (this.call.role === 'order' && other.blocksOrdersWhenFailed);
  }

  /** Whether this call has to wait until the backend has responded to `other`. */
  private mustWaitForAnswerTo(other: QueueEntry): boolean {
    const { changeBy, waitsForChanges = false } = roles[this.call.role];
    // Changes must reach the backend in the right order, and so must the calls of a named queue. So each of these calls
    // waits for the response to the earlier call, however long the response takes.
    if (changeBy || areInSameQueue(this.call, other.call)) return true;
    // Pages and searches wait for earlier changes, but only for a limited time.
    return waitsForChanges && !this.hasWaitedEnough;
  }

  /**
   * Whether the backend must receive `other` before this call. True if both calls are in the same named queue, or if
   * `other` is a change by the shopper. But calls in two different named queues never wait for each other.
   */
  private mustArriveAfter(other: QueueEntry): boolean {
    if (areInSameQueue(this.call, other.call)) return true;
    return other.isUserChange && !haveDifferentQueues(this.call, other.call);
  }

  /**
   * Called when the page stops waiting for the response: it has arrived, a newer call replaces this call, or the page
   * is closed.
   */
  notifyWaitForAnswerEnded(): void {
    const { onWaitEnd } = this;
    this.onWaitEnd = () => {};
    onWaitEnd();
  }

  /**
   * Ends the call with a response, and tells the control whether its change was accepted or refused. If the change must
   * be sent again, the call counts as lost, and the control only gets the result of the later attempt.
   */
  endWithAnswer(answer: ActionResult): void {
    this.answer = answer;
    const mustRetry = this.mustRetryChangeAfter(answer);
    this.endWithResult(toRoundTripResult(answer), mustRetry ? 'lost' : 'ended');
    const { callbacks } = this.call;
    // If the session has ended, the value stays on the page. After signing in, the shopper still sees it and can send
    // it again.
    if (mustRetry || endsSession(answer)) this.setEditsPostponed(true);
    else if (answer.outcome === 'done') callbacks?.onAccepted?.();
    else callbacks?.onRefused?.();
  }

  /**
   * Whether the call must be sent again, because the backend may not have its value. This can happen even if the call
   * has succeeded: an older call may have arrived after it and overwritten the value.
   */
  private mustRetryChangeAfter(answer: ActionResult): boolean {
    if (!this.isRepeatableChange) return false;
    if (answer.outcome === 'done') return this.mayHaveOvertakenEarlierCall;
    // Don't send a choice again if it may have reached the backend: the page reloads instead, and shows whether the
    // choice was saved. Amounts and texts are always sent again.
    if (this.call.role === 'choice' && mayHaveSucceeded(answer)) return false;
    return isUnansweredOrUnreadable(answer);
  }

  private endWithResult(result: NonNullable<RoundTrip['result']>, state: 'lost' | 'ended'): void {
    this.roundTrip.recordResult(result);
    this.state = state;
    this.notifyWaitForAnswerEnded();
  }

  /**
   * Marks the edits of this call as postponed, or removes the mark. The backend may not have received postponed edits
   * yet, so responses don't overwrite their values.
   */
  private setEditsPostponed(isPostponed: boolean): void {
    for (const edit of this.edits) edit.isPostponed = isPostponed;
  }

  /** Whether the call sets a value, such as an amount, and can safely be sent twice. */
  get isRepeatableChange(): boolean {
    return roles[this.call.role].isIdempotent === true && !this.call.callbacks?.neverRetry;
  }

  /**
   * Whether this call may have reached the backend before an amount or choice that was sent earlier. This can happen
   * when the app goes to the background, because calls are then sent without waiting for earlier responses.
   */
  private get mayHaveOvertakenEarlierCall(): boolean {
    return this.unansweredBefore.some(
      ({ call }) => roles[call.role].isIdempotent && !haveDifferentQueues(this.call, call),
    );
  }

  /**
   * Called when a newer call has replaced this call. The page then ignores the response to this call, and stops waiting
   * for it.
   */
  ignoreAnswerAndEndWait(): void {
    this.isReplaced = true;
    this.notifyWaitForAnswerEnded();
  }

  /** Cancels a call that was never sent or got lost, because `newer` sends a newer value from the same control. */
  cancelAsRefusedInFavorOf(newer: QueueEntry): void {
    this.successor = newer;
    this.cancelAsIfRefused();
  }

  /** Cancels a lost call that won't be sent again, and restores the values that its edits have changed in the app. */
  cancelAsIfRefusedAndRollBack(): void {
    this.cancelAsIfRefused();
    this.call.callbacks?.onRefused?.();
    for (const edit of this.edits) edit.rollBack();
  }

  /**
   * Ends the call as if the backend had refused its value. Otherwise, the control could return to this value when a
   * later edit is refused.
   */
  private cancelAsIfRefused(): void {
    this.isReplaced = true;
    this.setEditsPostponed(false);
    this.endWithResult('refused', 'ended');
  }
}

function toRoundTripResult(answer: ActionResult): NonNullable<RoundTrip['result']> {
  if (answer.outcome === 'done') return 'accepted';
  return isRefused(answer) ? 'refused' : 'lost';
}

/**
 * Whether two separate taps on the same control have each set a value. Returns false if a single tap has made both
 * calls, because one tap may set several different values.
 */
export function areSettingsOfSameControl({ role, control, edit }: ActionCall, next: ActionCall): boolean {
  const areSettings = roles[role].isIdempotent === true && roles[next.role].isIdempotent === true;
  return areSettings && control !== undefined && control === next.control && edit !== next.edit;
}

/**
 * Whether one tap has started two different searches, so that both responses are needed. When a search is repeated, it
 * keeps its `ownParameters` object, so different objects mean different searches.
 */
export function areSeparateSearches({ edit, ownParameters }: ActionCall, other: ActionCall): boolean {
  return edit !== undefined && edit === other.edit && ownParameters !== other.ownParameters;
}

/** Whether both calls are in the same named queue. Such calls are sent one after the other. */
function areInSameQueue({ queue }: ActionCall, other: ActionCall): boolean {
  return queue !== undefined && queue === other.queue;
}

/** Whether the calls are in two different named queues. Such calls never wait for each other. */
export function haveDifferentQueues({ queue }: ActionCall, other: ActionCall): boolean {
  return queue !== undefined && other.queue !== undefined && queue !== other.queue;
}
