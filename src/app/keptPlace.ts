import { tabKeyValueStore } from '../platform/keyValueStore';

const key = 'place';

/**
 * Browsers throw away what is in the background when a phone needs the memory, and open it again when the shopper comes
 * back. `top` is how far the page was scrolled.
 */
export function keepPlace(page: string, top: number): void {
  tabKeyValueStore().write(key, `${page} ${Math.round(top)}`);
}

/** How far this page was scrolled, if it was the last one on screen. */
export function keptPlace(page: string): number | undefined {
  const [last, top] = (tabKeyValueStore().read(key) ?? '').split(' ');
  return last === page ? Number(top) : undefined;
}
