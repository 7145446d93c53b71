import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { findScrollParent } from '../../engine/nodes/scroller';

/**
 * Keeps the vertical scroll position when pages next to each other change. A shorter page between two longer ones
 * doesn't reset it.
 */
export function useKeepScrollOnPageChange(pages: RefObject<HTMLElement | null>, shownIndex: number): void {
  /**
   * `wanted` is the position to which the shopper has scrolled, and `found` is the one that the height of the current
   * page allows.
   */
  const place = useRef<{ wanted: number; found: number }>(undefined);
  useEffect(() => {
    const around = pages.current && findScrollParent(pages.current);
    const note = () => {
      const now = around?.scrollTop ?? 0;
      if (now !== place.current?.found) place.current = { wanted: now, found: now };
    };
    around?.addEventListener('scroll', note, { passive: true });
    return () => around?.removeEventListener('scroll', note);
  }, [pages]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: for each page that shows
  useLayoutEffect(() => {
    const around = pages.current && findScrollParent(pages.current);
    if (!around || !place.current) return;
    around.scrollTop = place.current.wanted;
    place.current.found = around.scrollTop;
  }, [pages, shownIndex]);
}
