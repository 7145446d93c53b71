import { buildSettings } from '../../platform/buildSettings';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { storedLocale } from '../../platform/settings';
import { timeLimits } from '../../platform/timeLimits';
import { isMap, type JsonMap, listOf, map, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { parseJson } from '../../records/values';
import { settingForApp } from '../configuration/sections';
import type { Choice } from './choices';
import { createReceipt, createReceiptToken } from './receipt';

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

export interface ConsentConfig extends RecordOf<typeof ConsentSettings> {
  readonly apiKey: string;
  readonly country: string;
}

export function consentConfig(section: JsonMap, store: KeyValueStore): ConsentConfig {
  const apiKey = settingForApp(section, 'api_key');
  return {
    ...ConsentSettings.read(section),
    apiKey: typeof apiKey === 'string' ? apiKey : '',
    country: storedLocale(store).country ?? '',
  };
}

/**
 * Fetches the texts of the service in this language, its banner and its purposes. Rejects if the service doesn't
 * respond.
 */
export async function fetchCulture(language: string, config: ConsentConfig): Promise<JsonMap> {
  const answer = await fetchJson(`${buildSettings().consentServiceUrl}/bannersdk/v2/applicationdata`, {
    headers: {
      sdkVersion: '6.38.0',
      lang: language,
      location: config.storage_location,
      application: config.apiKey,
      'OT-Country-Code': config.country,
      fetchType: 'APP_DATA_ONLY',
    },
  });
  if (!isMap(answer.culture))
    throw new Error('The response of the consent service has no "culture", so there are no texts for the banner.');
  return answer.culture;
}

/** Fetches an access token for the consent service. */
async function fetchAccessToken({ read_preferences_domain, client_id, client_secret }: ConsentConfig): Promise<string> {
  const body = new URLSearchParams({ client_id, client_secret, grant_type: 'client_credentials' });
  const answer = await fetchJson(serviceUrl(read_preferences_domain, '/api/access/v1/oauth/token'), {
    method: 'POST',
    body,
  });
  return requiredText(answer, 'access_token');
}

/**
 * Fetches a shopper's choices from the service, and merges them with those that the phone knows: 1 for a consent, 0 for
 * a known purpose without a consent, and -1 for a purpose that the service doesn't know.
 */
export async function fetchPreferences(
  identifier: string,
  knownChoices: readonly Choice[],
  config: ConsentConfig,
): Promise<readonly Choice[]> {
  const path = `/api/consentmanager/v1/preferencecenters/${config.preference_center_id}/datasubjects/preferences`;
  const headers = { authorization: `Bearer ${await fetchAccessToken(config)}`, identifier };
  return mergePreferences(await fetchJson(serviceUrl(config.read_preferences_domain, path), { headers }), knownChoices);
}

/** Sends a shopper's choices to the service. */
export async function sendReceipt(
  identifier: string,
  choices: readonly Choice[],
  config: ConsentConfig,
): Promise<void> {
  const point = `/api/consentmanager/v1/collectionpoints/${config.notification_collection_endpoint_id}/token?state=ACTIVE`;
  const headers = { authorization: `Bearer ${await fetchAccessToken(config)}` };
  const collectionToken = requiredText(
    await fetchJson(serviceUrl(config.read_preferences_domain, point), { headers }),
    'token',
  );
  await fetchJson(serviceUrl(config.write_preferences_domain, '/request/v1/consentreceipts'), {
    method: 'POST',
    headers: { authorization: `Bearer ${await createReceiptToken(identifier, config.private_key)}` },
    body: JSON.stringify(createReceipt(identifier, collectionToken, choices, config)),
  });
}

export function mergePreferences(answer: JsonMap, knownChoices: readonly Choice[]): readonly Choice[] {
  const { Purposes: purposes } = answer;
  if (Object.keys(answer).length === 0) return [];
  const merged: Choice[] = [];
  let left = knownChoices.map((choice) => ({ ...choice, enabled: -1 }));
  const refuse = (belongs: (choice: Choice) => boolean) => {
    merged.push(...left.filter(belongs).map((choice) => ({ ...choice, enabled: 0 })));
    left = left.filter((choice) => !belongs(choice));
  };
  for (const purpose of listOfMaps(purposes)) {
    const purposeId = String(purpose.Id ?? '');
    if (purpose.TransactionStatus === 'WITHDRAWN') refuse((choice) => choice.purposeId === purposeId);
    if (purpose.TransactionStatus !== 'ACTIVE') continue;
    for (const category of listOfMaps(purpose.CustomPreferences)) {
      const purposeCategoryId = String(category.Id ?? '');
      const isHere = (choice: Choice) =>
        choice.purposeId === purposeId && choice.purposeCategoryId === purposeCategoryId;
      for (const { Id } of listOfMaps(category.Options)) {
        const categoryOptionId = String(Id ?? '');
        merged.push({ purposeId, purposeCategoryId, categoryOptionId, enabled: 1 });
        left = left.filter((choice) => !(isHere(choice) && choice.categoryOptionId === categoryOptionId));
      }
      refuse(isHere);
    }
  }
  return [...merged, ...left];
}

function listOfMaps(value: unknown): readonly JsonMap[] {
  return listOf(map).read(value ?? []);
}

function requiredText(answer: JsonMap, key: string): string {
  const value = answer[key];
  if (typeof value !== 'string' || value === '')
    throw new Error(`The response of the consent service has no "${key}".`);
  return value;
}

function serviceUrl(host: string, path: string): string {
  if (host === '') throw new Error('The section "privacy_config" names no host for the choices.');
  // Only on the developer's own computer may the service run without encryption.
  return `${/^localhost(?=[:/]|$)/.test(host) ? 'http' : 'https'}://${host}${path}`;
}

async function fetchJson(address: string, request: RequestInit): Promise<JsonMap> {
  const signal = AbortSignal.timeout(timeLimits.consent);
  const answer = await fetch(address, { credentials: 'omit', cache: 'no-store', signal, ...request });
  if (!answer.ok) throw new Error(`The consent service responded with the status ${answer.status}.`);
  const body = await answer.text();
  return body === '' ? {} : map.read(parseJson(body) ?? {});
}
