/**
 * After the phone's permission dialog closes, the browser reports within this time that the app is visible again. This
 * doesn't count as a return to the app.
 */
const returnAfterQuestionMs = 1000;

/** The state of the running app, such as whether its first page is shown. */
export class AppLifecycle {
  /** Whether the event "App Opened" has not been reported yet. */
  hasJustOpened = true;
  /** Whether the shopper is signing in on the pages of the authorization server. */
  isSigningIn = false;
  /** True from the end of a session until the first page after it has opened. */
  isSigningOut = false;
  /** Resolves when all open pages have been reset for the shopper who has just signed in. */
  sessionSettled: Promise<unknown> = Promise.resolve();
  /** Resolves when pages can be requested with the latest configuration. */
  configurationReady: Promise<unknown> = Promise.resolve();
  /** The id of the last first page that the app replaced because it was the wrong one. */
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
   * The open questions that the app asks by itself, such as for consent, by id. Each promise resolves when the shopper
   * has answered or closed the question.
   */
  readonly openQuestions = new Map<string, Promise<void>>();
  private openPermissionDialogs = 0;
  /** When the app last reported that the shopper has opened or left it, in milliseconds since 1970. */
  lastVisitEventAt = 0;

  /** Whether a permission dialog of the phone is open, or has closed within `returnAfterQuestionMs`. */
  get isAskingPermissionOrHasJustAsked(): boolean {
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
}
