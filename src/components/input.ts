import { useLayoutEffect, useSyncExternalStore } from 'react';
import { commonNames, type PageInput } from '../engine/actions/requestValues';
import { type Self, useNodeScope } from '../engine/nodes/component';
import type { NodeScope } from '../engine/nodes/nodeScope';
import type { Trigger } from '../engine/nodes/resolveProperties';
import { useRememberedValue } from '../engine/nodes/useRememberedValue';
import type { InputPlace, InputSetByUser } from '../engine/nodes/userInput';
import { isTyping } from '../engine/overlays/focus';
import { type Listener, Listeners } from '../engine/state/listeners';
import { hasOrHadValue, type OptimisticValue, rollBackIfFailed, withNewValue } from '../engine/state/optimisticValue';
import { Edit, RoundTrip, type ValueHolder } from '../engine/state/timeline';
import type { JsonMap } from '../records/codecs';
import { deepEqual } from '../records/values';

/** What is sent, by name. */
export type SentValues = ReturnType<PageInput['sent']>;

/** Where the value of an input comes from, and how it is sent. */
interface InputOptions<T> {
  /** What the document or the page's state gives at this moment. */
  readonly readGivenValue: () => T;
  readonly toSentValues: (value: T) => SentValues;
  /** The same as long as the backend has not sent the input anew. */
  readonly document: JsonMap | undefined;
  /** Whether the document says itself what holds. */
  readonly hasValueInDocument?: () => boolean;
  /** Nothing tells whether the next document means this control or another one in its place. */
  readonly isNameless?: boolean;
  readonly removeValuesGoneFromPage?: PageInput['removeValuesGoneFromPage'];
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
  edit: Edit | undefined;
  /** Global states and amounts keep their edit for long. That must not keep the input, which holds its page. */
  readonly holder = createWeakHolder(new WeakRef(this));
  /** A document has said what holds. Another one that names no value says then that there is none. */
  private wasEverInDocument: boolean;
  /** Answers to what the shopper has looked for with it say what it says, and not always the same. */
  private followsAnswers = false;
  private lastDefault: T;
  private lastDocument: JsonMap | undefined;
  private wasSearch = false;
  private mountedCount = 0;
  private shownAt = Number.POSITIVE_INFINITY;
  private readonly listeners = new Listeners();

  constructor(
    private readonly page: Pick<NodeScope, 'inputValues' | 'timeline' | 'states'>,
    public options: InputOptions<T>,
    private optimisticValue: OptimisticValue<T> = { value: options.readGivenValue() },
  ) {
    this.lastDefault = optimisticValue.value;
    this.lastDocument = options.document;
    this.wasEverInDocument = options.hasValueInDocument?.() ?? true;
  }

  readonly current = (): T => {
    const { readGivenValue, document } = this.options;
    const now = readGivenValue();
    const isFromBackend = document !== this.lastDocument;
    const hasChanged = !deepEqual(now, this.lastDefault);
    this.followsAnswers ||= hasChanged && isFromBackend && this.edit?.isSearch === true;
    // What the shop has taken from them is no news to them.
    const isOtherValue = hasChanged && !(isFromBackend && hasOrHadValue(this.optimisticValue.rollBackTo, now));
    const isNew =
      isFromBackend && document && this.edit
        ? this.mayDocumentReplace(document, this.edit, isOtherValue)
        : isOtherValue;
    // Where it says what they have set, that is still theirs: it holds again when the next one is refused.
    if (!deepEqual(now, this.optimisticValue.value) && (isNew || isOtherValue)) {
      const isKnown = this.isSearch || this.page.inputValues.isHeldByOtherInput(this, this.options.toSentValues(now));
      // Below what they have set it is news to those alone who had read what was there before.
      if (!isKnown) this.page.timeline.noteUnexpectedChange(this.shownAt, isNew ? undefined : this.edit?.createdAt);
      if (isNew && this.edit) this.edit.isReplaced = true;
      if (isNew) this.optimisticValue = { value: now };
    }
    this.lastDefault = now;
    this.lastDocument = document;
    // Another tap has changed what the shopper had set: "Clear", say.
    if (isNew && !isFromBackend && this.edit) this.page.inputValues.noteUserInput(this.sent());
    if (isFromBackend && document) this.updateRequestValues(document, isNew);
    return this.optimisticValue.value;
  };

