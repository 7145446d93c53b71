import { type Edit, RoundTrip } from '../state/timeline';
import type { ActionCall } from './actionCall';
import { type ActionResult, endsSession, isRefused, isUnansweredOrUnreadable, mayHaveSucceeded } from './response';
import { roles } from './roles';

/** The reasons why a call isn't sent. */
export type SendingRule =
  /** The call waits for the response to another call. */
  | 'waits'
  /** An earlier change has failed. */
  | 'failedChange'
  /** The shopper has switched to another account or shop since the tap. */
  | 'otherShopper'
  /** The values on the page have changed since the tap. */
  | 'otherValues'
  /** The page is outdated and can't be reloaded. */
  | 'lostPage'
  /** The call of an earlier, identical tap isn't finished yet. */
  | 'repeatedTap'
  /** A field of the form has not been loaded yet. */
  | 'missingField'
  /** An error has occurred in the app itself, not at the backend. The queue has reported the error. */
  | 'fault';

/** Why a call isn't sent. */
export interface Obstacle {
  readonly rule: SendingRule;
  /** The call that blocks this one, because it has no response yet or has failed. */
  readonly other?: ActionCall | undefined;
  /**
   * What the caller gets as the result if the call will never be sent. Undefined if the call may still be sent later.
   */
  readonly result?: ActionResult;
  /**
   * Reloads the outdated page on which the order button was pressed. The order waits until the new page has arrived.
   */
  readonly reloadPage?: () => void;
}

/** Tells developers why an order, or another change that the shopper made with a tap, isn't sent. */
export type ExplainObstacle = (url: string, obstacle: Obstacle) => void;

/** The page that makes a call. */
export interface Caller {
  /** Applies the response. The promise resolves when everything that the response asks for is done. */
  applyAnswerAndWaitUntilSeen(entry: QueueEntry): Promise<void>;
  /** Sends a lost call again, at the same position in the queue. */
  retry(lost: QueueEntry): void;
  /**
   * Updates the page if the response to `entry` may lack earlier changes. Called once the backend has responded to all
   * these changes.
   */
  refetchContentOf?(entry: QueueEntry): void;
  /** Returns why the page doesn't allow an order to be sent, for example because it now shows another total. */
  findOrderObstacleAndRemedy?(order: QueueEntry): Obstacle | undefined;
}

/** A call in the queue, from the tap until its response is drawn. */
export class QueueEntry {
  /** When the call was created, sent and answered. */
  readonly roundTrip: RoundTrip;
  /**
   * "gathered" calls wait until the current event handler has finished, so that calls of one queue can be sent
   * together. "lost" calls are changes that have to be sent again.
   */
  state: 'gathered' | 'waiting' | 'sent' | 'lost' | 'ended' = 'gathered';
  answer: ActionResult | undefined;
  /** Whether a newer call has replaced this one. If so, the response to this call is ignored. */
  isReplaced = false;
  /**
   * Whether another component has started a newer search, maybe for another part of the page. If so, the app still
   * shows the nodes from this call's response, but ignores its messages and other effects.
   */
  hasNewerSearch = false;
  /**
   * Whether this call repeats a lost one. If the repeated call gets lost, too, the shopper doesn't see a second
   * message.
   */
  isRetry = false;
  /** Whether this page load or search has waited long enough for earlier changes. */
  hasWaitedEnough = false;
  /** Why the call hasn't been sent yet, or why it is never sent. */
  obstacle: Obstacle | undefined;
  /** Earlier changes that had no response when this call was sent. The response to this call may lack these changes. */
  unansweredBefore: readonly QueueEntry[] = [];
  /** The call that sends the same value again, or a newer value instead. */
  successor: QueueEntry | undefined;
  /** Called once, when the page stops waiting for the response. */
  onWaitEnd = () => {};
  /** Resolves when everything that the response asks for is done and drawn. */
  readonly done: Promise<void>;
  isDone = false;
  private resolveDone = () => {};

