import type { ReactNode } from 'react';
import css from './Panel.module.css';

interface Props {
  /** The edge at which it lies; in the middle when not given. */
  readonly side?: 'middle' | 'bottom' | 'start' | 'end' | undefined;
  /** As the overlay that it is drawn in. */
  readonly modal: boolean;
  /** Darkens what lies below; true when not given. */
  readonly dimmer?: boolean | undefined;
  /** What screen readers call it, or the id of the element that says it. */
  readonly label?: string | undefined;
  readonly labelledBy?: string | undefined;
  /** What a tap beside a modal panel does. */
  readonly onTapBeside?: (() => void) | undefined;
  readonly className?: string | undefined;
  readonly testId?: string | undefined;
  readonly children: ReactNode;
}

/**
 * The box of a dialog, tray or drawer. It takes the focus. The browser's own modal dialogs would lie over the next page
 * and over messages too, so it is a plain one, and `Overlays` keeps the shopper from what lies below.
 */
export function Panel(props: Props): ReactNode {
  const { side = 'middle', modal, dimmer = true, label, labelledBy, onTapBeside, className = '', testId } = props;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: for fingers; keyboards have Escape and the buttons inside
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above
    <div
      className={`${css.room} ${css[side]} ${modal ? css.modal : ''} ${modal && dimmer ? css.dimmer : ''}`}
      onClick={({ target, currentTarget }) => target === currentTarget && onTapBeside?.()}
    >
      <dialog
        open
        ref={takeFocus}
        className={`${css.panel} ${className}`}
        aria-modal={modal}
        aria-label={label}
        aria-labelledby={labelledBy}
        data-testid={testId}
        tabIndex={-1}
      >
        {props.children}
      </dialog>
    </div>
  );
}

/** A field inside may have it already. */
function takeFocus(panel: HTMLElement | null): void {
  if (!panel?.contains(document.activeElement)) panel?.focus({ preventScroll: true });
}
