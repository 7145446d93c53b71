import { parseJsonOrThrow } from '../records/values';
import type { KeyValueStore } from './keyValueStore';
import { randomId } from './randomId';

/**
 * Keys and readers of settings that several parts of the app use. Settings whose key begins with "persistent:" stay
 * after a sign-out.
 */

const installationKey = 'persistent:installation_id';

/** Returns the random ID of this installation. */
export function getOrCreateInstallationId(store: KeyValueStore): string {
  const stored = store.read(installationKey);
  if (stored) return stored;
  const id = randomId();
  store.write(installationKey, id);
  return id;
}

export interface StoredLocale {
  /** A language tag such as "es-CO". */
  readonly language: string | undefined;
  /** A country code such as "CO". */
  readonly country: string | undefined;
}

const localeKeys = { language: 'persistent:language', country: 'persistent:country' };

export function readStoredLocale(store: KeyValueStore): StoredLocale {
  return { language: store.read(localeKeys.language), country: store.read(localeKeys.country) };
}

export function storeLocale(store: KeyValueStore, { language, country }: StoredLocale): void {
  store.write(localeKeys.language, language);
  store.write(localeKeys.country, country);
}

export function isLanguageOrCountryKey(key: string | null): boolean {
  return key === localeKeys.language || key === localeKeys.country;
}

/** The key of a setting that exists while somebody is signed in. It is "true" if the tokens have to be renewed soon. */
export const sessionKey = 'pending_refresh_token';

/** The key of the setting that tells the backend which of the shopper's accounts is in use. */
export const accountKey = 'x-poc-id';

/** The key under which the shopper's ID at the sign-in server is stored. */
export const shopperKey = 'shopper';

/** The key of the setting with the id of the store or account that the shopper has chosen. */
const chosenStoreKey = 'poc_id';

/**
 * Returns the values that identify the current shopper, store and country. If they differ from an earlier result,
 * somebody else has signed in, or another store or country was chosen.
 */
export function readSessionShopperStoreAndCountry(store: KeyValueStore): readonly (string | undefined)[] {
  const session = store.read(sessionKey) === undefined ? undefined : 'signed in';
  return [
    session,
    store.read(shopperKey),
    store.read(accountKey),
    store.read(chosenStoreKey),
    readStoredLocale(store).country,
  ];
}

/**
 * The storage key of the parameters that are needed to sign in again. They are stored when a session expires, and
 * deleted once the shopper has read the message about the expired session.
 */
export const endedSessionKey = 'persistent:ended_session';

/**
 * The key under which the sign-in server's response is stored until the app has processed it. The response is in the
 * storage of all tabs, and not in that of one tab: a page that is restored from the back/forward cache doesn't see
 * later changes to the storage of its tab.
 */
export const journeyAnswerKey = 'journey_answer';

/** The colours and logo of the start screen. `index.html` reads them before any script has loaded. */
export const splashKey = 'splash';

/** This setting exists while consent choices wait to be sent. Like the choices themselves, it survives a sign-out. */
export const unsentConsentKey = 'persistent:unsent_choices';

/**
 * Whether the shopper wants push messages: "on", "refused", or "paused" between a sign-out and the next sign-in. The
 * setting survives a sign-out, like the browser's permission.
 */
export const pushKey = 'persistent:push_messages';

/** Whether a setting or an action's parameter is "true", in upper or lower case. */
export function isTrue(text: string | undefined): boolean {
  return text?.toLowerCase() === 'true';
}

/** Parses a JSON array. Returns an empty array for anything else. */
export function parseJsonArrayOrEmpty(text = ''): readonly unknown[] {
  try {
    const list = parseJsonOrThrow(text);
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

/** Whether a setting is protected from pages. They must not sign anybody in or out, or read tokens. */
export function isSettingProtectedFromPages(key: string): boolean {
  return protectedKeys.has(key.replace('persistent:', '').toLowerCase());
}

const tokens = ['token', 'token_type', 'refresh_token', 'token_journey', 'token_id'];
const protectedKeys: ReadonlySet<string> = new Set([
  ...tokens,
  ...tokens.map((key) => `old_${key}`),
  sessionKey,
  shopperKey,
  journeyAnswerKey,
  'x-token',
  'x-token-type',
  'x-device-token',
]);
