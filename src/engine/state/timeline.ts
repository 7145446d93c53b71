import { Chain } from './chain';

/** All pages count together, as they share states. */
let latest = 0;
/** The two calls to change something that the backend has answered last, on whichever page. */
let latestChanges: readonly Question[] = [];

/** The current position in the order of all that happens in the app, to compare with `Deed.at`. */
export function positionNow(): number {
  return latest;
}

/** Something that holds what a deed has set. */
export interface Setting {
  /** The deed counts as never done: what was there before holds again. */
  takeBack(deed: Deed): void;
}

/**
 * Something that the shopper has done on a page, or that its observers have done because of another change. All that was set
 * with it stays or goes back together, wherever it is held.
 */
export class Deed {
  readonly at = ++latest;
  readonly chain: Chain;
  /** The latest call that has told the backend of it. */
  toldBy: Question | undefined;
  /** There was a call for it alone, so the backend has made up its mind about it. Others only take it along. */
  isHeard = false;
  /** It is going to be told. No answer can know of it before. */
  isPutOff = false;
  /** The shopper has looked for something with it. That stays theirs, whatever other calls take it along. */
  isLookedFor = false;
  /** A control holds what was set with it. */
  isChoice = false;
  /** That control says something else by now. */
  isOver = false;
  /** All that holds something that was set with it. */
  readonly settings = new Set<Setting>();
  /** What was looked for with it has come at some time, or was last refused. */
  private look: 'found' | 'refused' | undefined;

  /**
   * So many runs of observers in a row have led to it: none to what the shopper does. `cause` has brought what it happened
   * on. What observers have done of a deed is a part of that, their `origin`.
   */
  constructor(
    readonly distance = 0,
    cause?: Moment,
    readonly origin?: Moment,
  ) {
    this.chain = new Chain(cause?.chain);
  }

  /** What observers have done is a part of what the shopper did. */
  get root(): Deed {
    return this.origin instanceof Deed ? this.origin.root : this;
  }

  /** The backend has not taken it, or there was no answer. */
  get isRefused(): boolean {
    return this.look === 'refused' || (this.isHeard && !this.isPutOff && this.toldBy?.hasFailed === true);
  }

  /** Its call may still fail. */
  get isOpen(): boolean {
    const isSought = this.isLookedFor && !this.look;
    return isSought || this.isPutOff || (this.isHeard && this.toldBy?.hasFailed === undefined);
  }

  /**
   * The backend has made up its mind about it. Two seats that buttons have chosen, and that an order has taken along, are
   * booked by then. What a control has set stays as long as the control says so.
   */
  get isDecided(): boolean {
    const { origin, isHeard, isChoice, isOver, toldBy } = this.root;
    // Observers have calculated it from an answer, and the shopper had no part in that.
    return origin !== undefined || isHeard || ((!isChoice || isOver) && toldBy?.hasFailed === false);
  }

  /** The control says something else by now, and no call was made for this: a finger has passed it on its way, say. */
  get isPassed(): boolean {
    return this.isOver && !this.isHeard && !this.isLookedFor;
  }

  /** A call tells the backend of it, for itself or along with something else. */
  tell(question: Question, isForItself: boolean): void {
    if (isForItself) this.isPutOff = false;
    if (isForItself || !this.isHeard) this.toldBy = question;
    this.isHeard ||= isForItself;
  }

  takeBack(): void {
    for (const setting of this.settings) setting.takeBack(this);
  }

  /** What was looked for with it has an answer. A refusal of what has come before is only late. */
  endLook(isRefused: boolean): void {
    if (isRefused && this.look === 'found') return;
    const isOther = isRefused || this.look === 'refused';
    this.look = isRefused ? 'refused' : 'found';
    if (isOther) this.takeBack();
  }

  /** The shopper has the page before their eyes. */
  readonly knows = () => true;
}

/** Observers that ask the backend because of its own answer go in a circle sooner than those that only calculate. */
const wayToBackend = 5;

/** A call that a page has sent. Its answer may come late, and then tells how things were. */
export class Question {
  readonly at = ++latest;
  /** Identifies the HTTP request. Values keep their question for long, so it must not refer to calls, which hold their page. */
  private request: symbol | undefined;
  private sentAt = this.at;
  /** Only for one that was to change something. */
  private answeredAt: number | undefined;
  private isRefused = false;
  readonly distance: number;
  readonly chain: Chain;
  /** It brings a page, which loads again when it lacks a change. All else gives way to the answer to that. */
  comesAgain = false;
  /** Refused, or lost on the way; undefined until there is an answer. */
  hasFailed: boolean | undefined;
  /** When the shopper has looked for what it asks for, maybe once more. */
  lookedAt: number | undefined;
  /** Its answer decides about all that controls have looked for by then. */
  decidesUntil = 0;

  /** `before`: the call whose answer came last, for one that the page sends by itself. */
  constructor(
    readonly isChange: boolean,
    cause?: Deed,
    before?: Question,
  ) {
    this.chain = cause?.chain ?? new Chain(before?.chain);
    this.distance = cause?.distance ? cause.distance + wayToBackend : 0;
  }

