import { parseJsonOrThrow } from '../records/values';
import type { KeyValueStore } from './keyValueStore';
import { randomUuid } from './randomUuid';

/**
 * Keys and readers of settings that several parts of the app use. Settings whose key begins with "persistent:" stay
 * after a sign-out.
 */

const installationKey = 'persistent:installation_id';

/** Returns the random ID of this installation. */
export function getInstallationId(store: KeyValueStore): string {
  const stored = store.read(installationKey);
  if (stored) return stored;
  const id = randomUuid();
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

export function readLocaleIfStored(store: KeyValueStore): StoredLocale {
  return { language: store.read(localeKeys.language), country: store.read(localeKeys.country) };
}

export function storeLocale(store: KeyValueStore, { language, country }: StoredLocale): void {
  store.write(localeKeys.language, language);
  store.write(localeKeys.country, country);
}

export function isLocaleKey(key: string | null): boolean {
  return key === localeKeys.language || key === localeKeys.country;
}

/**
 * The key of a setting that only exists while somebody is signed in. The value of the setting is "true" if the tokens
 * must be renewed soon.
 */
export const sessionKey = 'pending_refresh_token';

/** The key of the setting that tells the backend which of the shopper's accounts is in use. */
export const accountKey = 'x-poc-id';

/** The storage key for the ID that the sign-in server has given the shopper. */
export const shopperKey = 'shopper';

/** The key under which the id of the chosen store or account is stored. */
const chosenStoreKey = 'poc_id';

/**
 * Returns the values that identify the session, the shopper, the store and the country. If a later call returns other
 * values, somebody has signed in or out, or another store or country was chosen.
 */
export function readValuesIdentifyingShopperAndStore(store: KeyValueStore): readonly (string | undefined)[] {
  const session = store.read(sessionKey) === undefined ? undefined : 'signed in';
  return [
    session,
    store.read(shopperKey),
    store.read(accountKey),
    store.read(chosenStoreKey),
    readLocaleIfStored(store).country,
  ];
}

/**
 * The storage key of the data about an expired session. The message about the expired session uses this data to offer a
 * new sign-in. The data is deleted once the shopper has read the message.
 */
export const endedSessionKey = 'persistent:ended_session';

/**
 * The `localStorage` key of the sign-in server's response, which stays there until the app has processed it.
 * `sessionStorage` wouldn't work: a page that is restored from the back/forward cache doesn't see later changes to it.
 */
export const signInResponseKey = 'journey_answer';

/** The key of the start screen's colours and logo. `index.html` reads them before any script has loaded. */
export const splashKey = 'splash';

/**
 * The key of a setting that exists while consent choices wait to be sent. Like the choices themselves, the setting
 * survives a sign-out.
 */
export const unsentConsentKey = 'persistent:unsent_choices';

/**
 * The key of the setting that tells whether the shopper wants push messages: "on", "refused", or "paused" between a
 * sign-out and the next sign-in. The setting survives a sign-out, like the browser's permission.
 */
export const pushKey = 'persistent:push_messages';

/** Whether a setting or an action's parameter is "true", in upper or lower case. */
export function isTrueIgnoringCase(text: string | undefined): boolean {
  return text?.toLowerCase() === 'true';
}

/** Parses a JSON array. Returns an empty array for anything else. */
export function parseJsonArray(text = ''): readonly unknown[] {
  try {
    const list = parseJsonOrThrow(text);
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

/**
 * Whether a setting is hidden from pages and can't be changed by them. Without this protection, a page could sign
 * somebody out or read tokens.
 */
export function isSettingProtectedFromPages(key: string): boolean {
  return protectedKeys.has(key.replace('persistent:', '').toLowerCase());
}

const tokens = ['token', 'token_type', 'refresh_token', 'token_journey', 'token_id'];
const protectedKeys: ReadonlySet<string> = new Set([
  ...tokens,
  ...tokens.map((key) => `old_${key}`),
  sessionKey,
  shopperKey,
  signInResponseKey,
  'x-token',
  'x-token-type',
  'x-device-token',
]);
