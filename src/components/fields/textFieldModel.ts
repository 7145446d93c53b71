import type { Trigger } from '../../engine/nodes/resolveProperties';
import type { FormField } from '../../engine/pages/pageForm';
import type { ContextState } from '../../engine/state/contextState';
import { type Listener, Listeners } from '../../engine/state/listeners';
import { Edit } from '../../engine/state/timeline';
import type { Input } from '../input';
import { formatWhileTyping, type TextFormat } from './formatWhileTyping';
import type { TextValidator } from './textValidator';

/** The format, the validator and the callbacks of a text field. */
export interface TextRules {
  readonly format?: TextFormat | undefined;
  readonly validator?: TextValidator | undefined;
  readonly onTyped: (field: TextFieldModel) => void;
  /** Called when the shopper has submitted the form that contains the field. */
  readonly onSaved?: ((text: string) => void) | undefined;
  readonly onFocusChange?: ((hasFocus: boolean, field: TextFieldModel) => void) | undefined;
  /** Called after each validation. */
  readonly onValidated?: ((isValid: boolean) => void) | undefined;
}

/** How long to wait after the last keystroke before an error message appears. */
const errorDelayMs = 1000;

/**
 * How long to wait before an error message appears after the shopper has left the field. An immediate message could
 * move the button that the shopper is about to tap.
 */
const errorDelayAfterBlurMs = 300;

/**
 * The text of a text field, and its error message. The text is written directly into the `<input>`, so that typing
 * doesn't render the component again.
 */
export class TextFieldModel implements FormField {
  element: HTMLInputElement | HTMLTextAreaElement | null = null;
  /** The error message that is shown. An empty text is an error without a message. */
  shownError: string | undefined;
  /** The text of the `<input>` when this model last read or wrote it. */
  private text: string;
  /** Whether the shopper has ever changed the text. A field that was only visited shows no error. */
  private hasBeenEdited = false;
  private hasFocus = false;
  /** Whether the text has changed since the field got the focus. */
  private hasChangedSinceFocus = false;
  /** Writes the text into the page's state. Undefined if the field isn't connected with an entry of the state. */
  private storeInPageState: ((text: string, edit: Edit) => void) | undefined;
  private errorTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly listeners = new Listeners();

  constructor(
    public value: Input<string>,
    private rules: TextRules,
  ) {
    this.text = value.current();
  }

  /** Called after each render, because a new document can contain other rules, or another text for the field. */
  setRulesAndShowNewValue(value: Input<string>, rules: TextRules): void {
    this.value = value;
    this.rules = rules;
    this.updateInputAndErrorFromValue();
  }

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly current = (): string => this.value.current();

  /**
   * The `ref` of the `<input>`. The text is not set as an attribute, because scripts and logs could read passwords
   * there.
   */
  readonly attach = (input: HTMLInputElement | HTMLTextAreaElement | null) => {
    if (!input) return undefined;
    this.element = input;
    this.text = this.current();
    input.value = this.text;
    const stopFormatting = formatWhileTyping(input, {
      format: () => this.rules.format,
      onTyped: (text) => this.changeTextAndMarkFocused(text),
    });
    const handleFocus = () => this.finishTextOnBlurAndReportFocus(input === document.activeElement);
    input.addEventListener('focus', handleFocus);
    input.addEventListener('blur', handleFocus);
    return () => {
      stopFormatting();
      clearTimeout(this.errorTimer);
      input.removeEventListener('focus', handleFocus);
      input.removeEventListener('blur', handleFocus);
      this.element = null;
    };
  };

  /**
   * Keeps the text of the field and an entry of the page's state in sync. Returns a function that ends this connection.
   */
  connectToStateEntry(state: ContextState, path: string): () => void {
    // Don't notify other components, or they would all be drawn again at every keystroke. Conditions in the document
    // see the new text the next time they are evaluated.
    this.storeInPageState = (text, edit) => state.setWithoutNotifying(path, text, edit);
    const unsubscribe = state.subscribeToEntry(path, () => this.updateInputAndErrorFromValue());
    return () => {
      unsubscribe();
      this.storeInPageState = undefined;
    };
  }

  /**
   * Writes the current text into the `<input>` if the document or the page's state has changed the text, or if an edit
   * was rolled back.
   */
  private updateInputAndErrorFromValue(): void {
    const text = this.current();
    if (text === this.text) return;
    this.text = text;
    if (this.element) this.element.value = text;
    if (this.shownError !== undefined) this.showOrHideError();
    this.listeners.notify();
  }

