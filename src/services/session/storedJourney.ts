import type { KeyValueStore } from '../../platform/keyValueStore';
import { signInResponseKey } from '../../platform/settings';
import { mapOf, required, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { parseJsonOrThrow } from '../../records/values';
import type { AppServices } from '../appServices';

/**
 * A journey that has begun: a sign-in, a sign-up or similar pages of the authorization server. The journey is stored
 * until the shopper returns to the app.
 */
export const Journey = record('Journey', {
  /** The name of the journey at the authorization server. */
  name: required(text()),
  /**
   * A random text that the authorization server sends back. This text proves that a response belongs to this journey.
   */
  state: required(text()),
  /** The parameters of the action that has opened the journey. */
  parameters: mapOf(text)({}),
  /** The path of the page that has opened the journey. */
  path: text('/'),
  /** The path and the query of the page that has opened the journey. */
  address: text('/'),
});
export type Journey = RecordOf<typeof Journey>;

/** Returns the parameters of a journey that also apply to all later journeys. */
export function pickParametersForLaterJourneys(parameters: Journey['parameters']): Journey['parameters'] {
  const lasting = /^(additional-.*|prompt_values|redirectPath|ui_locales|countryErrorFallbackPath)$/s;
  return Object.fromEntries(Object.entries(parameters).filter(([key]) => lasting.test(key)));
}

const journeyKey = 'journey';

interface Stores {
  readonly tabStore: KeyValueStore;
  readonly store: KeyValueStore;
}

/** Stores a journey, which replaces the one before it. Each tab has one at most. */
export function storeJourney(journey: Journey, { tabStore, store }: Stores): void {
  store.remove(signInResponseKey);
  tabStore.write(journeyKey, JSON.stringify(Journey.write(journey)));
}

/**
 * Stores the response of the authorization server, which has redirected to this URL. Anybody can open such a URL, so it
 * must contain the `state` of the journey that has begun in this tab.
 */
export async function storeJourneyResponse(
  { search, searchParams }: URL,
  { device, report }: AppServices,
): Promise<void> {
  const state = searchParams.get('state');
  if (state && readStoredJourney(device.tabStore)?.state === state) {
    device.store.write(signInResponseKey, search);
    // Otherwise the browser's back button would lead from the app to the sign-in pages.
    await device.goBackToApp();
  } else {
    report(new Error(state ? wrongState : missingParameter('state')));
  }
}

/**
 * Returns the stored journey with the server's response, and deletes both. If the shopper has come back without a
 * response, returns undefined and keeps the journey, because the shopper may press the browser's forward button and
 * still sign in.
 */
export function takeSignInJourneyAndMatchingResponse({
  tabStore,
  store,
}: Stores): { journey: Journey; response: URLSearchParams } | undefined {
  const journey = readStoredJourney(tabStore);
  const response = new URLSearchParams(store.read(signInResponseKey));
  if (!journey || response.get('state') !== journey.state) return undefined;
  tabStore.remove(journeyKey);
  store.remove(signInResponseKey);
  return { journey, response };
}

function readStoredJourney(tabStore: KeyValueStore): Journey | undefined {
  const stored = tabStore.read(journeyKey);
  return stored ? Journey.read(parseJsonOrThrow(stored)) : undefined;
}

const wrongState = '"state" parameter in response doesn\'t correspond to the expected value';
export const missingParameter = (parameter: string) => `Expected "${parameter}" parameter not found in response`;
