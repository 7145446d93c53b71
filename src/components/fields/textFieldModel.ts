import type { Trigger } from '../../engine/nodes/resolveProperties';
import type { FormField } from '../../engine/pages/pageForm';
import type { ContextState } from '../../engine/state/contextState';
import { type Listener, Listeners } from '../../engine/state/listeners';
import { Edit } from '../../engine/state/timeline';
import type { Input } from '../input';
import { formatWhileTyping, type TextFormat } from './formatWhileTyping';
import type { TextValidator } from './textValidator';

/** What the document wants of a field at the moment. */
export interface TextRules {
  readonly format?: TextFormat | undefined;
  readonly check?: TextValidator | undefined;
  readonly onTyped: (text: string) => void;
  /** The form around it is sent. */
  readonly onSaved?: ((text: string) => void) | undefined;
  readonly onFocusChange?: ((hasFocus: boolean, text: string) => void) | undefined;
  /** After each look at the text, when whatever the shopper did is over. */
  readonly onChecked?: ((isValid: boolean) => void) | undefined;
}

/** So long typing has to rest before the field speaks of a fault, in milliseconds. A mended one goes at once. */
const errorDelayMs = 1000;

/** A press on a button ends the typing. The button must not move away under the finger, so the fault waits for it. */
const errorDelayAfterBlurMs = 300;

/**
 * What stands in a text field. The browser's own element shows it, so a keystroke draws nothing: only what shows something
 * else than before is drawn anew.
 */
export class TextFieldModel implements FormField {
  element: HTMLInputElement | HTMLTextAreaElement | null = null;
  /** The message of the fault that shows, which may be empty. */
  fault: string | undefined;
  /** What the element was given last, or has told. */
  private text: string;
  private isTyped = false;
  private hasFocus = false;
  /** It has changed since the shopper came into the field. */
  private hasChangedSinceFocus = false;
  /** Keeps the text in the page's state. */
  private storeInPageState: ((text: string, edit: Edit) => void) | undefined;
  private errorTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly listeners = new Listeners();

  constructor(
    public value: Input<string>,
    public rules: TextRules,
  ) {
    this.text = value.current();
  }

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  readonly current = (): string => this.value.current();

  /** For the input's `ref`. Its text stands in no attribute, where scripts and logs could come by it. */
  readonly attach = (input: HTMLInputElement | HTMLTextAreaElement | null) => {
    if (!input) return undefined;
    this.element = input;
    this.text = this.current();
    input.value = this.text;
    const end = formatWhileTyping(input, {
      format: () => this.rules.format,
      onTyped: (text) => this.handleTyping(text),
    });
    const focus = () => this.handleFocusChange(input === document.activeElement);
    input.addEventListener('focus', focus);
    input.addEventListener('blur', focus);
    return () => {
      end();
      clearTimeout(this.errorTimer);
      input.removeEventListener('focus', focus);
      input.removeEventListener('blur', focus);
      this.element = null;
    };
  };

  /** Keeps the text and an entry of the page's state alike. The result ends it. */
  syncWithPageState(state: ContextState, path: string): () => void {
    // Typing sets off nobody who watches the state, but conditions see the new text.
    this.storeInPageState = (text, edit) => state.setWithoutNotifying(path, text, edit);
    return state.subscribeToEntry(path, () => this.showTextIfChanged());
  }

  /** Shows what holds by now, whoever has changed it. */
  showTextIfChanged(): void {
    const text = this.current();
    if (text === this.text) return;
    this.text = text;
    if (this.element) this.element.value = text;
    if (this.fault !== undefined) this.setShownError(this.findError());
    this.listeners.notify();
  }

  /** As if the shopper had deleted it all. */
  clearAndFocus(): void {
    if (!this.element) return;
    this.element.value = '';
    this.element.focus();
    this.storeTypedText('');
  }

  isValid(): boolean {
    return this.findError() === undefined;
  }

  showError(): void {
    this.setShownError(this.findError());
  }

  /** Runs an action for the text. */
  runActionWithText(action: Trigger | undefined): void {
    this.value.run(action, this.text, { ...this.value.sent(), value: this.text }, { isTyped: true });
  }

  addValueToRequest(): void {
    this.value.addToRequest();
  }

  handleFormSent(isSaved: boolean): void {
    this.validateAndNotify();
    if (isSaved) this.rules.onSaved?.(this.text);
  }

  /** The shopper leaves the page or the app while they are in the field, and may come back into it. */
  readonly finishTyping = (): void => {
    if (this.hasChangedSinceFocus) this.handleFocusChange(false);
  };

  private handleTyping(text: string): void {
    this.hasChangedSinceFocus = true;
    // Whoever has come back to the app is in the field without having entered it.
    this.hasFocus ||= this.element === document.activeElement;
    this.storeTypedText(text);
  }

  private storeTypedText(typed: string): void {
    const text = this.rules.check?.convertExpectedDigits(typed) ?? typed;
    if (text === this.text) return;
    this.text = text;
    this.isTyped = true;
    const edit = new Edit();
    this.storeInPageState?.(text, edit);
    this.value.set(text, edit);
    this.rules.onTyped(text);
    this.validateAndShowErrorLater();
    this.listeners.notify();
  }

  /** A fault is told when the shopper pauses or goes on, not in the middle of a word. */
  private validateAndShowErrorLater(): void {
    const fault = this.validateAndNotify();
    if (fault === undefined || this.fault !== undefined) this.setShownError(fault);
    else this.showErrorAfter(errorDelayMs);
  }

  private validateAndNotify(): string | undefined {
    const fault = this.findError();
    this.rules.onChecked?.(fault === undefined);
    return fault;
  }

  private showErrorAfter(delayMs: number): void {
    clearTimeout(this.errorTimer);
    this.errorTimer = setTimeout(() => this.showError(), delayMs);
  }

  private setShownError(error: string | undefined): void {
    clearTimeout(this.errorTimer);
    if (error === this.fault) return;
    this.fault = error;
    this.listeners.notify();
  }

  private findError(): string | undefined {
    return this.rules.check?.findError(this.text);
  }

  private handleFocusChange(hasFocus: boolean): void {
    // An app that goes to the background leaves the field, too, and comes back to it.
    if (hasFocus === this.hasFocus) return;
    this.hasFocus = hasFocus;
    if (!hasFocus && this.isTyped) {
      const finished = this.rules.format?.afterTyping(this.text) ?? this.text;
      if (this.element && finished !== this.element.value) {
        this.element.value = finished;
        this.storeTypedText(finished);
      }
      this.showErrorAfter(errorDelayAfterBlurMs);
    }
    this.hasChangedSinceFocus = false;
    this.rules.onFocusChange?.(hasFocus, this.text);
  }
}
