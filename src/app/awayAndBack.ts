import type { CallQueue } from '../engine/actions/queue';
import { pageScroller } from '../engine/pages/pageScroller';
import { onIncomingLink } from '../platform/incomingLinks';
import { retryUntilLoaded } from '../platform/loadChunk';
import { onPushMessage } from '../platform/pushMessages';
import { journeyAnswerKey } from '../platform/settings';
import { isAnswerKey } from '../services/consent/gate';
import { sendUnsentChoices } from '../services/consent/unsent';
import { receiveLink } from '../services/links/links';
import type { AppParts } from '../services/parts';
import { tellOutside } from '../services/start/afterFirstPage';
import { tellOfLeaving, tellOfReturn } from '../services/start/lifeEvents';
import { isStillRight } from '../services/start/startRoute';
import { keepPlace } from './keptPlace';
import { followReleases } from './newestApp';
import type { OpenPages } from './openPages';
import { keepUntold } from './untold';

/** Follows the app's life outside its pages: it goes to the background and comes back, and links reach it. */
export function followLife(app: AppParts, pages: OpenPages, queue: CallQueue): void {
  const { navigation, device, life, messages, runOnPage, report } = app;
  const lookForNewest = followReleases(() => pages.areAtRest);
  let forgetUntold = () => {};
  async function comeBack(): Promise<void> {
    forgetUntold();
    // Without a network there is nothing to find.
    lookForNewest().catch(() => {});
    tellOfReturn(app);
    sendUnsentChoices(app).catch(report);
    if (await isStillRight(app)) pages.signal('onAppResumed');
  }
  document.addEventListener('visibilitychange', () => {
    queue.setAway(document.hidden);
    if (!document.hidden) return void comeBack().catch(report);
    const body = document.querySelector('[data-state=shown] main');
    if (body && navigation.current) keepPlace(navigation.current.id, pageScroller(body).scrollTop);
    pages.signal('onAppPaused');
    forgetUntold = keepUntold(app, queue);
    tellOfLeaving(app);
    // A message or a link that brings the shopper back may come before the app is in front again.
    if (navigation.pages.length === 1) navigation.mediaSource = undefined;
    app.outside().then((services) => services?.flush(), report);
  });
  window.addEventListener('pageshow', ({ persisted }) => {
    // The shopper had turned back from the sign-in, and then gone on with it.
    if (!persisted || life.isSigningIn || !device.store.read(journeyAnswerKey)) return;
    runOnPage({ action: 'action:open_oauth_journey', type: '', parameters: { skeleton: 'spinner' } });
  });
  addEventListener('online', () => {
    messages.forgetNetwork();
    pages.retry();
    sendUnsentChoices(app).catch(report);
  });
  app.consentChanges.add(() => void tellOutside(app).catch(report));
  // What is withdrawn in one tab ends in all.
  window.addEventListener('storage', ({ key }) => {
    if (isAnswerKey(key)) app.consentChanges.notify();
  });
  onIncomingLink((link) => void receiveLink(link, app).catch(report));
  onPushMessage((event) => {
    retryUntilLoaded(() => import('../services/messages/pushMessages'))
      .then(({ takePush }) => takePush(event, app))
      .catch(report);
  });
}