  constructor(
    readonly call: ActionCall,
    /** Whether account and shop are still the same as when the shopper tapped. */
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

  /** Called when everything that the response asks for is done and drawn. */
  markDoneAndResolvePromise(): void {
    this.isDone = true;
    this.resolveDone();
  }

  /**
   * Whether the response has arrived, or the call was cancelled. Also true for a lost call, because another call
   * repeats it.
   */
  get isAttemptOver(): boolean {
    return this.state === 'ended' || this.needsRetry;
  }

  /** Whether this change got lost and has to be sent again. */
  get needsRetry(): boolean {
    return this.state === 'lost';
  }

  /**
   * Whether the change needn't be sent any more, because the control has a newer value, or because the shopper has
   * switched to another account or shop.
   */
  get hasNewerValueOrOtherSession(): boolean {
    const { callbacks, edit } = this.call;
    const hasNewerValue = callbacks?.isReplaced?.() ?? edit?.isReplaced ?? false;
    return hasNewerValue || !this.isSameSession();
  }

  get isUnsent(): boolean {
    return this.state === 'gathered' || this.state === 'waiting';
  }

  /** Whether the call can never be sent, for example an order that depends on a change that has failed. */
  get isBlockedForGood(): boolean {
    return this.obstacle?.result !== undefined;
  }

  /** Whether the shopper changes something at the backend with this call. */
  get isUserChange(): boolean {
    return roles[this.call.role].changeBy === 'shopper';
  }

  /**
   * Whether a failure of this call stops later orders from being sent. True for amounts, choices, and buttons that set
   * a value on the page, such as "Gift wrap".
   */
  get blocksOrdersWhenFailed(): boolean {
    const { role, edit } = this.call;
    const setsValueOnPage = edit !== undefined && edit.holders.size > 0;
    return roles[role].blocksOrdersWhenFailed === true || (role === 'order' && setsValueOnPage);
  }

  /**
   * The latest call that has replaced this one, with the same value or a newer one. If there is none, this call itself.
   */
  get latestSuccessorOrSelf(): QueueEntry {
    return this.successor?.latestSuccessorOrSelf ?? this;
  }

  /**
   * Whether the backend has responded to this call. If newer calls have replaced this call, the latest of them counts.
   */
  get hasEndedIncludingRetries(): boolean {
    return this.latestSuccessorOrSelf.state === 'ended';
  }

  /** The edits that this call sends. */
  private get edits(): readonly Edit[] {
    const { callbacks, edit } = this.call;
    return callbacks?.edits ?? (edit ? [edit] : []);
  }

  /** Whether this call can't be sent yet because of another call ahead of it in the queue. */
  mustWaitFor(other: QueueEntry, isAppInBackground = false): boolean {
    if (other.isAttemptOver || !this.mustArriveAfter(other)) return false;
    if (!isAppInBackground) return this.mustWaitForAnswerTo(other);
    // The phone may end an app in the background at any time, so a call waits only until the other one is sent, not
    // until it is answered. Orders also wait for the responses to amounts and choices, because an order must not be
    // sent if one of them fails.
    return other.isUnsent || (this.call.role === 'order' && other.blocksOrdersWhenFailed);
  }

  /** Whether this call has to wait until the backend has responded to the other one. */
  private mustWaitForAnswerTo(other: QueueEntry): boolean {
    const { changeBy, waitsForChanges = false } = roles[this.call.role];
    // The backend must receive changes, and the calls of a named queue, in the right order, however long that takes.
    if (changeBy || areInSameQueue(this.call, other.call)) return true;
    // Pages and searches only wait for a limited time.
    return waitsForChanges && !this.hasWaitedEnough;
  }

  /**
   * Whether the backend must receive `other` before this call. That is the case if both calls are in the same named
   * queue, or if `other` is a change by the shopper. But calls in two different named queues never wait for each other.
   */
  private mustArriveAfter(other: QueueEntry): boolean {
    if (areInSameQueue(this.call, other.call)) return true;
    return other.isUserChange && !haveDifferentQueues(this.call, other.call);
  }

  /**
   * Called when the page stops waiting: the response has arrived, a newer call replaces this one, or the page is
   * closed.
   */
  notifyWaitForAnswerEnded(): void {
    const { onWaitEnd } = this;
    this.onWaitEnd = () => {};
    onWaitEnd();
  }

  /**
   * Ends the call with a response, and tells the control whether its change was accepted or refused. If the change has
   * to be sent again, the call counts as lost, and the control is told later.
   */
  endWithAnswer(answer: ActionResult): void {
    this.answer = answer;
    const mustRetry = this.mustRetryChangeAfter(answer);
    this.endWithResult(toRoundTripResult(answer), mustRetry ? 'lost' : 'ended');
    const { callbacks } = this.call;
    // If the session has ended, the shopper finds the value on the page after signing in, and sends it again.
    if (mustRetry || endsSession(answer)) this.setEditsPostponed(true);
    else if (answer.outcome === 'done') callbacks?.onAccepted?.();
    else callbacks?.onRefused?.();
  }

  /**
   * Whether the call has to be sent again, because the backend may lack its value. That is possible even after a
   * success: an earlier value may have reached the backend later, and replaced this one.
   */
  private mustRetryChangeAfter(answer: ActionResult): boolean {
    if (!this.isRepeatableChange) return false;
    if (answer.outcome === 'done') return this.mayHaveOvertakenEarlierCall;
    // If a choice may have reached the backend, the page reloads and shows whether the choice was saved. Amounts and
    // texts are sent again in any case.
    if (this.call.role === 'choice' && mayHaveSucceeded(answer)) return false;
    return isUnansweredOrUnreadable(answer);
  }

  private endWithResult(result: NonNullable<RoundTrip['result']>, state: 'lost' | 'ended'): void {
    this.roundTrip.recordResult(result);
    this.state = state;
    this.notifyWaitForAnswerEnded();
  }

  /** While edits are postponed, no response overwrites them: the backend hasn't received them yet. */
  private setEditsPostponed(isPostponed: boolean): void {
    for (const edit of this.edits) edit.isPostponed = isPostponed;
  }

  /** Whether the call sets a value, such as an amount, and can therefore be sent twice without harm. */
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

  /** Called when a newer call has replaced this one. The page ignores the response, and no longer waits for it. */
  ignoreAnswerAndEndWait(): void {
    this.isReplaced = true;
    this.notifyWaitForAnswerEnded();
  }

  /** Ends an unsent or lost call, because `newer` sends another value of the same control. The call gets no answer. */
  cancelAsRefusedInFavorOf(newer: QueueEntry): void {
    this.successor = newer;
    this.cancelAsIfRefused();
  }

  /** Ends a lost call that isn't sent again, and rolls back the values that its edits have set in the app. */
  cancelAsIfRefusedAndRollBack(): void {
    this.cancelAsIfRefused();
    this.call.callbacks?.onRefused?.();
    for (const edit of this.edits) edit.rollBack();
  }

  /**
   * Ends the call as if the backend had refused its value. Otherwise, the refusal of a later edit could bring this
   * value back.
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
 * Whether two separate taps on the same control have each set a value. Returns false for two calls made by one tap,
 * because a single tap may set several different values.
 */
export function areSettingsOfSameControl({ role, control, edit }: ActionCall, next: ActionCall): boolean {
  const areSettings = roles[role].isIdempotent === true && roles[next.role].isIdempotent === true;
  return areSettings && control !== undefined && control === next.control && edit !== next.edit;
}

/**
 * Whether one tap has started two different searches, which are both needed. A repeated search reuses its parameter
 * object, so different objects mean different searches.
 */
export function areSeparateSearches({ edit, ownParameters }: ActionCall, other: ActionCall): boolean {
  return edit !== undefined && edit === other.edit && ownParameters !== other.ownParameters;
}

/** Whether the calls are in the same named queue, which sends one request after the other. */
function areInSameQueue({ queue }: ActionCall, other: ActionCall): boolean {
  return queue !== undefined && queue === other.queue;
}

/** Whether the calls are in two different named queues. Such calls needn't wait for each other. */
export function haveDifferentQueues({ queue }: ActionCall, other: ActionCall): boolean {
  return queue !== undefined && other.queue !== undefined && queue !== other.queue;
}
