import { type ActionResult, emptyResult, failedResult, unansweredResult } from '../../engine/actions/response';
import { omitSecrets } from '../../network/parameters';
import { readLocaleIfStored } from '../../platform/settings';
import type { ActionRequest } from '../actions/actionHandler';
import { callUrlOrReloadPage, reloadCurrentPage } from '../actions/loadPage';
import type { AppServices } from '../appServices';
import { storeParametersForLaterSignIn } from './endedSession';
import { applyJourneyOutcome } from './journeyEnd';
import { createRandomOAuthState, createSignInUrl } from './journeyRequest';
import { finishJourney, startExchangeAfterReturnFromSignIn } from './journeyReturn';
import { Journey, storeJourney } from './storedJourney';

/**
 * Opens a journey: pages of the authorization server on which shoppers sign in, sign up or change their account. At the
 * end of the journey, the shopper returns to the current page, and this function handles the response of the server. If
 * the browser has closed the app in the meantime, `finishSignIn` handles the response at the next start.
 */
export async function finishEarlierSignInOrOpenJourney(
  request: ActionRequest,
  app: AppServices,
): Promise<ActionResult> {
  // The shopper may have left the sign-in pages, gone back to them later and signed in there. In this case, complete
  // that sign-in instead of starting a new one.
  const returnedJourney = startExchangeAfterReturnFromSignIn(app);
  return returnedJourney ? finishJourney(returnedJourney, app) : openNewJourney(request, app);
}

/**
 * Opens the journey or the external URL in the parameter `journey`. If the parameter is empty, reloads the page.
 *
 * Only a sign-in counts as a success of this action. After a reload or an external URL, the result is a failure.
 * Otherwise the app would open the page that is meant for shoppers who have signed in (`openPageSuccess`).
 */
async function openNewJourney(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const parameters = omitSecrets(request);
  const { journey: nameOrUrl = '' } = parameters;
  if (nameOrUrl === '') return countSuccessAsFailure(await callUrlOrReloadPage(request, app));
  const isUrl = /^[a-z][a-z\d+.-]*:/i.test(nameOrUrl);
  if (!isUrl) return visitJourney(nameOrUrl, parameters, app, request.page);
  app.device.openExternally(nameOrUrl);
  return failedResult;
}

function countSuccessAsFailure(result: ActionResult): ActionResult {
  return result.outcome === 'done' ? { ...result, outcome: 'refused' } : result;
}

/** Opens a journey, unless another journey is already being opened. */
async function visitJourney(
  name: string,
  parameters: Journey['parameters'],
  app: AppServices,
  page: string | undefined,
): Promise<ActionResult> {
  const { device, lifecycle } = app;
  if (!device.isOnline()) return unansweredResult;
  // The shopper has tapped twice.
  if (lifecycle.isSigningIn) return emptyResult;
  lifecycle.isSigningIn = true;
  try {
    return await completeJourney(name, parameters, app, page);
  } finally {
    lifecycle.isSigningIn = false;
  }
}

/**
 * Sends the shopper to the external pages of a journey, such as signing in. Resolves when the shopper is back in the
 * app and the journey has ended.
 */
async function completeJourney(
  name: string,
  parameters: Journey['parameters'],
  app: AppServices,
  page = app.navigation.currentPage?.id,
): Promise<ActionResult> {
  const { device, navigation, lifecycle } = app;
  const journey = createJourney(name, parameters, app);
  const url = await createSignInUrl(journey, app).catch(app.report);
  if (!url) return unansweredResult;
  await storeParametersForLaterSignIn(parameters, app);
  // The dialog that has opened the journey may have just closed, and must be removed from the browser's history first.
  await navigation.historyUpdate;
  // The shopper has gone back in the meantime, and no longer wants to sign in.
  if (navigation.currentPage?.id !== page) return emptyResult;

  storeJourney(journey, device);
  const hasLoaded = await device.visitSite(url);
  // Reset `isSigningIn` before this journey ends. Its end can start another journey, which would be ignored while
  // `isSigningIn` is true.
  lifecycle.isSigningIn = false;
  const returnedJourney = startExchangeAfterReturnFromSignIn(app);
  return returnedJourney ? finishJourney(returnedJourney, app) : endUnansweredJourney(journey, hasLoaded, app);
}

/** Creates a journey that returns to the current page. A name such as "signin_" is completed with the country. */
function createJourney(name: string, parameters: Journey['parameters'], { device, navigation }: AppServices): Journey {
  const { country = '' } = readLocaleIfStored(device.store);
  const fullName = name.endsWith('_') ? name + country : name;
  return Journey.read({ ...navigation.currentPage, name: fullName, parameters, state: createRandomOAuthState() });
}

/**
 * Ends a journey if the shopper comes back from the authorization server's pages without a response from the server.
 * The shopper may have changed their account on these pages, so all pages of the app are reloaded.
 */
async function endUnansweredJourney(journey: Journey, hasLoaded: boolean, app: AppServices): Promise<ActionResult> {
  const result = await applyJourneyOutcome({}, journey, app);
  // The current page stays visible while it is loaded again.
  app.navigation.markPagesOutdated({ keepTop: true });
  reloadCurrentPage(app);
  const outcome = hasLoaded || result.outcome === 'done' ? result.outcome : 'unreached';
  return { ...result, reload: false, outcome };
}
