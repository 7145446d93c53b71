import { useLayoutEffect, useSyncExternalStore } from 'react';
import { commonNames, type PageInput } from '../engine/actions/inputValues';
import { type Self, useNodeScope } from '../engine/nodes/component';
import type { FilledInput, Placed } from '../engine/nodes/filledIn';
import type { NodeScope } from '../engine/nodes/scope';
import type { Trigger } from '../engine/nodes/settle';
import { useLasting } from '../engine/nodes/useLasting';
import { isTyping } from '../engine/overlays/focus';
import { type Held, hasHeld, heldAfter, withoutRefused } from '../engine/state/held';
import { type Listener, Listeners } from '../engine/state/listeners';
import { Deed, Question, type Setting } from '../engine/state/timeline';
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
  /** Whether the document says itself what holds. */
  readonly isSaid?: () => boolean;
  /** Nothing tells whether the next document means this control or another one in its place. */
  readonly isNameless?: boolean;
  readonly dropGone?: PageInput['dropGone'];
  /** Words that the backend has not taken stay, so that the shopper can correct them. */
  readonly isText?: boolean;
  /** It is hidden text, which is never stored. */
  readonly isSecret?: boolean | undefined;
}

/**
 * The value of one input: what is given, until the shopper sets something else. The screen shows it and requests read it,
 * from the tap on and not from the next drawing. What is given counts in the same way, each time that it changes.
 */
export class Input<T> implements PageInput {
  deed: Deed | undefined;
  /** Global states and amounts keep their deed for long. That must not keep the input, which holds its page. */
  readonly setting = weakSetting(new WeakRef(this));
  /** A document has said what holds. Another one that names no value says then that there is none. */
  private isEverSaid: boolean;
  /** Answers to what the shopper has looked for with it say what it says, and not always the same. */
  private isFollowed = false;
  private seen: T;
  private seenIn: JsonMap | undefined;
  private wasForLooks = false;
  private places = 0;
  private shownAt = Number.POSITIVE_INFINITY;
  private readonly listeners = new Listeners();

  constructor(
    private readonly page: Pick<NodeScope, 'inputValues' | 'timeline' | 'states'>,
    public terms: Terms<T>,
    private held: Held<T> = { value: terms.given() },
  ) {
    this.seen = held.value;
    this.seenIn = terms.document;
    this.isEverSaid = terms.isSaid?.() ?? true;
  }

  readonly current = (): T => {
    const { given, document } = this.terms;
    const now = given();
    const isFromBackend = document !== this.seenIn;
    const hasChanged = !equal(now, this.seen);
    this.isFollowed ||= hasChanged && isFromBackend && this.deed?.isLookedFor === true;
    // What the shop has taken from them is no news to them.
    const isOther = hasChanged && !(isFromBackend && hasHeld(this.held.before, now));
    const isNew = isFromBackend && document && this.deed ? this.givesWay(document, this.deed, isOther) : isOther;
    // Where it says what they have set, that is still theirs: it holds again when the next one is refused.
    if (!equal(now, this.held.value) && (isNew || isOther)) {
      const isKnown = this.isForLooks || this.page.inputValues.isSaid(this, this.terms.write(now));
      // Below what they have set it is news to those alone who had read what was there before.
      if (!isKnown) this.page.timeline.surprise(this.shownAt, isNew ? undefined : this.deed?.at);
      if (isNew && this.deed) this.deed.isOver = true;
      if (isNew) this.held = { value: now };
    }
    this.seen = now;
    this.seenIn = document;
    // Another tap has changed what the shopper had set: "Clear", say.
    if (isNew && !isFromBackend && this.deed) this.page.inputValues.note(this.sent());
    if (isFromBackend && document) this.speak(document, isNew);
    return this.held.value;
  };

  /** What the document says counts for the same in a closed tray, too, unless that was set later. */
  private speak(document: JsonMap, isNew: boolean): void {
    const { inputValues, timeline } = this.page;
    inputValues.save(this, (last) => last?.isShown === false && timeline.holds(document, last.deed, isNew));
  }

  /** The shopper looks for something with it, and sets nothing. */
  private get isForLooks(): boolean {
    return this.wasForLooks || this.deed?.isLookedFor === true;
  }

  /** Whether the document takes the place of what the shopper has set: it says something else, or has decided about that. */
  private givesWay(document: JsonMap, deed: Deed, isOther: boolean): boolean {
    const { isNameless, isText, isSaid } = this.terms;
    const source = this.page.timeline.sourceOf(document);
    this.isEverSaid ||= isSaid?.() ?? true;
    if (!this.isEverSaid || source?.knows(deed) === false) return false;
    if (isOther) return true;
    // Nobody loses what they are typing.
    if (!(source instanceof Question) || (isText && isTyping())) return false;
    // They may have looked for something else since, with all that controls said by then.
    if (deed.isLookedFor) return this.isFollowed || source.decidesUntil > deed.at;
    if (isNameless && deed.toldBy) return true;
    // Words that were refused stay, so that they can be corrected.
    return deed.isHeard && !(isText && deed.isRefused);
  }

