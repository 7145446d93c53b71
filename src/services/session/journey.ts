import { type ActionResult, emptyResult, failedResult, unansweredResult } from '../../engine/actions/response';
import { omitSecrets } from '../../network/parameters';
import { storedLocale } from '../../platform/settings';
import type { ActionRequest } from '../actions/handler';
import { fetchOrReload, reloadTop } from '../actions/loading';
import type { AppParts } from '../parts';
import { keepWay } from './endedSession';
import { endJourney } from './journeyEnd';
import { journeyAddress, randomState } from './journeyRequest';
import { goOn, takeUpJourney } from './journeyReturn';
import { Journey, keepJourney } from './keptJourney';

/**
 * Leads to the authorization server's pages, on which people sign in, sign up or change their account. The way back ends
 * on the page from which they have left. Where the browser has kept it, the journey ends here; otherwise the app starts
 * anew, and `returnFromJourney` ends it.
 */
export async function openJourney(request: ActionRequest, app: AppParts): Promise<ActionResult> {
  const { device, life } = app;
  const parameters = omitSecrets(request);
  const { journey: asked = '' } = parameters;
  // Whoever had turned back, and then gone on all the same, has signed in already.
  const returned = takeUpJourney(app);
  if (returned) return goOn(returned, app);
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
  if (life.isSigningIn) return emptyResult;
  life.isSigningIn = true;
  try {
    return await travel(asked, parameters, app, request.page);
  } finally {
    life.isSigningIn = false;
  }
}

async function travel(
  asked: string,
  parameters: Journey['parameters'],
  app: AppParts,
  page = app.navigation.current?.id,
): Promise<ActionResult> {
  const { device, navigation, life } = app;
  const { country = '' } = storedLocale(device.store);
  const name = asked.endsWith('_') ? asked + country : asked;
  const journey = Journey.read({ ...navigation.current, name, parameters, state: randomState() });
  const address = await journeyAddress(journey, app).catch(app.report);
  if (!address) return unansweredResult;
  await keepWay(parameters, app);
  // The dialog that has asked may just have closed.
  await navigation.arrival;
  // Whoever has turned back meanwhile no longer wants to sign in.
  if (navigation.current?.id !== page) return emptyResult;
  keepJourney(journey, device);
  const hasCome = await device.visitSite(address);
  // What follows may lead to the next journey.
  life.isSigningIn = false;
  const back = takeUpJourney(app);
  if (back) return goOn(back, app);

  const end = await endJourney({}, journey, app);
  // Something may have changed on the way. The page stays while it is asked for again.
  navigation.invalidate({ keepTop: true });
  reloadTop(app);
  const outcome = hasCome || end.outcome === 'done' ? end.outcome : 'unreached';
  return { ...end, reload: false, outcome };
}
