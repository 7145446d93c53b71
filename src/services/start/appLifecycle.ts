import { isRecent } from '../../platform/isRecent';

/**
 * After the phone's permission dialog closes, the browser reports within this time that the app is visible again. This
 * doesn't count as a return to the app.
 */
const returnAfterQuestionMs = 1000;
/** If the shopper leaves the app and returns within this time, only the first of the two events is reported. */
const sameEventMs = 300;

/** The state of the running app, such as whether its first page is shown. */
export class AppLifecycle {
  /** Whether the event "App Opened" has not been reported yet. */
  hasJustOpened = true;
  /** Whether the shopper is signing in on the pages of the authorization server. */
  isSigningIn = false;
  /** Whether the session has ended and the first page has not opened yet. */
  isSigningOut = false;
  /** Resolves when all open pages have been reset for the shopper who has just signed in. */
  sessionSettled: Promise<unknown> = Promise.resolve();
  /** Resolves when pages can be requested with the latest configuration. */
  configurationReady: Promise<unknown> = Promise.resolve();
  /** The id of the latest first page that the app has replaced, because it was the wrong one. */
  replacedFirstPageId: string | undefined;
  /** Whether the first page is shown. Everything that can wait starts after that. */
  isFirstPageShown = false;
  markFirstPageShown = () => {};
  readonly firstPageShown = new Promise<void>((resolve) => {
    this.markFirstPageShown = () => {
      this.isFirstPageShown = true;
      resolve();
    };
  });
  /**
   * The questions that the app asks by itself, such as for consent, keyed by their id. Each promise resolves when its
   * question has ended.
   */
  readonly openQuestions = new Map<string, Promise<void>>();
  private openPermissionDialogs = 0;
  /** When an event about opening or leaving the app was last reported, in milliseconds since 1970. */
  private lastEventAt = 0;

  /** Whether the phone asks the shopper for a permission. */
  get isAskingPermission(): boolean {
    return this.openPermissionDialogs > 0;
  }

  async markAskingPermissionDuring<T>(ask: () => Promise<T>): Promise<T> {
    this.openPermissionDialogs++;
    try {
      return await ask();
    } finally {
      setTimeout(() => this.openPermissionDialogs--, returnAfterQuestionMs);
    }
  }

  /**
   * Returns false if an event about opening or leaving the app was reported just before. A caller that gets true must
   * report its event.
   */
  claimLifecycleEventUnlessRecent(): boolean {
    const isDue = !isRecent(this.lastEventAt, sameEventMs);
    if (isDue) this.lastEventAt = Date.now();
    return isDue;
  }
}
