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
  findLatestUnrefusedValue,
  isDeclaredOrSetByUser,
  makeValueWithRollBackIfEdit,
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
  /** Whether the current value in the page's state was set by the shopper's own tap. */
  readonly isStateChangedByUser?: () => boolean;
  /**
   * Whether the document has no name for the input. Without a name, an input at the same position in the next document
   * may be for something else.
   */
  readonly isNameless?: boolean;
  readonly removeValuesGoneFromPage?: PageInput['removeValuesGoneFromPage'];
  /** Whether the shopper types the value. Text that the backend refuses stays in the field, to be corrected. */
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
   * The only reference from edits to the input. It is weak, because global states keep edits for a long time. A strong
   * reference would keep the input and its whole page in memory.
   */
  readonly holder = createWeakHolder(new WeakRef(this));
  /** Whether a document has ever contained the value. If so, a later document without a value clears the input. */
  private wasEverInDocument: boolean;
  /**
   * Whether any response can replace the value of this search control. Set once the response to a search has changed
   * the value.
   */
  private followsResponses = false;
  /** The value that the document or the page's state had at the last check. */
  private lastGivenValue: T;
  /** The value in the last document. The next document is compared with it, to detect a new value. */
  private declaredValue: T;
  /** The document whose value was last compared with the shopper's. Each new document is applied once. */
  private appliedDocument: JsonMap | undefined;
  /** Whether the control was used for a search that was refused and rolled back. */
  private wasSearch = false;
  private mountedCount = 0;
  /**
   * When the input appeared on the screen, as a logical time (see `currentLogicalTime`). Infinity while the input isn't
   * on the screen.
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
    this.appliedDocument = options.document;
    this.wasEverInDocument = options.hasValueInDocument?.() ?? true;
  }

  /** Returns the current value, after checking whether the document or the page's state has replaced it. */
  readonly current = (): T => {
    this.applyPageChangesAndBlockOutdatedOrders();
    return this.optimisticValue.value;
  };

  /**
   * Replaces the value if there is a new document, or if the page's state has another value for the input. This can
   * happen while the shopper is tapping "Order". So orders that they pressed while the old value was shown are blocked.
   */
  private applyPageChangesAndBlockOutdatedOrders(): void {
    const { readGivenValue, document } = this.options;
    const givenValue = readGivenValue();
    const isNewDocument = document && document !== this.appliedDocument;
    const isNewValue = !deepEqual(givenValue, this.lastGivenValue);
    // The next call only applies what has changed since this one.
    this.appliedDocument = document ?? this.appliedDocument;
    this.lastGivenValue = givenValue;
    if (isNewDocument) this.applyDocumentValueAndBlockOutdatedOrders(document, givenValue);
    else if (isNewValue) this.applyStateValue(givenValue);
  }

  private applyStateValue(value: T): void {
    this.declaredValue = value;
    // A change that the shopper's own tap has caused doesn't block orders. Example: "Send" clears the text field of
    // a chat.
    this.replaceValueAndBlockOrdersUnlessExpected(value, this.options.isStateChangedByUser?.());
    // If the state has replaced what the shopper had entered, the new value counts as the shopper's input, too.
    // Example: a tap on "Clear" empties a field.
    if (this.edit) this.page.inputValues.noteUserInput(this.sent());
  }

  /**
   * Shows the value of a new document, or keeps the shopper's value if the backend may not know it yet. Example: the
   * shopper changes Monday to Tuesday, and a page that was requested before says Friday. Tuesday stays. In both cases,
   * orders are blocked that the shopper pressed while Monday was still shown, because Monday was outdated.
   */
  private applyDocumentValueAndBlockOutdatedOrders(document: JsonMap, value: T): void {
    // A document may repeat a value that the shopper has since replaced. Such a value doesn't count as new. Example:
    // the shopper sends an order with the comment "Ring" and then changes the comment to "Ring twice". The response to
    // the order still contains "Ring". This is checked first, because the next step stores the value as a known one.
    const isNewValue = !isDeclaredOrSetByUser(this.declaredValueWithEarlierValues, value);
    this.noteDocumentValueUnlessOlderThanEdit(document, value);
    const isReplaced = this.mayDocumentReplace(document, isNewValue);
    if (isReplaced) this.replaceValueAndBlockOrdersUnlessExpected(value);
    // The shopper's own choice stays. The value that they saw before choosing was outdated.
    else if (isNewValue) this.blockOrdersPressedBefore(this.edit?.createdAt, value);
    this.replaceSameInputInClosedTrayIfNewer(document, isReplaced);
  }

  /** Remembers the value of a document, so that later documents can be compared with it. */
  private noteDocumentValueUnlessOlderThanEdit(document: JsonMap, value: T): void {
    const { edit, options, page } = this;
    this.wasEverInDocument ||= options.hasValueInDocument?.() ?? true;
    if (edit?.isSearch && !deepEqual(value, this.declaredValue)) this.followsResponses = true;
    // This document may have been written before the backend received the shopper's value, so the document's value
    // isn't stored yet. If the next document still has that value, it counts as new and replaces the shopper's value.
    // Example: the value was chosen on another phone.
    if (!page.timeline.mayDocumentMissEdit(document, edit)) this.declaredValue = value;
  }

  /**
   * Replaces the value. If the shopper doesn't expect the change, orders are blocked until the shopper has had time to
   * notice it.
   */
  private replaceValueAndBlockOrdersUnlessExpected(value: T, isExpected = false): void {
    // If the new value equals the current one, `optimisticValue` keeps the edit that set the value. The control can
    // then return to this edit if the backend refuses a later one.
    if (deepEqual(value, this.optimisticValue.value)) return;
    if (!isExpected) {
      // Orders don't contain the value of a control without a name of its own, so the new value can't make a later order
      // wrong. Only orders that were pressed before the change are blocked.
      const noticedAt = this.isSentUnderDistinctName ? undefined : this.page.timeline.currentLogicalTime + 1;
      this.blockOrdersPressedBefore(noticedAt, value);
    }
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
    const source = page.timeline.sourceOrCurrentlyDrawnSource(document);
    return source instanceof RoundTrip && this.mayRepeatedOldValueUndoEdit(edit, source);
  }

  /**
   * Whether a response may undo the edit, although it only repeats the value from before the edit. Example: the shopper
   * changes Monday to Tuesday, and the response says Monday. If the request was made to set Tuesday, the backend has
   * refused Tuesday, and Monday is shown. If it was an order that only included Tuesday, the backend may have ignored
   * the day, and Tuesday stays.
   */
  private mayRepeatedOldValueUndoEdit(edit: Edit, response: RoundTrip): boolean {
    const { isNameless, isText } = this.options;
    // A response must not overwrite the text that the shopper is typing.
    if (isText && isTyping()) return false;
    // Every search request includes the values of all search controls. So the response to a later search shows whether
    // the backend has kept this value.
    if (edit.isSearch) return this.followsResponses || response.reflectsSearchesUntil > edit.createdAt;
    // An input without a name may be a different input in the next document, so the value of that document is shown.
    // Example: after an order with a comment, the next page has an empty field for a new comment.
    const mayBeOtherInput = isNameless && edit.sentIn !== undefined;
    // Text that the backend refuses stays in the field, to be corrected.
    const isTextToCorrect = isText && edit.hasFailed;
    const wasSentInOwnRequest = edit.ownCall !== undefined;
    return mayBeOtherInput || (wasSentInOwnRequest && !isTextToCorrect);
  }

  /**
   * Called when the page has a new value that the shopper hasn't set. Blocks orders that the shopper pressed before the
   * logical time `noticedAt`, while the control showed the outdated value. By default, the shopper notices the new value
   * half a second from now.
   */
  private blockOrdersPressedBefore(noticedAt: number | undefined, newValue: T): void {
    if (this.affectsOrdersAndIsNotSetElsewhere(newValue))
      this.page.timeline.blockOrdersUntilChangeNoticed(this.shownAt, noticedAt);
  }

  /** Whether an order could be wrong because the shopper doesn't know the control's new value yet. */
  private affectsOrdersAndIsNotSetElsewhere(newValue: T): boolean {
    // Orders don't depend on searches and filters.
    if (this.wasSearch || this.edit?.isSearch) return false;
    // If another input already sends the new value, the shopper has set the value there and knows it. Example: the same
    // control in a tray.
    return !this.page.inputValues.hasOtherInputWithSameValues(this, this.options.toSentValues(newValue));
  }

  /**
   * If a closed tray contains the same control, requests send the value of this input instead of the tray's value,
   * unless the shopper has changed the tray's value since the document was requested.
   */
  private replaceSameInputInClosedTrayIfNewer(document: JsonMap, isNewValue: boolean): void {
    const { inputValues, timeline } = this.page;
    inputValues.readFromIfNewer(
      this,
      (other) => other?.isShown === false && timeline.mayDocumentOverwrite(document, other.edit, isNewValue),
    );
  }

  /** Called when the backend has refused the edit. Refused text stays in the field, to be corrected. */
  rollBackRefusedEditUnlessText(): void {
    if (!this.options.isText) this.returnToValueBeforeRefusedEdit();
    this.listeners.notify();
  }

  /**
   * Shows the shopper's earlier value, unless the backend has refused that value, too. Otherwise shows the page's
   * value. Example: the page says Monday, and the shopper chooses Tuesday and then Wednesday. If Wednesday is refused,
   * Tuesday is shown. If both are refused, Monday is shown.
   */
  private returnToValueBeforeRefusedEdit(): void {
    const earlier = findLatestUnrefusedValue(this.optimisticValue);
    const earlierEdit = earlier.source instanceof Edit ? earlier.source : undefined;
    // Without its edit, the input no longer tells that it is a search, so this is noted.
    if (this.edit?.isSearch) this.wasSearch = true;
    this.edit = earlierEdit;
    // Without an earlier edit, the value comes from the latest document, which may be newer than the refused edit.
    this.optimisticValue = earlierEdit ? earlier : { value: this.options.readGivenValue() };
    // The refused edit may have kept the value of the latest document off the screen. So this document doesn't count as
    // applied, and the next call of `current` compares its value with the restored one.
    this.appliedDocument = undefined;
  }

  /**
   * The value that the shopper has set, to be restored when the page opens again. Undefined for searches and secrets.
   */
  get restorableValueSetByUser(): Omit<InputSetByUser, keyof InputPlace> | undefined {
    const value = this.current();
    const { edit, options, declaredValueWithEarlierValues } = this;
    if (!edit || edit.isSearch || options.isSecret) return undefined;
    return { value, seen: declaredValueWithEarlierValues, sent: this.sent(), edit };
  }

  /** The value of the latest document, with the shopper's earlier values as its `rollBackTo` chain. */
  private get declaredValueWithEarlierValues(): OptimisticValue<T> {
    return { value: this.declaredValue, rollBackTo: this.optimisticValue.rollBackTo };
  }

  /**
   * Whether the value is sent under a name that identifies the control, and not only under names that all controls use,
   * such as "value".
   */
  get isSentUnderDistinctName(): boolean {
    return Object.keys(this.sent()).some((name) => !commonNames.has(name));
  }

  /** Whether the backend has refused the value on the screen. */
  readonly isRefused = (): boolean =>
    this.optimisticValue.source instanceof Edit && this.optimisticValue.source.hasFailed;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly sent = (): SentValues => this.options.toSentValues(this.current());

  /** Shows a value that the shopper has set, and sends it with all further requests of the page. */
  set(value: T, edit = new Edit()): void {
    // Applies the page's latest value first, because the control returns to that value if the backend refuses the edit.
    this.applyPageChangesAndBlockOutdatedOrders();
    this.replaceEdit(edit);
    this.optimisticValue = makeValueWithRollBackIfEdit(this.optimisticValue, value, edit);
    this.page.inputValues.readFrom(this);
    this.page.inputValues.noteUserInput(this.sent());
    this.listeners.notify();
  }

  /**
   * Links the input to the shopper's latest edit, so that the input is rolled back if the backend refuses that edit.
   */
  private replaceEdit(edit: Edit): void {
    if (this.edit) this.edit.isReplaced = true;
    this.edit = edit;
    edit.addInput(this.holder);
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

  /**
   * Called when a component shows the input. Returns a function to call when the component is unmounted. If the page's
   * state has lost entries that the shopper set together with this value, those entries are restored.
   */
  mount(): () => void {
    if (this.mountedCount++ === 0) this.shownAt = this.page.timeline.currentLogicalTime;
    const { source } = this.optimisticValue;
    if (source instanceof Edit) this.page.states.restoreEntriesOfRemovedStates(source);
    this.page.inputValues.readFromIfNewerOrOtherHidden(this);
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
  useLayoutEffect(() => input.mount(), [input]);
  return input;
}

/** Whether the shopper's own tap has set one of these properties in the page's state. */
function hasUserChangedState<P>(page: NodeScope, self: Self<P>, properties: readonly string[]): boolean {
  const state = page.states.findStateOnAnyPageOrCreateMissing(self.context?.id);
  const sources = properties.map((name) => state?.sourceOfEntry(self.statePathOf(name) ?? ''));
  return sources.some((source) => source instanceof Edit && source.rootEdit.triggeredBy === undefined);
}

/**
 * This function is outside the class, because a function created in the class would refer to `this`, and keep the input
 * in memory.
 */
function createWeakHolder(input: WeakRef<Pick<Input<unknown>, 'rollBackRefusedEditUnlessText'>>): ValueHolder {
  return { rollBack: () => input.deref()?.rollBackRefusedEditUnlessText() };
}

/**
 * When the first control is rendered, recreates the inputs that the shopper had set before the page or the app was
 * closed.
 */
function restoreInputs(page: NodeScope): void {
  // Values that the backend has refused while the page was loading aren't restored.
  const findRestoredInputs = () => page.memory.restoredInput?.inputs.filter(({ edit }) => !edit.hasFailed);
  page.memory.restoreValues('inputs', findRestoredInputs, (input) => restoreInput(input, page));
}

/**
 * Recreates an input with the value that the page had, and then sets the shopper's value as if they had just entered
 * it. If the backend refuses the shopper's value, the input can then return to the page's value.
 */
function restoreInput({ value, seen: valueBeforeEdit, edit }: InputSetByUser, page: NodeScope): Input<unknown> {
  // These options are only used until the control is mounted and provides its own options. No values are sent, because
  // until then the page itself adds the restored values to its requests.
  const options = {
    readGivenValue: () => valueBeforeEdit.value,
    toSentValues: () => ({}),
    document: undefined,
    hasValueInDocument: () => false,
  };
  const input = new Input(page, options, valueBeforeEdit);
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
