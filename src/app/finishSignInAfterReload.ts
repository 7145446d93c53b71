import { createActionCallFromItem } from '../engine/actions/actionCall';
import type { ActionItem } from '../engine/actions/response';
import { timeLimits, withTimeout } from '../platform/timeLimits';
import { applyResult } from '../services/actions/applyResult';
import type { AppServices } from '../services/appServices';
import { continueAfterJourney, finishReturnedJourney } from '../services/session/journeyReturn';
import { stopWaitingForDeliveryAddress } from '../services/start/onboarding';

/**
 * Completes a sign-in if the shopper comes back from it and the browser has loaded the app again. The returned function
 * does the remaining steps, which need open pages. Returns undefined if there is no sign-in to complete.
 */
export async function finishSignInAfterReload(app: AppServices): Promise<(() => Promise<void>) | undefined> {
  const postponedActions: ActionItem[] = [];
  const returned = finishReturnedJourney({ ...app, runOnPage: (action) => postponedActions.push(action) });
  if (!returned) return undefined;
  // The shopper has only left the app to sign in, so this start doesn't count as opening the app.
  app.lifecycle.hasJustOpened = false;
  // If the sign-in takes longer, the pages open before it is finished, and are loaded again after it.
  const isFinishedInTime = (await withTimeout(returned.result, timeLimits.signIn)) !== undefined;
  if (!isFinishedInTime) stopWaitingForDeliveryAddress(app);
  return async () => {
    const result = await continueAfterJourney(returned, app, isFinishedInTime);
    const { parameters } = returned.journey;
    const call = createActionCallFromItem(
      { action: 'action:open_oauth_journey', type: '', parameters },
      app.engine.states,
    );
    // The pages have just been loaded, so they needn't reload.
    await applyResult({ result: { ...result, reload: false }, call, page: app.navigation.current?.id ?? '' }, app);
    for (const action of postponedActions) app.runOnPage(action);
  };
}
