import type { KeyValueStore } from '../../platform/keyValueStore';
import { readLocaleIfStored } from '../../platform/settings';
import { isMap, type JsonMap } from '../../records/codecs';
import { parseJsonOrThrow } from '../../records/values';
import type { SettingsSections } from '../configuration/sections';

/** The shopper's answer to the question whether the app may track them. */
type TrackingAnswer = 'enabled' | 'disabled' | 'notSet';

interface Dependencies {
  readonly device: { readonly store: KeyValueStore };
  readonly sections: Pick<SettingsSections, 'readAfterDueRefresh' | 'readNowAndRefreshIfOutdated'>;
}

const trackingKey = 'persistent:track_permission';
/**
 * The key under which the shopper's answers for the categories of the consent service are stored. The stored value
 * looks like {"C0004": 1}.
 */
const categoriesKey = 'consent_categories';
/** The key of a setting that is "true" once the shopper has answered the consent banner. */
export const bannerKey = 'showedBanner';
/**
 * The key of a setting that is "true" after a sign-out, so that the consent banner doesn't appear right afterwards on
 * the entrance page. The next start of the app resets it.
 */
export const bannerPausedKey = 'runNextExecution';
/** The key of a setting that is "true" once the shopper was asked how the shop may contact them. */
export const preferencesKey = 'notification_permission';

/** Whether this is one of the storage keys for the shopper's answers about the use of their data. */
export function isOneOfConsentStorageKeys(key: string | null): boolean {
  return [trackingKey, categoriesKey, bannerKey, preferencesKey].some((name) => name === key);
}

export function readTrackingAnswer(store: KeyValueStore): TrackingAnswer {
  const stored = store.read(trackingKey);
  return stored === 'enabled' || stored === 'disabled' ? stored : 'notSet';
}

export function storeTrackingAnswer(store: KeyValueStore, answer: string): void {
  store.write(trackingKey, answer);
}

export function readConsentAnswers(store: KeyValueStore): Readonly<Record<string, unknown>> {
  try {
    const stored: unknown = parseJsonOrThrow(store.read(categoriesKey) ?? '{}');
    return isMap(stored) ? stored : {};
  } catch {
    return {};
  }
}

export function storeConsentAnswers(store: KeyValueStore, answers: Readonly<Record<string, 0 | 1>>): void {
  store.write(categoriesKey, JSON.stringify(answers));
}

/**
 * Whether the shopper still has to answer the consent banner for one of the categories in `categoryIds`. By default,
 * these are the categories in the shop's settings. Shoppers who don't allow tracking are never asked.
 */
export function isBannerDue({ device: { store }, sections }: Dependencies, categoryIds?: readonly string[]): boolean {
  const { categories } = sections.readNowAndRefreshIfOutdated('privacy_config');
  if (readTrackingAnswer(store) !== 'enabled') return false;
  if (store.read(bannerKey) !== 'true') return true;
  const idsInSettings = isMap(categories) ? Object.values(categories).map(String) : [];
  const answers = readConsentAnswers(store);
  return (categoryIds ?? idsInSettings).some((id) => answers[id] === undefined);
}

/**
 * Whether consent is required in the shopper's country. If the settings have no list of countries, it isn't required.
 * If the list is malformed, it is.
 */
export function isConsentRequired({ supported_countries: countries }: JsonMap, store: KeyValueStore): boolean {
  const country = readLocaleIfStored(store).country?.toLowerCase();
  return Array.isArray(countries) ? countries.includes(country) : countries !== undefined && countries !== null;
}

/**
 * Whether data may be used for a purpose, such as "targeting". The shopper must allow tracking and, in countries where
 * consent is required, have consented to this purpose. Without settings from the backend nothing is allowed.
 */
export async function isTrackingOnWithNeededConsent(purpose: string, dependencies: Dependencies): Promise<boolean> {
  await dependencies.sections.readAfterDueRefresh('privacy_config');
  return isPurposeAllowedNow(purpose, dependencies);
}

/** Like `isTrackingOnWithNeededConsent`, for callers that can't wait for the settings. */
export function isPurposeAllowedNow(purpose: string, { device: { store }, sections }: Dependencies): boolean {
  const section = sections.readNowAndRefreshIfOutdated('privacy_config');
  if (readTrackingAnswer(store) !== 'enabled' || Object.keys(section).length === 0) return false;
  if (!isConsentRequired(section, store)) return true;
  const category = isMap(section.categories) ? section.categories[purpose] : undefined;
  return readConsentAnswers(store)[String(category)] === 1;
}
