import { type ReactNode, type UIEvent, useEffect } from 'react';
import { keepOverlayAboveKeyboard } from '../../platform/browserWindow';
import { moveFocusToReplacements } from './focus';
import css from './OverlayPanel.module.css';

interface OverlayPanelProps {
  /** The edge at which it lies; in the middle when not given. */
  readonly side?: 'middle' | 'bottom' | 'start' | 'end' | undefined;
  /** As the overlay that it is drawn in. */
  readonly modal: boolean;
  /** Darkens what lies below; true when not given. */
  readonly dimmer?: boolean | undefined;
  /** What screen readers call it, or the id of the element that says it. */
  readonly label?: string | undefined;
  readonly labelledBy?: string | undefined;
  /**
   * The shopper taps beside a modal panel, or has pushed it out over its edge with a finger. Without it only what is
   * inside closes the panel.
   */
  readonly onDismiss?: (() => void) | undefined;
  readonly className?: string | undefined;
  readonly testId?: string | undefined;
  readonly children: ReactNode;
}

/**
 * The box of a dialog, tray or drawer. It takes the focus. The browser's own modal dialogs would lie over the next page
 * and over messages too, so it is a plain one, and `Overlays` keeps the shopper from what lies below.
 *
 * A panel at an edge that can be dismissed lies in a box that scrolls: beside the panel there is as much room as the
 * screen has, and the scroll snaps to either. So the browser lets it follow the finger, throws it and scrolls what is
 * inside first.
 */
export function OverlayPanel(props: OverlayPanelProps): ReactNode {
  const { side = 'middle', modal, dimmer = true, label, labelledBy, onDismiss, className = '', testId } = props;
  useEffect(keepOverlayAboveKeyboard, []);
  return (
    <div className={css.layer}>
      {modal && dimmer && <div className={css.dimmer} />}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: for fingers; keyboards have Escape and the buttons inside */}
      <div
        className={`${css.room} ${css[side]} ${modal ? css.modal : ''} ${onDismiss && side !== 'middle' ? css.loose : ''}`}
        onClick={({ target, currentTarget }) => target === currentTarget && onDismiss?.()}
        onScrollEnd={(event) => isPushedOut(event) && onDismiss?.()}
        onKeyDown={({ key, currentTarget }) => currentTarget.toggleAttribute('data-by-keys', scrollKeys.test(key))}
        onPointerDown={({ currentTarget }) => currentTarget.removeAttribute('data-by-keys')}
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
    </div>
  );
}

/** They scroll what is inside, and would push the panel out where that ends. */
const scrollKeys = /^(Arrow|Page|Home|End| )/;

function takeFocus(panel: HTMLElement | null): (() => void) | undefined {
  if (!panel) return undefined;
  // A field inside may have it already.
  if (!panel.contains(document.activeElement)) panel.focus({ preventScroll: true });
  return moveFocusToReplacements(panel);
}

/** A pixel or two may be missing: scroll positions are rounded. */
function isPushedOut({ currentTarget: room }: UIEvent): boolean {
  const way = room.scrollHeight - room.clientHeight + room.scrollWidth - room.clientWidth;
  return Math.abs(room.scrollTop) + Math.abs(room.scrollLeft) > way - 3;
}
