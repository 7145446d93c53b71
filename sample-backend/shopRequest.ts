/** A request to the shop, with everything that the pages and actions need. */
export interface ShopRequest {
  /** The URL of this backend. It can end with a language, as in "https://shop.example/es-CO". */
  readonly baseUrl: string;
  /** The shopper's language and country, such as "es-CO". */
  readonly language: string;
  /** The rest of the path after the part that selects the handler, such as the name of a page. */
  readonly name: string;
  /** The fields of the query string and of the form. */
  readonly fields: Readonly<Record<string, string>>;
  /** The ID that carts and orders are stored under: the ID of the account, or of the phone if nobody is signed in. */
  readonly ownerId: string;
  /** The ID of the phone, whether or not somebody is signed in. */
  readonly phoneId: string;
  /** The account that is signed in. */
  readonly visitor?: { readonly id: string; readonly givenName: string; readonly email: string } | undefined;
  /** The folder with additional page documents. */
  readonly pagesFolder: string | undefined;
}

/** A response document: `render` contains the nodes to show, and `action` what the app should do. */
export interface ShopResponse {
  readonly responseCode?: number;
  readonly lifeTime?: number;
  readonly version?: string;
  readonly render?: readonly unknown[];
  readonly action?: Readonly<Record<string, unknown>>;
}

/**
 * Returns the fields of each change in a request. The app combines changes that have waited in the same queue into one
 * request.
 */
export function splitQueuedChanges({ fields }: ShopRequest): readonly Readonly<Record<string, string>>[] {
  return JSON.parse(fields.agregated ?? JSON.stringify([fields]));
}
