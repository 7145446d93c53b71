import { type ActionResult, emptyResult, failedResult, unansweredResult } from '../../engine/actions/response';
import { omitSecrets } from '../../network/parameters';
import { storedLocale } from '../../platform/settings';
import type { ActionRequest } from '../actions/actionHandler';
import { fetchOrReload, reloadCurrentPage } from '../actions/loadPage';
import type { AppServices } from '../appServices';
import { rememberSignInParameters } from './endedSession';
import { endJourney } from './journeyEnd';
import { journeyUrl, randomState } from './journeyRequest';
import { continueAfterJourney, takeReturnedJourney } from './journeyReturn';
import { Journey, storeJourney } from './storedJourney';

/**
 * Leads to the authorization server's pages, on which people sign in, sign up or change their account. The way back ends
 * on the page from which they have left. Where the browser has kept it, the journey ends here; otherwise the app starts
 * anew, and `returnFromJourney` ends it.
 */
export async function openSignInJourney(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const { device, lifecycle } = app;
  const parameters = omitSecrets(request);
  const { journey: asked = '' } = parameters;
  // Whoever had turned back, and then gone on all the same, has signed in already.
  const returned = takeReturnedJourney(app);
  if (returned) return continueAfterJourney(returned, app);
  if (asked === '') {
    const result = await fetchOrReload(request, app);
    return result.outcome === 'done' ? { ...result, outcome: 'refused' } : result;
  }
  if (/^[a-z][a-z\d+.-]*:/i.test(asked)) {
    device.openExternally(asked);
    return failedResult;
  }
  if (!device.isOnline()) return unansweredResult;
  // An impatient second tap.
  if (lifecycle.isSigningIn) return emptyResult;
  lifecycle.isSigningIn = true;
  try {
    return await visitJourney(asked, parameters, app, request.page);
  } finally {
    lifecycle.isSigningIn = false;
  }
}

async function visitJourney(
  asked: string,
  parameters: Journey['parameters'],
  app: AppServices,
  page = app.navigation.current?.id,
): Promise<ActionResult> {
  const { device, navigation, lifecycle } = app;
  const { country = '' } = storedLocale(device.store);
  const name = asked.endsWith('_') ? asked + country : asked;
  const journey = Journey.read({ ...navigation.current, name, parameters, state: randomState() });
  const address = await journeyUrl(journey, app).catch(app.report);
  if (!address) return unansweredResult;
  await rememberSignInParameters(parameters, app);
  // The dialog that has asked may just have closed.
  await navigation.historyUpdate;
  // Whoever has turned back meanwhile no longer wants to sign in.
  if (navigation.current?.id !== page) return emptyResult;
  storeJourney(journey, device);
  const hasCome = await device.visitSite(address);
  // What follows may lead to the next journey.
  lifecycle.isSigningIn = false;
  const back = takeReturnedJourney(app);
  if (back) return continueAfterJourney(back, app);

  const end = await endJourney({}, journey, app);
  // Something may have changed on the way. The page stays while it is asked for again.
  navigation.invalidate({ keepTop: true });
  reloadCurrentPage(app);
  const outcome = hasCome || end.outcome === 'done' ? end.outcome : 'unreached';
  return { ...end, reload: false, outcome };
}
