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
 * for the signed-in shopper. If the sign-in takes too long, the pages open earlier, and load again when the sign-in is
 * finished.
 */
export async function finishSignIn(app: AppServices, openPages: () => Promise<void>): Promise<void> {
  // The sign-in may want to run actions on the page, but no page is open yet.
  const postponedActions: ActionItem[] = [];
  const signIn = startExchangeAfterReturnFromSignIn({
    ...app,
    runOnPage: (action) => postponedActions.push(action),
  });
  if (!signIn) return openPages();
  // The shopper has only left the app to sign in, so this start doesn't count as opening the app.
  app.lifecycle.hasJustOpened = false;
  const isFinishedInTime = (await withTimeout(signIn.result, timeLimits.signIn)) !== undefined;
  // Normally, the app waits for the delivery address before it chooses the first page. The shopper has already waited
  // long enough, so choose the page without the address.
  if (!isFinishedInTime) skipDeliveryAddressChecksBriefly(app);
  await openPages();
  const runPostponedActions = () => {
    for (const action of postponedActions) app.runOnPage(action);
  };
  app.lifecycle.sessionSettled = applySignInResult(signIn, app, isFinishedInTime)
    .then(runPostponedActions)
    .catch(app.report);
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
