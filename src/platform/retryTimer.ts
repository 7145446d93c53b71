import { isRecent } from './isRecent';

/** In milliseconds, between two tries. */
const minDelayMs = 3000;
const maxDelayMs = 60_000;
/** What fails so soon after a try is still the same trouble. */
const sameOutageMs = 30_000;

/**
 * Tries again what had no answer: phones don't always notice that they have no network, and so don't tell when it is
 * back. The first try comes after a few seconds, each further one later.
 */
export class RetryTimer {
  private delayMs = 0;
  private retriedAt = Number.NEGATIVE_INFINITY;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly run: () => void) {}

  /** Something had no answer. */
  readonly scheduleRetry = (): void => {
    if (this.timer !== undefined) return;
    this.delayMs = isRecent(this.retriedAt, sameOutageMs) ? Math.min(2 * this.delayMs, maxDelayMs) : minDelayMs;
    this.timer = setTimeout(() => {
      this.timer = undefined;
      this.retriedAt = Date.now();
      this.run();
    }, this.delayMs);
  };
}
