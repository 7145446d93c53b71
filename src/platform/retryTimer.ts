import { isRecent } from './isRecent';

/** The delay between two attempts doubles from the minimum to the maximum. */
const minDelayMs = 3000;
const maxDelayMs = 60_000;
/** A failure within this time after a retry belongs to the same outage, so the delay grows. */
const sameOutageMs = 30_000;

/**
 * Repeats failed requests after a delay. Phones don't always notice that they are offline, so they don't always report
 * when they are online again.
 */
export class RetryTimer {
  private delayMs = 0;
  private retriedAt = Number.NEGATIVE_INFINITY;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly run: () => void) {}

  /** Call this when a request got no response. */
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
