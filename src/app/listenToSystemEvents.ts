import type { CallQueue } from '../engine/actions/callQueue';
import { onLinkWhileAppIsOpen } from '../platform/incomingLinks';
import { retryWhileCodeFailsToLoad } from '../platform/loadChunk';
import { onPushMessageFromServiceWorker } from '../platform/pushMessages';
import { runWhenVisible } from '../platform/runWhenVisible';
import { signInResponseKey } from '../platform/settings';
import type { AppServices } from '../services/appServices';
import { isOneOfConsentStorageKeys } from '../services/consent/permissions';
import { sendUnsentContactChoices } from '../services/consent/sendUnsentContactChoices';
import { openOrPostponeLink } from '../services/links/links';
import { applyConsent } from '../services/start/afterFirstPage';
import { reportAppLeftUnlessSigningIn, reportAppOpenedOnNewVisit } from '../services/start/lifecycleEvents';
import { replaceOnlyPageIfWrong } from '../services/start/startRoute';
import { createNewVersionReloader } from './appUpdates';
import type { OpenPages } from './openPages';
import { storeScrollPositionOfTopPage } from './storedScrollPosition';
import { storeUnconfirmedState } from './unconfirmedChanges';

/**
 * Handles events that concern the whole app: the app goes to the background or comes back, the network returns, the
 * shopper's consent changes, or a link or push message arrives.
 */
export function listenToSystemEvents(app: AppServices, pages: OpenPages, queue: CallQueue): void {
  const { messages, report } = app;
  listenToVisibility(app, pages, queue);
  finishSignInAfterGoingForward(app);
  listenToConsentChanges(app);
  addEventListener('online', () => {
    messages.hideOfflineNoticesUnlessUnread();
    pages.resendFailedCallsAndReloadOutdatedPages();
    sendUnsentContactChoices(app).catch(report);
  });
  onLinkWhileAppIsOpen((link) => void openOrPostponeLink(link, app).catch(report));
  onPushMessageFromServiceWorker((event) => {
    retryWhileCodeFailsToLoad(() => import('../services/messages/pushMessages'))
      .then(({ handlePushMessage }) => handlePushMessage(event, app))
      .catch(report);
  });
}

function listenToVisibility(app: AppServices, pages: OpenPages, queue: CallQueue): void {
  // A reload closes dialogs, and only the top page keeps its scroll position. So the app only reloads if a single page
  // is open.
  const mayReload = () => app.navigation.stack.length === 1 && pages.canReloadWithoutLoss;
  const reloadOrLookForNewVersion = createNewVersionReloader(mayReload);
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) pauseApp(app, pages, queue);
    else resumeApp(app, pages, queue, reloadOrLookForNewVersion);
  });
}

/** Saves the app's state when the app goes to the background, because the phone may close it there without notice. */
function pauseApp(app: AppServices, pages: OpenPages, queue: CallQueue): void {
  const { currentPage: topPage } = app.navigation;
  if (topPage) storeScrollPositionOfTopPage(topPage.id);
  // The pages add the typed texts to the queue, where they replace older texts of the same fields. The next line sends
  // the whole queue at once, so an older text could otherwise arrive last.
  pages.sendChangesAndRunLifecycleActions('onAppPaused');
  queue.setAppInBackgroundAndSendReady(true);
  // If the shopper comes back, the queue still has all unconfirmed changes, so the stored copy is deleted.
  const deleteStoredState = storeUnconfirmedState(app, queue);
  runWhenVisible(deleteStoredState);
  reportEndOfVisit(app);
}

/** Tells the analytics services that the shopper has left the app. */
function reportEndOfVisit(app: AppServices): void {
  reportAppLeftUnlessSigningIn(app);
  // A visit ends when the shopper leaves while only one page is open. Its source, such as a campaign, is reset now and
  // not when the shopper comes back, because the link that brings the shopper back may set a new source.
  if (app.navigation.pagesInStack.length === 1) app.navigation.mediaSource = undefined;
  sendCollectedAnalyticsEvents(app);
}

/** Updates the pages and looks for a new version of the app when the shopper comes back. */
function resumeApp(
  app: AppServices,
  pages: OpenPages,
  queue: CallQueue,
  reloadOrLookForNewVersion: () => Promise<void>,
): void {
  queue.setAppInBackgroundAndSendReady(false);
  // Without a network, the check for a new version fails. It is repeated when the shopper comes back the next time.
  reloadOrLookForNewVersion().catch(() => {});
  reportAppOpenedOnNewVisit(app);
  sendUnsentContactChoices(app).catch(app.report);
  resumePages(app, pages).catch(app.report);
}

/**
 * Sends the analytics events that are still queued for third-party services, because the phone may close the app once
 * it is in the background.
 */
function sendCollectedAnalyticsEvents(app: AppServices): void {
  app.outsideServices().then((services) => services?.sendAllowedMessagesAndDropOthers(), app.report);
}

/**
 * Finishes a sign-in when the browser restores the app from its back/forward cache. This happens if the shopper goes
 * back from the sign-in pages to the app, then forward again, and signs in. The app doesn't start anew in this case, so
 * the code that normally handles the response at the start doesn't run.
 */
function finishSignInAfterGoingForward({ device, lifecycle, runOnPage }: AppServices): void {
  window.addEventListener('pageshow', ({ persisted }) => {
    if (!persisted || lifecycle.isSigningIn || !device.store.read(signInResponseKey)) return;
    runOnPage({ action: 'action:open_oauth_journey', type: '', parameters: { skeleton: 'spinner' } });
  });
}

/**
 * Starts or stops outside services as soon as the shopper gives or withdraws consent, even if that happens in another
 * tab.
 */
function listenToConsentChanges(app: AppServices): void {
  const { consentChanges, report } = app;
  consentChanges.add(() => void applyConsent(app).catch(report));
  // The browser sends this event when another tab has changed a setting.
  window.addEventListener('storage', ({ key }) => {
    if (isOneOfConsentStorageKeys(key)) consentChanges.notify();
  });
}

/** Tells the open pages that the shopper is back, unless the only page is replaced. */
async function resumePages(app: AppServices, pages: OpenPages): Promise<void> {
  if (!(await replaceOnlyPageIfWrong(app))) pages.sendChangesAndRunLifecycleActions('onAppResumed');
}
