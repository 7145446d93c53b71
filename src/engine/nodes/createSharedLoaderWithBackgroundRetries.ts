import { retryWhileCodeFailsToLoad } from '../../platform/loadChunk';
import { timeLimits, withTimeout } from '../../platform/timeLimits';

/**
 * The progress of loading one chunk of the app's code. Example of a bad network:
 *
 * - After 5 seconds, the page is drawn without the code (`pageDelay`).
 * - After 20 seconds, the first attempt fails, and a retry button takes the place of the component (`firstAttempt`).
 * - After a minute, a retry in the background succeeds, and the component appears (`loaded`).
 */
export interface LoadingCode {
  /** Resolves when the first attempt to load the code has succeeded. Rejects when the first attempt has failed. */
  readonly firstAttempt: Promise<void>;
  /**
   * Resolves when the code is loaded. Failed attempts are repeated. Rejects only if the server no longer has the file
   * with the code, because a new version of the app was released.
   */
  readonly loaded: Promise<void>;
  /**
   * New pages that need the code aren't drawn until this promise resolves: when the first attempt to load the code has
   * ended, or after a time limit. Then `pageDelay` becomes undefined, and later pages are drawn at once, even if the
   * code is still missing.
   */
  pageDelay: Promise<void> | undefined;
}

/**
 * Returns a function that loads a chunk of code on its first call. Later calls share the result. If all retries fail,
 * the next call starts over.
 */
export function createSharedLoaderWithBackgroundRetries(load: () => Promise<void>): () => LoadingCode {
  let shared: LoadingCode | undefined;
  const forgetFailure = () => {
    shared = undefined;
  };
  return () => {
    if (shared) return shared;
    shared = startLoading(load);
    // If all retries fail, forget the failure a moment later. Components that are notified of the failure may ask for
    // the code again at once. They must get the same failure, and not request a file that the server no longer has.
    shared.loaded.catch(() => setTimeout(forgetFailure));
    return shared;
  };
}

/** Starts the first attempt to load the code. Failed attempts are repeated in the background. */
function startLoading(load: () => Promise<void>): LoadingCode {
  const firstAttempt = load();
  const loaded = retryWhileCodeFailsToLoad(load, firstAttempt);
  const pageDelay = waitForFirstAttempt(firstAttempt);
  const code: LoadingCode = { firstAttempt, loaded, pageDelay };
  // Waiting for a promise takes a moment, even if it has already resolved. So remove the promise after the delay: pages
  // that open later are then drawn at once.
  void pageDelay.then(() => {
    code.pageDelay = undefined;
  });
  return code;
}

/**
 * Waits until the first attempt to load the code has ended, or until a time limit. The time is measured with many short
 * timers. These timers run late while the phone is busy, so a slow phone gets more time.
 */
async function waitForFirstAttempt(firstAttempt: Promise<void>): Promise<void> {
  const attemptEnd = Promise.allSettled([firstAttempt]);
  const stepMs = 100;
  for (let remainingMs: number = timeLimits.part; remainingMs > 0; remainingMs -= stepMs) {
    const hasEnded = await withTimeout(attemptEnd, stepMs);
    if (hasEnded) return;
  }
}
