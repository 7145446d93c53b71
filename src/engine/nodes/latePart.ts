import { retryUntilLoaded } from '../../platform/loadChunk';
import { timeLimits, withTimeout } from '../../platform/timeLimits';

/** A part of the app that is on its way. */
export interface ComingPart {
  /** Ends when it is there, or has got lost on the way for the first time. */
  readonly first: Promise<void>;
  /** Ends when it is there. It is asked for until then, and only a release can take it away for good. */
  readonly there: Promise<void>;
  /** Ends when nobody waits for it any longer; none from then on. */
  patience: Promise<unknown> | undefined;
}

/** Gets a part of the app once, however many ask for it. */
export function latePart(get: () => Promise<void>): () => ComingPart {
  let coming: ComingPart | undefined;
  return () => {
    if (coming) return coming;
    const first = get();
    const tries = [first];
    const part: ComingPart = {
      first,
      there: retryUntilLoaded(() => tries.pop() ?? get()),
      patience: whileItMayCome(first).then(() => {
        part.patience = undefined;
      }),
    };
    part.there.catch(() => {
      // Whoever asks in the same moment hears the same.
      setTimeout(() => {
        coming = undefined;
      });
    });
    coming = part;
    return part;
  };
}

/** Only moments count in which the phone has nothing else to do: a slow one gets more time. */
async function whileItMayCome(first: Promise<void>): Promise<void> {
  const end = Promise.allSettled([first]);
  const step = 100;
  for (let left: number = timeLimits.part; left > 0; left -= step) if (await withTimeout(end, step)) return;
}
