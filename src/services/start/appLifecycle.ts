import { isRecent } from '../../platform/isRecent';

/** After a question of the phone the app comes back to life within so many milliseconds, and has never been away. */
const returnAfterQuestionMs = 1000;
/** Two events closer than so many milliseconds are one: the app only looked away. */
const sameEventMs = 300;

/** What the app knows of its own life since it was started. */
export class AppLifecycle {
  /** The start has not been told yet. */
  hasJustOpened = true;
  /** The shopper signs in on pages of the authorization server. */
  isSigningIn = false;
  /** Their session is over, and the first page on its way. */
  isSigningOut = false;
  /** Ends when all pages are those of whoever has just signed in. */
  sessionSettled: Promise<unknown> = Promise.resolve();
  /** Ends when pages can be asked for as the newest configuration wants it. */
  configurationReady: Promise<unknown> = Promise.resolve();
  /** The first page is there, and time for what can wait. */
  isFirstPageShown = false;
  markFirstPageShown = () => {};
  readonly firstPageShown = new Promise<void>((resolve) => {
    this.markFirstPageShown = () => {
      this.isFirstPageShown = true;
      resolve();
    };
  });
  private questions = 0;
  private lastEvent = 0;

  /** The phone asks the shopper for a permission. */
  get isAskingPermission(): boolean {
    return this.questions > 0;
  }

  async whileAskingPermission<T>(ask: () => Promise<T>): Promise<T> {
    this.questions++;
    try {
      return await ask();
    } finally {
      setTimeout(() => this.questions--, returnAfterQuestionMs);
    }
  }

  /** Whether a step in the app's life is worth an event. Whoever asks must send it. */
  claimLifecycleEvent(): boolean {
    const isDue = !isRecent(this.lastEvent, sameEventMs);
    if (isDue) this.lastEvent = Date.now();
    return isDue;
  }
}