  /** Words that were refused stay, so that they can be corrected. */
  takeBack(): void {
    if (!this.terms.isText) {
      const held = withoutRefused(this.held);
      this.wasForLooks = this.isForLooks;
      this.deed = held.by instanceof Deed ? held.by : undefined;
      if (this.deed) this.deed.isOver = false;
      // Another document may have come meanwhile, and have decided about that.
      this.held = this.deed ? held : { value: this.terms.given() };
      this.seenIn = undefined;
    }
    this.listeners.notify();
  }

  /** What the shopper has set. */
  get filledIn(): Omit<FilledInput, keyof Placed> | undefined {
    const value = this.current();
    const { deed, held, terms } = this;
    const seen = { value: this.seen, before: held.before };
    return !deed || deed.isLookedFor || terms.isSecret ? undefined : { value, seen, sent: this.sent(), deed };
  }

  get isSentAlong(): boolean {
    return Object.keys(this.sent()).some((name) => !commonNames.has(name));
  }

  /** It says what the backend has not taken. */
  readonly isRefused = (): boolean => this.held.by instanceof Deed && this.held.by.isRefused;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly sent = (): Sent => this.terms.write(this.current());

  /** The shopper has set it. */
  set(value: T, deed = new Deed()): void {
    this.current();
    if (this.deed) this.deed.isOver = true;
    this.deed = deed;
    deed.isOver = false;
    this.held = heldAfter(this.held, value, deed);
    deed.isChoice = true;
    deed.settings.add(this.setting);
    this.page.inputValues.follow(this);
    this.page.inputValues.note(this.sent());
    this.listeners.notify();
  }

  /** Runs an action for what has just been set. */
  run(action: Trigger | undefined, input: string, values = this.sent(), more: Parameters<Trigger>[2] = {}): void {
    // The backend hears of a control without a name, too.
    const { '': value } = values;
    action?.(value === undefined ? values : { value, ...values }, input, { deed: this.deed, ...more });
  }

  dropGone(isThere: (text: string) => boolean): void {
    this.terms.dropGone?.(isThere);
  }

  /** The form around it is sent. */
  readonly save = () => this.page.inputValues.save(this);

  get isShown(): boolean {
    return this.places > 0;
  }

  /** Something on screen shows it. The result ends that. */
  show(): () => void {
    if (this.places++ === 0) this.shownAt = this.page.timeline.now;
    const { by } = this.held;
    if (by instanceof Deed) this.page.states.bringBack(by);
    this.page.inputValues.enter(this);
    return () => {
      if (--this.places === 0) this.shownAt = Number.POSITIVE_INFINITY;
    };
  }
}

/**
 * What a control holds. It begins with what the document or the page's state gives; the shopper's choice then stays until
 * that gives something else. `write` says how it is sent.
 */
export function useInput<P, T>(
  self: Self<P>,
  givenBy: (properties: P) => T,
  write: (value: T) => Sent = () => ({}),
  identity = self.identity,
): Input<T> {
  const input = useQuietInput(self, givenBy, write, { identity });
  useSyncExternalStore(input.subscribe, input.current);
  return input;
}

/**
 * The same without being drawn again when the shopper sets it. It outlives what is drawn of it: in a tray that opens
 * again, in a row that has moved.
 */
export function useQuietInput<P, T>(
  self: Self<P>,
  givenBy: (properties: P) => T,
  write: (value: T) => Sent,
  {
    identity = self.identity,
    isText = false,
    isSecret = false,
  }: {
    readonly identity?: string | undefined;
    readonly isText?: boolean;
    readonly isSecret?: boolean | undefined;
  } = {},
): Input<T> {
  const page = useNodeScope();
  // It may have been refused before the page came.
  const before = () => page.memory.before?.inputs.filter(({ deed }) => !deed.isRefused);
  page.memory.bringBack('inputs', before, (input) => filledBefore(input, page));
  const { document, context, node } = self;
  const givenIn = () => namesRead(self.now(), givenBy);
  const terms = {
    given: () => givenBy(self.now()),
    write,
    document,
    isSaid: () => givenIn().some((name) => document?.[name] !== undefined),
    isNameless: identity === undefined,
    isText,
    isSecret,
  };
  const { value: input } = useLasting('inputs', { identity, context, node }, () => new Input(page, terms), {
    isTouched: ({ deed }) => deed !== undefined,
    givenBy: givenIn,
  });
  input.terms = terms;
  useLayoutEffect(() => input.show(), [input]);
  return input;
}

/** Stands outside the class, as a function made in the class would keep `this`. */
function weakSetting(input: WeakRef<Setting>): Setting {
  return { takeBack: (deed) => input.deref()?.takeBack(deed) };
}

/** An input that the shopper had set before the app was gone. */
function filledBefore({ value, seen, deed }: FilledInput, page: NodeScope): Input<unknown> {
  const terms = { given: () => seen.value, write: () => ({}), document: undefined, isSaid: () => false };
  const input = new Input(page, terms, seen);
  input.set(value, deed);
  return input;
}

/** What is read of the properties, by name. */
function namesRead<P>(properties: P, read: (properties: P) => unknown): readonly string[] {
  const names = new Set<string>();
  const note = (from: object, name: string | symbol) => {
    if (typeof name === 'string') names.add(name);
    return Reflect.get(from, name);
  };
  read(new Proxy(properties as object, { get: note }) as P);
  return [...names];
}
