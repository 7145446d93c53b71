/**
 * How long each step may take, in milliseconds. A request ends with its time. Whoever only waits for a step goes on
 * without it, and takes what comes later.
 */
export const timeLimits = {
  /** Whatever is asked of the shop, repetitions included, where the shop's settings say nothing else. */
  request: 10_000,
  /** The next piece of a part of the app that loads when it is first needed. It is asked for twice. */
  code: 10_000,
  /** What a page brings waits so long for such parts. Then they come by themselves, each in its place. */
  part: 5000,
  /** What the phone has stored, before the app begins as if there were nothing. */
  database: 5000,
  /** The shop's theme, before the first page shows in the app's own. */
  theme: 3000,
  /** The app's own texts in the shopper's language, before a page shows them in English. */
  translations: 3000,
  /** A picture takes its time on a poor network. */
  file: 180_000,
  /** The shop's settings for the country: to be asked for, and to be waited for by the first page. */
  settings: 5000,
  firstSettings: 1000,
  /** Whether the shop knows where the shopper lives. */
  address: 5000,
  /** The end of a sign-in, before pages open without it. */
  signIn: 5000,
  /** The first tokens. Whoever gets none had none before, and signs in again. */
  firstTokens: 10_000,
  /**
   * New tokens, and those who wait for them. Nobody waits for the whole of it, but they must not be missed: those before
   * them are worth nothing by then, and servers may end the sign-in of whoever asks with them again. When an answer is lost,
   * the next one is asked for within the minute in which servers still take them.
   */
  tokens: 30_000,
  renewal: 5000,
  /** Forgetting all that belongs to whoever signs out. */
  signOut: 10_000,
  /** The consent service. */
  consent: 5000,
  /** What outside services are told, and what the app asks them. */
  message: 20_000,
  question: 5000,
} as const;

/** So long a finger goes by what its shopper has seen before, in milliseconds. */
export const reactionTimeMs = 500;
/** No tap lasts longer, in milliseconds. */
export const maxTapMs = 1000;

/** Ends when so many milliseconds have gone by. */
export function delay(milliseconds: number): Promise<undefined> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}

/** What the step gives, if that comes in time. */
export function withTimeout<T>(step: Promise<T>, milliseconds: number): Promise<T | undefined> {
  return Promise.race([step, delay(milliseconds)]);
}
