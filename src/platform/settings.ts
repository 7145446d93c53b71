import { parseJson } from '../records/values';
import type { KeyValueStore } from './keyValueStore';
import { randomId } from './randomId';

/** Settings that several parts of the app read. "persistent:" keeps them when the shopper signs out. */

const installationKey = 'persistent:installation_id';

/** Names this installation of the app, from its first start on. */
export function installationId(store: KeyValueStore): string {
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

export function storedLocale(store: KeyValueStore): StoredLocale {
  return { language: store.read(localeKeys.language), country: store.read(localeKeys.country) };
}

export function storeLocale(store: KeyValueStore, { language, country }: StoredLocale): void {
  store.write(localeKeys.language, language);
  store.write(localeKeys.country, country);
}

export function isLocaleKey(key: string | null): boolean {
  return key === localeKeys.language || key === localeKeys.country;
}

/** There while somebody is signed in; "true" when their tokens are to be renewed at the next chance. */
export const sessionKey = 'pending_refresh_token';

/** The setting that tells the backend which of the shopper's accounts it is. */
export const accountKey = 'x-poc-id';

/** The name by which the authorization server knows who is signed in. */
export const shopperKey = 'shopper';

/** Who is signed in, if anybody, with which account, and the shop that they are at. */
export function sessionIdentity(store: KeyValueStore): readonly (string | undefined)[] {
  const session = store.read(sessionKey) === undefined ? undefined : 'signed in';
  return [session, store.read(shopperKey), store.read(accountKey), store.read('poc_id'), storedLocale(store).country];
}

/**
 * There from the end of a session that the shopper has not ended until they have read of it: what their way to sign in is
 * asked for with.
 */
export const endedSessionKey = 'persistent:ended_session';

/**
 * In it lies what the authorization server has answered, until the journey ends with it. All tabs see it: a page that the
 * browser has kept meanwhile may know only what its own tab had when the shopper left.
 */
export const journeyAnswerKey = 'journey_answer';

/** How the shop's theme wants the start to look. `index.html` reads it before any other code has come. */
export const splashKey = 'splash';

/** There while choices about consent wait to be sent. They outlast a sign-out, and so does this. */
export const unsentConsentKey = 'persistent:unsent_choices';

/**
 * Whether the shopper wants messages on this phone: "on", "refused", or "paused" from a sign-out to the next sign-in. It
 * stays when they sign out: the permission belongs to the phone.
 */
export const pushKey = 'persistent:push_messages';

/** Settings are texts, as the parameters of actions are. Most that say yes or no do so in any letter case. */
export function isTrue(text: string | undefined): boolean {
  return text?.toLowerCase() === 'true';
}

/** The list that a text holds as JSON; an empty one when it holds anything else. */
export function parseList(text = ''): readonly unknown[] {
  try {
    const list = parseJson(text);
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

/** Pages can't sign anybody in or out, nor choose who a request speaks for, nor learn by what the backend knows them. */
export function isProtectedSetting(key: string): boolean {
  return secretKeys.has(key.replace('persistent:', '').toLowerCase());
}

const tokens = ['token', 'token_type', 'refresh_token', 'token_journey', 'token_id'];
const secretKeys: ReadonlySet<string> = new Set([
  ...tokens,
  ...tokens.map((key) => `old_${key}`),
  sessionKey,
  shopperKey,
  journeyAnswerKey,
  'x-token',
  'x-token-type',
  'x-device-token',
]);
