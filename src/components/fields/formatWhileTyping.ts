export interface TextWithCaret {
  readonly text: string;
  readonly caret: number;
}

/** Formats the text of a field after an edit. `before` is the text of the field before the edit. */
export type Formatter = (now: TextWithCaret, before: TextWithCaret) => TextWithCaret;

/** The format of a text field. */
export interface TextFormat {
  readonly whileTyping: Formatter;
  /** Called with the text when the shopper leaves the field. */
  readonly afterTyping: (text: string) => string;
  /**
   * Whether text can be pasted. Fields for amounts of money don't allow pasting: their digits are filled in from the
   * right, cents first, so a pasted "12" would become 0.12.
   */
  readonly allowsPaste: boolean;
}

type Input = HTMLInputElement | HTMLTextAreaElement;

interface TypingOptions {
  readonly format: () => TextFormat | undefined;
  /**
   * Called with the formatted text whenever the shopper changes the field: by typing, pasting, dictating, autofill or
   * undo. Also called while an input method is composing a word.
   */
  readonly onTyped: (text: string) => void;
}

/** How many edits can be undone. */
const maxUndoSteps = 100;

/**
 * Formats the text of a field while the shopper types. While an input method is composing a word, the text stays as it
 * is, because a change would interrupt the composition. The text is formatted when the word is complete. Returns a
 * function that removes the listeners.
 */
export function formatWhileTyping(input: Input, options: TypingOptions): () => void {
  const controller = new AbortController();
  const formatted = new FormattedInput(input, options);
  const listen = <E extends Event>(type: string, listener: (event: E) => void) =>
    input.addEventListener(type, listener as (event: Event) => void, { signal: controller.signal });
  listen('beforeinput', formatted.handleBeforeInput);
  listen('keydown', formatted.handleUndoShortcut);
  listen('input', formatted.handleInput);
  listen('compositionend', formatted.handleCompletedEdit);
  return () => controller.abort();
}

/** An `<input>` that is formatted during typing, with an undo history of its own. */
class FormattedInput {
  /** The text before the current edit. */
  private previous: TextWithCaret;
  /** Whether the browser can still undo edits itself. This is no longer possible once `write` has changed the text. */
  private canBrowserUndo = true;
  private readonly undoSteps: TextWithCaret[] = [];
  private readonly redoSteps: TextWithCaret[] = [];

  constructor(
    private readonly input: Input,
    private readonly options: TypingOptions,
  ) {
    this.previous = readTextWithCaret(input);
  }

  readonly handleBeforeInput = (event: InputEvent): void => {
    const { inputType, isComposing } = event;
    const isForbiddenPaste = inputType === 'insertFromPaste' && this.options.format()?.allowsPaste === false;
    if (inputType === 'historyUndo') this.undoIfBrowserCannot(event);
    else if (inputType === 'historyRedo') this.redoIfBrowserCannot(event);
    else if (isForbiddenPaste) event.preventDefault();
    else if (!isComposing) this.previous = readTextWithCaret(this.input);
  };

  /**
   * Handles the undo and redo keys. Browsers don't fire "beforeinput" for these keys if their own undo history is
   * empty.
   */
  readonly handleUndoShortcut = (event: KeyboardEvent): void => {
    const isShortcut = (event.ctrlKey || event.metaKey) && !event.altKey;
    if (!isShortcut) return;
    const key = event.key.toLowerCase();
    const isRedo = key === 'y' || (key === 'z' && event.shiftKey);
    if (isRedo) this.redoIfBrowserCannot(event);
    else if (key === 'z') this.undoIfBrowserCannot(event);
  };

  readonly handleInput = ({ isComposing }: InputEvent): void => {
    if (isComposing) this.options.onTyped(this.format(readTextWithCaret(this.input)).text);
    else this.handleCompletedEdit();
  };

  /** Called after each edit, but not while an input method is composing a word. */
  readonly handleCompletedEdit = (): void => {
    this.formatInput();
    if (this.input.value !== this.previous.text) this.addUndoStep(this.previous);
    this.previous = readTextWithCaret(this.input);
    this.options.onTyped(this.input.value);
  };

  private formatInput(): void {
    const typed = readTextWithCaret(this.input);
    const formatted = this.format(typed);
    if (formatted.text !== typed.text) this.write(formatted);
  }

  private format(now: TextWithCaret): TextWithCaret {
    return this.options.format()?.whileTyping(now, this.previous) ?? now;
  }

  private addUndoStep(text: TextWithCaret): void {
    this.undoSteps.push(text);
    if (this.undoSteps.length > maxUndoSteps) this.undoSteps.shift();
    this.redoSteps.length = 0;
  }

  private undoIfBrowserCannot(event: Event): void {
    this.undoOrRedoIfBrowserCannot(event, this.undoSteps, this.redoSteps);
  }

  private redoIfBrowserCannot(event: Event): void {
    this.undoOrRedoIfBrowserCannot(event, this.redoSteps, this.undoSteps);
  }

  /**
   * Restores the last text in `steps`, and adds the current text to `oppositeSteps`, so that the shopper can return to
   * it. Does nothing as long as the browser itself can undo and redo edits.
   */
  private undoOrRedoIfBrowserCannot(event: Event, steps: TextWithCaret[], oppositeSteps: TextWithCaret[]): void {
    if (this.canBrowserUndo) return;
    event.preventDefault();
    const next = steps.pop();
    if (!next) return;
    oppositeSteps.push(readTextWithCaret(this.input));
    this.write(next);
    this.previous = next;
    this.options.onTyped(this.input.value);
  }

  private write({ text, caret }: TextWithCaret): void {
    this.canBrowserUndo = false;
    this.input.value = text;
    this.input.setSelectionRange(caret, caret);
  }
}

function readTextWithCaret({ value, selectionEnd }: Input): TextWithCaret {
  return { text: value, caret: selectionEnd ?? value.length };
}
