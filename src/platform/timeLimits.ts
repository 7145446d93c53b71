/**
 * Timeouts in milliseconds. A request is aborted after its timeout. Other steps continue: the app only stops waiting
 * for them.
 */
export const timeLimits = {
  /** A request to the backend, including its retries. The shop's configuration can set another value. */
  request: 10_000,
  /** The next piece of data of a script that loads when it is first needed. */
  code: 10_000,
  /** How long a response waits for the code of its components. Components that load later appear by themselves. */
  part: 5000,
  /** Opening the phone's database. Afterwards the app starts as if nothing was stored. */
  database: 5000,
  /** Loading the shop's theme. Afterwards the first page appears with the app's own theme. */
  theme: 3000,
  /** Loading the app's texts in the shopper's language. Afterwards pages show them in English. */
  translations: 3000,
  /** Uploading a file, which takes long on a slow network. */
  file: 180_000,
  /** Requesting the shop's settings for the country. The first page waits only for `firstSettings`. */
  settings: 5000,
  firstSettings: 1000,
  /** Asking the backend whether the shopper has an address. */
  address: 5000,
  /** Finishing a sign-in. Afterwards pages open without waiting for the session. */
  signIn: 5000,
  /** Requesting the first tokens after a sign-in. If it fails, the shopper can simply sign in again. */
  firstTokens: 10_000,
  /**
   * Renewing tokens. The request gets 30 s, because a lost response would sign the shopper out: the old tokens are
   * invalid by then. The app waits for it only for `renewal`.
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

/** How long a tap may still be aimed at what was on the screen before a change, in milliseconds. */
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
