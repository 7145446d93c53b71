import { tabKeyValueStore } from '../platform/keyValueStore';

const scrollPositionKey = 'place';

/**
 * Stores how far a page is scrolled, in pixels. When a phone runs out of memory, the browser closes pages in the
 * background, and loads them again when the shopper comes back.
 */
export function storeScrollPosition(pageId: string, scrollTop: number): void {
  tabKeyValueStore().write(scrollPositionKey, `${pageId} ${Math.round(scrollTop)}`);
}

/** Returns how far the page was scrolled, in pixels, if it was the last one on the screen. */
export function readScrollPositionOfLastPage(pageId: string): number | undefined {
  const [last, top] = (tabKeyValueStore().read(scrollPositionKey) ?? '').split(' ');
  return last === pageId ? Number(top) : undefined;
}
