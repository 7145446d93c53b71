import { type ReactNode, useRef, useState } from 'react';
import css from './Json.module.css';
import { formatJson, tokenizeJson } from './jsonText';

/** Longer documents open with a tap; the style sheet cuts them after so many lines. */
const maxLines = 12;

/** A document below its example. */
export function Json({ value }: { value: unknown }): ReactNode {
  return (
    <CopyableText text={formatJson(JSON.parse(JSON.stringify(value)), screenWidthInCharacters())} most={maxLines} />
  );
}

interface CopyableTextProps {
  readonly text: string;
  /** So many lines are shown at first. */
  readonly most?: number;
}

/** A document or code, ready to copy. */
export function CopyableText({ text: code, most = Number.POSITIVE_INFINITY }: CopyableTextProps): ReactNode {
  const text = useRef<HTMLPreElement>(null);
  const [isCopied, setIsCopied] = useState(false);
  const [isOpen, setIsOpen] = useState(false);
  const lines = code.split('\n').length;
  const isCut = !isOpen && lines > most + 4;

  const copy = async () => {
    if (navigator.clipboard) await navigator.clipboard.writeText(code);
    else if (text.current) {
      // Over plain http, as on a phone in the same network, only what is selected can be copied.
      getSelection()?.selectAllChildren(text.current);
      document.execCommand('copy');
    }
    setIsCopied(true);
    setTimeout(() => setIsCopied(false), 1500);
  };

  return (
    <div className={css.json}>
      <pre ref={text} className={isCut ? css.cut : undefined}>
        {/^[[{]/.test(code) ? <JsonText json={code} /> : code}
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

/** So many letters stand side by side on this screen. */
export function screenWidthInCharacters(): number {
  return matchMedia('(width < 48rem)').matches ? 42 : 80;
}
