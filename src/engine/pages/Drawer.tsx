import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react';
import css from './Drawer.module.css';

interface Props {
  /** For those who open the drawer with a keyboard or a screen reader. */
  readonly label: string;
  readonly children: ReactNode;
}

/**
 * A panel at the start side of its parent. A swipe from that edge opens it; a tap beside it, Escape and the phone's back
 * button close it.
 */
export function Drawer({ label, children }: Props): ReactNode {
  const panel = useRef<HTMLDialogElement>(null);
  const [isOpen, setOpen] = useState(false);
  const open = useCallback(() => {
    if (panel.current?.open) return;
    panel.current?.showModal();
    setOpen(true);
  }, []);

  useEffect(() => {
    const frame = panel.current?.parentElement;
    return frame ? followEdgeSwipes(frame, open) : undefined;
  }, [open]);

  return (
    <>
      <button type="button" className={css.opener} aria-haspopup="dialog" onClick={open}>
        {label}
      </button>
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: a dialog closes with Escape by itself */}
      <dialog
        ref={panel}
        className={css.drawer}
        aria-label={label}
        onClick={({ target }) => target === panel.current && panel.current?.close()}
        onClose={() => setOpen(false)}
      >
        {isOpen && <div className={css.content}>{children}</div>}
      </dialog>
    </>
  );
}

/** So close to the edge a swipe must begin, and so far it must go, in pixels. */
const edge = 40;
const reach = 40;

function followEdgeSwipes(frame: HTMLElement, open: () => void): () => void {
  let start: Touch | undefined;
  const onStart = ({ touches: [touch] }: TouchEvent) => {
    const { left, right } = frame.getBoundingClientRect();
    const fromLeft = getComputedStyle(frame).direction === 'ltr';
    const distance = touch && (fromLeft ? touch.clientX - left : right - touch.clientX);
    start = distance !== undefined && distance < edge ? touch : undefined;
  };
  const onMove = ({ touches: [touch] }: TouchEvent) => {
    if (!start || !touch) return;
    const across = Math.abs(touch.clientX - start.clientX);
    const along = Math.abs(touch.clientY - start.clientY);
    if (along > across) start = undefined;
    else if (across > reach) {
      start = undefined;
      open();
    }
  };
  frame.addEventListener('touchstart', onStart, { passive: true });
  frame.addEventListener('touchmove', onMove, { passive: true });
  return () => {
    frame.removeEventListener('touchstart', onStart);
    frame.removeEventListener('touchmove', onMove);
  };
}
