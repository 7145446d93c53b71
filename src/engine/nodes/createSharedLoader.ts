import { retryUntilLoaded } from '../../platform/loadChunk';
import { timeLimits, withTimeout } from '../../platform/timeLimits';

/** A part of the app that is on its way. */
export interface LoadingCode {
  /** Ends when it is there, or has got lost on the way for the first time. */
  readonly firstAttempt: Promise<void>;
  /** Ends when it is there. It is asked for until then, and only a release can take it away for good. */
  readonly loaded: Promise<void>;
  /** Ends when nobody waits for it any longer; none from then on. */
  waitLimit: Promise<unknown> | undefined;
}

/** Gets a part of the app once, however many ask for it. */
export function createSharedLoader(load: () => Promise<void>): () => LoadingCode {
  let loading: LoadingCode | undefined;
  return () => {
    if (loading) return loading;
    const firstAttempt = load();
    const tries = [firstAttempt];
    const part: LoadingCode = {
      firstAttempt,
      loaded: retryUntilLoaded(() => tries.pop() ?? load()),
      waitLimit: waitForFirstAttempt(firstAttempt).then(() => {
        part.waitLimit = undefined;
      }),
    };
    part.loaded.catch(() => {
      // Whoever asks in the same moment hears the same.
      setTimeout(() => {
        loading = undefined;
      });
    });
    loading = part;
    return part;
  };
}

/** Only moments count in which the phone has nothing else to do: a slow one gets more time. */
async function waitForFirstAttempt(first: Promise<void>): Promise<void> {
  const end = Promise.allSettled([first]);
  const stepMs = 100;
  for (let remainingMs: number = timeLimits.part; remainingMs > 0; remainingMs -= stepMs)
    if (await withTimeout(end, stepMs)) return;
}
