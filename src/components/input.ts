import { useLayoutEffect, useSyncExternalStore } from 'react';
import { commonNames, type PageInput } from '../engine/actions/requestValues';
import { type Self, useNodeScope } from '../engine/nodes/component';
import type { NodeScope } from '../engine/nodes/nodeScope';
import type { Trigger } from '../engine/nodes/resolveProperties';
import { useRememberedValue } from '../engine/nodes/useRememberedValue';
import type { InputPlace, InputSetByUser } from '../engine/nodes/userInput';
import { isTyping } from '../engine/overlays/focus';
import { type Listener, Listeners } from '../engine/state/listeners';
import {
  createValueWithRollBack,
  findLatestUnrefusedValue,
  isDeclaredOrSetByUser,
  type OptimisticValue,
} from '../engine/state/optimisticValue';
import { Edit, RoundTrip, type ValueHolder } from '../engine/state/timeline';
import type { JsonMap } from '../records/codecs';
import { deepEqual } from '../records/values';

/** The values that an input sends, by parameter name. */
export type SentValues = ReturnType<PageInput['sent']>;

/** Where the value of an input comes from, and how it is sent. */
interface InputOptions<T> {
  /** Returns the value that the document or the page's state has now. */
  readonly readGivenValue: () => T;
  readonly toSentValues: (value: T) => SentValues;
  /**
   * The part of the page's document that describes the input. If this is a different object than before, the backend
   * has sent the input again.
   */
  readonly document: JsonMap | undefined;
  /** Whether the document itself contains the value. */
  readonly hasValueInDocument?: () => boolean;
  /** Whether a tap of the shopper has set the value that the page's state has now. */
  readonly isStateChangedByUser?: () => boolean;
  /**
   * Whether the document gives the input no name. An input in the same place of the next document may then be a
   * different one.
   */
  readonly isNameless?: boolean;
  readonly removeValuesGoneFromPage?: PageInput['removeValuesGoneFromPage'];
  /** Whether the shopper types the value. A refused text stays on the screen, so that it can be corrected. */
  readonly isText?: boolean;
  /** Whether the value is secret, such as a password. Secrets are never stored. */
  readonly isSecret?: boolean | undefined;
}

/**
 * The value of a control. It comes from the document or the page's state until the shopper sets another value. The
 * shopper's value stays until the document or the state changes. As soon as the shopper has set a value, the screen and
 * all requests use it.
 */
export class Input<T> implements PageInput {
  edit: Edit | undefined;
  /**
   * Edits refer to the input by this object. The reference is weak, because global states keep edits for a long time:
   * they would keep the input in memory, and with it the whole page.
   */
  readonly holder = createWeakHolder(new WeakRef(this));
  /** Whether a document has ever contained the value. If so, a later document without a value clears the input. */
  private wasEverInDocument: boolean;
  /**
   * Whether the response to a search has changed the value of this input before. From then on, the value follows each
   * response.
   */
  private followsResponses = false;
  /** The value that the document or the page's state had at the last check. */
  private lastGivenValue: T;
  /** The value that the next document is compared with, to find out whether it brings a new one. */
  private declaredValue: T;
  private lastDocument: JsonMap | undefined;
  /** Whether the control was used for a search that was refused and rolled back. */
  private wasSearch = false;
  private mountedCount = 0;
  /**
   * When the input appeared on the screen, in the logical time that `currentLogicalTime` returns. Infinity while it
   * isn't there.
   */
  private shownAt = Number.POSITIVE_INFINITY;
  private readonly listeners = new Listeners();

  constructor(
    private readonly page: Pick<NodeScope, 'inputValues' | 'timeline' | 'states'>,
    public options: InputOptions<T>,
    private optimisticValue: OptimisticValue<T> = { value: options.readGivenValue() },
  ) {
    this.lastGivenValue = optimisticValue.value;
    this.declaredValue = optimisticValue.value;
    this.lastDocument = options.document;
    this.wasEverInDocument = options.hasValueInDocument?.() ?? true;
  }

  /** Returns the current value, after checking whether the document or the page's state has replaced it. */
  readonly current = (): T => {
    this.applyChangesOfPage();
    return this.optimisticValue.value;
  };

  /** Replaces the value if there is a new document, or if the page's state has another value for the input. */
  private applyChangesOfPage(): void {
    const { readGivenValue, document } = this.options;
    const givenValue = readGivenValue();
    const isChanged = !deepEqual(givenValue, this.lastGivenValue);
    this.lastGivenValue = givenValue;
    if (document && document !== this.lastDocument) {
      this.lastDocument = document;
      this.handleNewDocument(document, givenValue);
    } else if (isChanged) {
      this.handleStateChange(givenValue);
    }
  }

