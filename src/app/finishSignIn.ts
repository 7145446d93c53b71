import { createActionCallFromItem } from '../engine/actions/actionCall';
import type { ActionItem } from '../engine/actions/response';
import { timeLimits, withTimeout } from '../platform/timeLimits';
import { applyCallResult } from '../services/actions/applyCallResult';
import type { AppServices } from '../services/appServices';
import {
  finishJourney,
  type JourneyWithPendingResult,
  startExchangeAfterReturnFromSignIn,
} from '../services/session/journeyReturn';
import { skipDeliveryAddressChecksBriefly } from '../services/start/onboarding';

/**
 * Finishes the sign-in of a shopper who returns from the sign-in server, and then opens the pages, so that they load
 * for the signed-in shopper. If the sign-in takes too long, the pages open earlier, and `applySignInResult` loads them
 * again when the sign-in is finished.
 */
export async function finishSignIn(app: AppServices, openPages: () => Promise<void>): Promise<void> {
  const { appWithoutPage, runPostponedActions } = postponeActions(app);
  const signIn = startExchangeAfterReturnFromSignIn(appWithoutPage);
  if (!signIn) return openPages();
  // The shopper has only left the app to sign in, so this start doesn't count as opening the app.
  app.lifecycle.hasJustOpened = false;
  const isFinishedInTime = (await withTimeout(signIn.result, timeLimits.signIn)) !== undefined;
  // Normally, the app waits for the delivery address before it chooses the first page. The shopper has already waited
  // long enough, so choose the page without the address.
  if (!isFinishedInTime) skipDeliveryAddressChecksBriefly(app);
  await openPages();
  // Questions to the shopper, such as the one about consent, wait for `sessionSettled`. Otherwise they would be closed
  // when the pages load again.
  app.lifecycle.sessionSettled = applySignInResult(signIn, app, isFinishedInTime)
    .then(runPostponedActions)
    .catch(app.report);
}

/**
 * Returns services for a sign-in that ends before any page is open. They keep the actions that the sign-in wants to run
 * on a page. Call `runPostponedActions` when a page is open.
 */
function postponeActions(app: AppServices) {
  const actions: ActionItem[] = [];
  return {
    appWithoutPage: { ...app, runOnPage: (action: ActionItem) => void actions.push(action) },
    runPostponedActions: () => {
      for (const action of actions) app.runOnPage(action);
    },
  };
}

/** Handles the result of the sign-in as if the top page had started the sign-in and had just received this result. */
async function applySignInResult(
  signIn: JourneyWithPendingResult,
  app: AppServices,
  arePagesLoadedAfterSignIn: boolean,
): Promise<void> {
  const result = await finishJourney(signIn, app, arePagesLoadedAfterSignIn);
  const action = { action: 'action:open_oauth_journey', type: '', parameters: signIn.journey.parameters };
  const call = createActionCallFromItem(action, app.engine.states);
  // The pages have just been loaded, so they needn't reload.
  await applyCallResult(
    { result: { ...result, reload: false }, call, page: app.navigation.currentPage?.id ?? '' },
    app,
  );
}
