import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { setWindowTitleOrAppName } from '../../platform/browserWindow';
import { keepFocusOnReplacedElements, makeFocusableAndFocus } from '../overlays/focus';
import type { Content } from './pageScaffold';

type ScreenRef = RefObject<HTMLElement | null>;

/** What covers a page, so that its components can't have the focus. */
type Cover = 'placeholder' | 'otherPage' | undefined;

/**
 * Moves the focus for shoppers who use a screen reader or a keyboard. A new page is read from its top. A page to which
 * the shopper returns has the focus where they left it. The window gets the title of the page's heading.
 */
export function usePageFocusAndTitle(screen: ScreenRef, content: Content): void {
  const cover = findCover(content);
  useEffect(() => (screen.current ? keepFocusOnReplacedElements(screen.current) : undefined), [screen]);
  useHeadingAsWindowTitle(screen, cover === undefined, content.page);
  useFocusWhenUncovered(screen, cover);
}

function findCover({ page, placeholder, paused }: Content): Cover {
  if (paused) return 'otherPage';
  // While the first page is loading, there is nothing to focus, as if a placeholder covered the page.
  return placeholder || !page ? 'placeholder' : undefined;
}

/**
 * Focuses the page when nothing covers it any more: the element that had the focus when the page was covered, or else
 * the page as a whole. The first effect notes the element when something covers the page, and the second effect focuses
 * it afterwards.
 */
function useFocusWhenUncovered(screen: ScreenRef, cover: Cover): void {
  /** The element that had the focus when something covered the page. */
  const focusWhenCovered = useRef<Element>(null);
  useLayoutEffect(() => {
    if (cover) return undefined;
    // This cleanup runs as soon as something covers the page. The covered page is inert and soon loses the focus, so
    // the cleanup of a normal effect would come too late.
    return () => {
      focusWhenCovered.current = document.activeElement;
    };
  }, [cover]);

  useEffect(() => {
    const focused = focusWhenCovered.current;
    // When the shopper returns from another page, a focused text field would open the keyboard. So the element around
    // the field will get the focus instead. After a placeholder, the field itself does, so that the shopper can go on
    // typing.
    if (cover === 'otherPage' && focused?.matches('input, textarea')) focusWhenCovered.current = focused.parentElement;
    if (cover) return;
    // The shopper may have focused something else already, on the page or in a tray above it.
    const isFocusInUse = screen.current?.contains(document.activeElement) || isFocusInOverlay();
    if (isFocusInUse) return;
    const hasFocusedAgain = makeFocusableAndFocus(focused);
    // If the element that had the focus has been removed from the page, the page as a whole gets the focus.
    if (!hasFocusedAgain) makeFocusableAndFocus(screen.current?.querySelector('main'));
  }, [screen, cover]);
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
