import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { setWindowTitleOrAppName } from '../../platform/browserWindow';
import { keepFocusOnReplacedElements, makeFocusableAndFocus } from '../overlays/focus';
import type { Content } from './pageScaffold';

type ScreenRef = RefObject<HTMLElement | null>;

/**
 * Moves the focus for shoppers who use a screen reader or a keyboard. A new page is read from its top. A page to which
 * the shopper returns has the focus where they left it. The window gets the title of the page's heading.
 */
export function usePageFocus(screen: ScreenRef, { page, placeholder, paused = false }: Content): void {
  const isVisible = page !== undefined && !placeholder && !paused;
  useEffect(() => (screen.current ? keepFocusOnReplacedElements(screen.current) : undefined), [screen]);
  useHeadingAsWindowTitle(screen, isVisible, page);
  useFocusWhenVisible(screen, isVisible, paused);
}

/**
 * Focuses the page when it becomes visible: the element that had the focus when the page was covered, or else the page
 * as a whole. The page may be covered by a placeholder or, if it `isPaused`, by another page.
 */
function useFocusWhenVisible(screen: ScreenRef, isVisible: boolean, isPaused: boolean): void {
  const focusWhenCovered = useRef<Element>(null);
  // This is a layout effect, because a covered page is inert and soon loses the focus.
  useLayoutEffect(() => {
    if (!isVisible) return undefined;
    return () => {
      focusWhenCovered.current = document.activeElement;
    };
  }, [isVisible]);

  // After a placeholder, the shopper can go on typing. But after another page, a focused text field would open the
  // keyboard, so the element around it gets the focus.
  useEffect(() => {
    const focused = focusWhenCovered.current;
    if (isPaused && focused?.matches('input, textarea')) focusWhenCovered.current = focused.parentElement;
  }, [isPaused]);

  useEffect(() => {
    if (!isVisible || screen.current?.contains(document.activeElement) || isFocusInOverlay()) return;
    const hasFocusedAgain = makeFocusableAndFocus(focusWhenCovered.current);
    if (!hasFocusedAgain) makeFocusableAndFocus(screen.current?.querySelector('main'));
  }, [screen, isVisible]);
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
