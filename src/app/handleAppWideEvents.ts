import type { CallQueue } from '../engine/actions/callQueue';
import { onLinkWhileAppIsOpen } from '../platform/incomingLinks';
import { retryWhileCodeFailsToLoad } from '../platform/loadChunk';
import { onPushMessageFromServiceWorker } from '../platform/pushMessages';
import { journeyAnswerKey } from '../platform/settings';
import type { AppServices } from '../services/appServices';
import { isConsentKey } from '../services/consent/permissions';
import { sendUnsentContactChoicesIfAny } from '../services/consent/sendUnsentContactChoicesIfAny';
import { openLinkInAppOrBrowserOrPostpone } from '../services/links/links';
import { updateOutsideServicesAndPushAndTrackStart } from '../services/start/afterFirstPage';
import {
  sendAppLeftEventUnlessRecent,
  sendAppOpenedEventUnlessOfflineRecentOrSigningIn,
} from '../services/start/lifecycleEvents';
import { replaceFirstPageIfWrong } from '../services/start/startRoute';
import { createNewVersionCheck } from './appUpdates';
import type { OpenPages } from './openPages';
import { storeScrollPositionOfTopPage } from './storedScrollPosition';
import { storeUnconfirmedChangesAndMessages } from './unconfirmedChanges';

/**
 * Handles events outside the pages: the app goes to the background or comes back, the network returns, a link or a push
 * message arrives.
 */
export function handleAppWideEvents(app: AppServices, pages: OpenPages, queue: CallQueue): void {
  const { messages, report } = app;
  handleLeavingAndReturning(app, pages, queue);
  finishSignInAfterGoingForward(app);
  applyConsentChangesOfAllTabs(app);
  addEventListener('online', () => {
    messages.hideOfflineNoticesUnlessUnread();
    pages.resendFailedCallsAndReloadOutdatedPages();
    sendUnsentContactChoicesIfAny(app).catch(report);
  });
  onLinkWhileAppIsOpen((link) => void openLinkInAppOrBrowserOrPostpone(link, app).catch(report));
  onPushMessageFromServiceWorker((event) => {
    retryWhileCodeFailsToLoad(() => import('../services/messages/pushMessages'))
      .then(({ handlePushMessage }) => handlePushMessage(event, app))
      .catch(report);
  });
}

/**
 * Prepares the app for its end each time it goes to the background, because the phone may then end it without notice.
 * When the shopper comes back, updates the pages and looks for a new version of the app.
 */
function handleLeavingAndReturning(app: AppServices, pages: OpenPages, queue: CallQueue): void {
  const { navigation, report } = app;
  // After a reload, dialogs are closed, and only the page on top has its scroll position.
  const mayReload = () => navigation.stack.length === 1 && pages.canReloadWithoutLoss;
  const reloadOrLookForNewVersion = createNewVersionCheck(mayReload);
  // Unconfirmed changes are stored each time the app goes to the background. The next start of the app sends them. If
  // the phone hasn't ended the app, they are deleted when the shopper comes back, because the app still has them in its
  // queue. Until the app was in the background, there is nothing to delete.
  let deleteStoredChanges = () => {};
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) {
      deleteStoredChanges = storeScrollPositionAndSendAndStoreChanges(app, pages, queue);
      reportEndOfVisit(app);
      return;
    }
    queue.setAppInBackgroundAndSendReady(false);
    deleteStoredChanges();
    // Without a network, the check for a new version fails. It is repeated when the shopper comes back the next time.
    reloadOrLookForNewVersion().catch(() => {});
    resumePages(app, pages).catch(report);
  });
}

/**
 * Stores what the next start of the app needs: the scroll position, and the shopper's changes that the backend hasn't
 * confirmed. Sends these changes, too. Returns a function that deletes the stored changes.
 */
function storeScrollPositionAndSendAndStoreChanges(app: AppServices, pages: OpenPages, queue: CallQueue): () => void {
  const { current } = app.navigation;
  if (current) storeScrollPositionOfTopPage(current.id);
  // Puts the typed texts into the queue, where they replace older texts of the same fields. The next line sends all
  // changes without waiting for each other, so an older text could otherwise arrive last.
  pages.sendChangesAndRunLifecycleActions('onAppPaused');
  queue.setAppInBackgroundAndSendReady(true);
  return storeUnconfirmedChangesAndMessages(app, queue);
}

/** Reports to analytics that the shopper has left the app. */
function reportEndOfVisit(app: AppServices): void {
  const { navigation } = app;
  sendAppLeftEventUnlessRecent(app);
  // Resets the source of the visit when the shopper leaves, not when they come back: a link that brings them back may
  // set a new source before the app is visible.
  if (navigation.pagesInStack.length === 1) navigation.mediaSource = undefined;
  // Sends the collected events now, because the phone may end the app in the background.
  app.outsideServices().then((services) => services?.flush(), app.report);
}

/**
 * If the shopper goes back from the sign-in to the app, and then forward again to finish signing in, the browser shows
 * the app from its back/forward cache. The app doesn't start again, so it handles the response to the sign-in here.
 */
function finishSignInAfterGoingForward({ device, lifecycle, runOnPage }: AppServices): void {
  window.addEventListener('pageshow', ({ persisted }) => {
    if (!persisted || lifecycle.isSigningIn || !device.store.read(journeyAnswerKey)) return;
    runOnPage({ action: 'action:open_oauth_journey', type: '', parameters: { skeleton: 'spinner' } });
  });
}

/** Starts or stops outside services as soon as the shopper has given or withdrawn consent, also in another tab. */
function applyConsentChangesOfAllTabs(app: AppServices): void {
  const { consentChanges, report } = app;
  consentChanges.add(() => void updateOutsideServicesAndPushAndTrackStart(app).catch(report));
  // The browser sends this event when another tab has changed a setting.
  window.addEventListener('storage', ({ key }) => {
    if (isConsentKey(key)) consentChanges.notify();
  });
}

async function resumePages(app: AppServices, pages: OpenPages): Promise<void> {
  sendAppOpenedEventUnlessOfflineRecentOrSigningIn(app);
  sendUnsentContactChoicesIfAny(app).catch(app.report);
  if (!(await replaceFirstPageIfWrong(app))) pages.sendChangesAndRunLifecycleActions('onAppResumed');
}
