import type { Trigger } from '../../engine/nodes/resolveProperties';
import type { FormField } from '../../engine/pages/form';
import type { ContextState } from '../../engine/state/contextState';
import { type Listener, Listeners } from '../../engine/state/listeners';
import { Edit } from '../../engine/state/timeline';
import type { Input } from '../input';
import type { Check } from './faults';
import { type Format, followTyping } from './typing';

/** What the document wants of a field at the moment. */
export interface TextRules {
  readonly format?: Format | undefined;
  readonly check?: Check | undefined;
  readonly onTyped: (text: string) => void;
  /** The form around it is sent. */
  readonly onSaved?: ((text: string) => void) | undefined;
  readonly onFocusChange?: ((hasFocus: boolean, text: string) => void) | undefined;
  /** After each look at the text, when whatever the shopper did is over. */
  readonly onChecked?: ((isValid: boolean) => void) | undefined;
}

/** So long typing has to rest before the field speaks of a fault, in milliseconds. A mended one goes at once. */
const rest = 1000;

/** A press on a button ends the typing. The button must not move away under the finger, so the fault waits for it. */
const press = 300;

/**
 * What stands in a text field. The browser's own element shows it, so a keystroke draws nothing: only what shows something
 * else than before is drawn anew.
 */
export class TypedText implements FormField {
  element: HTMLInputElement | HTMLTextAreaElement | null = null;
  /** The message of the fault that shows, which may be empty. */
  fault: string | undefined;
  /** What the element was given last, or has told. */
  private text: string;
  private isTyped = false;
  private hasFocus = false;
  /** It has changed since the shopper came into the field. */
  private isUnfinished = false;
  /** Keeps the text in the page's state. */
  private keep: ((text: string, edit: Edit) => void) | undefined;
  private resting: ReturnType<typeof setTimeout> | undefined;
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
    const end = followTyping(input, { format: () => this.rules.format, onTyped: (text) => this.type(text) });
    const focus = () => this.changeFocus(input === document.activeElement);
    input.addEventListener('focus', focus);
    input.addEventListener('blur', focus);
    return () => {
      end();
      clearTimeout(this.resting);
      input.removeEventListener('focus', focus);
      input.removeEventListener('blur', focus);
      this.element = null;
    };
  };

  /** Keeps the text and an entry of the page's state alike. The result ends it. */
  follow(state: ContextState, path: string): () => void {
    // Typing sets off nobody who watches the state, but conditions see the new text.
    this.keep = (text, edit) => state.setSilently(path, text, edit);
    return state.subscribe(path, () => this.refresh());
  }

  /** Shows what holds by now, whoever has changed it. */
  refresh(): void {
    const text = this.current();
    if (text === this.text) return;
    this.text = text;
    if (this.element) this.element.value = text;
    if (this.fault !== undefined) this.show(this.faultNow());
    this.listeners.notify();
  }

  /** As if the shopper had deleted it all. */
  clear(): void {
    if (!this.element) return;
    this.element.value = '';
    this.element.focus();
    this.typed('');
  }

  isValid(): boolean {
    return this.faultNow() === undefined;
  }

  showFault(): void {
    this.show(this.faultNow());
  }

  /** Runs an action for the text. */
  run(action: Trigger | undefined): void {
    this.value.run(action, this.text, { ...this.value.sent(), value: this.text }, { isTyped: true });
  }

  save(): void {
    this.value.save();
  }

  hear(isSaved: boolean): void {
    this.check();
    if (isSaved) this.rules.onSaved?.(this.text);
  }

  /** The shopper leaves the page or the app while they are in the field, and may come back into it. */
  readonly leave = (): void => {
    if (this.isUnfinished) this.changeFocus(false);
  };

  private type(text: string): void {
    this.isUnfinished = true;
    // Whoever has come back to the app is in the field without having entered it.
    this.hasFocus ||= this.element === document.activeElement;
    this.typed(text);
  }

  private typed(typed: string): void {
    const text = this.rules.check?.written(typed) ?? typed;
    if (text === this.text) return;
    this.text = text;
    this.isTyped = true;
    const edit = new Edit();
    this.keep?.(text, edit);
    this.value.set(text, edit);
    this.rules.onTyped(text);
    this.look();
    this.listeners.notify();
  }

  /** A fault is told when the shopper pauses or goes on, not in the middle of a word. */
  private look(): void {
    const fault = this.check();
    if (fault === undefined || this.fault !== undefined) this.show(fault);
    else this.showSoon(rest);
  }

  private check(): string | undefined {
    const fault = this.faultNow();
    this.rules.onChecked?.(fault === undefined);
    return fault;
  }

  private showSoon(pause: number): void {
    clearTimeout(this.resting);
    this.resting = setTimeout(() => this.showFault(), pause);
  }

  private show(fault: string | undefined): void {
    clearTimeout(this.resting);
    if (fault === this.fault) return;
    this.fault = fault;
    this.listeners.notify();
  }

  private faultNow(): string | undefined {
    return this.rules.check?.faultIn(this.text);
  }

  private changeFocus(hasFocus: boolean): void {
    // An app that goes to the background leaves the field, too, and comes back to it.
    if (hasFocus === this.hasFocus) return;
    this.hasFocus = hasFocus;
    if (!hasFocus && this.isTyped) {
      const finished = this.rules.format?.atTheEnd(this.text) ?? this.text;
      if (this.element && finished !== this.element.value) {
        this.element.value = finished;
        this.typed(finished);
      }
      this.showSoon(press);
    }
    this.isUnfinished = false;
    this.rules.onFocusChange?.(hasFocus, this.text);
  }
}