  private handleStateChange(value: T): void {
    this.declaredValue = value;
    // The shopper expects a change that their own tap has caused. Example: "Send" clears the text field of a chat.
    if (!this.options.isStateChangedByUser?.()) this.holdBackOrdersUntilNoticed(value);
    this.replaceUserValue(value);
    // A tap on another control, such as "Clear", has changed the shopper's value.
    if (this.edit) this.page.inputValues.noteUserInput(this.sent());
  }

  private handleNewDocument(document: JsonMap, value: T): void {
    this.noteWhetherValueFollowsDocuments(value);
    // A document can contain an earlier value of the shopper, which doesn't count as new. Example: an order has sent
    // the comment "Ring", and the shopper then changes the comment to "Ring twice". The next page still says "Ring".
    const isNewValue = !isDeclaredOrSetByUser(this.knownValues, value);
    this.noteDeclaredValueUnlessOrderIsPending(document, value);
    const isReplaced = this.mayDocumentReplace(document, isNewValue);
    if (isReplaced) {
      this.holdBackOrdersUntilNoticed(value);
      this.replaceUserValue(value);
    } else if (isNewValue) {
      this.holdBackOrdersFromBeforeEdit(value);
    }
    this.takeOverFromInputInClosedTray(document, isReplaced);
  }

  /** Called first for each new document, because `mayDocumentReplace` depends on it. */
  private noteWhetherValueFollowsDocuments(value: T): void {
    this.wasEverInDocument ||= this.options.hasValueInDocument?.() ?? true;
    if (this.edit?.isSearch && !deepEqual(value, this.declaredValue)) this.followsResponses = true;
  }

  /**
   * While an order with the shopper's value is on its way, a document can say what was chosen on another phone. If the
   * next document still says so, the other phone has won, so the value must count as new again.
   */
  private noteDeclaredValueUnlessOrderIsPending(document: JsonMap, value: T): void {
    if (!this.page.timeline.mayDocumentMissEarlierEdit(document, this.edit)) this.declaredValue = value;
  }

  private replaceUserValue(value: T): void {
    // If the new value equals the current one, the edit that set it remains its source. The value can then be restored
    // if the backend refuses the next edit.
    if (deepEqual(value, this.optimisticValue.value)) return;
    if (this.edit) this.edit.isReplaced = true;
    this.optimisticValue = { value };
  }

  /**
   * Whether the value in a new document replaces the current one. `isNewValue` is false if the document only repeats an
   * earlier value.
   */
  private mayDocumentReplace(document: JsonMap, isNewValue: boolean): boolean {
    const { edit, page } = this;
    if (!edit) return isNewValue;
    const isOlderThanEdit = !page.timeline.documentReflects(document, edit);
    if (isOlderThanEdit || !this.wasEverInDocument) return false;
    if (isNewValue) return true;
    const source = page.timeline.sourceOrDrawnSource(document);
    return source instanceof RoundTrip && this.mayOldValueUndo(edit, source);
  }

  /** Whether a response that only repeats the value from before the edit may undo the edit. */
  private mayOldValueUndo(edit: Edit, response: RoundTrip): boolean {
    // A text doesn't change while the shopper is typing.
    if (this.options.isText && isTyping()) return false;
    if (!edit.isSearch) return this.mayOldValueUndoChange(edit);
    // Every search request includes the values of all search controls. So the response to a later search shows whether
    // the backend has kept this value.
    return this.followsResponses || response.reflectsSearchesUntil > edit.createdAt;
  }

  /**
   * Whether a response that only repeats the old value may undo an edit that changes something at the backend, such as a
   * choice or a comment.
   */
  private mayOldValueUndoChange(edit: Edit): boolean {
    const { isNameless, isText } = this.options;
    // Without a name, the input in the next document may be a different one. Example: an order has sent a comment, and
    // the next page has an empty field for a new comment.
    if (isNameless && edit.sentIn) return true;
    // A refused text stays on the screen, so that it can be corrected.
    if (isText && edit.hasFailed) return false;
    // The backend has had to decide about an edit that was sent alone. An order that only includes the value may have
    // ignored it.
    return edit.hasOwnCall;
  }

  /**
   * Called before the page replaces the value by itself. An order isn't sent if the shopper presses it in the half
   * second before they notice the new value.
   */
  private holdBackOrdersUntilNoticed(newValue: T): void {
    const isUnchanged = deepEqual(newValue, this.optimisticValue.value);
    if (isUnchanged || !this.isUnexpected(newValue)) return;
    const { timeline } = this.page;
    // Orders don't contain the value of a control without a name, so the shopper needn't read it before the next tap.
    const noticedAt = this.isSentUnderUniqueName ? undefined : timeline.currentLogicalTime + 1;
    timeline.blockOrdersUntilChangeNoticed(this.shownAt, noticedAt);
  }

