import { type ActionResult, failedResult } from '../../engine/actions/response';
import type { Texts } from '../../network/dependencies';
import { readStoredLocale, sessionKey } from '../../platform/settings';
import { appText } from '../../platform/texts/appText';
import type { AppServices } from '../appServices';
import { loadSignInSettings } from './authorizationServer';
import { readClaims } from './claims';
import { startSession } from './startSession';
import { type Journey, pickParametersForLaterJourneys } from './storedJourney';
import type { TokenRecord } from './tokens';

/**
 * The result of a journey: tokens, or an error that may lead to another journey. Both are undefined if the shopper has
 * come back without a response.
 */
export interface JourneyOutcome {
  readonly tokens?: TokenRecord | undefined;
  readonly error?: string | undefined;
}

/**
 * Signs the shopper in. If the account belongs to another country, instead opens the page, alert or journey that the
 * journey's parameters specify for this case. After an error, opens the journey for this error.
 */
export async function applyJourneyOutcome(
  { tokens, error }: JourneyOutcome,
  journey: Journey,
  app: AppServices,
): Promise<ActionResult> {
  if (error === 'cancel') return failedResult;
  const country = tokens && readClaims(tokens.token).country;
  const isOtherCountry = country !== undefined && country !== readStoredLocale(app.device.store).country;
  if (isOtherCountry) await handleOtherCountry(error, journey.parameters, app);
  else if (error !== undefined) await openNextJourney(error, journey.parameters, app);
  else return startSessionAfterJourney(tokens, journey, app);
  return failedResult;
}

/** Handles an account that belongs to another country, in the way that the journey's parameters specify. */
async function handleOtherCountry(error: string | undefined, parameters: Texts, app: AppServices): Promise<void> {
  const { countryErrorFallbackPath: path, countryErrorFallbackAlert: alertPayload } = parameters;
  if (path) {
    app.runOnPage({ action: path, type: 'navigation', parameters: { skeleton: 'spinner' } });
  } else if (alertPayload) {
    app.runOnPage({ action: 'action:show_custom_alert', type: '', parameters: { alertPayload } });
  } else if (parameters['additional-prevent-zone']) {
    // This journey was already limited to accounts of this country, so repeating it would lead to the same result.
    app.messages.show({ type: 'banner', style: 'error', message: appText('refusedMessage') });
  } else {
    await openNextJourney(error, parameters, app, { preventZone: true });
  }
}

/**
 * Opens the journey that the settings define for this error, or repeats the current journey if they define none.
 * `preventZone` keeps shoppers from choosing an account of another country in that journey.
 */
async function openNextJourney(
  error: string | undefined,
  parameters: Texts,
  app: AppServices,
  { preventZone = false } = {},
): Promise<void> {
  const { journeys } = await loadSignInSettings(app);
  const nextParameters = {
    journey: (error && journeys[error]) || (parameters.journey ?? ''),
    skeleton: 'spinner',
    ...(preventZone && { 'additional-prevent-zone': '1' }),
    ...pickParametersForLaterJourneys(parameters),
  };
  app.runOnPage({ action: 'action:open_oauth_journey', type: '', parameters: nextParameters });
}

/**
 * Starts a session with the tokens of a journey, such as the sign-in. Without new tokens, the result says that the
 * sign-in has failed, but a shopper who was already signed in stays signed in.
 */
async function startSessionAfterJourney(
  tokens: TokenRecord | undefined,
  { parameters }: Journey,
  app: AppServices,
): Promise<ActionResult> {
  const { session, device, messages } = app;
  const { journeys } = await loadSignInSettings(app);
  const wasSignedIn = await session.isSignedIn();
  try {
    const result = await startSession(tokens, parameters.redirectPath, app);
    // During the onboarding, shoppers enter details that only renewed tokens contain.
    const hasEnteredDetails = parameters.journey === journeys.onboarding && wasSignedIn;
    const hasNewTokens = hasEnteredDetails
      ? (await session.renewTokens().catch(app.report)) === true
      : tokens !== undefined;
    // The value "true" makes the app renew the old tokens at the next opportunity.
    if (!hasNewTokens && wasSignedIn) device.store.write(sessionKey, 'true');
    return { ...result, outcome: hasNewTokens ? 'done' : 'refused' };
  } catch (error) {
    messages.show({ type: 'dialog', title: 'Error', message: String(error) });
    return failedResult;
  }
}
