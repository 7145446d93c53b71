import { useLayoutEffect, useSyncExternalStore } from 'react';
import { commonNames, type PageInput } from '../engine/actions/requestValues';
import { type Self, useNodeScope } from '../engine/nodes/component';
import type { NodeScope } from '../engine/nodes/nodeScope';
import type { Trigger } from '../engine/nodes/resolveProperties';
import { useRememberedValue } from '../engine/nodes/useRememberedValue';
import type { InputPlace, InputSetByUser } from '../engine/nodes/userInput';
import { isTextFieldFocused } from '../engine/overlays/focus';
import { type Listener, Listeners } from '../engine/state/listeners';
import {
  createOptimisticValue,
  findLatestUnrefusedValue,
  isDeclaredValueOrEarlierUserInput,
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
   * Whether documents contain the current value of this search control. Some backends always send the control's first
   * value, which must not undo the shopper's choice.
   */
  private followsResponses = false;
  /** The value that the document or the page's state had at the last check. */
  private lastGivenValue: T;
  /** The value in the last document. The next document is compared with it, to detect a new value. */
  private declaredValue: T;
  /** The document whose value was last compared with the shopper's. Each new document is applied once. */
  private appliedDocument: JsonMap | undefined;
  /** Whether the control has started a search whose edit has since been rolled back. */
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
    this.applyPageChanges();
    return this.optimisticValue.value;
  };

  /** Updates the value if there is a new document, or if the page's state has another value for the input. */
  private applyPageChanges(): void {
    const { readGivenValue, document } = this.options;
    const givenValue = readGivenValue();
    const isNewDocument = document && document !== this.appliedDocument;
    const isNewValue = !deepEqual(givenValue, this.lastGivenValue);
    // The next call only applies what has changed since this one.
    this.appliedDocument = document ?? this.appliedDocument;
    this.lastGivenValue = givenValue;
    if (isNewDocument) this.mergeDocumentValueAndBlockOrders(document, givenValue);
    else if (isNewValue) this.replaceByStateValueAndBlockOutdatedOrders(givenValue);
  }

  private replaceByStateValueAndBlockOutdatedOrders(value: T): void {
    this.declaredValue = value;
    // The shopper expects a change that their own tap has caused. Example: "Send" clears the text field of a chat.
    if (!this.options.isStateChangedByUser?.()) this.blockOrdersPlacedUnawareOf(value);
    this.replaceValueIfDifferent(value);
    // If the state has replaced what the shopper had entered, the new value counts as the shopper's input, too.
    // Example: a tap on "Clear" empties a field.
    if (this.edit) this.page.inputValues.rememberUserInputForDoubleTapCheck(this.sent());
  }

  /**
   * Shows the value of a new document, or keeps the shopper's value if the backend may not know it yet. In both cases,
   * a new value in the document means that the control has shown an outdated value. Orders that the shopper pressed
   * during that time are blocked.
   */
  private mergeDocumentValueAndBlockOrders(document: JsonMap, value: T): void {
    // A document may repeat a value that the shopper has since replaced. Such a value doesn't count as new. Example:
    // the shopper sends an order with the comment "Ring" and then changes the comment to "Ring twice". The response to
    // the order still contains "Ring". This is checked first, because the next step changes `declaredValue`.
    const isNewValue = !isDeclaredValueOrEarlierUserInput(this.declaredValueWithRollBackValues, value);
    this.rememberDocumentValueUnlessRequestedDuringEdit(document, value);
    if (this.mayDocumentReplace(document, isNewValue)) {
      this.blockOrdersPlacedUnawareOf(value);
      this.replaceValueIfDifferent(value);
    } else if (isNewValue) {
      this.blockOrdersPressedBeforeEdit(value);
    }
    this.replaceHiddenCopyInRequests(document, isNewValue);
  }

  /** Remembers what a document says about the input, to recognise new values in later documents. */
  private rememberDocumentValueUnlessRequestedDuringEdit(document: JsonMap, value: T): void {
    const { edit, options, page } = this;
    this.wasEverInDocument ||= options.hasValueInDocument?.() ?? true;
    if (edit?.hasStartedSearch && !deepEqual(value, this.declaredValue)) this.followsResponses = true;
    // Documents that arrive while the shopper's edit is on its way to the backend can't replace the edit, and their
    // values aren't remembered. Such a value may have been chosen on another phone. If a later document repeats the
    // value, it therefore counts as new, and replaces the edit.
    if (!page.timeline.wasRequestedWhileEditPending(document, edit)) this.declaredValue = value;
  }

  private replaceValueIfDifferent(value: T): void {
    // If the new value equals the current one, `optimisticValue` keeps the edit that set the value. The control can
    // then return to this edit if the backend refuses a later one.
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
    const source = page.timeline.sourceOrCurrentlyDrawnSource(document);
    return source instanceof RoundTrip && this.shouldRepeatedValueUndoEdit(edit, source);
  }

  /**
   * Whether a response may undo the edit, although it only repeats the value from before the edit. Example: the shopper
   * changes Monday to Tuesday, and the response still says Monday.
   */
  private shouldRepeatedValueUndoEdit(edit: Edit, response: RoundTrip): boolean {
    const { isNameless, isText } = this.options;
    // A response must not overwrite the text that the shopper is typing.
    if (isText && isTextFieldFocused()) return false;
    // Every search request includes the values of all search controls. So the response to a later search shows whether
    // the backend has kept this value.
    if (edit.hasStartedSearch) return this.followsResponses || response.reflectsSearchesUntil > edit.createdAt;
    // An input without a name may be a different input in the next document, so the value of that document is shown.
    // Example: after an order with a comment, the next page has an empty field for a new comment.
    if (isNameless) return edit.sentIn !== undefined;
    // Text that the backend refuses stays in the field, to be corrected.
    if (isText && edit.hasFailed) return false;
    // Example: the shopper has chosen Tuesday, and the response says Monday. If a request was made only to set the day,
    // the backend has refused Tuesday. An order includes the values of all inputs, and the backend may have ignored the
    // day, so Tuesday stays.
    return edit.ownCall !== undefined;
  }

  /** Called before the page replaces the value. Blocks orders until the shopper can have noticed the new value. */
  private blockOrdersPlacedUnawareOf(newValue: T): void {
    const { timeline } = this.page;
    const isChanged = !deepEqual(newValue, this.optimisticValue.value);
    if (!isChanged || !this.mayShopperOrderUnawareOf(newValue)) return;
    // Orders that contain the value of this input are blocked until the shopper can have noticed the new value. If
    // orders don't contain the value, only those are blocked that the shopper pressed before the change, because the
    // old value may have been the reason for the press.
    if (this.hasOwnParameterName) timeline.addOutdatedPeriodUntilChangeNoticed(this.shownAt);
    else timeline.addOutdatedPeriod(this.shownAt, timeline.currentLogicalTime + 1);
  }

  /**
   * Called when a document has a new value, but the shopper's edit stays. Example: the shopper changes Monday to
   * Tuesday, and a page that was requested before says Friday. So Monday was outdated, and orders that the shopper
   * placed while the control showed Monday are blocked.
   */
  private blockOrdersPressedBeforeEdit(documentValue: T): void {
    if (this.edit && this.mayShopperOrderUnawareOf(documentValue))
      this.page.timeline.addOutdatedPeriod(this.shownAt, this.edit.createdAt);
  }

  /** Whether the shopper may order something wrong because they don't know this new value of the page yet. */
  private mayShopperOrderUnawareOf(newValue: T): boolean {
    // Orders don't depend on searches and filters.
    if (this.wasSearch || this.edit?.hasStartedSearch) return false;
    // If another input already sends the new value, the shopper has set the value there and knows it. Example: a copy
    // of the control in a tray.
    return !this.page.inputValues.hasOtherInputWithSameValues(this, this.options.toSentValues(newValue));
  }

  /**
   * If a closed tray contains a copy of this control, requests send the value of this control instead of the copy's
   * value, unless the shopper has changed the copy since the document was requested.
   */
  private replaceHiddenCopyInRequests(document: JsonMap, isNewValue: boolean): void {
    const { inputValues, timeline } = this.page;
    inputValues.linkInputIfNewer(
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
   * Returns to the shopper's latest value that the backend hasn't refused. If there is none, shows the page's value.
   * Example: the page says Monday, and the shopper chooses Tuesday and then Wednesday. If Wednesday is refused, Tuesday
   * is shown. If both are refused, Monday is shown.
   */
  private returnToValueBeforeRefusedEdit(): void {
    // Only the edit knows that it was a search, and the edit is replaced below.
    this.wasSearch ||= this.edit?.hasStartedSearch ?? false;
    const earlier = findLatestUnrefusedValue(this.optimisticValue);
    this.edit = earlier.source instanceof Edit ? earlier.source : undefined;
    // Without an earlier edit, the value comes from the latest document, which may be newer than the refused edit.
    this.optimisticValue = this.edit ? earlier : { value: this.options.readGivenValue() };
    // The latest document may have a new value that was hidden by the refused edit. This value may replace the restored
    // one, so the next call of `current` applies the document again.
    this.appliedDocument = undefined;
  }

  /**
   * The value that the shopper has set, to be restored when the page opens again. Undefined for searches and secrets.
   */
  get restorableValueSetByUser(): Omit<InputSetByUser, keyof InputPlace> | undefined {
    const value = this.current();
    const { edit, options, declaredValueWithRollBackValues } = this;
    if (!edit || edit.hasStartedSearch || options.isSecret) return undefined;
    return { value, seen: declaredValueWithRollBackValues, sent: this.sent(), edit };
  }

  /** The value of the latest document, with the shopper's earlier values as its `rollBackTo` chain. */
  private get declaredValueWithRollBackValues(): OptimisticValue<T> {
    return { value: this.declaredValue, rollBackTo: this.optimisticValue.rollBackTo };
  }

  /**
   * Whether the value is sent under a name of its own, such as "day", and not only under names that all controls use,
   * such as "value".
   */
  get hasOwnParameterName(): boolean {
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
    this.applyPageChanges();
    this.replaceEdit(edit);
    this.optimisticValue = createOptimisticValue(this.optimisticValue, value, edit);
    this.page.inputValues.linkInput(this);
    this.page.inputValues.rememberUserInputForDoubleTapCheck(this.sent());
    this.listeners.notify();
  }

  /**
   * Links the input to the shopper's latest edit, so that the input is rolled back if the backend refuses that edit.
   */
  private replaceEdit(edit: Edit): void {
    if (this.edit) this.edit.isReplaced = true;
    this.edit = edit;
    edit.markAsValueOfInput(this.holder);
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
  readonly addToRequest = () => this.page.inputValues.linkInputIfNewer(this);

  get isShown(): boolean {
    return this.mountedCount > 0;
  }

  /**
   * Called when a component shows the input. Returns a function to call when the component is unmounted. If the page's
   * state has lost entries that the shopper set together with this value, those entries are restored.
   */
  connectToPage(): () => void {
    if (this.mountedCount++ === 0) this.shownAt = this.page.timeline.currentLogicalTime;
    const { source } = this.optimisticValue;
    if (source instanceof Edit) this.page.states.restoreRemovedEntriesSetBy(source);
    this.page.inputValues.linkInputIfNewerOrAsSubstitute(this);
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
  stableId = self.stableId,
): Input<T> {
  const input = useInputWithoutRedraw(self, readValue, toSentValues, { stableId });
  useSyncExternalStore(input.subscribe, input.current);
  return input;
}

interface ControlTraits extends Pick<InputOptions<unknown>, 'isText' | 'isSecret'> {
  /** Identifies the control on its page. Default: the name that the document gives the component. */
  readonly stableId?: string | undefined;
}

/**
 * Like `useInput`, but the component isn't rendered again when the shopper sets a value. The input survives its
 * component: in a tray that closes and opens again, or in a row that has moved.
 */
export function useInputWithoutRedraw<P, T>(
  self: Self<P>,
  readValue: (properties: P) => T,
  toSentValues: (value: T) => SentValues,
  { stableId = self.stableId, isText = false, isSecret = false }: ControlTraits = {},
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
    isNameless: stableId === undefined,
    isText,
    isSecret,
  };
  const { value: input } = useRememberedValue('inputs', { stableId, context, node }, () => new Input(page, options), {
    isTouched: ({ edit }) => edit !== undefined,
    givenBy: findPropertiesWithValue,
  });
  input.options = options;
  useLayoutEffect(() => input.connectToPage(), [input]);
  return input;
}

/** Whether the shopper's own tap has set one of these properties in the page's state. */
function hasUserChangedState<P>(page: NodeScope, self: Self<P>, properties: readonly string[]): boolean {
  const state = page.states.findStateEvenOfUndrawnNode(self.context?.id);
  const sources = properties.map((name) => state?.sourceOfEntry(self.statePathOf(name) ?? ''));
  return sources.some((source) => source instanceof Edit && source.originalEdit.triggeredBy === undefined);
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
