/** A request, as pages and actions of the shop see it. */
export interface ShopRequest {
  /** The address of this backend, as the caller knows it. All that is asked for there is answered in one language. */
  readonly origin: string;
  /** "es-CO": the shopper's language, and the country whose ways of writing numbers go with it. */
  readonly language: string;
  /** What follows the handler's own path: the name of a page or product. */
  readonly name: string;
  /** Query and form fields in one. */
  readonly fields: Readonly<Record<string, string>>;
  /** One cart for each device, and for each account. */
  readonly ownerId: string;
  /** The phone itself, whoever uses it. */
  readonly phone: string;
  /** Who is signed in. */
  readonly visitor?: { readonly id: string; readonly givenName: string; readonly email: string } | undefined;
  /** The folder of extra page documents. */
  readonly pages: string | undefined;
}

/** The document that the app reads: what to draw under "render", what to do under "action". */
export interface ShopResponse {
  readonly responseCode?: number;
  readonly lifeTime?: number;
  readonly version?: string;
  readonly render?: readonly unknown[];
  readonly action?: Readonly<Record<string, unknown>>;
}

/** The fields of each change that a call brings: taps that have waited in a queue come together. */
export function splitQueuedChanges({ fields }: ShopRequest): readonly Readonly<Record<string, string>>[] {
  return JSON.parse(fields.agregated ?? JSON.stringify([fields]));
}
