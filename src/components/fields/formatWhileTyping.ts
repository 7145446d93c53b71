export interface TextWithCaret {
  readonly text: string;
  readonly caret: number;
}

/** Returns the text that a field shows after an edit. `before` is its text before the edit. */
export type Formatter = (now: TextWithCaret, before: TextWithCaret) => TextWithCaret;

/** The format of a text field. */
export interface TextFormat {
  readonly whileTyping: Formatter;
  /** Called with the text when the shopper leaves the field. */
  readonly afterTyping: (text: string) => string;
  /** Whether text can be pasted. Amounts don't allow it: a pasted "12" would become 0.12. */
  readonly allowsPaste: boolean;
}

type Input = HTMLInputElement | HTMLTextAreaElement;

interface TypingOptions {
  readonly format: () => TextFormat | undefined;
  /**
   * Called with the formatted text whenever the shopper changes the field: by typing, pasting, dictating, autofill or
   * undo. It is also called while an input method is composing a word.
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
export function formatWhileTyping(input: Input, { format, onTyped }: TypingOptions): () => void {
  const controller = new AbortController();
  const undoSteps: TextWithCaret[] = [];
  const redoSteps: TextWithCaret[] = [];
  let lastText = readTextWithCaret(input);
  /** Whether this code has changed the text. The browser's own undo history is lost then. */
  let isRewritten = false;

  const write = ({ text, caret }: TextWithCaret) => {
    input.value = text;
    input.setSelectionRange(caret, caret);
  };
  const readFormatted = () => {
    const now = readTextWithCaret(input);
    return { now, formatted: format()?.whileTyping(now, lastText) ?? now };
  };
  const applyFormat = () => {
    const { now, formatted } = readFormatted();
    if (formatted.text !== now.text) {
      isRewritten = true;
      write(formatted);
    }
    if (formatted.text !== lastText.text) {
      undoSteps.push(lastText);
      if (undoSteps.length > maxUndoSteps) undoSteps.shift();
      redoSteps.length = 0;
    }
    lastText = readTextWithCaret(input);
  };
  const undoOrRedo = (event: Event, steps: TextWithCaret[], oppositeSteps: TextWithCaret[]) => {
    if (!isRewritten) return;
    event.preventDefault();
    const nextText = steps.pop();
    if (!nextText) return;
    oppositeSteps.push(readTextWithCaret(input));
    write(nextText);
    lastText = nextText;
    onTyped(input.value);
  };
  const listen = <E extends Event>(type: string, listener: (event: E) => void) =>
    input.addEventListener(type, listener as (event: Event) => void, { signal: controller.signal });

  listen('beforeinput', (event: InputEvent) => {
    if (event.inputType === 'historyUndo') undoOrRedo(event, undoSteps, redoSteps);
    else if (event.inputType === 'historyRedo') undoOrRedo(event, redoSteps, undoSteps);
    else if (event.inputType === 'insertFromPaste' && format()?.allowsPaste === false) event.preventDefault();
    else if (!event.isComposing) lastText = readTextWithCaret(input);
  });
  listen('keydown', (event: KeyboardEvent) => {
    const isShortcut = (event.ctrlKey || event.metaKey) && !event.altKey;
    if (!isShortcut) return;
    const key = event.key.toLowerCase();
    const isRedo = key === 'y' || (key === 'z' && event.shiftKey);
    if (isRedo) undoOrRedo(event, redoSteps, undoSteps);
    else if (key === 'z') undoOrRedo(event, undoSteps, redoSteps);
  });
  listen('input', (event: InputEvent) => {
    if (!event.isComposing) applyFormat();
    onTyped(event.isComposing ? readFormatted().formatted.text : input.value);
  });
  listen('compositionend', () => {
    applyFormat();
    onTyped(input.value);
  });
  return () => controller.abort();
}

function readTextWithCaret({ value, selectionEnd }: Input): TextWithCaret {
  return { text: value, caret: selectionEnd ?? value.length };
}
