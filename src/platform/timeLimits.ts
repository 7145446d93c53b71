/**
 * Timeouts in milliseconds. A request is aborted after its timeout. Other steps continue: the app only stops waiting
 * for them.
 */
export const timeLimits = {
  /** A request to the backend, including its retries. The shop's configuration can set another value. */
  request: 10_000,
  /** How long to wait for the next piece of data while a script is downloading. */
  code: 10_000,
  /**
   * Timeout for loading the code of the components in a response. The page is then shown without them, and they are
   * added as soon as they have loaded.
   */
  part: 5000,
  /** Timeout for opening the phone's database. If it is exceeded, the app starts as if nothing was stored. */
  database: 5000,
  /** Loading the shop's theme. If it takes longer, the first page appears with the app's own theme. */
  theme: 3000,
  /** Loading the app's texts in the shopper's language. If it takes longer, pages show the texts in English. */
  translations: 3000,
  /** Uploading a file, which takes long on a slow network. */
  file: 180_000,
  /**
   * The time limit for loading the shop's settings for the country. The first page doesn't wait that long, but only as
   * long as `firstSettings`.
   */
  settings: 5000,
  firstSettings: 1000,
  /** Timeout for asking the backend whether the shopper has an address. */
  address: 5000,
  /** How long pages wait for a sign-in to finish. After that, they open without waiting for the session. */
  signIn: 5000,
  /** Requesting the first tokens after a sign-in. If it fails, the shopper can simply sign in again. */
  firstTokens: 10_000,
  /**
   * Renewing tokens. The request may take 30 s, because losing its response would sign the shopper out: the old tokens
   * are already invalid. The rest of the app waits no longer than `renewal`.
   */
  tokens: 30_000,
  renewal: 5000,
  /** Deleting everything that belongs to the shopper. */
  signOut: 10_000,
  /** A request to the consent service. */
  consent: 5000,
  /** Requests to outside services: `message` for events, `question` if the app waits for the response. */
  message: 20_000,
  question: 5000,
} as const;

/** How long after a change of the layout a tap may still be meant for the old layout, in milliseconds. */
export const reactionTimeMs = 500;
/** The longest time between the beginning and the end of a tap, in milliseconds. */
export const maxTapMs = 1000;

/** Resolves after this time. */
export function delay(milliseconds: number): Promise<undefined> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}

/** Returns the result of `step`, or undefined if it takes longer. */
export function withTimeout<T>(step: Promise<T>, milliseconds: number): Promise<T | undefined> {
  return Promise.race([step, delay(milliseconds)]);
}
