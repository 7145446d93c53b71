import { RoundTrip } from '../state/timeline';
import type { ActionCall } from './actionCall';
import { type ActionResult, endsSession, isRefused, isUnansweredOrUnreadable, mayHaveSucceeded } from './response';
import { roles } from './roles';

/** The rules by which a call isn't sent. */
export type SendingRule =
  /** It waits for the response to another call. */
  | 'waits'
  /** A change before it has failed. */
  | 'failedChange'
  /** The shopper has another account, or another shop, than at the tap. */
  | 'otherShopper'
  /** The page has come to show other values than at the tap. */
  | 'otherValues'
  /** The page is outdated, and can't be reloaded. */
  | 'lostPage'
  /** The same tap is being sent already. */
  | 'repeatedTap'
  /** A field of the form has not been loaded yet. */
  | 'missingField'
  /** The app itself has failed, and reports that. */
  | 'fault';

/** Why a call isn't sent. */
export interface Obstacle {
  readonly rule: SendingRule;
  /** The call that is the reason. */
  readonly other?: ActionCall | undefined;
  /** How the call ends without being sent. A call without a result may still be sent later. */
  readonly result?: ActionResult;
}

/** Tells developers why an order, or another change by a tap, isn't sent. */
export type ExplainObstacle = (url: string, obstacle: Obstacle) => void;

/** Who makes calls: a page. */
export interface Caller {
  /** Ends when all is done that the answer asks for. */
  handleAnswer(entry: QueueEntry): Promise<void>;
  /** Makes a call that got lost once more, in its place. */
  retry(lost: QueueEntry): void;
  /** What the answer lacked has an answer by now. */
  refetchIfStale?(entry: QueueEntry): void;
  /** The turn of an order has come. The result is for one that stays here: for a while, or for good. */
  findObstacleToOrder?(order: QueueEntry): Obstacle | undefined;
}

/** A call's place among all others, from the tap until all is done that its answer asks for. */
export class QueueEntry {
  /** Its place in all that happens. */
  readonly roundTrip: RoundTrip;
  /** Those of a queue are "gathered" until all have come that one moment brings. */
  state: 'gathered' | 'waiting' | 'sent' | 'answered' = 'gathered';
  answer: ActionResult | undefined;
  /** Something newer has taken its place: nobody is to see its answer. */
  isReplaced = false;
  /** Another component has looked for something since, maybe for another part of the page: all else of its answer is old. */
  hasNewerSearch = false;
  /** What it was to set has not got through, and is told once more. */
  needsRetry = false;
  /** That it got lost is no news to the shopper. */
  isRetry = false;
  /** It only asks, and has waited long enough. */
  hasWaitedEnough = false;
  /** Why an order stays here for good: something that was set before it has failed. */
  permanentObstacle: Obstacle | undefined;
  /** Why it has not been sent yet. */
  obstacle: Obstacle | undefined;
  /** What had no answer when it was sent, so that its own answer lacks that. */
  unansweredBefore: readonly QueueEntry[] = [];
  /** This tells the backend the same once more, or something newer. */
  successor: QueueEntry | undefined;
  /** Called once, when the page no longer waits for its answer. */
  onWaitEnd = () => {};
  /** Ends when all is done that its answer asks for, and the screen shows it. */
  readonly done: Promise<void>;
  isDone = false;
  markDone = () => {};

  constructor(
    readonly call: ActionCall,
    /** The shopper is still who they were when they set it off, in the same shop. */
    public isSameSession: () => boolean,
    readonly caller: Caller,
  ) {
    this.roundTrip = call.roundTrip ?? new RoundTrip(roles[call.role].changeBy !== undefined);
    this.done = new Promise((resolve) => {
      this.markDone = resolve;
    });
  }

  get isAnswered(): boolean {
    return this.state === 'answered';
  }

  get isUnsent(): boolean {
    return !this.isAnswered && this.state !== 'sent';
  }

  /** The shopper tells something by it. */
  get isUserChange(): boolean {
    return roles[this.call.role].changeBy === 'shopper';
  }

  /** No order goes out when it has failed: an amount, a choice, or what a button has set on the page, such as "Gift wrap". */
  get blocksOrdersWhenFailed(): boolean {
    const { role, edit } = this.call;
    return roles[role].blocksOrdersWhenFailed === true || (role === 'order' && (edit?.holders.size ?? 0) > 0);
  }

