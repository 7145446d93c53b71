import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { findScrollParent } from '../../engine/nodes/scroller';

/**
 * For pages side by side in what scrolls up and down: whoever looks at a lower one in between comes back to the same
 * place.
 */
export function useKeepScrollOnPageChange(pages: RefObject<HTMLElement | null>, shownIndex: number): void {
  /** Where the shopper has scrolled to, and where that ends up in the page that shows. */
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
