import type { CallQueue } from '../engine/actions/callQueue';
import { isLocaleKey, sessionKey } from '../platform/settings';
import { timeLimits, withTimeout } from '../platform/timeLimits';
import { openPageOrSite } from '../services/actions/openPage';
import type { AppServices } from '../services/appServices';

/** Applies a sign-in, a sign-out or a new language from another tab to this tab. */
export function followSessionAndLocaleOfOtherTabs(app: AppServices, pendingCalls: CallQueue): void {
  window.addEventListener('storage', ({ key, oldValue, newValue }) => {
    // After a sign-out in another tab, this tab must no longer show the shopper's pages.
    if (key === sessionKey && newValue === null) endSession(app, pendingCalls).catch(() => location.replace('/'));
    // After a sign-in in another tab, a reload signs the shopper in here, too.
    else if (key === sessionKey && oldValue === null) location.reload();
    // If the language or country was changed in another tab, reload, so that all tabs show the same one.
    else if (isLocaleKey(key)) location.reload();
  });
}

/**
 * Signs out and leaves the page, but only after the backend has answered all pending changes, such as an order.
 * Messages in these responses appear on the next page.
 */
async function endSession(app: AppServices, pendingCalls: CallQueue): Promise<void> {
  const { signOutThisTab } = await import('../services/session/endedSession');
  await app.messages.postponeDuring(async () => {
    await withTimeout(
      Promise.all(pendingCalls.unfinishedUserChangesOfSession.map(({ done }) => done)),
      timeLimits.request,
    );
    const { goTo } = await signOutThisTab(app);
    await openPageOrSite({ url: goTo }, app);
  });
}
