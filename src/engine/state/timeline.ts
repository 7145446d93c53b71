import { Chain } from './chain';

/** All pages count together, as they share states. */
let latest = 0;

/** Something that holds what a deed has set. */
export interface Setting {
  /** The deed counts as never done: what was there before holds again. */
  goBack(by: Deed): void;
}

/**
 * Something that the shopper has done on a page, or that its observers have done because of another change. All that was set
 * with it stays or goes back together, wherever it is held.
 */
export class Deed {
  readonly at = ++latest;
  readonly chain: Chain;
  /** The latest call that has told the backend of it. */
  sentWith: Question | undefined;
  /** There was a call for it alone, so the backend has made up its mind about it. Others only take it along. */
  isHeard = false;
  /** It is going to be told. No answer can know of it before. */
  isPutOff = false;
  /** It has not got through before, and the shopper has heard so. */
  isKnownAsLost = false;
  /** The shopper has looked for something with it. That stays theirs, whatever other calls take it along. */
  isLookedFor = false;
  /** A control holds what was set with it. */
  isChoice = false;
  /** All that holds something that was set with it. */
  readonly settings = new Set<Setting>();
  private found: 'something' | 'refusal' | undefined;
  /** The latest page whose document the control has compared with it, and whether it has given way to that. */
  private verdict: { readonly by: Moment; readonly isOver: boolean } | undefined;

  /**
   * So many runs of observers in a row have led to it: none to what the shopper does. `cause` has brought what it happened
   * on. What observers have done of a deed is a part of that, their `origin`.
   */
  constructor(
    readonly distance = 0,
    cause?: Moment,
    private readonly origin?: Moment,
  ) {
    this.chain = new Chain(cause?.chain);
  }

  /** What observers have done is a part of what the shopper did. */
  get root(): Deed {
    return this.origin instanceof Deed ? this.origin.root : this;
  }

  /** The backend has not taken it, or there was no answer. */
  get isRefused(): boolean {
    return this.found === 'refusal' || (this.isHeard && !this.isPutOff && this.sentWith?.hasFailed === true);
  }

  /** Its call may still fail. */
  get isOpen(): boolean {
    const isSought = this.isLookedFor && !this.found;
    return isSought || this.isPutOff || (this.isHeard && this.sentWith?.hasFailed === undefined);
  }

  /** Its time has come, with a call or, where nobody is to hear of it, without one. */
  markSent(question = this.sentWith, isOwn = false): void {
    this.isPutOff = false;
    if (isOwn || !this.isHeard) this.sentWith = question;
    this.isHeard ||= isOwn;
  }

  /** The backend has not taken it. */
  takeBack(): void {
    for (const setting of this.settings) setting.goBack(this);
  }

  /** What was looked for with it has an answer. One that the backend has had before is only late. */
  find(isRefused: boolean): void {
    if (isRefused && this.found === 'something') return;
    const isOther = isRefused || this.found === 'refusal';
    this.found = isRefused ? 'refusal' : 'something';
    if (isOther) this.takeBack();
  }

  /** The control has seen what a new document says, and has given way to that, or not. */
  judge(by: Moment, isOver: boolean): void {
    this.verdict = { by, isOver };
  }

  /**
   * Whether a document that says the same as before takes the place of what was set. It does when the backend has made up its
   * mind since, and goes by the control where there is one.
   */
  givesWayTo(document: Moment): boolean {
    if (this.root !== this) return this.root.givesWayTo(document);
    return this.verdict?.by === document ? this.verdict.isOver : this.isHeard;
  }

  /** The shopper has the page before their eyes. */
  knows(): boolean {
    return true;
  }
}

/** Observers that ask the backend because of its own answer go in a circle sooner than those that only calculate. */
const wayToBackend = 5;

/** A call that a page has sent. Its answer may come late, and then tells how things were. */
export class Question {
  readonly at = ++latest;
  private sentAt = this.at;
  /** When it left, or the first one of those that went out together with it. */
  departure = this.at;
  /** Whatever leaves later is answered by a backend that knows of it. */
  private knownFrom: number;
  readonly distance: number;
  readonly chain: Chain;
  /** It has gone out without something that was set before it, so its answer shows something else. */
  lacksSettings = false;
  /** Refused, or lost on the way; undefined until there is an answer. */
  hasFailed: boolean | undefined;
  /** When the shopper has looked for what it asks for, maybe once more. */
  lookedAt: number | undefined;
  /** Its answer is about all that controls had said by then. */
  heldAt = 0;

  /** `before`: the call whose answer came last, for one that the page sends by itself. */
  constructor(
    readonly isChange: boolean,
    cause?: Deed,
    before?: Question,
  ) {
    this.chain = cause?.chain ?? new Chain(before?.chain);
    this.knownFrom = isChange ? Number.POSITIVE_INFINITY : this.at;
    this.distance = cause?.distance ? cause.distance + wayToBackend : 0;
  }

  /** It may have had to wait for earlier ones. */
  get leftAt(): number {
    return this.sentAt;
  }

  /** It is still here, behind earlier ones. */
  get isUnsent(): boolean {
    return this.sentAt === this.at;
  }

  leave(first: Question = this): void {
    this.sentAt = ++latest;
    this.departure = first === this ? this.sentAt : first.departure;
    if (!this.isChange) this.knownFrom = this.sentAt;
  }

