import { commonNames, type PageInput } from '../engine/actions/requestValues';
import type { NodeScope } from '../engine/nodes/nodeScope';
import type { Trigger } from '../engine/nodes/resolveProperties';
import type { InputPlace, InputSetByUser } from '../engine/nodes/userInput';
import { isTextFieldFocused } from '../engine/overlays/focus';
import { type Listener, Listeners } from '../engine/state/listeners';
import {
  createValueWithRollBackIfEdit,
  findLatestUnrefusedValue,
  isDeclaredOrEarlierUserValue,
  type OptimisticValue,
} from '../engine/state/optimisticValue';
import { Edit, RoundTrip, type ValueHolder } from '../engine/state/timeline';
import type { JsonMap } from '../records/codecs';
import { deepEqual } from '../records/values';

/** The values that an input sends, by parameter name. */
export type SentValues = ReturnType<PageInput['sent']>;

/** Where the value of an input comes from, and how it is sent. */
export interface InputOptions<T> {
  /** Returns the value that this input should currently have, according to the page's state or the document. */
  readonly readGivenValue: () => T;
  readonly toSentValues: (value: T) => SentValues;
  /**
   * The part of the page's document that describes the input. If the backend has sent the input again, this is a new
   * object.
   */
  readonly document: JsonMap | undefined;
  /** Whether the document itself contains the value. */
  readonly hasValueInDocument?: () => boolean;
  /** Whether the current value in the page's state was set by the shopper's own tap. */
  readonly isStateChangedByUser?: () => boolean;
  /**
   * True if the document gives the input no name. An input without a name can't be recognised in the next document: the
   * input at the same position may be a different one.
   */
  readonly isNameless?: boolean;
  readonly removeValuesGoneFromPage?: PageInput['removeValuesGoneFromPage'];
  /**
   * Whether the shopper types the value. If the backend refuses a typed value, it stays in the field so that the
   * shopper can correct it.
   */
  readonly isText?: boolean;
  /** Whether the value is secret, such as a password. Secrets are never stored. */
  readonly isSecret?: boolean | undefined;
}

/**
 * The value of a control. It comes from the document or the page's state until the shopper changes it. The shopper's
 * value is used at once, on the screen and in all requests, until the document or the state changes.
 */
