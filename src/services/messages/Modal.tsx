import { type ReactNode, useEffect, useRef } from 'react';
import css from './Modal.module.css';

interface Props {
  readonly className?: string;
  /** At the bottom edge; otherwise in the middle. */
  readonly atBottom?: boolean;
  /** False: what lies below keeps its colours. */
  readonly dimmer?: boolean;
  /** The id of the element that says what it is about. */
  readonly labelledBy: string;
  /** Escape or a tap beside the box; without it only the buttons inside close it. */
  readonly onCancel?: (() => void) | undefined;
  readonly children: ReactNode;
}

/**
 * The box of a dialog or sheet. It takes the focus and gives it back when it closes. It lies over its page, which is
 * out of reach meanwhile.
 */
export function Modal(props: Props): ReactNode {
  const { className = '', atBottom = false, dimmer = true, labelledBy, onCancel, children } = props;
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const before = document.activeElement;
    box.current?.focus();
    return () => {
      // The page is within reach again once the dialog has gone.
      if (before instanceof HTMLElement) queueMicrotask(() => before.focus({ preventScroll: true }));
    };
  }, []);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: for fingers; keyboards have Escape and the buttons inside
    <div
      className={`${css.cover} ${atBottom ? css.bottom : ''} ${dimmer ? css.dimmer : ''}`}
      onClick={(event) => event.target === event.currentTarget && onCancel?.()}
      onKeyDown={(event) => event.key === 'Escape' && onCancel?.()}
    >
      <div
        ref={box}
        className={`${css.box} ${className}`}
        role="dialog"
        aria-modal="true"
        aria-labelledby={labelledBy}
        tabIndex={-1}
      >
        {children}
      </div>
    </div>
  );
}
