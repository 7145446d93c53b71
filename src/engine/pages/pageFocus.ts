import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { setWindowTitleOrDefault } from '../../platform/browserWindow';
import { keepFocusOnReplacedElements, makeFocusableAndFocus } from '../overlays/focus';
import type { Content } from './pageScaffold';

type ScreenRef = RefObject<HTMLElement | null>;

/**
 * The thing that currently covers a page, if any. While a page is covered, none of the page's components can be
 * focused.
 */
type Cover = 'placeholder' | 'otherPage' | undefined;

/**
 * Manages the focus for shoppers who use a screen reader or a keyboard. When a page opens, a screen reader reads it
 * from the top. When the shopper returns to a page, the focus is where they left it.
 */
export function useRestoredFocus(screen: ScreenRef, content: Content): void {
  useEffect(() => (screen.current ? keepFocusOnReplacedElements(screen.current) : undefined), [screen]);
  useFocusWhenUncovered(screen, findCover(content));
}

/** Uses the heading of the page as the title of the window while nothing covers the page. */
export function useHeadingAsWindowTitle(screen: ScreenRef, content: Content): void {
  const { page } = content;
  const isVisible = findCover(content) === undefined;
  // biome-ignore lint/correctness/useExhaustiveDependencies: another document has another heading
  useEffect(() => {
    if (isVisible) setWindowTitleOrDefault(findHeadingText(screen.current));
  }, [screen, isVisible, page]);
}

function findCover({ page, placeholder, paused }: Content): Cover {
  if (paused) return 'otherPage';
  // Nothing can be focused before the first page has loaded, so this case is treated like a page below a placeholder.
  return placeholder || !page ? 'placeholder' : undefined;
}

/**
 * When nothing covers the page any more, returns the focus to the element that had it before. If there is no such
 * element, focuses the page itself.
 */
function useFocusWhenUncovered(screen: ScreenRef, cover: Cover): void {
  const focusBeforeCover = useFocusBeforeCover(cover);
  useEffect(() => {
    if (!cover) focusElementOrPage(focusBeforeCover.current, screen.current);
  }, [screen, cover, focusBeforeCover]);
}

/**
 * Returns a ref to the element that had the focus when the page was covered. If that was a text field and another page
 * covers this one, the ref holds the field's parent instead: focusing the field on return would open the keyboard.
 */
function useFocusBeforeCover(cover: Cover): RefObject<Element | null> {
  const focused = useRef<Element>(null);
  useLayoutEffect(() => {
    if (cover === 'otherPage') focused.current = replaceTextFieldByParent(focused.current);
    if (cover) return undefined;
    // This cleanup runs as soon as something covers the page, and before the effect runs again. The covered page is
    // inert and soon loses the focus, so the cleanup of a normal effect would come too late.
    return () => {
      focused.current = document.activeElement;
    };
  }, [cover]);
  return focused;
}

function replaceTextFieldByParent(element: Element | null): Element | null {
  return element?.matches('input, textarea') ? element.parentElement : element;
}

/** Focuses an element of the page, or the page as a whole if the element has been removed. */
function focusElementOrPage(element: Element | null, page: Element | null): void {
  // If the shopper has already focused something else, on the page or in a tray above it, the focus stays there.
  const isFocusInUse = page?.contains(document.activeElement) || isFocusInOverlay();
  if (isFocusInUse) return;
  const hasFocusedElement = makeFocusableAndFocus(element);
  if (!hasFocusedElement) makeFocusableAndFocus(page?.querySelector('main'));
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
