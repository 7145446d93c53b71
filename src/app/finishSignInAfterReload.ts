import { createActionCallFromItem } from '../engine/actions/actionCall';
import type { ActionItem } from '../engine/actions/response';
import { timeLimits, withTimeout } from '../platform/timeLimits';
import { applyResult } from '../services/actions/applyResult';
import type { AppServices } from '../services/appServices';
import { continueAfterJourney, finishReturnedJourney } from '../services/session/journeyReturn';
import { stopWaitingForAddress } from '../services/start/onboarding';

/**
 * Ends the journey from which the shopper comes back to a page that the browser has not kept. What it gives does what is
 * left to do, once pages are open.
 */
export async function finishSignInAfterReload(app: AppServices): Promise<(() => Promise<void>) | undefined> {
  const later: ActionItem[] = [];
  const returned = finishReturnedJourney({ ...app, runOnPage: (action) => later.push(action) });
  if (!returned) return undefined;
  // They were only away to sign in.
  app.lifecycle.hasJustOpened = false;
  const isNew = (await withTimeout(returned.result, timeLimits.signIn)) !== undefined;
  if (!isNew) stopWaitingForAddress(app);
  return async () => {
    const result = await continueAfterJourney(returned, app, isNew);
    const { parameters } = returned.journey;
    const call = createActionCallFromItem(
      { action: 'action:open_oauth_journey', type: '', parameters },
      app.engine.states,
    );
    // The pages have just been loaded.
    await applyResult({ result: { ...result, reload: false }, call, page: app.navigation.current?.id ?? '' }, app);
    for (const action of later) app.runOnPage(action);
  };
}
