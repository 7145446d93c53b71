import type { ActionResult, Outcome } from '../../engine/actions/response';
import { isNetworkError } from '../../platform/connectivity';
import { openPageOrSite } from '../actions/openPage';
import type { AppServices } from '../appServices';
import { requestTokens } from './authorizationServer';
import { endJourney, type JourneyAnswer } from './journeyEnd';
import { additionalParameters, returnUrl } from './journeyRequest';
import { type Journey, missingParameter, takeAnsweredJourney } from './storedJourney';

interface ReturnedJourney {
  readonly journey: Journey;
  readonly result: Promise<ActionResult>;
}

/** Ends the journey whose answer waits in this tab; undefined when none does. */
export function takeReturnedJourney(app: AppServices): ReturnedJourney | undefined {
  const taken = takeAnsweredJourney(app.device);
  return taken && { journey: taken.journey, result: finishJourney(taken.journey, taken.answer, app) };
}

/**
 * Takes whoever has signed in to where the journey's end wants them. No page stays as a stranger had it, unless all have
 * opened since then. The rest of the result is for the page that has asked.
 */
export async function continueAfterJourney(
  { journey, result }: ReturnedJourney,
  app: AppServices,
  arePagesNew = false,
): Promise<ActionResult> {
  const { goTo, ...rest } = await result;
  if (rest.outcome !== 'done') return { ...rest, goTo };
  const { navigation, runOnPage } = app;
  const renew = () => arePagesNew || navigation.recreateCoveredPages();
  renew();
  const { path = '', address, parameters } = navigation.current ?? {};
  // Whoever has gone on meanwhile stays there.
  if (goTo && goTo !== address && address === journey.address) {
    await openPageOrSite({ url: goTo }, app);
    renew();
  } else if (!arePagesNew) {
    runOnPage({ action: 'action:load_page', type: 'get', parameters: { ...parameters, path, skeleton: 'spinner' } });
  }
  return { ...rest, goTo: undefined, reload: false };
}

async function finishJourney(journey: Journey, answer: URLSearchParams, app: AppServices): Promise<ActionResult> {
  let failure: Outcome = 'refused';
  const said = await exchangeAnswer(journey, answer, app).catch((error) => {
    failure = isNetworkError(error) ? 'unreached' : 'unanswered';
    app.report(new Error(`Error on  journey ${journey.name} ${removeQueries(String(error))}`));
  });
  const result = await endJourney(said ?? {}, journey, app);
  return result.outcome === 'done' ? result : { ...result, outcome: failure };
}

/** An error that refers to another journey leads there. Any other fails, but for a shopper who has declined. */
async function exchangeAnswer(journey: Journey, answer: URLSearchParams, app: AppServices): Promise<JourneyAnswer> {
  const error = answer.get('error');
  if (error && answer.get('error_description')?.startsWith('referral:')) return { error };
  if (error === 'access_denied') return { error: 'cancel' };
  if (error) throw new Error(`The authorization server refused the sign-in: ${error}.`);
  const code = answer.get('code');
  if (!code) throw new Error(missingParameter('code'));
  const tokens = await requestTokens(await app.session.serverForJourney(journey.name), 'authorization_code', {
    ...(await additionalParameters(journey, app)),
    code,
    redirect_uri: returnUrl(app),
  });
  if (!tokens) throw new Error('The authorization server refused the authorization code.');
  return { tokens };
}

/** Addresses in errors may hold the code. */
function removeQueries(message: string): string {
  return message.replace(/\?\S*/g, '');
}