  /** It may have had to wait for earlier ones, or go with others in one `request`. */
  send(request?: symbol): void {
    this.request = request;
    this.sentAt = ++latest;
  }

  end(hasFailed: boolean, isRefused = hasFailed): void {
    this.hasFailed = hasFailed;
    this.isRefused = isRefused;
    if (this.isChange) this.answeredAt = ++latest;
  }

  /** The backend may have changed since it has written the answer. */
  get isOutdated(): boolean {
    return latestChanges.some((other) => other !== this && this.sentAt < (other.answeredAt ?? 0));
  }

  /** Whether its answer has been written with this in mind, so that it may take the place of what came of it. */
  knows(other: Moment): boolean {
    if (other === this) return true;
    if (other instanceof Deed) {
      if (other.isPutOff) return false;
      // What they have only looked for is known to what was asked for with it, whoever else takes it along.
      if (other.isLookedFor && !other.isHeard) return this.decidesUntil >= other.at;
      // Observers run a frame later than the change that they calculate with, but their result is no newer than that.
      if (other.origin && !other.isHeard) return this.knows(other.origin);
      return other.toldBy ? this.hasHeardOf(other.toldBy) : other.at < this.at;
    }
    // Of what they have looked for the latest counts, however often the rest is asked for again.
    if (this.lookedAt && other.lookedAt && this.lookedAt !== other.lookedAt) return this.lookedAt > other.lookedAt;
    if (other.request && other.request === this.request) return other.at < this.at;
    const { isChange, sentAt, answeredAt = Number.POSITIVE_INFINITY, comesAgain } = other;
    if (isChange) return answeredAt <= this.sentAt;
    return sentAt <= (comesAgain ? this.sentAt : (this.answeredAt ?? this.sentAt));
  }

  /** What was refused has changed nothing. */
  hasHeardOf(change: Question): boolean {
    return change.isRefused || this.knows(change);
  }
}

/** What the shopper has done, or an answer has brought. */
export type Moment = Deed | Question;

/**
 * The order in which things happen on a page. What the shopper did last counts, then what the newest answer says,
 * whatever comes late, twice or never. Who holds something that both may change remembers the moment that changed it last.
 */
export class Timeline {
  /** What has brought what is being drawn. */
  source: Moment | undefined;
  /** What has brought the parts that came after the page. */
  private readonly broughtBy = new WeakMap<object, Moment>();
  private answered: Question | undefined;
  /** When controls have come to say something that the shopper has not set, and since when they had been on screen. */
  private surprises: readonly { readonly since: number; readonly at: number }[] = [];

  get now(): number {
    return latest;
  }

  /** A document has come that may be drawn much later: in a tray that opens, or in a row that scrolls into view. */
  bring(document: object, by: Moment): void {
    this.broughtBy.set(document, by);
  }

  sourceOf(document: object): Moment | undefined {
    return this.broughtBy.get(document) ?? this.source;
  }

  /** The page calls the backend, for a tap or by itself. What changes something tells of that and of these deeds. */
  ask(isChange: boolean, deeds: readonly Deed[], tap?: Deed): Question {
    const question = new Question(isChange, tap, this.answered);
    if (isChange) for (const deed of deeds) deed.tell(question, false);
    if (isChange) tap?.tell(question, true);
    else if (tap) tap.isLookedFor = true;
    return question;
  }

  answer(question: Question): void {
    this.answered = question;
    if (question.isChange) latestChanges = [question, ...latestChanges.slice(0, 1)];
  }

  /** A control has come to say something that the shopper has not set. What stood there could be read from `since` on. */
  surprise(since: number, at = ++latest): void {
    this.surprises = [...this.surprises.filter((other) => other.since < since || other.at > at), { since, at }];
  }

  /** What could be read at this time says something else by now. */
  hasSurprised(readAt: number): boolean {
    return this.surprises.some(({ since, at }) => since < readAt && readAt < at);
  }

  /** `notify` has the page drawn with what `source` has brought. What is drawn later is as old as the page. */
  draw(source: Moment | undefined, page: Moment | undefined, notify: () => void): void {
    this.source = source;
    notify();
    // React has drawn by then.
    queueMicrotask(() => {
      if (this.source === source) this.source = page;
    });
  }

  /** Whether the document was written with this in mind. */
  knows(document: object, last: Moment): boolean {
    return this.sourceOf(document)?.knows(last) ?? true;
  }

  /**
   * Whether a value in the document takes the place of what `last` has made of it. `isNew`: documents have said something
   * else until now. A document that only repeats itself undoes nothing that the backend has not decided about, and neither
   * does an action of the page.
   */
  holds(document: object, last: Moment | undefined, isNew: boolean): boolean {
    const source = this.sourceOf(document);
    if (!(source instanceof Question)) return isNew;
    if (!last) return true;
    return source.knows(last) && (isNew || last instanceof Question || last.isDecided);
  }
}
