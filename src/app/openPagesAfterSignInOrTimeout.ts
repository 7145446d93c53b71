import { createActionCallFromItem } from '../engine/actions/actionCall';
import type { ActionItem } from '../engine/actions/response';
import { timeLimits, withTimeout } from '../platform/timeLimits';
import { applyResult } from '../services/actions/applyResult';
import type { AppServices } from '../services/appServices';
import { continueAfterJourney, finishReturnedSignIn, type ReturnedJourney } from '../services/session/journeyReturn';
import { assumeDeliveryAddressIsMissing } from '../services/start/onboarding';

/**
 * Starts the app for a shopper who comes back from the sign-in server: requests the access tokens, opens the pages, and
 * then applies the rest of the sign-in to them, such as its messages. Without a sign-in, only opens the pages.
 */
export async function openPagesAfterSignInOrTimeout(app: AppServices, openPages: () => Promise<void>): Promise<void> {
  // The sign-in may want to run actions on the page, but no page is open yet.
  const postponedActions: ActionItem[] = [];
  const signIn = finishReturnedSignIn({ ...app, runOnPage: (action) => postponedActions.push(action) });
  if (!signIn) return openPages();
  // The shopper has only left the app to sign in, so this start doesn't count as opening the app.
  app.lifecycle.hasJustOpened = false;
  // If the sign-in takes longer, the pages open before it is finished, and are loaded again after it.
  const isFinishedInTime = (await withTimeout(signIn.result, timeLimits.signIn)) !== undefined;
  if (!isFinishedInTime) assumeDeliveryAddressIsMissing(app);
  await openPages();
  const applySignIn = async () => {
    await applySignInToOpenPages(signIn, app, isFinishedInTime);
    for (const action of postponedActions) app.runOnPage(action);
  };
  app.lifecycle.sessionSettled = applySignIn().catch(app.report);
}

/** Applies the result as if the action that has opened the sign-in had just ended on the page on top. */
async function applySignInToOpenPages(
  signIn: ReturnedJourney,
  app: AppServices,
  arePagesLoadedAfterSignIn: boolean,
): Promise<void> {
  const result = await continueAfterJourney(signIn, app, arePagesLoadedAfterSignIn);
  const action = { action: 'action:open_oauth_journey', type: '', parameters: signIn.journey.parameters };
  const call = createActionCallFromItem(action, app.engine.states);
  // The pages have just been loaded, so they needn't reload.
  await applyResult({ result: { ...result, reload: false }, call, page: app.navigation.current?.id ?? '' }, app);
}