  /** What was refused has changed nothing. */
  end(isRefused: boolean): void {
    if (this.isChange) this.knownFrom = isRefused ? 0 : ++latest;
  }

  /** Whether its answer has been written with this in mind, so that it may take the place of what came of it. */
  knows(other: Moment): boolean {
    if (other === this) return true;
    if (other instanceof Deed) {
      if (other.isPutOff) return false;
      // What they have only looked for changes nothing, whoever takes it along.
      const told = other.isLookedFor && !other.isHeard ? undefined : other.sentWith;
      return told ? this.knows(told) : this.at > other.at;
    }
    // Of what they have looked for the latest counts, however often the rest is asked for again.
    if (this.lookedAt && other.lookedAt && this.lookedAt !== other.lookedAt) return this.lookedAt > other.lookedAt;
    // Nothing that was only asked for meanwhile is newer than the answer to a change.
    if (this.isChange && !other.isChange) return true;
    // Changes go out in turn: the next one may leave before the answer comes, but not before the request.
    const wasBefore = this.isChange && !other.isUnsent && other.sentAt < this.sentAt;
    return wasBefore || other.knownFrom < this.sentAt;
  }
}

/** What the shopper has done, or an answer has brought. */
export type Moment = Deed | Question;

/** A value with what has brought it, and what holds again should the backend refuse that. */
export interface Held<T = unknown> {
  readonly value: T;
  /** None for what documents declare. */
  readonly by?: Moment | undefined;
  readonly before?: Held<T> | undefined;
}

/** A value that takes the place of another one. */
export function heldAfter<T>(last: Held<T> | undefined, value: T, by: Moment | undefined): Held<T> {
  if (!(by instanceof Deed) || !last) return { value, by };
  if (last.by === by) return { ...last, value };
  // Nothing leads back behind what is no longer at stake.
  const isAtStake = last.by instanceof Deed && last.by.isOpen;
  return { value, by, before: isAtStake ? last : { value: last.value, by: last.by } };
}

/** What holds without all that was refused. */
export function withoutRefused<T>(held: Held<T>): Held<T> {
  const { by, before } = held;
  return before && by instanceof Deed && by.isRefused ? withoutRefused(before) : held;
}

/**
 * The order in which things happen on a page. What the shopper did last counts, then what the newest answer says,
 * whatever comes late, twice or never. Who holds something that both may change remembers the moment that changed it last.
 */
export class Timeline {
  private drawn: Moment | undefined;
  /** What has brought the parts that came after the page. */
  private readonly broughtBy = new WeakMap<object, Moment>();
  private latestAnswer = 0;
  /** When the latest of those calls had left whose answers have brought something. */
  private latestChange = 0;
  private answered: Question | undefined;

  get now(): number {
    return latest;
  }

  /** When the backend has last answered a call that was to change something. */
  get changedAt(): number {
    return this.latestAnswer;
  }

  /** What has brought what is being drawn. */
  get source(): Moment | undefined {
    return this.drawn;
  }

  /** A document has come that may be drawn much later: in a tray that opens, or in a row that scrolls into view. */
  bring(document: object, by: Moment): void {
    this.broughtBy.set(document, by);
  }

  sourceOf(document: object): Moment | undefined {
    return this.broughtBy.get(document) ?? this.drawn;
  }

  /** A call goes out, for a tap or by itself. One that changes something tells the backend of that and of these deeds. */
  ask(isChange: boolean, deeds: readonly Deed[], tap?: Deed): Question {
    const question = new Question(isChange, tap, this.answered);
    if (isChange) for (const deed of deeds) deed.markSent(question);
    if (isChange) tap?.markSent(question, true);
    else if (tap) tap.isLookedFor = true;
    return question;
  }

  /**
   * The answer to a change that left later has come before. The backend may have taken them in either order, and nobody can
   * tell which answer is the newer one. One that brings nothing to see makes no other one older.
   */
  isCrossed({ isChange, departure }: Question, bringsAnything: boolean): boolean {
    const isCrossed = isChange && departure < this.latestChange;
    if (isChange && bringsAnything) this.latestChange = Math.max(this.latestChange, departure);
    return isCrossed;
  }

  answer(question: Question, isRefused: boolean): void {
    this.answered = question;
    question.end(isRefused);
    if (question.isChange) this.latestAnswer = latest;
  }

  /** `tell` has the page drawn with what `source` has brought. What is drawn later is as old as the page. */
  draw(source: Moment | undefined, page: Moment | undefined, notify: () => void): void {
    this.drawn = source;
    notify();
    // React has drawn by then.
    queueMicrotask(() => {
      if (this.drawn === source) this.drawn = page;
    });
  }

  /** Whether the document was written with this in mind. */
  knows(document: object, last: Moment): boolean {
    return this.sourceOf(document)?.knows(last) ?? true;
  }

  /**
   * Whether a value in the document takes the place of what `last` has made of it. `isNew`: documents have said something
   * else until now. What they only say once more undoes nothing that the backend was never told, nor does it when an
   * action of the page says it.
   */
  holds(document: object, last: Moment | undefined, isNew: boolean): boolean {
    const source = this.sourceOf(document);
    if (!(source instanceof Question)) return isNew;
    if (!last) return true;
    return source.knows(last) && (isNew || last instanceof Question || last.givesWayTo(source));
  }
}