  /** What the document says counts for the same in a closed tray, too, unless that was set later. */
  private updateRequestValues(document: JsonMap, isNewValue: boolean): void {
    const { inputValues, timeline } = this.page;
    inputValues.readFromIfNewer(
      this,
      (last) => last?.isShown === false && timeline.mayDocumentOverwrite(document, last.edit, isNewValue),
    );
  }

  /** The shopper looks for something with it, and sets nothing. */
  private get isSearch(): boolean {
    return this.wasSearch || this.edit?.isSearch === true;
  }

  /** Whether the document takes the place of what the shopper has set: it says something else, or has decided about that. */
  private mayDocumentReplace(document: JsonMap, edit: Edit, isOtherValue: boolean): boolean {
    const { isNameless, isText, hasValueInDocument } = this.options;
    const source = this.page.timeline.sourceOrDrawnSource(document);
    this.wasEverInDocument ||= hasValueInDocument?.() ?? true;
    if (!this.wasEverInDocument || source?.reflects(edit) === false) return false;
    if (isOtherValue) return true;
    // Nobody loses what they are typing.
    if (!(source instanceof RoundTrip) || (isText && isTyping())) return false;
    // They may have looked for something else since, with all that controls said by then.
    if (edit.isSearch) return this.followsAnswers || source.coversSearchesUntil > edit.createdAt;
    if (isNameless && edit.sentIn) return true;
    // Words that were refused stay, so that they can be corrected.
    return edit.hasOwnCall && !(isText && edit.hasFailed);
  }

  /** Words that were refused stay, so that they can be corrected. */
  rollBack(): void {
    if (!this.options.isText) {
      const held = rollBackIfFailed(this.optimisticValue);
      this.wasSearch = this.isSearch;
      this.edit = held.source instanceof Edit ? held.source : undefined;
      if (this.edit) this.edit.isReplaced = false;
      // Another document may have come meanwhile, and have decided about that.
      this.optimisticValue = this.edit ? held : { value: this.options.readGivenValue() };
      this.lastDocument = undefined;
    }
    this.listeners.notify();
  }

  /** What the shopper has set. */
  get valueSetByUser(): Omit<InputSetByUser, keyof InputPlace> | undefined {
    const value = this.current();
    const { edit, optimisticValue, options } = this;
    const seen = { value: this.lastDefault, rollBackTo: optimisticValue.rollBackTo };
    return !edit || edit.isSearch || options.isSecret ? undefined : { value, seen, sent: this.sent(), edit };
  }

  get hasOwnParameterName(): boolean {
    return Object.keys(this.sent()).some((name) => !commonNames.has(name));
  }

  /** It says what the backend has not taken. */
  readonly isRefused = (): boolean =>
    this.optimisticValue.source instanceof Edit && this.optimisticValue.source.hasFailed;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly sent = (): SentValues => this.options.toSentValues(this.current());

  /** The shopper has set it. */
  set(value: T, edit = new Edit()): void {
    this.current();
    if (this.edit) this.edit.isReplaced = true;
    this.edit = edit;
    edit.isReplaced = false;
    this.optimisticValue = withNewValue(this.optimisticValue, value, edit);
    edit.isInputValue = true;
    edit.holders.add(this.holder);
    this.page.inputValues.readFrom(this);
    this.page.inputValues.noteUserInput(this.sent());
    this.listeners.notify();
  }

