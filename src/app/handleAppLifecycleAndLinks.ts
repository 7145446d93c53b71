import type { CallQueue } from '../engine/actions/callQueue';
import { findPageScrollerInside } from '../engine/pages/findPageScrollerInside';
import { onLinkWhileAppIsOpen } from '../platform/incomingLinks';
import { retryWhileCodeFailsToLoad } from '../platform/loadChunk';
import { onPushMessageFromServiceWorker } from '../platform/pushMessages';
import { journeyAnswerKey } from '../platform/settings';
import type { AppServices } from '../services/appServices';
import { isConsentKey } from '../services/consent/permissions';
import { sendUnsentContactChoicesIfAny } from '../services/consent/sendUnsentContactChoicesIfAny';
import { openOrPostponeLink } from '../services/links/links';
import { startOrStopOutsideServicesAndPush } from '../services/start/afterFirstPage';
import {
  sendAppLeftEventUnlessRecent,
  sendAppOpenedEventUnlessRecentOrInterrupted,
} from '../services/start/lifecycleEvents';
import { replaceFirstPageIfWrong } from '../services/start/startRoute';
import { createNewVersionCheck } from './appUpdates';
import type { OpenPages } from './openPages';
import { storeScrollPositionOfLastPage } from './storedScrollPosition';
import { storeUnconfirmedChangesAndMessages } from './unconfirmedChanges';

/**
 * Handles events outside the pages: the app goes to the background or comes back, the network returns, a link or a push
 * message arrives.
 */
export function handleAppLifecycleAndLinks(app: AppServices, pages: OpenPages, queue: CallQueue): void {
  const { navigation, device, lifecycle, messages, runOnPage, report } = app;
  // After a reload, dialogs are closed, and only the page on top has its scroll position.
  const mayReload = () => navigation.stack.length === 1 && pages.canReloadWithoutLoss;
  const reloadOrLookForNewVersion = createNewVersionCheck(mayReload);
  let deleteStoredChanges = () => {};
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) {
      deleteStoredChanges = sendAndStoreChangesWhenLeaving(app, pages, queue);
      return;
    }
    queue.setAppInBackgroundAndSendReady(false);
    deleteStoredChanges();
    // Without a network, the check for a new version fails. It is repeated when the shopper comes back the next time.
    reloadOrLookForNewVersion().catch(() => {});
    resumePages(app, pages).catch(report);
  });
  window.addEventListener('pageshow', ({ persisted }) => {
    // The browser shows the app from its back/forward cache if the shopper goes back from the sign-in to the app, and
    // then forward again to finish signing in. The app still has to handle the response to the sign-in.
    if (!persisted || lifecycle.isSigningIn || !device.store.read(journeyAnswerKey)) return;
    runOnPage({ action: 'action:open_oauth_journey', type: '', parameters: { skeleton: 'spinner' } });
  });
  addEventListener('online', () => {
    messages.hideOfflineNoticesUnlessUnread();
    pages.resendChangesAndReloadOutdatedPages();
    sendUnsentContactChoicesIfAny(app).catch(report);
  });
  app.consentChanges.add(() => void startOrStopOutsideServicesAndPush(app).catch(report));
  // If the shopper withdraws consent in one tab, the other tabs apply this, too.
  window.addEventListener('storage', ({ key }) => {
    if (isConsentKey(key)) app.consentChanges.notify();
  });
  onLinkWhileAppIsOpen((link) => void openOrPostponeLink(link, app).catch(report));
  onPushMessageFromServiceWorker((event) => {
    retryWhileCodeFailsToLoad(() => import('../services/messages/pushMessages'))
      .then(({ handlePushMessage }) => handlePushMessage(event, app))
      .catch(report);
  });
}

/** Returns a function that deletes the stored changes. Call it when the shopper comes back. */
function sendAndStoreChangesWhenLeaving(app: AppServices, pages: OpenPages, queue: CallQueue): () => void {
  const { navigation, report } = app;
  const body = document.querySelector('[data-state=shown] main');
  if (body && navigation.current)
    storeScrollPositionOfLastPage(navigation.current.id, findPageScrollerInside(body).scrollTop);
  pages.sendChangesAndRunLifecycleActions('onAppPaused');
  // From here on, changes are sent without waiting for each other. The typed texts must already be in the queue, where
  // they replace older texts of the same fields. Otherwise an older text could arrive last.
  queue.setAppInBackgroundAndSendReady(true);
  const deleteStoredChanges = storeUnconfirmedChangesAndMessages(app, queue);
  sendAppLeftEventUnlessRecent(app);
  // Resets the source of the visit when the shopper leaves, not when they come back: a link that brings them back may
  // set a new source before the app is visible.
  if (navigation.pagesInStack.length === 1) navigation.mediaSource = undefined;
  app.outsideServices().then((services) => services?.flush(), report);
  return deleteStoredChanges;
}

async function resumePages(app: AppServices, pages: OpenPages): Promise<void> {
  sendAppOpenedEventUnlessRecentOrInterrupted(app);
  sendUnsentContactChoicesIfAny(app).catch(app.report);
  if (!(await replaceFirstPageIfWrong(app))) pages.sendChangesAndRunLifecycleActions('onAppResumed');
}
