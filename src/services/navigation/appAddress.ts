import type { Texts } from '../../network/dependencies';
import { removeControlParameters } from '../../network/urlTemplates';

export interface AppAddress {
  /** The route: "/product". */
  readonly path: string;
  readonly query: Texts;
  /** Both, as they stand in the browser's address bar. */
  readonly address: string;
}

/** Takes a route ("/product?id=cola") or a whole web address apart. */
export function parseAppAddress(target: string): AppAddress {
  const { pathname, search, searchParams } = new URL(target.startsWith('/') ? `https://app${target}` : target);
  return { path: pathname, query: Object.fromEntries(searchParams), address: pathname + search };
}

/** The same for an address from outside the app: from the address bar, another app or a message. */
export function parseUntrustedLink(target: string): AppAddress {
  return parseAppAddress(removeControlParameters(target));
}

/** Whether a web address is one of these origins' ("https://shop.example"), and so a page of the app. */
export function hasOrigin(target: string, origins: readonly string[]): boolean {
  const [origin = ''] = /^[\w+.-]+:\/\/[^/?#]*/.exec(target) ?? [];
  return origins.includes(origin);
}
