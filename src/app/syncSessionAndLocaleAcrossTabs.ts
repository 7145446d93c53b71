import type { CallQueue } from '../engine/actions/callQueue';
import { isLocaleKey, sessionKey } from '../platform/settings';
import { timeLimits, withTimeout } from '../platform/timeLimits';
import { openPageOrSite } from '../services/actions/openPage';
import type { AppServices } from '../services/appServices';

/** What the shopper does in one tab counts in all. */
export function syncSessionAndLocaleAcrossTabs(app: AppServices, queue: CallQueue): void {
  window.addEventListener('storage', ({ key, oldValue, newValue }) => {
    // Whoever signs out in one tab leaves their pages in no other.
    if (key === sessionKey && newValue === null)
      endSessionAfterPendingCalls(app, queue).catch(() => location.replace('/'));
    // Whoever signs in is no stranger in the others.
    else if (key === sessionKey && oldValue === null) location.reload();
    // The shop speaks one language in all of them.
    else if (isLocaleKey(key)) location.reload();
  });
}

/** An order that is on its way has its answer first, which the shopper reads on the page that this leads to. */
async function endSessionAfterPendingCalls(app: AppServices, queue: CallQueue): Promise<void> {
  const { followEndInOtherTab } = await import('../services/session/endedSession');
  await app.messages.postponeDuring(async () => {
    await withTimeout(Promise.all(queue.unconfirmedChanges.map(({ done }) => done)), timeLimits.request);
    const { goTo } = await followEndInOtherTab(app);
    await openPageOrSite({ url: goTo }, app);
  });
}
