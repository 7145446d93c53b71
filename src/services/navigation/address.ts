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
