import { findPageScrollerInside } from '../engine/pages/findPageScrollerInside';
import { tabKeyValueStore } from '../platform/keyValueStore';

const scrollPositionKey = 'place';

/**
 * Stores how far the page on top is scrolled, in pixels. When a phone runs out of memory, the browser closes pages in
 * the background, and loads them again when the shopper comes back. Only the position of one page is stored.
 */
export function storeScrollPositionOfTopPage(pageId: string): void {
  const body = document.querySelector('[data-state=shown] main');
  if (body)
    tabKeyValueStore().write(scrollPositionKey, `${pageId} ${Math.round(findPageScrollerInside(body).scrollTop)}`);
}

/** Returns the stored scroll position in pixels, or undefined if the position of another page is stored. */
export function readScrollPosition(pageId: string): number | undefined {
  const [last, top] = (tabKeyValueStore().read(scrollPositionKey) ?? '').split(' ');
  return last === pageId ? Number(top) : undefined;
}
