import { tabKeyValueStore } from '../platform/keyValueStore';

const scrollPositionKey = 'place';

/**
 * Browsers throw away what is in the background when a phone needs the memory, and open it again when the shopper comes
 * back. `scrollTop` is how far the page was scrolled.
 */
export function storeScrollPosition(pageId: string, scrollTop: number): void {
  tabKeyValueStore().write(scrollPositionKey, `${pageId} ${Math.round(scrollTop)}`);
}

/** How far this page was scrolled, if it was the last one on screen. */
export function readScrollPositionOfLastPage(pageId: string): number | undefined {
  const [last, top] = (tabKeyValueStore().read(scrollPositionKey) ?? '').split(' ');
  return last === pageId ? Number(top) : undefined;
}