  /**
   * Called when the backend has a new value, but the shopper's own value stays on the screen. Before the shopper's edit,
   * the screen showed the old value, so an order that was pressed then isn't sent.
   */
  private holdBackOrdersFromBeforeEdit(newValue: T): void {
    if (this.edit && this.isUnexpected(newValue))
      this.page.timeline.blockOrdersUntilChangeNoticed(this.shownAt, this.edit.createdAt);
  }

  /** Whether the shopper doesn't know that the control has this value now. Searches don't matter for orders. */
  private isUnexpected(newValue: T): boolean {
    if (this.onlySearches) return false;
    // If another control already has the new value, such as the same control in a tray, the shopper has set it there.
    return !this.page.inputValues.hasOtherInputWithSameValues(this, this.options.toSentValues(newValue));
  }

  /**
   * Makes requests send the value from the document instead of the value of the same control in a closed tray, unless
   * the shopper set the value in the tray after the document was requested.
   */
  private takeOverFromInputInClosedTray(document: JsonMap, isNewValue: boolean): void {
    const { inputValues, timeline } = this.page;
    inputValues.readFromIfNewer(
      this,
      (other) => other?.isShown === false && timeline.mayDocumentOverwrite(document, other.edit, isNewValue),
    );
  }

  /** Whether the control only searches or filters, and changes nothing at the backend. */
  private get onlySearches(): boolean {
    return this.wasSearch || this.edit?.isSearch === true;
  }

  /** Called when the backend has refused an edit. A refused text stays on the screen, so that it can be corrected. */
  rollBackUnlessText(): void {
    if (!this.options.isText) this.restoreValueBeforeRefusedEdit();
    this.listeners.notify();
  }

  private restoreValueBeforeRefusedEdit(): void {
    // The control still only searches, although the refused search is forgotten.
    this.wasSearch = this.onlySearches;
    const earlier = findLatestUnrefusedValue(this.optimisticValue);
    this.edit = earlier.source instanceof Edit ? earlier.source : undefined;
    // If there was no earlier edit, the value of the latest document is shown. That document may have arrived after the
    // refused edit.
    this.optimisticValue = this.edit ? earlier : { value: this.options.readGivenValue() };
    // The latest document may contain a value that couldn't replace the refused edit. Without `lastDocument`, the
    // document counts as new and is checked again.
    this.lastDocument = undefined;
  }

  /**
   * The value that the shopper has set, to be restored when the page opens again. Undefined for searches and secrets.
   */
  get restorableValueSetByUser(): Omit<InputSetByUser, keyof InputPlace> | undefined {
    const value = this.current();
    const { edit, options, knownValues } = this;
    if (!edit || edit.isSearch || options.isSecret) return undefined;
    return { value, seen: knownValues, sent: this.sent(), edit };
  }

  /** The value of the latest document. Its `rollBackTo` chain holds the values that the shopper set before. */
  private get knownValues(): OptimisticValue<T> {
    return { value: this.declaredValue, rollBackTo: this.optimisticValue.rollBackTo };
  }

  get isSentUnderUniqueName(): boolean {
    return Object.keys(this.sent()).some((name) => !commonNames.has(name));
  }

  /** Whether the backend has refused the value on the screen. */
  readonly isRefused = (): boolean =>
    this.optimisticValue.source instanceof Edit && this.optimisticValue.source.hasFailed;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly sent = (): SentValues => this.options.toSentValues(this.current());

  /** Stores a value that the shopper has set. */
  set(value: T, edit = new Edit()): void {
    // Checks first whether a document has just brought a new value, because that is the value to return to if the
    // backend refuses the edit.
    this.applyChangesOfPage();
    if (this.edit) this.edit.isReplaced = true;
    this.edit = edit;
    edit.addInput(this.holder);
    this.optimisticValue = createValueWithRollBack(this.optimisticValue, value, edit);
    this.page.inputValues.readFrom(this);
    this.page.inputValues.noteUserInput(this.sent());
    this.listeners.notify();
  }

  /** Runs an action of the control with the value that was just set. */
  run(action: Trigger | undefined, input: string, values = this.sent(), more: Parameters<Trigger>[2] = {}): void {
    // A control without a name sends its value as "value".
    const { '': value } = values;
    action?.(value === undefined ? values : { value, ...values }, input, { edit: this.edit, ...more });
  }

  removeValuesGoneFromPage(isOnPage: (text: string) => boolean): void {
    this.options.removeValuesGoneFromPage?.(isOnPage);
  }

