import { type ActionResult, failedResult } from '../../engine/actions/response';
import type { Texts } from '../../network/dependencies';
import { sessionKey, storedLocale } from '../../platform/settings';
import { appText } from '../../platform/texts/appText';
import type { AppServices } from '../appServices';
import { readSignInSettings } from './authorizationServer';
import { readClaims } from './claims';
import { startSession } from './startSession';
import { type Journey, parametersForAllJourneys } from './storedJourney';
import type { TokenRecord } from './tokens';

/** What the authorization server says in the end: tokens, the journey to go on with, or nothing. */
export interface JourneyAnswer {
  readonly tokens?: TokenRecord | undefined;
  readonly error?: string | undefined;
}

/** Signs in whoever comes with tokens for this country, and says where the app goes from here. */
export async function endJourney(
  { tokens, error }: JourneyAnswer,
  journey: Journey,
  app: AppServices,
): Promise<ActionResult> {
  const { parameters } = journey;
  const { countryErrorFallbackPath: path, countryErrorFallbackAlert: alertPayload } = parameters;
  if (error === 'cancel') return failedResult;

  const country = tokens && readClaims(tokens.token).country;
  const isElsewhere = country !== undefined && country !== storedLocale(app.device.store).country;
  if (isElsewhere && path) {
    app.runOnPage({ action: path, type: 'navigation', parameters: { skeleton: 'spinner' } });
  } else if (isElsewhere && alertPayload) {
    app.runOnPage({ action: 'action:show_custom_alert', type: '', parameters: { alertPayload } });
  } else if (isElsewhere && parameters['additional-prevent-zone']) {
    // The server knows already that this account is of no use here. Asked once more, it would say the same.
    app.messages.show({ type: 'banner', style: 'error', message: appText('refusedMessage') });
  } else if (isElsewhere || error !== undefined) {
    const again = await nextJourneyParameters(error, parameters, isElsewhere, app);
    app.runOnPage({ action: 'action:open_oauth_journey', type: '', parameters: again });
  } else {
    return signInWith(tokens, journey, app);
  }
  return failedResult;
}

/** The journey that an error names, or the same once more, which then doesn't offer accounts of other countries. */
async function nextJourneyParameters(
  error: string | undefined,
  parameters: Texts,
  preventZone: boolean,
  app: AppServices,
): Promise<Texts> {
  const { journeys } = await readSignInSettings(app);
  return {
    journey: (error && journeys[error]) || (parameters.journey ?? ''),
    skeleton: 'spinner',
    ...(preventZone && { 'additional-prevent-zone': '1' }),
    ...parametersForAllJourneys(parameters),
  };
}

async function signInWith(
  tokens: TokenRecord | undefined,
  { parameters }: Journey,
  app: AppServices,
): Promise<ActionResult> {
  const { session, device, messages } = app;
  const { journeys } = await readSignInSettings(app);
  const wasSignedIn = await session.isSignedIn();
  try {
    const result = await startSession(tokens, parameters.redirectPath, app);
    // What the shopper has told about themselves stands in newer tokens only.
    const isOnboarding = parameters.journey === journeys.onboarding && wasSignedIn;
    const isFresh = isOnboarding ? Boolean(await session.renewTokens().catch(app.report)) : tokens !== undefined;
    if (!isFresh && wasSignedIn) device.store.write(sessionKey, 'true');
    return { ...result, outcome: isFresh ? 'done' : 'refused' };
  } catch (error) {
    messages.show({ type: 'dialog', title: 'Error', message: String(error) });
    return failedResult;
  }
}
