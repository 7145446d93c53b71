import { type ReactNode, useRef, useState } from 'react';
import css from './Json.module.css';
import { formatJson, tokenizeJson } from './jsonText';

/**
 * How many lines of a long document are visible until the reader expands it. If you change this number, also change it
 * in `Json.module.css`.
 */
const maxDocumentLines = 12;

/** Shows the JSON text of an example. */
export function Json({ value }: { value: unknown }): ReactNode {
  const [isExpanded, setIsExpanded] = useState(false);
  const text = formatJson(JSON.parse(JSON.stringify(value)), maxJsonLineLengthForScreen());
  const lineCount = text.split('\n').length;
  // If only four lines or fewer would be hidden, the whole document is shown. A button for so few lines isn't worth a
  // tap.
  const isCut = !isExpanded && lineCount > maxDocumentLines + 4;
  return (
    <CopyableText text={text} isCut={isCut}>
      {isCut && (
        <button type="button" className={css.more} onClick={() => setIsExpanded(true)}>
          Show all {lineCount} lines
        </button>
      )}
    </CopyableText>
  );
}

interface CopyableTextProps {
  readonly text: string;
  /** Whether only the first lines are visible. */
  readonly isCut?: boolean;
  /** Shown below the text. */
  readonly children?: ReactNode;
}

/** A text with a button that copies it. JSON is shown in colors. */
export function CopyableText({ text, isCut, children }: CopyableTextProps): ReactNode {
  const element = useRef<HTMLPreElement>(null);
  const [isCopied, setIsCopied] = useState(false);
  const copy = async () => {
    if (navigator.clipboard) await navigator.clipboard.writeText(text);
    else if (element.current) {
      // Pages without HTTPS have no clipboard API, for example when a phone opens the gallery from a developer's
      // machine. There, the text is selected and copied with an older command.
      getSelection()?.selectAllChildren(element.current);
      document.execCommand('copy');
    }
    setIsCopied(true);
    setTimeout(() => setIsCopied(false), 1500);
  };
  const isJson = /^[[{]/.test(text);
  return (
    <div className={css.json}>
      <pre ref={element} className={isCut ? css.cut : undefined}>
        {isJson ? <JsonText json={text} /> : text}
      </pre>
      <button type="button" className={css.copy} onClick={copy}>
        {isCopied ? 'Copied' : 'Copy'}
      </button>
      {children}
    </div>
  );
}

export function JsonText({ json }: { json: string }): ReactNode {
  return tokenizeJson(json).map(({ text, kind }, index) =>
    kind ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of a text have no other name
      <span key={index} className={css[kind]}>
        {text}
      </span>
    ) : (
      text
    ),
  );
}

/** Returns how many characters of code fit into one line on this screen. */
export function maxJsonLineLengthForScreen(): number {
  return matchMedia('(width < 48rem)').matches ? 42 : 80;
}
