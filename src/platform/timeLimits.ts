/**
 * Timeouts in milliseconds. A request that times out is aborted. Any other task keeps running, but the app stops
 * waiting for it.
 */
export const timeLimits = {
  /** Timeout for a request to the backend, including its retries. The shop's configuration can set another value. */
  request: 10_000,
  /** The longest time without new data while a script is downloading. After that, the download is aborted. */
  code: 10_000,
  /**
   * Timeout for loading the code of the components in a response. If the code takes longer, the page appears without
   * these components, and they are added when they have loaded.
   */
  part: 5000,
  /** Timeout for opening the phone's database. If it takes longer, the app starts as if nothing was stored. */
  database: 5000,
  /** Timeout for loading the shop's theme. If it takes longer, the first page appears with the app's own theme. */
  theme: 3000,
  /** Timeout for loading the app's texts in the shopper's language. If it takes longer, the texts appear in English. */
  translations: 3000,
  /** Timeout for uploading a file, which takes long on a slow network. */
  file: 180_000,
  /** Timeout for loading the shop's settings for the country. */
  settings: 5000,
  /** How long the first page waits for the shop's settings for the country. */
  firstSettings: 1000,
  /** Timeout for asking the backend whether the shopper has an address. */
  address: 5000,
  /**
   * How long pages wait for a sign-in to finish. If it takes longer, the pages open before the shopper is signed in.
   */
  signIn: 5000,
  /** Timeout for requesting the first tokens after a sign-in. If the request fails, the shopper can sign in again. */
  firstTokens: 10_000,
  /**
   * Timeout for renewing tokens. It is long because a lost response would sign the shopper out: the backend has already
   * made the old tokens invalid.
   */
  tokens: 30_000,
  /** How long requests wait while the tokens are being renewed. */
  renewal: 5000,
  /** Timeout for deleting everything that belongs to the shopper. */
  signOut: 10_000,
  /** Timeout for a request to the consent service. */
  consent: 5000,
  /** Timeout for sending events to outside services. */
  message: 20_000,
  /** Timeout for a request to an outside service if the app waits for the response. */
  question: 5000,
} as const;

/**
 * How long shoppers take to notice that the layout has changed, in milliseconds. Until then, a tap is probably meant
 * for the old layout.
 */
export const reactionTimeMs = 500;
/** The longest time between the beginning and the end of a tap, in milliseconds. */
export const maxTapMs = 1000;

/** Resolves to undefined after this time. */
export function delay(milliseconds: number): Promise<undefined> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}

/** Returns the result of `step`, or undefined if it takes longer. */
export function withTimeout<T>(step: Promise<T>, milliseconds: number): Promise<T | undefined> {
  return Promise.race([step, delay(milliseconds)]);
}