  /** The one that tells it last. */
  get latestSuccessorOrSelf(): QueueEntry {
    return this.successor?.latestSuccessorOrSelf ?? this;
  }

  /** The backend has answered what it tells. */
  get hasFinalAnswer(): boolean {
    return this.latestSuccessorOrSelf.isAnswered && !this.latestSuccessorOrSelf.needsRetry;
  }

  /** What the shopper has done that it tells. */
  private get edits() {
    const { callbacks, edit } = this.call;
    return callbacks?.edits ?? (edit ? [edit] : []);
  }

  /** Whether it stays here because of the other one, which is ahead of it. `isAppInBackground`: the phone may end the app at any time. */
  mustWaitFor(other: QueueEntry, isAppInBackground: boolean): boolean {
    const { role, queue } = this.call;
    const isSameQueue = queue !== undefined && queue === other.call.queue;
    if (other.isAnswered || !(isSameQueue || other.isUserChange) || haveDifferentQueues(this.call, other.call))
      return false;
    if (isAppInBackground) return other.isUnsent || (role === 'order' && other.blocksOrdersWhenFailed);
    return (
      isSameQueue ||
      roles[role].changeBy !== undefined ||
      (roles[role].waitsForChanges === true && !this.hasWaitedEnough)
    );
  }

  /** Its answer has come, or something newer has been asked for, or the page has gone. */
  stopWaitingForAnswer(): void {
    const end = this.onWaitEnd;
    this.onWaitEnd = () => {};
    end();
  }

  receive(answer: ActionResult): void {
    const isDone = answer.outcome === 'done';
    this.answer = answer;
    this.roundTrip.markAnswered(!isDone, isRefused(answer));
    // A choice that may have arrived gives way to what the page then says. Amounts and words are told once more in any case.
    const hasFailed = isUnansweredOrUnreadable(answer) && !(this.call.role === 'choice' && mayHaveSucceeded(answer));
    this.needsRetry = this.canRetry && (hasFailed || (isDone && this.mayHaveOvertakenEarlierCall));
    this.state = 'answered';
    this.stopWaitingForAnswer();
    // Whoever has to sign in again finds what they had set.
    if (this.needsRetry || endsSession(answer)) for (const edit of this.edits) edit.isPostponed = true;
    else if (isDone) this.call.callbacks?.onAccepted?.();
    else this.call.callbacks?.onRefused?.();
  }

  /** What it tells is an amount, a choice or words, and it makes no difference how often the backend hears of that. */
  get canRetry(): boolean {
    return roles[this.call.role].isIdempotent === true && !this.call.callbacks?.neverRetry;
  }

  /** It has left with the app, ahead of the answer to another one. Nobody knows in which order the backend has taken them. */
  private get mayHaveOvertakenEarlierCall(): boolean {
    return this.unansweredBefore.some(
      ({ call }) => roles[call.role].isIdempotent && !haveDifferentQueues(this.call, call),
    );
  }

  /** What it was to set is told by another one, or by none. */
  cancel(successor?: QueueEntry): void {
    this.isReplaced = true;
    this.needsRetry = false;
    this.successor = successor;
    for (const edit of this.edits) edit.isPostponed = false;
    // Nobody is led back to a value that the backend never had.
    this.roundTrip.markAnswered(true);
    if (!successor) for (const edit of this.edits) edit.rollBack();
    this.state = 'answered';
    this.stopWaitingForAnswer();
  }
}

/** Both set something, with the same control. One tap may tell several things. */
export function areSettingsOfSameControl({ role, control, edit }: ActionCall, next: ActionCall): boolean {
  const areSettings = roles[role].isIdempotent === true && roles[next.role].isIdempotent === true;
  return areSettings && control !== undefined && control === next.control && edit !== next.edit;
}

/** One tap may look for several things. What is looked for once more is the same as before. */
export function areSeparateSearches({ edit, ownParameters }: ActionCall, other: ActionCall): boolean {
  return edit !== undefined && edit === other.edit && ownParameters !== other.ownParameters;
}

/** Documents give queues of their own to what need not wait for each other. */
export function haveDifferentQueues({ queue }: ActionCall, other: ActionCall): boolean {
  return queue !== undefined && other.queue !== undefined && queue !== other.queue;
}
