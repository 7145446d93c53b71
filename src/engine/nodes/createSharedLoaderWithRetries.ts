import { retryUntilCodeLoaded } from '../../platform/loadChunk';
import { timeLimits, withTimeout } from '../../platform/timeLimits';

/** The progress of loading one chunk of the app's code. */
export interface LoadingCode {
  /** Resolves or rejects when the first attempt has ended. */
  readonly firstAttempt: Promise<void>;
  /**
   * Resolves when the code is loaded. Failed attempts are repeated. Rejects only if the server no longer has the file,
   * because a new version of the app was released.
   */
  readonly loaded: Promise<void>;
  /**
   * Resolves when the first attempt has ended, but at the latest after a time limit. New pages wait for this promise,
   * and are then drawn even if the code is still missing. Undefined once it has resolved.
   */
  waitLimit: Promise<unknown> | undefined;
}

/** Returns a function that loads a chunk of code on its first call. Later calls share the same attempt. */
export function createSharedLoaderWithRetries(load: () => Promise<void>): () => LoadingCode {
  let loading: LoadingCode | undefined;
  return () => {
    if (loading) return loading;
    const firstAttempt = load();
    const code: LoadingCode = {
      firstAttempt,
      loaded: retryAfterFirstAttempt(firstAttempt, load),
      waitLimit: waitForFirstAttempt(firstAttempt).then(() => {
        code.waitLimit = undefined;
      }),
    };
    code.loaded.catch(() => {
      // Callers in the same task still get the rejected attempt. Later callers start a new one.
      setTimeout(() => {
        loading = undefined;
      });
    });
    loading = code;
    return code;
  };
}

/** Waits for an attempt that is already running. If it fails, loads the code again until that succeeds. */
function retryAfterFirstAttempt(firstAttempt: Promise<void>, load: () => Promise<void>): Promise<void> {
  const runningAttempts = [firstAttempt];
  return retryUntilCodeLoaded(() => runningAttempts.pop() ?? load());
}

/**
 * Waits for the first attempt until the time limit. The limit is counted in short timers, which run late while the
 * phone is busy, so that a slow phone gets more time.
 */
async function waitForFirstAttempt(firstAttempt: Promise<void>): Promise<void> {
  const attemptEnd = Promise.allSettled([firstAttempt]);
  const stepMs = 100;
  for (let remainingMs: number = timeLimits.part; remainingMs > 0; remainingMs -= stepMs) {
    const hasEnded = await withTimeout(attemptEnd, stepMs);
    if (hasEnded) return;
  }
}
