import type { Texts } from '../../network/dependencies';
import { removeParametersForApp } from '../../network/urlTemplates';

export interface AppAddress {
  /** The path of the page, such as "/product". */
  readonly path: string;
  readonly query: Texts;
  /** The path with the query, as in the browser's address bar. */
  readonly address: string;
}

/** Splits a path with a query, such as "/product?id=cola", or a whole URL. */
export function parseAppAddress(target: string): AppAddress {
  const { pathname, search, searchParams } = new URL(target.startsWith('/') ? `https://app${target}` : target);
  return { path: pathname, query: Object.fromEntries(searchParams), address: pathname + search };
}

/**
 * Like `parseAppAddress`, for URLs from the address bar, another app or a message. Parameters that control the app are
 * removed.
 */
export function parseLinkAndDropAppParameters(target: string): AppAddress {
  return parseAppAddress(removeParametersForApp(target));
}

/** Whether a URL has one of these origins, such as "https://shop.example". */
export function hasOrigin(target: string, origins: readonly string[]): boolean {
  const [origin = ''] = /^[\w+.-]+:\/\/[^/?#]*/.exec(target) ?? [];
  return origins.includes(origin);
}