export class Input<T> implements PageInput {
  edit: Edit | undefined;
  /**
   * Edits refer to this input only through this holder, which has a weak reference to the input. Global states keep
   * edits for a long time, and a strong reference would keep the input and its whole page in memory.
   */
  readonly holder = createWeakHolder(new WeakRef(this));
  /**
   * Whether any document so far has contained a value for this input. If so, a later document without a value clears
   * the input.
   */
  private wasEverInDocument: boolean;
  /**
   * Whether the backend puts the current value of this search control into its documents. Some backends always send the
   * initial value, which must not overwrite the shopper's choice.
   */
  private hasSearchValueInDocuments = false;
  /**
   * The latest value that was read from the document or the page's state. If the next value is different, the input is
   * updated.
   */
  private lastGivenValue: T;
  /** The value in the last document. If the next document has a different value, that value counts as new. */
  private declaredValue: T;
  /** The document that was applied last. It isn't applied a second time. */
  private appliedDocument: JsonMap | undefined;
  /** Whether the shopper has searched with this control, and the backend has refused the search. */
  private hasRefusedSearch = false;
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
    this.updateFromNewDocumentOrState();
    return this.optimisticValue.value;
  };

  /**
   * Updates the value if there is a new document, or if the page's state has a new value for this input. Also blocks
   * the orders that the shopper placed while the input still showed the old value.
   */
  private updateFromNewDocumentOrState(): void {
    const { readGivenValue, document } = this.options;
    const givenValue = readGivenValue();
    const isNewDocument = document && document !== this.appliedDocument;
    const isNewValue = !deepEqual(givenValue, this.lastGivenValue);
    // Remember the document and the value, so that the next call applies only what is new.
    this.appliedDocument = document ?? this.appliedDocument;
    this.lastGivenValue = givenValue;
    if (isNewDocument) this.applyDocument(document, givenValue);
    else if (isNewValue) this.applyStateValue(givenValue);
  }

  /** Called when the page's state has a new value for this input. */
  private applyStateValue(value: T): void {
    this.declaredValue = value;
    // If the shopper's own tap has changed the value, the shopper knows the new value, so no orders are blocked.
    // Example: a tap on "Send" clears the text field of a chat.
    const isExpected = this.options.isStateChangedByUser?.() ?? false;
    this.replaceValueAndBlockMistakenOrders(value, isExpected);
    // If the page's state replaces a value that the shopper has entered, the new value counts as entered by the
    // shopper, too. Example: the button "Clear" empties a field.
    if (this.edit) this.page.inputValues.rememberUserInput(this.sent());
  }

  /**
   * Called when there is a new document, with the document's value for this input. Shows this value, unless the backend
   * may not have received the shopper's value yet.
   */
  private applyDocument(document: JsonMap, value: T): void {
    // A value that the shopper has set before doesn't count as new. Example: the shopper sends an order with the
    // comment "Ring" and then changes the comment to "Ring twice". The response to the order still contains "Ring".
    const isNewValue = !isDeclaredOrEarlierUserValue(this.declaredValueWithRollBackValues, value);
    this.rememberValueInDocument(document, value);
    if (this.mayDocumentReplaceValue(document, isNewValue)) this.replaceValueAndBlockMistakenOrders(value);
    else if (isNewValue) this.blockMistakenOrdersFromBeforeEdit(value);
    this.sendInsteadOfHiddenCopy(document, isNewValue);
  }

  /**
   * Remembers the document's value, so that the next document only counts as new if its value is different. Exception:
   * if the document was requested while an edit was being sent, the document's value may be older than the edit. Then
   * the value isn't remembered, so that the next document replaces the edit even if it repeats this value.
   */
  private rememberValueInDocument(document: JsonMap, value: T): void {
    // The flags depend on whether the value differs from the remembered one, so update them first.
    this.updateFlagsAboutDocuments(value);
    const mayBeOutdated = this.page.timeline.wasRequestedWhileEditPending(document, this.edit);
    if (!mayBeOutdated) this.declaredValue = value;
  }

  /**
   * Called for each new document, with the document's value for this input. Updates the flags that record whether the
   * backend puts the input's current value into its documents.
   */
  private updateFlagsAboutDocuments(newValue: T): void {
    this.wasEverInDocument ||= this.options.hasValueInDocument?.() ?? true;
    // Some backends send the initial value in every document, even after a search. If the value changes after a search,
    // this backend isn't one of them: its documents contain the current value.
    const hasChanged = !deepEqual(newValue, this.declaredValue);
    if (this.edit?.hasStartedSearch && hasChanged) this.hasSearchValueInDocuments = true;
  }

  /**
   * Called when a document brings a new value, but the shopper's newer edit is kept. Blocks unsent orders from before
   * the edit, because the shopper placed them while the control showed an outdated value. Example: the control shows
   * Monday, but the backend has already moved the delivery to Friday. The shopper places an order, and then chooses
   * Tuesday. When the document with "Friday" arrives, the order is blocked, because the shopper had expected Monday.
   */
  private blockMistakenOrdersFromBeforeEdit(maybeUnnoticedValue: T): void {
    const { edit, page } = this;
    if (edit && this.mayShopperOrderUnawareOf(maybeUnnoticedValue))
      page.timeline.addOutdatedPeriod(this.shownAt, edit.createdAt);
  }

  /**
   * Shows a new value from the page. Unless the shopper expects this value, also blocks the orders that the shopper
   * places before noticing it.
   */
  private replaceValueAndBlockMistakenOrders(value: T, isExpectedByShopper = false): void {
    // If the value stays the same, keep `optimisticValue`, because it contains the edit that set the value. If the
    // backend refuses a later edit, the control can return to this earlier edit.
    if (deepEqual(value, this.optimisticValue.value)) return;
    if (!isExpectedByShopper) this.blockOrdersPlacedUnawareOf(value);
    if (this.edit) this.edit.isReplaced = true;
    this.optimisticValue = { value };
  }

  /**
   * Whether the value in a new document replaces the current one. `isNewValue` is false if the document only repeats an
   * earlier value.
   */
  private mayDocumentReplaceValue(document: JsonMap, isNewValue: boolean): boolean {
    const { edit } = this;
    if (!edit) return isNewValue;
    // If the document can't contain the shopper's edit, it says nothing about the edit, so the edit stays.
    if (!this.mayDocumentContainEdit(document, edit)) return false;
    // A repeated value can mean that the backend has refused the edit. Example: the shopper changes Monday to Tuesday,
    // and the response to this change still says Monday.
    return isNewValue || this.shouldOldValueInResponseUndoEdit(document, edit);
  }

  /**
   * Whether the document can contain the value that the shopper has set. For this, the backend must have known the edit
   * when it wrote the document, and its documents must contain the value of this control at all.
   */
  private mayDocumentContainEdit(document: JsonMap, edit: Edit): boolean {
    return this.wasEverInDocument && this.page.timeline.documentReflects(document, edit);
  }

  /**
   * Whether a document that still contains the old value may undo the edit. Example: the shopper changes Monday to
   * Tuesday, and the response still says Monday.
   */
  private shouldOldValueInResponseUndoEdit(document: JsonMap, edit: Edit): boolean {
    const source = this.page.timeline.sourceOrCurrentlyDrawnSource(document);
    // Only the response to a request can show that the backend still has the value from before the edit. A document
    // that came with an action may have been written before the edit.
    if (!(source instanceof RoundTrip)) return false;
    // While the shopper is typing, a document must not put the old text back into the field.
    const isTyping = this.options.isText && isTextFieldFocused();
    if (isTyping) return false;
    return edit.hasStartedSearch
      ? this.shouldRepeatedValueUndoSearch(edit, source)
      : this.shouldRepeatedValueUndoChoiceOrText(edit);
  }

  /**
   * For controls that don't start a search: whether the shopper's change is undone when a response still contains the
   * old value.
   */
  private shouldRepeatedValueUndoChoiceOrText(edit: Edit): boolean {
    const { isNameless, isText } = this.options;
    // An input without a name can't be recognised in the next document. So once its value has been sent, the input
    // shows the value from the next document. Example: after an order with a comment, the comment field is empty again.
    if (isNameless) return edit.sentIn !== undefined;
    // Refused text stays in the field, so that the shopper can correct it.
    if (isText && edit.isRefusedOrLost) return false;
    // Example: the shopper has chosen another delivery day. If a request was sent only for this choice, and the
    // response contains the old day, the backend has refused the new day. If the day was sent as part of an order, the
    // backend may simply have ignored it.
    return edit.ownCall !== undefined;
  }

  /**
   * Whether a response with the old value may undo the shopper's change of a search text or filter. Some backends send
   * the initial value in every document, so the old value alone doesn't prove that the backend has refused the change.
   */
  private shouldRepeatedValueUndoSearch(edit: Edit, response: RoundTrip): boolean {
    // Every search request contains the values of all search controls. So the response to any search after this edit
    // shows whether the backend has kept the edited value.
    const isResponseToLaterSearch = response.reflectsSearchesUntil > edit.createdAt;
    return this.hasSearchValueInDocuments || isResponseToLaterSearch;
  }

  /**
   * Called before the page replaces the value. Blocks orders that the shopper places before noticing the new value. A
   * blocked order isn't sent, even if it is already waiting in the queue.
   */
  private blockOrdersPlacedUnawareOf(newValue: T): void {
    if (!this.mayShopperOrderUnawareOf(newValue)) return;
    const { timeline } = this.page;
    // If orders contain the value of this control, block them until the shopper has had time to notice the new value.
    // If orders don't contain the value, block only the orders that were placed before now.
    if (this.hasOwnParameterName) timeline.addOutdatedPeriodUntilNoticed(this.shownAt);
    else timeline.addOutdatedPeriodUntilNow(this.shownAt);
  }

  /** Whether the shopper could place a wrong order, because they haven't noticed this new value of the page yet. */
  private mayShopperOrderUnawareOf(newValue: T): boolean {
    // The value of a search or filter doesn't change what the shopper orders, so a new value can't cause a wrong order.
    const isForSearch = this.hasRefusedSearch || this.edit?.hasStartedSearch;
    if (isForSearch) return false;
    // If another control already has the new value, the shopper has entered the value there, for example in a copy of
    // this control in a tray. The shopper then expects this control to change, too.
    return !this.page.inputValues.hasOtherInputWithSameValues(this, this.options.toSentValues(newValue));
  }

  /**
   * A closed tray may contain a second copy of this control. After a new document, requests send the value of this
   * control instead of the copy's value, unless the shopper changed the copy after the document was requested.
   */
  private sendInsteadOfHiddenCopy(document: JsonMap, isNewValue: boolean): void {
    const { inputValues, timeline } = this.page;
    const isOutdatedHiddenCopy = (other: PageInput | undefined) =>
      other?.isShown === false && timeline.mayDocumentReplaceCurrentValue(document, other.edit, isNewValue);
    inputValues.linkInputIfNewer(this, isOutdatedHiddenCopy);
  }

  /**
   * Called when the backend has refused the edit. Refused text stays in the field, so that the shopper can correct it.
   */
  rollBackRefusedEditUnlessText(): void {
    if (!this.options.isText) {
      // The rollback discards the refused edit, so note first whether this edit started a search. A refused search must
      // not block orders.
      if (this.edit?.hasStartedSearch) this.hasRefusedSearch = true;
      this.rollBackToLatestUnrefusedValue();
      // The latest document may contain a new value that was ignored because of the refused edit. So forget that the
      // document was applied: the next call of `current` then applies it again.
      this.appliedDocument = undefined;
    }
    this.listeners.notify();
  }

  /**
   * Returns to the shopper's latest value that the backend hasn't refused. If there is none, shows the page's value.
   * Example: the page says Monday, and the shopper chooses Tuesday and then Wednesday. If Wednesday is refused, Tuesday
   * is shown. If both are refused, Monday is shown.
   */
  private rollBackToLatestUnrefusedValue(): void {
    const earlier = findLatestUnrefusedValue(this.optimisticValue);
    this.edit = earlier.source instanceof Edit ? earlier.source : undefined;
    // The page's value may have changed since the refused edit. So if no edit is left, read the page's value again.
    this.optimisticValue = this.edit ? earlier : { value: this.options.readGivenValue() };
  }

  /**
   * The value that the shopper has set, to be restored when the page opens again. Undefined for searches and secrets.
   */
  get restorableValue(): Omit<InputSetByUser, keyof InputPlace> | undefined {
    const value = this.current();
    const { edit, options, declaredValueWithRollBackValues } = this;
    if (!edit || edit.hasStartedSearch || options.isSecret) return undefined;
    return { value, seen: declaredValueWithRollBackValues, sent: this.sent(), edit };
  }

  /** The value from the latest document, plus the shopper's earlier values that a rollback can restore. */
  private get declaredValueWithRollBackValues(): OptimisticValue<T> {
    return { value: this.declaredValue, rollBackTo: this.optimisticValue.rollBackTo };
  }

  /**
   * Whether requests send the value under the control's own name, such as "day". Controls without a name send their
   * value under a name that all controls use, such as "value".
   */
  get hasOwnParameterName(): boolean {
    return Object.keys(this.sent()).some((name) => !commonNames.has(name));
  }

  /** Whether the backend has refused the value on the screen. */
  readonly isRefused = (): boolean =>
    this.optimisticValue.source instanceof Edit && this.optimisticValue.source.isRefusedOrLost;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly sent = (): SentValues => this.options.toSentValues(this.current());

  /** Shows a value that the shopper has set, and sends it with all further requests of the page. */
  set(value: T, edit = new Edit()): void {
    // First apply the latest document or state to the control. If the backend refuses the edit, the control goes back
    // to the value that it has now, so this value must be up to date.
    this.updateFromNewDocumentOrState();
    this.setValueUntilEditIsRefused(edit, value);
    const { inputValues } = this.page;
    // From now on, requests take the value from this control, and not from a copy of the control in a tray.
    inputValues.linkInput(this);
    // If the shopper has changed a value since the last tap on "Order", another tap is a new order, and not an
    // accidental double tap. So the page remembers all values that the shopper has set.
    inputValues.rememberUserInput(this.sent());
    this.listeners.notify();
  }

  /** Stores the shopper's new value, together with the earlier value to restore if the backend refuses the edit. */
  private setValueUntilEditIsRefused(edit: Edit, value: T): void {
    // Mark the previous edit as replaced before the new value is created. Example: a slider passes $5 on its way to $8.
    // If the backend refuses the $8, the control must not go back to the $5, which was never sent.
    if (this.edit) this.edit.isReplaced = true;
    this.edit = edit;
    edit.linkToInputHoldingThisValue(this.holder);
    this.optimisticValue = createValueWithRollBackIfEdit(this.optimisticValue, value, edit);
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

  /** Called before a form is sent. Adds the value to the request, unless another input has a newer one. */
  readonly addToRequest = () => this.page.inputValues.linkInputIfNewer(this);

  get isShown(): boolean {
    return this.mountedCount > 0;
  }

  /**
   * Called when a component starts to show the input. From then on, the page's requests contain the input's value. The
   * shopper's last change to this input may also have set entries of the page's state. If these entries were removed in
   * the meantime, they are restored. Returns a function to call when the component is unmounted.
   */
  mount(): () => void {
    if (this.mountedCount++ === 0) this.shownAt = this.page.timeline.currentLogicalTime;
    const { source } = this.optimisticValue;
    if (source instanceof Edit) this.page.states.restoreRemovedEntriesUnlessChangedSince(source);
    this.page.inputValues.linkIfNewerOrOthersHidden(this);
    return () => {
      if (--this.mountedCount === 0) this.shownAt = Number.POSITIVE_INFINITY;
    };
  }
}

/**
 * Returns an object with which an edit can roll back the input. The object doesn't keep the input in memory. This
 * function isn't a method of `Input`, because the object would then contain a reference to `this`.
 */
function createWeakHolder(input: WeakRef<Pick<Input<unknown>, 'rollBackRefusedEditUnlessText'>>): ValueHolder {
  return { rollBack: () => input.deref()?.rollBackRefusedEditUnlessText() };
}