  /** Runs an action for what has just been set. */
  run(action: Trigger | undefined, input: string, values = this.sent(), more: Parameters<Trigger>[2] = {}): void {
    // The backend hears of a control without a name, too.
    const { '': value } = values;
    action?.(value === undefined ? values : { value, ...values }, input, { edit: this.edit, ...more });
  }

  removeValuesGoneFromPage(isOnPage: (text: string) => boolean): void {
    this.options.removeValuesGoneFromPage?.(isOnPage);
  }

  /** The form around it is sent. */
  readonly addToRequest = () => this.page.inputValues.readFromIfNewer(this);

  get isShown(): boolean {
    return this.mountedCount > 0;
  }

  /** Something on screen shows it. The result ends that. */
  markMounted(): () => void {
    if (this.mountedCount++ === 0) this.shownAt = this.page.timeline.currentLogicalTime;
    const { source } = this.optimisticValue;
    if (source instanceof Edit) this.page.states.restoreEntriesSetWith(source);
    this.page.inputValues.replaceUnmountedInputs(this);
    return () => {
      if (--this.mountedCount === 0) this.shownAt = Number.POSITIVE_INFINITY;
    };
  }
}

/**
 * What a control holds. It begins with what the document or the page's state gives; the shopper's choice then stays until
 * that gives something else. `toSentValues` says how it is sent.
 */
export function useInput<P, T>(
  self: Self<P>,
  readValue: (properties: P) => T,
  toSentValues: (value: T) => SentValues = () => ({}),
  identity = self.identity,
): Input<T> {
  const input = useInputWithoutRedraw(self, readValue, toSentValues, { identity });
  useSyncExternalStore(input.subscribe, input.current);
  return input;
}

/**
 * The same without being drawn again when the shopper sets it. It outlives what is drawn of it: in a tray that opens
 * again, in a row that has moved.
 */
export function useInputWithoutRedraw<P, T>(
  self: Self<P>,
  readValue: (properties: P) => T,
  toSentValues: (value: T) => SentValues,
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
  const findRestoredInputs = () => page.memory.restoredInput?.inputs.filter(({ edit }) => !edit.hasFailed);
  page.memory.restoreValues('inputs', findRestoredInputs, (input) => restoreInput(input, page));
  const { document, context, node } = self;
  const givenIn = () => findReadProperties(self.currentProperties(), readValue);
  const terms = {
    readGivenValue: () => readValue(self.currentProperties()),
    toSentValues,
    document,
    hasValueInDocument: () => givenIn().some((name) => document?.[name] !== undefined),
    isNameless: identity === undefined,
    isText,
    isSecret,
  };
  const { value: input } = useRememberedValue('inputs', { identity, context, node }, () => new Input(page, terms), {
    isTouched: ({ edit }) => edit !== undefined,
    givenBy: givenIn,
  });
  input.options = terms;
  useLayoutEffect(() => input.markMounted(), [input]);
  return input;
}

/** Stands outside the class, as a function made in the class would keep `this`. */
function createWeakHolder(input: WeakRef<ValueHolder>): ValueHolder {
  return { rollBack: (edit) => input.deref()?.rollBack(edit) };
}

/** An input that the shopper had set before the app was gone. */
function restoreInput({ value, seen, edit }: InputSetByUser, page: NodeScope): Input<unknown> {
  const terms = {
    readGivenValue: () => seen.value,
    toSentValues: () => ({}),
    document: undefined,
    hasValueInDocument: () => false,
  };
  const input = new Input(page, terms, seen);
  input.set(value, edit);
  return input;
}

/** What is read of the properties, by name. */
function findReadProperties<P>(properties: P, read: (properties: P) => unknown): readonly string[] {
  const names = new Set<string>();
  const note = (from: object, name: string | symbol) => {
    if (typeof name === 'string') names.add(name);
    return Reflect.get(from, name);
  };
  read(new Proxy(properties as object, { get: note }) as P);
  return [...names];
}
