import type { ActionResult, Outcome } from '../../engine/actions/response';
import { mayBeNetworkError } from '../../platform/connectivity';
import { openPageOrSite } from '../actions/openPage';
import type { AppServices } from '../appServices';
import { requestTokens } from './authorizationServer';
import { applyJourneyOutcome, type JourneyOutcome } from './journeyEnd';
import { createAdditionalParameters, createReturnUrl } from './journeyRequest';
import { type Journey, missingParameter, takeSignInJourneyAndMatchingResponse } from './storedJourney';

export interface JourneyWithPendingResult {
  readonly journey: Journey;
  readonly result: Promise<ActionResult>;
}

/**
 * Begins to exchange the authorization server's response for a session, if the shopper has just returned to this tab
 * from a journey such as signing in. Returns undefined if no response is stored.
 */
export function startExchangeAfterReturnFromSignIn(app: AppServices): JourneyWithPendingResult | undefined {
  const answered = takeSignInJourneyAndMatchingResponse(app.device);
  if (!answered) return undefined;
  const { journey, response } = answered;
  return { journey, result: endJourney(journey, response, app) };
}

/**
 * Finishes a sign-in: opens the page that the result names in `goTo`, and reloads all pages that were loaded before the
 * sign-in. Set `arePagesNew` if there are no such pages. Returns the rest of the result, such as messages, for the page
 * that has started the sign-in.
 */
export async function finishJourney(
  { journey, result }: JourneyWithPendingResult,
  app: AppServices,
  arePagesNew = false,
): Promise<ActionResult> {
  const { goTo, ...others } = await result;
  if (others.outcome !== 'done') return { ...others, goTo };
  // If the shopper has opened another page in the meantime, that page stays.
  const isStillOnPage = app.navigation.currentPage?.address === journey.address;
  const nextPage = isStillOnPage && goTo !== journey.address ? goTo : undefined;
  if (!arePagesNew) await reloadPages(nextPage, app);
  else if (nextPage) await openPageOrSite({ url: nextPage }, app);
  return { ...others, goTo: undefined, reload: false };
}

/** Reloads all open pages after a sign-in. If there is a next page, opens it above them. */
async function reloadPages(nextPage: string | undefined, app: AppServices): Promise<void> {
  const { navigation, runOnPage } = app;
  // `resetCoveredPages` also closes the other tabs. Otherwise the next page could appear as it was before the sign-in.
  navigation.resetCoveredPages();
  if (nextPage) {
    await openPageOrSite({ url: nextPage }, app);
    // The page that was on top is now covered by the new one, and must be reloaded like the other covered pages.
    navigation.resetCoveredPages();
  } else {
    const { path = '', parameters } = navigation.currentPage ?? {};
    runOnPage({ action: 'action:load_page', type: 'get', parameters: { ...parameters, path, skeleton: 'spinner' } });
  }
}

/** Exchanges the response of the authorization server for tokens, and ends the journey with the outcome. */
async function endJourney(journey: Journey, response: URLSearchParams, app: AppServices): Promise<ActionResult> {
  const { failure = 'refused', ...answer } = await exchangeResponse(journey, response, app).catch((error) => {
    app.report(new Error(`Error on  journey ${journey.name} ${removeQueries(String(error))}`));
    return { failure: mayBeNetworkError(error) ? ('unreached' as const) : ('unanswered' as const) };
  });
  const result = await applyJourneyOutcome(answer, journey, app);
  return result.outcome === 'done' ? result : { ...result, outcome: failure };
}

/**
 * Exchanges the authorization server's response for tokens. If the shopper must continue elsewhere, such as on the
 * sign-up page, returns the error that names this case. If the shopper declined, returns the error "cancel". Throws all
 * other errors.
 */
async function exchangeResponse(
  journey: Journey,
  response: URLSearchParams,
  app: AppServices,
): Promise<JourneyOutcome & { readonly failure?: Outcome }> {
  const error = response.get('error');
  if (error && response.get('error_description')?.startsWith('referral:')) return { error };
  if (error === 'access_denied') return { error: 'cancel' };
  if (error) throw new Error(`The authorization server refused the sign-in: ${error}.`);
  const code = response.get('code');
  if (!code) throw new Error(missingParameter('code'));
  const tokens = await requestTokens(
    await app.session.buildAuthorizationServerForJourney(journey.name),
    'authorization_code',
    {
      ...(await createAdditionalParameters(journey, app)),
      code,
      redirect_uri: createReturnUrl(app),
    },
  );
  if (!tokens) throw new Error('The authorization server refused the authorization code.');
  return { tokens };
}

/** Removes the queries from URLs in an error message, because they can contain the authorization code. */
function removeQueries(message: string): string {
  return message.replace(/\?\S*/g, '');
}
