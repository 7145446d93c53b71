import type { KeyValueStore } from '../../platform/keyValueStore';
import { storedLocale } from '../../platform/settings';
import { isMap, type JsonMap } from '../../records/codecs';
import { parseJson } from '../../records/values';
import type { Sections } from '../configuration/sections';

/** What the shopper has said about the use of data, as it is now. */
type TrackingAnswer = 'enabled' | 'disabled' | 'notSet';

interface Parts {
  readonly device: { readonly store: KeyValueStore };
  readonly sections: Pick<Sections, 'readFresh' | 'readNow'>;
}

const trackingKey = 'persistent:track_permission';
/** The consent service's categories that the shopper has decided about: {"C0004": 1}. */
const categoriesKey = 'consent_categories';
/** "true" once the shopper has been asked about them. */
export const bannerKey = 'showedBanner';
/** "true" once they have been asked how the shop may reach them. */
export const preferencesKey = 'notification_permission';

/** Whether one of the shopper's answers stands under this key. */
export function isConsentKey(key: string | null): boolean {
  return [trackingKey, categoriesKey, bannerKey, preferencesKey].some((name) => name === key);
}

export function readTrackingAnswer(store: KeyValueStore): TrackingAnswer {
  const stored = store.read(trackingKey);
  return stored === 'enabled' || stored === 'disabled' ? stored : 'notSet';
}

export function storeTrackingAnswer(store: KeyValueStore, answer: string): void {
  store.write(trackingKey, answer);
}

export function readCategoryAnswers(store: KeyValueStore): Readonly<Record<string, unknown>> {
  try {
    const stored: unknown = parseJson(store.read(categoriesKey) ?? '{}');
    return isMap(stored) ? stored : {};
  } catch {
    return {};
  }
}

export function storeCategoryAnswers(store: KeyValueStore, answers: Readonly<Record<string, 0 | 1>>): void {
  store.write(categoriesKey, JSON.stringify(answers));
}

/**
 * Whether there is a use of data that the shopper has not been asked about, among those of the shop or among these. Whoever
 * forbids all others is asked nothing.
 */
export function isBannerDue({ device: { store }, sections }: Parts, uses?: readonly string[]): boolean {
  const { categories } = sections.readNow('privacy_config');
  const asked = uses ?? (isMap(categories) ? Object.values(categories).map(String) : []);
  const answers = readCategoryAnswers(store);
  const isNew = store.read(bannerKey) !== 'true' || asked.some((id) => answers[id] === undefined);
  return readTrackingAnswer(store) === 'enabled' && isNew;
}

/** Whether consent is asked for in the shopper's country. It is, too, where the setting can't be read. */
export function isConsentRequired({ supported_countries: countries }: JsonMap, store: KeyValueStore): boolean {
  const country = storedLocale(store).country?.toLowerCase();
  return Array.isArray(countries) ? countries.includes(country) : countries !== undefined && countries !== null;
}

/**
 * Whether data may be used for a purpose, such as "targeting". It takes both the permission to track and, where consent
 * is asked for, the consent to this purpose. As long as nobody knows whether it is, the answer is no.
 */
export async function isPurposeAllowed(purpose: string, parts: Parts): Promise<boolean> {
  await parts.sections.readFresh('privacy_config');
  return isPurposeAllowedNow(purpose, parts);
}

/** For those who can't wait. */
export function isPurposeAllowedNow(purpose: string, { device: { store }, sections }: Parts): boolean {
  const section = sections.readNow('privacy_config');
  if (readTrackingAnswer(store) !== 'enabled' || Object.keys(section).length === 0) return false;
  if (!isConsentRequired(section, store)) return true;
  const category = isMap(section.categories) ? section.categories[purpose] : undefined;
  return readCategoryAnswers(store)[String(category)] === 1;
}