  /** Adds the value to the request that sends the form. */
  readonly addToRequest = () => this.page.inputValues.readFromIfNewer(this);

  get isShown(): boolean {
    return this.mountedCount > 0;
  }

  /** Called when a component shows the input. Returns a function to call when the component is unmounted. */
  registerAsShown(): () => void {
    if (this.mountedCount++ === 0) this.shownAt = this.page.timeline.currentLogicalTime;
    const { source } = this.optimisticValue;
    if (source instanceof Edit) this.page.states.restoreRemovedEntriesSetBy(source);
    this.page.inputValues.registerShownInput(this);
    return () => {
      if (--this.mountedCount === 0) this.shownAt = Number.POSITIVE_INFINITY;
    };
  }
}

/**
 * Returns the input of a control. It starts with the value from the document or the page's state. A value that the
 * shopper sets stays until the document or the state provides a new one. `toSentValues` returns the parameters to send.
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

interface ControlTraits extends Pick<InputOptions<unknown>, 'isText' | 'isSecret'> {
  /** Identifies the control on its page. Default: the name that the document gives the component. */
  readonly identity?: string | undefined;
}

/**
 * Like `useInput`, but the component isn't rendered again when the shopper sets a value. The input survives its
 * component: in a tray that closes and opens again, or in a row that has moved.
 */
export function useInputWithoutRedraw<P, T>(
  self: Self<P>,
  readValue: (properties: P) => T,
  toSentValues: (value: T) => SentValues,
  { identity = self.identity, isText = false, isSecret = false }: ControlTraits = {},
): Input<T> {
  const page = useNodeScope();
  restoreInputs(page);
  const { document, context, node } = self;
  const findPropertiesWithValue = () => findReadProperties(self.currentProperties(), readValue);
  const options = {
    readGivenValue: () => readValue(self.currentProperties()),
    toSentValues,
    document,
    hasValueInDocument: () => findPropertiesWithValue().some((name) => document?.[name] !== undefined),
    isStateChangedByUser: () => hasUserChangedState(page, self, findPropertiesWithValue()),
    isNameless: identity === undefined,
    isText,
    isSecret,
  };
  const { value: input } = useRememberedValue('inputs', { identity, context, node }, () => new Input(page, options), {
    isTouched: ({ edit }) => edit !== undefined,
    givenBy: findPropertiesWithValue,
  });
  input.options = options;
  useLayoutEffect(() => input.registerAsShown(), [input]);
  return input;
}

/** Whether the shopper's own tap has set one of these properties in the page's state. */
function hasUserChangedState<P>(page: NodeScope, self: Self<P>, properties: readonly string[]): boolean {
  const state = page.states.findStateCreatingMissing(self.context?.id);
  const sources = properties.map((name) => state?.sourceOfEntry(self.statePathOf(name) ?? ''));
  return sources.some((source) => source instanceof Edit && source.rootEdit.partOf === undefined);
}

/**
 * This function is outside the class, because a function created in the class would refer to `this`, and keep the input
 * in memory.
 */
function createWeakHolder(input: WeakRef<Pick<Input<unknown>, 'rollBackUnlessText'>>): ValueHolder {
  return { rollBack: () => input.deref()?.rollBackUnlessText() };
}

/**
 * When the first control is rendered, recreates the inputs that the shopper had set before the page or the app was
 * closed.
 */
function restoreInputs(page: NodeScope): void {
  // The backend may have refused an edit before the page arrived. Such a value isn't restored.
  const findRestoredInputs = () => page.memory.restoredInput?.inputs.filter(({ edit }) => !edit.hasFailed);
  page.memory.restoreValues('inputs', findRestoredInputs, (input) => restoreInput(input, page));
}

function restoreInput({ value, seen: previousValue, edit }: InputSetByUser, page: NodeScope): Input<unknown> {
  // The control provides its own options when it is mounted. Until then the page itself adds the restored value to
  // requests.
  const options = {
    readGivenValue: () => previousValue.value,
    toSentValues: () => ({}),
    document: undefined,
    hasValueInDocument: () => false,
  };
  const input = new Input(page, options, previousValue);
  input.set(value, edit);
  return input;
}

/** Calls `read` and returns the names of the properties that it has used. */
function findReadProperties<P>(properties: P, read: (properties: P) => unknown): readonly string[] {
  const names = new Set<string>();
  const getAndNoteName = (target: object, name: string | symbol) => {
    if (typeof name === 'string') names.add(name);
    return Reflect.get(target, name);
  };
  read(new Proxy(properties as object, { get: getAndNoteName }) as P);
  return [...names];
}
