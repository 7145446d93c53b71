import { readBuildSettings } from '../../platform/buildSettings';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { readLocaleIfStored } from '../../platform/settings';
import { timeLimits } from '../../platform/timeLimits';
import { isMap, type JsonMap, listOf, map, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { parseJsonOrThrow } from '../../records/values';
import { readSettingForOsAndApp } from '../configuration/sections';
import { type ContactChoice, isForSameOption } from './choices';
import { createConsentReceipt, createTokenForConsentReceipt } from './receipt';

/** The hosts and keys of the consent service, from the section "privacy_config". */
const ConsentSettings = record('ConsentConfig', {
  storage_location: text(''),
  write_preferences_domain: text(''),
  read_preferences_domain: text(''),
  client_id: text(''),
  client_secret: text(''),
  private_key: text(''),
  notification_collection_endpoint_id: text(''),
  preference_center_id: text(''),
});

export interface ConsentServiceConfig extends RecordOf<typeof ConsentSettings> {
  readonly apiKey: string;
  readonly country: string;
}

export function readConsentServiceConfigAndCountry(section: JsonMap, store: KeyValueStore): ConsentServiceConfig {
  const apiKey = readSettingForOsAndApp(section, 'api_key');
  return {
    ...ConsentSettings.read(section),
    apiKey: typeof apiKey === 'string' ? apiKey : '',
    country: readLocaleIfStored(store).country ?? '',
  };
}

/**
 * Fetches the consent banner, its texts, and the purposes for which data may be used, in the given language. Rejects if
 * the consent service doesn't respond.
 */
export async function fetchTextsAndPurposes(language: string, config: ConsentServiceConfig): Promise<JsonMap> {
  const response = await fetchJson(`${readBuildSettings().consentServiceUrl}/bannersdk/v2/applicationdata`, {
    headers: {
      sdkVersion: '6.38.0',
      lang: language,
      location: config.storage_location,
      application: config.apiKey,
      'OT-Country-Code': config.country,
      fetchType: 'APP_DATA_ONLY',
    },
  });
  if (!isMap(response.culture))
    throw new Error('The response of the consent service has no "culture", so there are no texts for the banner.');
  return response.culture;
}

/** Fetches an access token for the consent service. */
async function fetchAccessToken({
  read_preferences_domain,
  client_id,
  client_secret,
}: ConsentServiceConfig): Promise<string> {
  const body = new URLSearchParams({ client_id, client_secret, grant_type: 'client_credentials' });
  const response = await fetchJson(serviceUrl(read_preferences_domain, '/api/access/v1/oauth/token'), {
    method: 'POST',
    body,
  });
  return requiredText(response, 'access_token');
}

/**
 * Fetches a shopper's choices from the consent service, for all options in `allOptions` and those that only the
 * service knows. In the result, `enabled` is 1 if the shopper has consented, 0 if they have refused, and -1 if the
 * service knows no decision.
 */
export async function fetchContactChoicesAndAddMissing(
  identifier: string,
  allOptions: readonly ContactChoice[],
  config: ConsentServiceConfig,
): Promise<readonly ContactChoice[]> {
  const path = `/api/consentmanager/v1/preferencecenters/${config.preference_center_id}/datasubjects/preferences`;
  const headers = { authorization: `Bearer ${await fetchAccessToken(config)}`, identifier };
  return readContactChoices(await fetchJson(serviceUrl(config.read_preferences_domain, path), { headers }), allOptions);
}

/** Sends a shopper's choices to the service. */
export async function sendConsentReceipt(
  identifier: string,
  choices: readonly ContactChoice[],
  config: ConsentServiceConfig,
): Promise<void> {
  const point = `/api/consentmanager/v1/collectionpoints/${config.notification_collection_endpoint_id}/token?state=ACTIVE`;
  const headers = { authorization: `Bearer ${await fetchAccessToken(config)}` };
  const collectionToken = requiredText(
    await fetchJson(serviceUrl(config.read_preferences_domain, point), { headers }),
    'token',
  );
  await fetchJson(serviceUrl(config.write_preferences_domain, '/request/v1/consentreceipts'), {
    method: 'POST',
    headers: { authorization: `Bearer ${await createTokenForConsentReceipt(identifier, config.private_key)}` },
    body: JSON.stringify(createConsentReceipt(identifier, collectionToken, choices, config)),
  });
}

/**
 * Reads the consents from a response of the consent service. All other choices in `allOptions` become refused or
 * undecided, depending on the response.
 */
export function readContactChoices(response: JsonMap, allOptions: readonly ContactChoice[]): readonly ContactChoice[] {
  // An empty response says nothing about any choice.
  if (Object.keys(response).length === 0) return [];
  const purposes = listOfMaps(response.Purposes);
  const consents = purposes.flatMap(consentsIn);
  const otherChoices = allOptions.filter((choice) => !consents.some((consent) => isForSameOption(consent, choice)));
  const isRefused = (choice: ContactChoice) => purposes.some((purpose) => isRefusedWithoutConsent(purpose, choice));
  return [...consents, ...otherChoices.map((choice) => ({ ...choice, enabled: isRefused(choice) ? 0 : -1 }))];
}

/**
 * Returns the options within a purpose, such as contact by email, that the shopper has agreed to. The consent service
 * only lists these options, and leaves out those that the shopper has refused.
 */
function consentsIn(purpose: JsonMap): readonly ContactChoice[] {
  if (purpose.TransactionStatus !== 'ACTIVE') return [];
  return listOfMaps(purpose.CustomPreferences).flatMap((category) =>
    listOfMaps(category.Options).map((option) => ({
      purposeId: readId(purpose),
      purposeCategoryId: readId(category),
      categoryOptionId: readId(option),
      enabled: 1,
    })),
  );
}

/**
 * Whether the shopper has refused an option, and not just never decided. The option counts as refused if the shopper
 * has withdrawn consent for the whole purpose, or has decided about other options in the same category.
 */
function isRefusedWithoutConsent(purpose: JsonMap, { purposeId, purposeCategoryId }: ContactChoice): boolean {
  if (readId(purpose) !== purposeId) return false;
  if (purpose.TransactionStatus === 'WITHDRAWN') return true;
  const isActive = purpose.TransactionStatus === 'ACTIVE';
  return isActive && listOfMaps(purpose.CustomPreferences).some((category) => readId(category) === purposeCategoryId);
}

function readId({ Id }: JsonMap): string {
  return String(Id ?? '');
}

function listOfMaps(value: unknown): readonly JsonMap[] {
  return listOf(map).read(value ?? []);
}

function requiredText(response: JsonMap, key: string): string {
  const value = response[key];
  if (typeof value !== 'string' || value === '')
    throw new Error(`The response of the consent service has no "${key}".`);
  return value;
}

function serviceUrl(host: string, path: string): string {
  if (host === '') throw new Error('The section "privacy_config" names no host for the choices.');
  // Only on the developer's own computer may the service run without encryption.
  return `${/^localhost(?=[:/]|$)/.test(host) ? 'http' : 'https'}://${host}${path}`;
}

async function fetchJson(url: string, request: RequestInit): Promise<JsonMap> {
  const signal = AbortSignal.timeout(timeLimits.consent);
  const response = await fetch(url, { credentials: 'omit', cache: 'no-store', signal, ...request });
  if (!response.ok) throw new Error(`The consent service responded with the status ${response.status}.`);
  const body = await response.text();
  return body === '' ? {} : map.read(parseJsonOrThrow(body) ?? {});
}
