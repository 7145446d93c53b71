import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { setWindowTitle } from '../../platform/browserWindow';
import { focusElement, moveFocusToReplacements } from '../overlays/focus';
import type { Content } from './pageScaffold';

/**
 * For those who listen or use keys: they begin at the top of a new page, come back to where they were on one that they
 * have left, and the window has the name of the page's heading.
 */
export function usePageFocus(screen: RefObject<HTMLElement | null>, { page, placeholder, paused }: Content): void {
  const isThere = page !== undefined && !placeholder && !paused;
  const left = useRef<Element>(null);
  const wasPaused = useRef(false);

  useLayoutEffect(() => {
    if (!isThere) return undefined;
    return () => {
      left.current = document.activeElement;
    };
  }, [isThere]);

  useEffect(() => (screen.current ? moveFocusToReplacements(screen.current) : undefined), [screen]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another document has another heading
  useEffect(() => {
    if (isThere) setWindowTitle(headingIn(screen.current));
  }, [screen, isThere, page]);

  useEffect(() => {
    if (paused) wasPaused.current = true;
    if (!isThere) return;
    // Whoever was typing when a placeholder came goes on typing.
    const mayType = !wasPaused.current;
    wasPaused.current = false;
    if (screen.current?.contains(document.activeElement) || isInPanel()) return;
    if (!focusElement(left.current, mayType)) focusElement(screen.current?.querySelector('main'));
  }, [screen, isThere, paused]);
}

/** Whoever is busy in a tray doesn't notice that the page below it comes anew. */
function isInPanel(): boolean {
  const panel = document.activeElement?.closest('[data-overlay]');
  return Boolean(panel && !panel.closest('[inert]'));
}

function headingIn(page: Element | null): string {
  const heading = page?.querySelector('[role=heading]');
  // A heading with a text for screen readers alone has two.
  return (heading?.querySelector(':not([aria-hidden])') ?? heading)?.textContent ?? '';
}
