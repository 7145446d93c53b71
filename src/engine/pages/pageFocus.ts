import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { setWindowTitleOrAppName } from '../../platform/browserWindow';
import { focusElementOrParentOfTextField, keepFocusOnReplacedElements, makeFocusableAndFocus } from '../overlays/focus';
import type { Content } from './pageScaffold';

type ScreenRef = RefObject<HTMLElement | null>;

/**
 * Moves the focus for shoppers who use a screen reader or a keyboard. A new page is read from its top. A page to which
 * the shopper returns has the focus where they left it. The window gets the title of the page's heading.
 */
export function usePageFocus(screen: ScreenRef, { page, placeholder, paused }: Content): void {
  const isVisible = page !== undefined && !placeholder && !paused;
  const focusWhenLeft = useRef<Element>(null);
  const wasPaused = useRef(false);

  useLayoutEffect(() => {
    if (!isVisible) return undefined;
    return () => {
      focusWhenLeft.current = document.activeElement;
    };
  }, [isVisible]);

  useEffect(() => (screen.current ? keepFocusOnReplacedElements(screen.current) : undefined), [screen]);
  useHeadingAsWindowTitle(screen, isVisible, page);

  useEffect(() => {
    if (paused) wasPaused.current = true;
    if (!isVisible) return;
    // If only a placeholder has covered the page, the shopper may have been typing, so the text field gets the focus
    // again. When the shopper returns from another page, the text field isn't focused, because that would open the
    // keyboard.
    const focusAgain = wasPaused.current ? focusElementOrParentOfTextField : makeFocusableAndFocus;
    wasPaused.current = false;
    if (screen.current?.contains(document.activeElement) || isFocusInOverlay()) return;
    if (!focusAgain(focusWhenLeft.current)) makeFocusableAndFocus(screen.current?.querySelector('main'));
  }, [screen, isVisible, paused]);
}

function useHeadingAsWindowTitle(screen: ScreenRef, isVisible: boolean, page: Content['page']): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: another document has another heading
  useEffect(() => {
    if (isVisible) setWindowTitleOrAppName(findHeadingText(screen.current));
  }, [screen, isVisible, page]);
}

/** Whether the focus is in a dialog or tray. If so, it stays there when the page below is redrawn. */
function isFocusInOverlay(): boolean {
  const panel = document.activeElement?.closest('[data-overlay]');
  return Boolean(panel && !panel.closest('[inert]'));
}

function findHeadingText(page: Element | null): string {
  const heading = page?.querySelector('[role=heading]');
  // If a heading has a separate text for screen readers, its visible text is `aria-hidden`.
  return (heading?.querySelector(':not([aria-hidden])') ?? heading)?.textContent ?? '';
}
