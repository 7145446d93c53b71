import type { PageInput } from '../engine/actions/inputValues';
import type { NodeScope } from '../engine/nodes/scope';
import type { Trigger } from '../engine/nodes/settle';
import { isTyping } from '../engine/overlays/focus';
import { type Listener, Listeners } from '../engine/state/listeners';
import { Deed } from '../engine/state/timeline';
import type { JsonMap } from '../records/kinds';
import { equal } from '../records/values';

/** What is sent, by name. */
export type Sent = ReturnType<PageInput['sent']>;

/** Where the value of an input comes from, and how it is sent. */
interface Terms<T> {
  /** What the document or the page's state gives at this moment. */
  readonly given: () => T;
  readonly write: (value: T) => Sent;
  /** The same as long as the backend has not sent the input anew. */
  readonly document: JsonMap | undefined;
  /** Whether the document says itself what holds. One that leaves it out takes nothing back. */
  readonly isSaid?: () => boolean;
  /** Nothing tells whether the next document means this control or another one in its place. */
  readonly isNameless?: boolean;
  readonly settle?: PageInput['settle'];
  /** Words that the backend has not taken stay, so that the shopper can correct them. */
  readonly isText?: boolean;
}

interface Held<T> {
  readonly value: T;
  /** What the shopper did to set it; none when it was given. */
  readonly deed?: Deed;
  /** What holds when the backend refuses it. */
  readonly before?: Held<T> | undefined;
}

/**
 * The value of one input: what is given, until the shopper sets something else. The screen shows it and requests read it,
 * from the tap on and not from the next drawing. What is given counts in the same way, each time that it changes.
 */
export class Input<T> implements PageInput {
  deed: Deed | undefined;
  private seen: T;
  private seenIn: JsonMap | undefined;
  private held: Held<T>;
  private places = 0;
  private readonly listeners = new Listeners();

  constructor(
    private readonly page: Pick<NodeScope, 'inputValues' | 'timeline'>,
    public terms: Terms<T>,
  ) {
    this.seen = terms.given();
    this.seenIn = terms.document;
    this.held = { value: this.seen };
  }

  readonly current = (): T => {
    const { given, document } = this.terms;
    const now = given();
    const isFromBackend = document !== this.seenIn;
    const isOther = !equal(now, this.seen);
    const isNew = isFromBackend && document && this.deed ? this.isNews(document, this.deed, isOther) : isOther;
    if (isNew) this.held = { value: now };
    // The document may leave out what holds.
    else if (isFromBackend && !this.terms.isText) this.dropRefused();
    this.seen = now;
    this.seenIn = document;
    // Another tap has changed what the shopper had set: "Clear", say.
    if (isNew && !isFromBackend && this.deed) this.page.inputValues.note(this.sent());
    return this.held.value;
  };

  /**
   * Whether the document takes the place of what the shopper has set. A late one was written before that. One that says
   * the same as before counts when the backend has been told of the choice, and so has decided about it.
   */
  private isNews(document: JsonMap, deed: Deed, isOther: boolean): boolean {
    const { timeline } = this.page;
    const { isNameless = false, isSaid = () => true, isText } = this.terms;
    if (!timeline.knows(document, deed)) return false;
    if (!isSaid()) return false;
    const isDecided = (deed.isHeard && !(isText && deed.isRefused)) || (isNameless && !deed.isLookedFor);
    // Nobody loses what they are typing.
    const isFree = !isText || !isTyping();
    return isOther || (isDecided && isFree && timeline.holds(document, deed, false));
  }

  private dropRefused(): void {
    while (this.held.before && this.held.deed?.isRefused) this.held = this.held.before;
  }

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly sent = (): Sent => this.terms.write(this.current());

  /** The shopper has set it. */
  set(value: T): void {
    this.current();
    const { held } = this;
    this.deed = new Deed();
    // What a finger has only passed on its way was never told.
    this.held = { value, deed: this.deed, before: !held.deed || held.deed.isHeard ? held : held.before };
    this.page.inputValues.follow(this);
    this.page.inputValues.note(this.sent());
    this.listeners.tell();
  }

  /** Runs an action for what has just been set. */
  tell(action: Trigger | undefined, input: string, values = this.sent(), more: Parameters<Trigger>[2] = {}): void {
    action?.(values, input, { deed: this.deed, ...more });
  }

  settle(isThere: (text: string) => boolean): void {
    this.terms.settle?.(isThere);
  }

  /** The form around it is sent. */
  readonly save = () => this.page.inputValues.save(this);

  get isShown(): boolean {
    return this.places > 0;
  }

  /** Something on screen shows it. The result ends that. */
  show(): () => void {
    this.places++;
    if (this.deed) this.save();
    else this.page.inputValues.enter(this);
    return () => void this.places--;
  }
}
