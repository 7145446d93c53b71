import { type ActionResult, failedResult } from '../../engine/actions/response';
import type { Texts } from '../../network/dependencies';
import { readLocaleIfStored, sessionKey } from '../../platform/settings';
import { appText } from '../../platform/texts/appText';
import type { AppServices } from '../appServices';
import { loadSignInSettings } from './authorizationServer';
import { readClaims } from './claims';
import { startSession } from './startSession';
import { type Journey, pickParametersForLaterJourneys } from './storedJourney';
import type { TokenRecord } from './tokens';

/**
 * The result of a visit to the sign-in pages: tokens, or an error, after which the app may open other sign-in pages.
 * Both are undefined if the shopper came back without finishing the sign-in.
 */
export interface JourneyOutcome {
  readonly tokens?: TokenRecord | undefined;
  readonly error?: string | undefined;
}

/**
 * Signs the shopper in. If the account belongs to another country, `journey.parameters` decide what opens instead: a
 * page, an alert or another journey. After an error, opens the journey that the settings name for this error.
 */
export async function applyJourneyOutcome(
  { tokens, error }: JourneyOutcome,
  journey: Journey,
  app: AppServices,
): Promise<ActionResult> {
  if (error === 'cancel') return failedResult;
  const country = tokens && readClaims(tokens.token).country;
  const isOtherCountry = country !== undefined && country !== readLocaleIfStored(app.device.store).country;
  if (isOtherCountry) {
    await handleOtherCountry(error, journey.parameters, app);
    return failedResult;
  }
  if (error !== undefined) {
    await openNextJourney(error, journey.parameters, app);
    return failedResult;
  }
  return startSessionAfterJourney(tokens, journey, app);
}

/**
 * Called when a shopper signs in with an account of another country. Opens a page, an alert or another journey,
 * depending on the parameters of the current journey.
 */
async function handleOtherCountry(error: string | undefined, parameters: Texts, app: AppServices): Promise<void> {
  const { countryErrorFallbackPath: path, countryErrorFallbackAlert: alertPayload } = parameters;
  if (path) {
    app.runOnPage({ action: path, type: 'navigation', parameters: { skeleton: 'spinner' } });
  } else if (alertPayload) {
    app.runOnPage({ action: 'action:show_custom_alert', type: '', parameters: { alertPayload } });
  } else if (parameters['additional-prevent-zone']) {
    // This journey already accepted only accounts of the shop's country, so a second attempt would be refused, too.
    app.messages.showOrPostpone({ type: 'banner', style: 'error', message: appText('refusedMessage') });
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
 * Starts a session with the tokens that a journey, such as signing in, has returned. Without new tokens, returns a
 * failure, but doesn't sign out a shopper who was already signed in.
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
    messages.showOrPostpone({ type: 'dialog', title: 'Error', message: String(error) });
    return failedResult;
  }
}
