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
  private lastDocument: JsonMap | undefined;
  /** Whether the input was used for a search before its edit was rolled back. */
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
      this.handleNewDocument(document, givenValue, isChanged);
    } else if (isChanged) {
      this.handleStateChange(givenValue);
    }
  }

  private handleStateChange(value: T): void {
    // The shopper expects a change that their own tap has caused, so it doesn't hold back any orders. Example: "Send"
    // clears the text field of a chat.
    this.replaceValue(value, this.options.isStateChangedByUser?.());
    // A tap on another control, such as "Clear", has changed the shopper's value.
    if (this.edit) this.page.inputValues.noteUserInput(this.sent());
  }

  /** `isChanged` tells whether the previous document had another value. */
  private handleNewDocument(document: JsonMap, value: T, isChanged: boolean): void {
    const { edit, options } = this;
    this.wasEverInDocument ||= options.hasValueInDocument?.() ?? true;
    if (edit?.isSearch && isChanged) this.followsResponses = true;
    // A document can contain an earlier value of the shopper, which doesn't count as new. Example: an order has sent
    // the comment "Ring", and the shopper then changes the comment to "Ring twice". The next page still says "Ring".
    const isNewValue = isChanged && !hasOrHadValue(this.optimisticValue.rollBackTo, value);
    const isOlderThanEdit = edit !== undefined && !this.page.timeline.documentReflects(document, edit);
    const isReplaced = !isOlderThanEdit && this.mayDocumentReplace(document, isNewValue);
    if (isReplaced) this.replaceValue(value);
    // The shopper's value stays on the screen. But an order that was pressed before the shopper's edit is held back:
    // the screen showed the old value then, and the backend now has a new one.
    else if (isNewValue) this.noteUnexpectedChange(value, edit?.createdAt);
    this.takeOverFromInputInClosedTray(document, isReplaced);
  }

  private replaceValue(value: T, isExpected = false): void {
    // If the new value equals the current one, the edit that set it remains its source. The value can then be restored
    // if the backend refuses the next edit.
    if (deepEqual(value, this.optimisticValue.value)) return;
    if (!isExpected) this.noteUnexpectedChange(value);
    if (this.edit) this.edit.isReplaced = true;
    this.optimisticValue = { value };
  }

  /**
   * Whether a new document may replace the current value. If the shopper has set that value, the document reflects the
   * edit.
   */
  private mayDocumentReplace(document: JsonMap, isNewValue: boolean): boolean {
    const { edit } = this;
    if (!edit) return isNewValue;
    if (!this.wasEverInDocument) return false;
    const source = this.page.timeline.sourceOrDrawnSource(document);
    return isNewValue || (source instanceof RoundTrip && this.mayOldValueUndo(edit, source));
  }

  /** Whether a response that only repeats the value from before the edit may undo the edit. */
  private mayOldValueUndo(edit: Edit, response: RoundTrip): boolean {
    const { isNameless, isText } = this.options;
    // A text doesn't change while the shopper is typing.
    if (isText && isTyping()) return false;
    // Every search request includes the values of all search controls. So the response to a later search shows whether
    // the backend has kept this value.
    if (edit.isSearch) return this.followsResponses || response.coversSearchesUntil > edit.createdAt;
    // Without a name, the input in the next document may be a different one. Example: an order has sent a comment, and
    // the next page has an empty field for a new comment.
    if (isNameless && edit.sentIn) return true;
    // A refused text stays on the screen, so that it can be corrected.
    const isCorrectable = isText && edit.hasFailed;
    return edit.hasOwnCall && !isCorrectable;
  }

  /**
   * Notes that the value has changed without the shopper doing anything. Orders that were pressed before `noticedAt`,
   * while the shopper knew only the old value, are then held back. By default, the shopper notices the new value half a
   * second from now.
   */
  private noteUnexpectedChange(newValue: T, noticedAt?: number): void {
    const { inputValues, timeline } = this.page;
    if (deepEqual(newValue, this.optimisticValue.value) || this.isSearch) return;
    // If another control already has the new value, such as the same control in a tray, the shopper has set it there
    // and expects the change.
    const isExpected = inputValues.isSentByOtherInput(this, this.options.toSentValues(newValue));
    if (isExpected) return;
    // Orders don't contain the value of a control without a name, so the shopper needn't read it before the next tap.
    const isPartOfOrders = this.isSentUnderUniqueName;
    timeline.noteChangeUnseenByShopper(
      this.shownAt,
      noticedAt ?? (isPartOfOrders ? undefined : timeline.currentLogicalTime + 1),
    );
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

  /** Whether the input only searches or filters, and changes nothing at the backend. */
  private get isSearch(): boolean {
    return this.wasSearch || this.edit?.isSearch === true;
  }

  /** Called when the backend has refused an edit. A refused text stays on the screen, so that it can be corrected. */
  rollBack(): void {
    if (!this.options.isText) this.restoreValueBeforeRefusedEdit();
    this.listeners.notify();
  }

  private restoreValueBeforeRefusedEdit(): void {
    const earlier = rollBackIfFailed(this.optimisticValue);
    this.wasSearch = this.isSearch;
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
    const { edit, optimisticValue, options } = this;
    if (!edit || edit.isSearch || options.isSecret) return undefined;
    const seen = { value: this.lastGivenValue, rollBackTo: optimisticValue.rollBackTo };
    return { value, seen, sent: this.sent(), edit };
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
    this.optimisticValue = withNewValue(this.optimisticValue, value, edit);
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
    if (source instanceof Edit) this.page.states.restoreRemovedEntriesOf(source);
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
    isStateChangedByUser: () => {
      const state = page.states.findStateCreatingMissing(context?.id);
      return findPropertiesWithValue().some((name) => {
        const source = state?.sourceOfEntry(self.statePathOf(name) ?? '');
        return source instanceof Edit && source.rootEdit.partOf === undefined;
      });
    },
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

/**
 * This function is outside the class, because a function created in the class would refer to `this`, and keep the input
 * in memory.
 */
function createWeakHolder(input: WeakRef<ValueHolder>): ValueHolder {
  return { rollBack: (edit) => input.deref()?.rollBack(edit) };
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
