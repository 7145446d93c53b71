import type { CallQueue } from '../engine/actions/callQueue';
import { findPageScroller } from '../engine/pages/findPageScroller';
import { onIncomingLink } from '../platform/incomingLinks';
import { retryUntilLoaded } from '../platform/loadChunk';
import { onPushMessage } from '../platform/pushMessages';
import { journeyAnswerKey } from '../platform/settings';
import type { AppServices } from '../services/appServices';
import { isConsentKey } from '../services/consent/permissions';
import { sendUnsentChoices } from '../services/consent/sendUnsentChoices';
import { openLink } from '../services/links/links';
import { startOutsideServices } from '../services/start/afterFirstPage';
import { trackLeaving, trackReturn } from '../services/start/lifecycleEvents';
import { replaceFirstPageIfWrong } from '../services/start/startRoute';
import { createUpdateCheck } from './appUpdates';
import type { OpenPages } from './openPages';
import { storeScrollPosition } from './storedScrollPosition';
import { storeUnconfirmedWhileAway } from './unconfirmedChanges';

/** Follows the app's life outside its pages: it goes to the background and comes back, and links reach it. */
export function handleAppLifecycleAndLinks(app: AppServices, pages: OpenPages, queue: CallQueue): void {
  const { navigation, device, lifecycle, messages, runOnPage, report } = app;
  const lookForNewest = createUpdateCheck(() => pages.canReloadWithoutLoss);
  let forgetUntold = () => {};
  async function comeBack(): Promise<void> {
    forgetUntold();
    // Without a network there is nothing to find.
    lookForNewest().catch(() => {});
    trackReturn(app);
    sendUnsentChoices(app).catch(report);
    if (await replaceFirstPageIfWrong(app)) pages.runLifecycleActions('onAppResumed');
  }
  document.addEventListener('visibilitychange', () => {
    queue.setAppInBackground(document.hidden);
    if (!document.hidden) return void comeBack().catch(report);
    const body = document.querySelector('[data-state=shown] main');
    if (body && navigation.current) storeScrollPosition(navigation.current.id, findPageScroller(body).scrollTop);
    pages.runLifecycleActions('onAppPaused');
    forgetUntold = storeUnconfirmedWhileAway(app, queue);
    trackLeaving(app);
    // A message or a link that brings the shopper back may come before the app is in front again.
    if (navigation.pages.length === 1) navigation.mediaSource = undefined;
    app.outsideServices().then((services) => services?.flush(), report);
  });
  window.addEventListener('pageshow', ({ persisted }) => {
    // The shopper had turned back from the sign-in, and then gone on with it.
    if (!persisted || lifecycle.isSigningIn || !device.store.read(journeyAnswerKey)) return;
    runOnPage({ action: 'action:open_oauth_journey', type: '', parameters: { skeleton: 'spinner' } });
  });
  addEventListener('online', () => {
    messages.hideOfflineNotices();
    pages.sendUnsentAndRetryLoads();
    sendUnsentChoices(app).catch(report);
  });
  app.consentChanges.add(() => void startOutsideServices(app).catch(report));
  // What is withdrawn in one tab ends in all.
  window.addEventListener('storage', ({ key }) => {
    if (isConsentKey(key)) app.consentChanges.notify();
  });
  onIncomingLink((link) => void openLink(link, app).catch(report));
  onPushMessage((event) => {
    retryUntilLoaded(() => import('../services/messages/pushMessages'))
      .then(({ handlePushMessage }) => handlePushMessage(event, app))
      .catch(report);
  });
}
