import { type KeyboardEvent, type MouseEvent, type PointerEvent, type ReactNode, type UIEvent, useEffect } from 'react';
import { resizePageForKeyboard } from '../../platform/browserWindow';
import { keepFocusOnReplacedElements } from './focus';
import css from './OverlayPanel.module.css';

interface OverlayPanelProps {
  /** Where the panel is on the screen: at an edge, or in the middle (default). */
  readonly side?: 'middle' | 'bottom' | 'start' | 'end' | undefined;
  /**
   * Whether the panel blocks the page behind it. Must have the same value as `modal` of the overlay that contains the
   * panel.
   */
  readonly modal: boolean;
  /** Whether the page below a modal panel is darkened. Default: true. */
  readonly dimmer?: boolean | undefined;
  /** The name of the panel for screen readers. */
  readonly label?: string | undefined;
  readonly labelledBy?: string | undefined;
  /**
   * Called when the shopper taps beside a modal panel, or swipes the panel off the screen. Without this callback, only
   * buttons inside the panel can close the panel.
   */
  readonly onDismiss?: (() => void) | undefined;
  readonly className?: string | undefined;
  readonly testId?: string | undefined;
  readonly children: ReactNode;
}

/**
 * The box of a dialog, tray or drawer. It takes the focus when it opens. It doesn't use the browser's modal mode,
 * because browsers draw modal dialogs above everything else, even above the next page and above messages. Instead,
 * while a modal overlay is open, `Overlays` sets the page below it to `inert`.
 */
export function OverlayPanel(props: OverlayPanelProps): ReactNode {
  const { side = 'middle', modal, dimmer = true, label, labelledBy, onDismiss, className = '', testId } = props;
  useEffect(resizePageForKeyboard, []);
  return (
    <div className={css.layer}>
      {modal && dimmer && <div className={css.dimmer} />}
      <DismissArea side={side} modal={modal} onDismiss={onDismiss}>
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
      </DismissArea>
    </div>
  );
}

interface DismissAreaProps extends Pick<OverlayPanelProps, 'modal' | 'onDismiss' | 'children'> {
  readonly side: NonNullable<OverlayPanelProps['side']>;
}

/**
 * The area around a panel. A tap beside the panel dismisses the panel.
 *
 * A panel at an edge can also be swiped off the screen: the area is a scroll container (CSS class `swipeable`) with one
 * screen of free space beside the panel. When the shopper scrolls into this space, the panel is dismissed. Only
 * touches may scroll there: an arrow key is meant for the content of the panel, and must not dismiss the panel.
 */
function DismissArea({ side, modal, onDismiss, children }: DismissAreaProps): ReactNode {
  const canBeSwipedOff = onDismiss !== undefined && side !== 'middle';
  const dismissIfBesidePanel = ({ target, currentTarget }: MouseEvent) => {
    if (target === currentTarget) onDismiss?.();
  };
  const dismissIfSwipedOff = (event: UIEvent) => {
    if (isSwipedOff(event)) onDismiss?.();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: for fingers; keyboards have Escape and the buttons inside
    <div
      className={`${css.dismissArea} ${css[side]} ${modal ? css.modal : ''} ${canBeSwipedOff ? css.swipeable : ''}`}
      onClick={dismissIfBesidePanel}
      onScrollEnd={dismissIfSwipedOff}
      onKeyDown={preventScrollingByKey}
      onPointerDown={allowScrollingByTouch}
    >
      {children}
    </div>
  );
}

const scrollKeys = /^(Arrow|Page|Home|End| )/;

/**
 * Stops the area around the panel from scrolling when the shopper presses a key that scrolls, such as an arrow key.
 * Otherwise, the key would scroll the whole panel off the screen once the panel's content is at its end. Any other key
 * lets the area scroll again. The style sheet stops the scrolling of areas with the attribute `data-scroll-locked`.
 */
function preventScrollingByKey({ key, currentTarget }: KeyboardEvent): void {
  currentTarget.toggleAttribute('data-scroll-locked', scrollKeys.test(key));
}

function allowScrollingByTouch({ currentTarget }: PointerEvent): void {
  currentTarget.removeAttribute('data-scroll-locked');
}

function takeFocus(panel: HTMLElement | null): (() => void) | undefined {
  if (!panel) return undefined;
  // Focus the panel, unless a field inside the panel already has the focus.
  if (!panel.contains(document.activeElement)) panel.focus({ preventScroll: true });
  return keepFocusOnReplacedElements(panel);
}

/**
 * Whether the container is scrolled as far as possible, so that the panel is off the screen. Scroll positions are
 * rounded, so a difference of less than 3 pixels is ignored.
 */
function isSwipedOff({ currentTarget: container }: UIEvent): boolean {
  const { scrollHeight, clientHeight, scrollWidth, clientWidth, scrollTop, scrollLeft } = container;
  const maxScroll = scrollHeight - clientHeight + scrollWidth - clientWidth;
  return Math.abs(scrollTop) + Math.abs(scrollLeft) > maxScroll - 3;
}
