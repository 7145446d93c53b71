import { isRecent } from './clock';

/** In milliseconds, between two tries. */
const shortest = 3000;
const longest = 60_000;
/** What fails so soon after a try is still the same trouble. */
const sameTrouble = 30_000;

/**
 * Tries again what had no answer: phones don't always notice that they have no network, and so don't tell when it is
 * back. The first try comes after a few seconds, each further one later.
 */
export class SecondTries {
  private pause = 0;
  private triedAt = Number.NEGATIVE_INFINITY;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly run: () => void) {}

  /** Something had no answer. */
  readonly expect = (): void => {
    if (this.timer !== undefined) return;
    this.pause = isRecent(this.triedAt, sameTrouble) ? Math.min(2 * this.pause, longest) : shortest;
    this.timer = setTimeout(() => {
      this.timer = undefined;
      this.triedAt = Date.now();
      this.run();
    }, this.pause);
  };
}
