import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { findScrollParent } from '../../engine/nodes/scroller';

/**
 * Keeps the vertical scroll position when the shopper swipes from page to page. A short page can't be scrolled as far,
 * but the position is restored on the next page that is long enough.
 */
export function useSharedScrollPosition(pages: RefObject<HTMLElement | null>, shownIndex: number): void {
  /**
   * `wanted` is the position to which the shopper has scrolled. `found` is the nearest position that the height of the
   * current page allows.
   */
  const position = useRef<{ wanted: number; found: number }>(undefined);
  useEffect(() => {
    const scroller = pages.current && findScrollParent(pages.current);
    const rememberPosition = () => {
      const scrollTop = scroller?.scrollTop ?? 0;
      // Ignore the scroll event that the effect below causes when it restores the position. Only positions to which the
      // shopper has scrolled are remembered.
      if (scrollTop !== position.current?.found) position.current = { wanted: scrollTop, found: scrollTop };
    };
    scroller?.addEventListener('scroll', rememberPosition, { passive: true });
    return () => scroller?.removeEventListener('scroll', rememberPosition);
  }, [pages]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: restores the position whenever another page is shown
  useLayoutEffect(() => {
    const scroller = pages.current && findScrollParent(pages.current);
    if (!scroller || !position.current) return;
    scroller.scrollTop = position.current.wanted;
    position.current.found = scroller.scrollTop;
  }, [pages, shownIndex]);
}
