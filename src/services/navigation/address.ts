import { steers } from '../../engine/actions/call';
import type { Texts } from '../../network/parts';

export interface AppAddress {
  /** The route: "/product". */
  readonly path: string;
  readonly query: Texts;
  /** Both, as they stand in the browser's address bar. */
  readonly address: string;
}

/** Takes a route ("/product?id=cola") or a whole web address apart. */
export function readAddress(target: string): AppAddress {
  const { pathname, search, searchParams } = new URL(target.startsWith('/') ? `https://app${target}` : target);
  return { path: pathname, query: Object.fromEntries(searchParams), address: pathname + search };
}

/**
 * Takes an address apart that comes from outside: from the address bar, another app or a message. Anybody can have
 * written it, so it only says which page is wanted and what the page is about.
 */
export function readLink(target: string): AppAddress {
  const { path, query } = readAddress(target);
  const asked = Object.fromEntries(Object.entries(query).filter(([key]) => !steers(key)));
  const search = String(new URLSearchParams(asked));
  return { path, query: asked, address: search ? `${path}?${search}` : path };
}

/** Whether a web address is one of these origins' ("https://shop.example"), and so a page of the app. */
export function isOwnAddress(target: string, origins: readonly string[]): boolean {
  const [origin = ''] = /^[\w+.-]+:\/\/[^/?#]*/.exec(target) ?? [];
  return origins.includes(origin);
}
