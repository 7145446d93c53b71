import { type ActionResult, emptyResult, failedResult, unansweredResult } from '../../engine/actions/response';
import { omitSecrets } from '../../network/parameters';
import { storedLocale } from '../../platform/settings';
import type { ActionRequest } from '../actions/actionHandler';
import { fetchOrReload, reloadCurrentPage } from '../actions/loadPage';
import type { AppServices } from '../appServices';
import { rememberSignInParameters } from './endedSession';
import { endJourney } from './journeyEnd';
import { createJourneyUrl, randomState } from './journeyRequest';
import { continueAfterJourney, finishReturnedJourney } from './journeyReturn';
import { Journey, storeJourney } from './storedJourney';

/**
 * Opens the pages of the authorization server, on which shoppers sign in, sign up or change their account. Afterwards
 * the shopper returns to the current page. If the browser has kept the app in memory, the journey ends in this
 * function. Otherwise the app starts again, and `finishSignInAfterReload` ends the journey.
 */
export async function openSignInJourney(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const { device, lifecycle } = app;
  const parameters = omitSecrets(request);
  const { journey: name = '' } = parameters;
  // The shopper had gone back from the sign-in pages, but then returned to them and signed in.
  const returnedJourney = finishReturnedJourney(app);
  if (returnedJourney) return continueAfterJourney(returnedJourney, app);
  if (name === '') {
    const result = await fetchOrReload(request, app);
    return result.outcome === 'done' ? { ...result, outcome: 'refused' } : result;
  }
  const isUrl = /^[a-z][a-z\d+.-]*:/i.test(name);
  if (isUrl) {
    device.openExternally(name);
    return failedResult;
  }
  if (!device.isOnline()) return unansweredResult;
  // The shopper has tapped twice.
  if (lifecycle.isSigningIn) return emptyResult;
  lifecycle.isSigningIn = true;
  try {
    return await visitJourney(name, parameters, app, request.page);
  } finally {
    lifecycle.isSigningIn = false;
  }
}

async function visitJourney(
  name: string,
  parameters: Journey['parameters'],
  app: AppServices,
  page = app.navigation.current?.id,
): Promise<ActionResult> {
  const { device, navigation, lifecycle } = app;
  const { country = '' } = storedLocale(device.store);
  const fullName = name.endsWith('_') ? name + country : name;
  const journey = Journey.read({ ...navigation.current, name: fullName, parameters, state: randomState() });
  const url = await createJourneyUrl(journey, app).catch(app.report);
  if (!url) return unansweredResult;
  await rememberSignInParameters(parameters, app);
  // The dialog that has opened the journey may have just closed, and must be removed from the browser's history first.
  await navigation.historyUpdate;
  // The shopper has gone back in the meantime, and no longer wants to sign in.
  if (navigation.current?.id !== page) return emptyResult;

  storeJourney(journey, device);
  const hasLoaded = await device.visitSite(url);
  // The end of this journey can open the next one.
  lifecycle.isSigningIn = false;
  const returnedJourney = finishReturnedJourney(app);
  return returnedJourney ? continueAfterJourney(returnedJourney, app) : endWithoutResponse(journey, hasLoaded, app);
}

/**
 * Ends a journey from which the shopper has come back without a response. They may have changed their account there.
 */
async function endWithoutResponse(journey: Journey, hasLoaded: boolean, app: AppServices): Promise<ActionResult> {
  const result = await endJourney({}, journey, app);
  // All pages are reloaded. The current page stays visible meanwhile.
  app.navigation.markPagesOutdated({ keepTop: true });
  reloadCurrentPage(app);
  const outcome = hasLoaded || result.outcome === 'done' ? result.outcome : 'unreached';
  return { ...result, reload: false, outcome };
}
