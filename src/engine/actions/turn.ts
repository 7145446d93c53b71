import { Question } from '../state/timeline';
import type { ActionCall } from './call';
import { type ActionResult, endsSession, isRefused, isUnanswered, isUnsure } from './response';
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
  take(turn: Turn): Promise<void>;
  /** Makes a call that got lost once more, in its place. */
  tellAgain(lost: Turn): void;
  /** What the answer lacked has an answer by now. */
  lookAgain?(turn: Turn): void;
  /** The turn of an order has come. The result is for one that stays here: for a while, or for good. */
  holdBack?(order: Turn): Obstacle | undefined;
}

/** A call's place among all others, from the tap until all is done that its answer asks for. */
export class Turn {
  /** Its place in all that happens. */
  readonly question: Question;
  /** Those of a queue are "gathered" until all have come that one moment brings. */
  state: 'gathered' | 'waiting' | 'sent' | 'answered' = 'gathered';
  answer: ActionResult | undefined;
  /** Something newer has taken its place: nobody is to see its answer. */
  isReplaced = false;
  /** Another component has looked for something since, maybe for another part of the page: all else of its answer is old. */
  isPassed = false;
  /** What it was to set has not got through, and is told once more. */
  isLost = false;
  /** That it got lost is no news to the shopper. */
  isToldAgain = false;
  /** It only asks, and has waited long enough. */
  isImpatient = false;
  /** Why an order stays here for good: something that was set before it has failed. */
  refusal: Obstacle | undefined;
  /** Why it has not been sent yet. */
  obstacle: Obstacle | undefined;
  /** What had no answer when it was sent, so that its own answer lacks that. */
  lacks: readonly Turn[] = [];
  /** This tells the backend the same once more, or something newer. */
  successor: Turn | undefined;
  /** Called once, when the page no longer waits for its answer. */
  whenOver = () => {};
  /** Ends when all is done that its answer asks for, and the screen shows it. */
  readonly done: Promise<void>;
  isDone = false;
  markDone = () => {};

  constructor(
    readonly call: ActionCall,
    /** The shopper is still who they were when they set it off, in the same shop. */
    public isTheirs: () => boolean,
    readonly caller: Caller,
  ) {
    this.question = call.question ?? new Question(roles[call.role].tells !== undefined);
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
  get isChange(): boolean {
    return roles[this.call.role].tells === 'shopper';
  }

  /** No order goes out when it has failed: an amount, a choice, or what a button has set on the page, such as "Gift wrap". */
  get isNeeded(): boolean {
    const { role, tap } = this.call;
    return roles[role].isNeeded === true || (role === 'order' && (tap?.settings.size ?? 0) > 0);
  }

  /** The one that tells it last. */
  get last(): Turn {
    return this.successor?.last ?? this;
  }

  /** The backend has answered what it tells. */
  get isSettled(): boolean {
    return this.last.isAnswered && !this.last.isLost;
  }

  /** What the shopper has done that it tells. */
  private get deeds() {
    const { telling, tap } = this.call;
    return telling?.deeds ?? (tap ? [tap] : []);
  }

  /** Whether it stays here because of the other one, which is ahead of it. `isAway`: the phone may end the app at any time. */
  waitsFor(other: Turn, isAway: boolean): boolean {
    const { role, queue } = this.call;
    const isSameQueue = queue !== undefined && queue === other.call.queue;
    if (other.isAnswered || !(isSameQueue || other.isChange) || areInOwnQueues(this.call, other.call)) return false;
    if (isAway) return other.isUnsent || (role === 'order' && other.isNeeded);
    return isSameQueue || roles[role].tells !== undefined || (roles[role].waits === true && !this.isImpatient);
  }

  /** Its answer has come, or something newer has been asked for, or the page has gone. */
  stopWaiting(): void {
    const end = this.whenOver;
    this.whenOver = () => {};
    end();
  }

  receive(answer: ActionResult): void {
    const isDone = answer.outcome === 'done';
    this.answer = answer;
    this.question.end(!isDone, isRefused(answer));
    // A choice that may have arrived gives way to what the page then says. Amounts and words are told once more in any case.
    const hasFailed = isUnanswered(answer) && !(this.call.role === 'choice' && isUnsure(answer));
    this.isLost = this.mayBeToldAgain && (hasFailed || (isDone && this.hasOvertaken));
    this.state = 'answered';
    this.stopWaiting();
    // Whoever has to sign in again finds what they had set.
    if (this.isLost || endsSession(answer)) for (const deed of this.deeds) deed.isPutOff = true;
    else if (isDone) this.call.telling?.onArrived?.();
    else this.call.telling?.onRefused?.();
  }

  /** What it tells is an amount, a choice or words, and it makes no difference how often the backend hears of that. */
  get mayBeToldAgain(): boolean {
    return roles[this.call.role].sets === true && !this.call.telling?.isOnce;
  }

  /** It has left with the app, ahead of the answer to another one. Nobody knows in which order the backend has taken them. */
  private get hasOvertaken(): boolean {
    return this.lacks.some(({ call }) => roles[call.role].sets && !areInOwnQueues(this.call, call));
  }

  /** What it was to set is told by another one, or by none. */
  giveUp(successor?: Turn): void {
    this.isReplaced = true;
    this.isLost = false;
    this.successor = successor;
    for (const deed of this.deeds) deed.isPutOff = false;
    // Nobody is led back to a value that the backend never had.
    this.question.end(true);
    if (!successor) for (const deed of this.deeds) deed.takeBack();
    this.state = 'answered';
    this.stopWaiting();
  }
}

/** Both set something, with the same control. One tap may tell several things. */
export function isSameControl({ role, control, tap }: ActionCall, next: ActionCall): boolean {
  const areSettings = roles[role].sets === true && roles[next.role].sets === true;
  return areSettings && control !== undefined && control === next.control && tap !== next.tap;
}

/** One tap may look for several things. What is looked for once more is the same as before. */
export function areApart({ tap, own }: ActionCall, other: ActionCall): boolean {
  return tap !== undefined && tap === other.tap && own !== other.own;
}

/** Documents give queues of their own to what need not wait for each other. */
export function areInOwnQueues({ queue }: ActionCall, other: ActionCall): boolean {
  return queue !== undefined && other.queue !== undefined && queue !== other.queue;
}
