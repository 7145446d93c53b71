import { type ReactNode, useRef, useState } from 'react';
import css from './Json.module.css';
import { formatJson, tokenizeJson } from './jsonText';

/**
 * Longer documents are cut off after 12 lines until the reader expands them. The style sheet contains the same number.
 */
const maxDocumentLines = 12;

/** Shows the JSON text of an example. */
export function Json({ value }: { value: unknown }): ReactNode {
  return (
    <CopyableText
      text={formatJson(JSON.parse(JSON.stringify(value)), maxJsonLineLengthForScreen())}
      maxLines={maxDocumentLines}
    />
  );
}

interface CopyableTextProps {
  readonly text: string;
  /** The number of lines that are visible at first. */
  readonly maxLines?: number;
}

/** A text with a button that copies it. */
export function CopyableText({ text, maxLines = Number.POSITIVE_INFINITY }: CopyableTextProps): ReactNode {
  const element = useRef<HTMLPreElement>(null);
  const [isCopied, setIsCopied] = useState(false);
  const [isOpen, setIsOpen] = useState(false);
  const lines = text.split('\n').length;
  // Up to four more lines are shown from the start, because they aren't worth a tap.
  const isCut = !isOpen && lines > maxLines + 4;

  const copy = async () => {
    if (navigator.clipboard) await navigator.clipboard.writeText(text);
    else if (element.current) {
      // The clipboard API is missing on pages without HTTPS, for example when a phone opens the gallery from a
      // developer's machine.
      getSelection()?.selectAllChildren(element.current);
      document.execCommand('copy');
    }
    setIsCopied(true);
    setTimeout(() => setIsCopied(false), 1500);
  };

  return (
    <div className={css.json}>
      <pre ref={element} className={isCut ? css.cut : undefined}>
        {/^[[{]/.test(text) ? <JsonText json={text} /> : text}
      </pre>
      <button type="button" className={css.copy} onClick={copy}>
        {isCopied ? 'Copied' : 'Copy'}
      </button>
      {isCut && (
        <button type="button" className={css.more} onClick={() => setIsOpen(true)}>
          Show all {lines} lines
        </button>
      )}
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
