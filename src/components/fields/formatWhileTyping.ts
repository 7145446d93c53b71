export interface TextWithCaret {
  readonly text: string;
  readonly caret: number;
}

/** What becomes of an edit. `before` is what stood there when it began. */
export type Formatter = (now: TextWithCaret, before: TextWithCaret) => TextWithCaret;

/** How a field writes what is typed into it. */
export interface TextFormat {
  readonly whileTyping: Formatter;
  /** When the shopper leaves the field. */
  readonly afterTyping: (text: string) => string;
  /** A pasted amount could mean something else here: "12" would become 0.12. */
  readonly allowsPaste: boolean;
}

type Input = HTMLInputElement | HTMLTextAreaElement;

interface TypingOptions {
  readonly format: () => TextFormat | undefined;
  /**
   * The text has changed by the shopper's hand: typed, pasted, dictated, filled in, undone. It is told as the format wants
   * it, also while an input method is still composing.
   */
  readonly onTyped: (text: string) => void;
}

/** So many edits can be taken back. */
const maxUndoSteps = 100;

/**
 * Writes what comes into an input as its format wants it. What an input method is still composing stays as it is until
 * it is done: it would lose its place. The result ends it.
 */
export function formatWhileTyping(input: Input, { format, onTyped }: TypingOptions): () => void {
  const end = new AbortController();
  const past: TextWithCaret[] = [];
  const future: TextWithCaret[] = [];
  let before = readTextWithCaret(input);
  /** The browser forgets its own history when a text is written by script. */
  let isRewritten = false;

  const write = ({ text, caret }: TextWithCaret) => {
    input.value = text;
    input.setSelectionRange(caret, caret);
  };
  const formatted = () => {
    const now = readTextWithCaret(input);
    return { now, wanted: format()?.whileTyping(now, before) ?? now };
  };
  const take = () => {
    const { now, wanted } = formatted();
    if (wanted.text !== now.text) {
      isRewritten = true;
      write(wanted);
    }
    if (wanted.text !== before.text) {
      past.push(before);
      if (past.length > maxUndoSteps) past.shift();
      future.length = 0;
    }
    before = readTextWithCaret(input);
  };
  const step = (event: Event, from: TextWithCaret[], to: TextWithCaret[]) => {
    if (!isRewritten) return;
    event.preventDefault();
    const next = from.pop();
    if (!next) return;
    to.push(readTextWithCaret(input));
    write(next);
    before = next;
    onTyped(input.value);
  };
  const listen = <E extends Event>(type: string, listener: (event: E) => void) =>
    input.addEventListener(type, listener as (event: Event) => void, { signal: end.signal });

  listen('beforeinput', (event: InputEvent) => {
    if (event.inputType === 'historyUndo') step(event, past, future);
    else if (event.inputType === 'historyRedo') step(event, future, past);
    else if (event.inputType === 'insertFromPaste' && format()?.allowsPaste === false) event.preventDefault();
    else if (!event.isComposing) before = readTextWithCaret(input);
  });
  listen('keydown', (event: KeyboardEvent) => {
    if (!(event.ctrlKey || event.metaKey) || event.altKey) return;
    const key = event.key.toLowerCase();
    if (key === 'y' || (key === 'z' && event.shiftKey)) step(event, future, past);
    else if (key === 'z') step(event, past, future);
  });
  listen('input', (event: InputEvent) => {
    if (!event.isComposing) take();
    onTyped(event.isComposing ? formatted().wanted.text : input.value);
  });
  listen('compositionend', () => {
    take();
    onTyped(input.value);
  });
  return () => end.abort();
}

function readTextWithCaret({ value, selectionEnd }: Input): TextWithCaret {
  return { text: value, caret: selectionEnd ?? value.length };
}
