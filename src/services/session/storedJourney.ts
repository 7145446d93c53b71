import type { KeyValueStore } from '../../platform/keyValueStore';
import { journeyAnswerKey } from '../../platform/settings';
import { mapOf, required, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { parseJson } from '../../records/values';
import type { AppServices } from '../appServices';

/** What a journey needs when the shopper comes back from it. */
export const Journey = record('Journey', {
  /** Its name at the authorization server. */
  name: required(text()),
  /** What the way back is known by. */
  state: required(text()),
  /** What the page asked for. */
  parameters: mapOf(text)({}),
  /** The page's route, and its address. */
  path: text('/'),
  address: text('/'),
});
export type Journey = RecordOf<typeof Journey>;

/** What the page wanted for all of the way, whichever journeys it leads over. */
export function parametersForAllJourneys(parameters: Journey['parameters']): Journey['parameters'] {
  const lasting = /^(additional-.*|prompt_values|redirectPath|ui_locales|countryErrorFallbackPath)$/s;
  return Object.fromEntries(Object.entries(parameters).filter(([key]) => lasting.test(key)));
}

const journeyKey = 'journey';

interface Stores {
  readonly tabStore: KeyValueStore;
  readonly store: KeyValueStore;
}

/** Each tab has one journey at most, and only the latest can come back. */
export function storeJourney(journey: Journey, { tabStore, store }: Stores): void {
  store.remove(journeyAnswerKey);
  tabStore.write(journeyKey, JSON.stringify(Journey.write(journey)));
}

/**
 * The authorization server has led to this address: its answer waits where the shopper has left. Anybody can open such an
 * address, so only one with the state of the journey that began in this tab counts.
 */
export async function storeJourneyAnswer(
  { search, searchParams }: URL,
  { device, report }: AppServices,
): Promise<void> {
  const state = searchParams.get('state');
  if (state && readStoredJourney(device.tabStore)?.state === state) {
    device.store.write(journeyAnswerKey, search);
    await device.returnFromSite();
  } else {
    report(new Error(state ? wrongState : missingParameter('state')));
  }
}

/** The answer is there once. There is none when the shopper has turned back, who may still go on again. */
export function takeAnsweredJourney({
  tabStore,
  store,
}: Stores): { journey: Journey; answer: URLSearchParams } | undefined {
  const journey = readStoredJourney(tabStore);
  const answer = new URLSearchParams(store.read(journeyAnswerKey));
  if (!journey || answer.get('state') !== journey.state) return undefined;
  tabStore.remove(journeyKey);
  store.remove(journeyAnswerKey);
  return { journey, answer };
}

function readStoredJourney(tab: KeyValueStore): Journey | undefined {
  const kept = tab.read(journeyKey);
  return kept ? Journey.read(parseJson(kept)) : undefined;
}

const wrongState = '"state" parameter in response doesn\'t correspond to the expected value';
export const missingParameter = (parameter: string) => `Expected "${parameter}" parameter not found in response`;