  /** Deletes the text as if the shopper had done so, but without calling `onTyped`. */
  clearTextAndDelayNewError(): void {
    if (!this.element) return;
    this.element.value = '';
    this.storeTypedTextInFieldAndPage('');
    this.validateAndDelayNewError();
    this.listeners.notify();
  }

  isValid(): boolean {
    return this.findError() === undefined;
  }

  /** Shows the error message of the current text. If the text is valid, the previous message disappears. */
  showOrHideError(): void {
    this.setShownError(this.findError());
  }

  /** Runs an action of the document and sends the text with it. */
  runActionWithText(action: Trigger | undefined): void {
    this.value.run(action, this.text, { ...this.value.sent(), value: this.text }, { isTyped: true });
  }

  addValueToRequest(): void {
    this.value.addToRequest();
  }

  /** Returns the error message of the text, and tells `onValidated` whether the text is valid. */
  findErrorAndReportValidity(): string | undefined {
    const error = this.findError();
    this.rules.onValidated?.(error === undefined);
    return error;
  }

  save(): void {
    this.rules.onSaved?.(this.text);
  }

  /**
   * Called when the shopper leaves the page or the app while typing. The field then behaves as if it had lost the
   * focus. Shoppers who come back can continue typing.
   */
  readonly finishTyping = (): void => {
    if (this.hasChangedSinceFocus) this.finishTextOnBlurAndReportFocus(false);
  };

  private changeTextAndMarkFocused(typedText: string): void {
    this.hasChangedSinceFocus = true;
    // When the shopper switches to another app and back, typing can continue without a new "focus" event. So typing
    // also shows that the field has the focus.
    this.hasFocus ||= this.element === document.activeElement;
    this.changeText(typedText);
  }

  /** Called when the shopper has changed the text, or when `applyFinalFormat` has corrected it. */
  private changeText(typed: string): void {
    const text = this.rules.validator?.convertExpectedDigits(typed) ?? typed;
    if (text === this.text) return;
    this.storeTypedTextInFieldAndPage(text);
    this.rules.onTyped(this);
    this.validateAndDelayNewError();
    this.listeners.notify();
  }

  private storeTypedTextInFieldAndPage(text: string): void {
    this.text = text;
    this.hasBeenEdited = true;
    // The input and the page's state share one edit, so that both are rolled back if the backend refuses the text.
    const edit = new Edit();
    this.storeInPageState?.(text, edit);
    this.value.set(text, edit);
  }

  /**
   * Shows a new error message only when the shopper pauses, not in the middle of a word. A corrected error disappears
   * at once.
   */
  private validateAndDelayNewError(): void {
    const error = this.findErrorAndReportValidity();
    const isErrorShown = this.shownError !== undefined;
    if (error === undefined || isErrorShown) this.setShownError(error);
    else this.showOrHideErrorAfter(errorDelayMs);
  }

  private showOrHideErrorAfter(delayMs: number): void {
    clearTimeout(this.errorTimer);
    this.errorTimer = setTimeout(() => this.showOrHideError(), delayMs);
  }

  private setShownError(error: string | undefined): void {
    clearTimeout(this.errorTimer);
    if (error === this.shownError) return;
    this.shownError = error;
    this.listeners.notify();
  }

  private findError(): string | undefined {
    return this.rules.validator?.findError(this.text);
  }

  private finishTextOnBlurAndReportFocus(hasFocus: boolean): void {
    // Browsers also send "blur" and "focus" when the shopper switches to another app and back, although the field keeps
    // the focus. Ignore these events.
    if (hasFocus === this.hasFocus) return;
    this.hasFocus = hasFocus;
    if (!hasFocus && this.hasBeenEdited) {
      this.applyFinalFormat();
      this.showOrHideErrorAfter(errorDelayAfterBlurMs);
    }
    this.hasChangedSinceFocus = false;
    this.rules.onFocusChange?.(hasFocus, this);
  }

  /**
   * Applies the rules that only count when the shopper has finished typing. Example: with a minimum of 10, the text "5"
   * becomes "10".
   */
  private applyFinalFormat(): void {
    const text = this.rules.format?.afterTyping(this.text) ?? this.text;
    if (!this.element || text === this.element.value) return;
    this.element.value = text;
    this.changeText(text);
  }
}
