import type { StoredLocale } from './settings';

/** What this build was given. The file .env has the values for the sample shop, and the manual explains each. */
export interface BuildSettings {
  readonly configurationUrl: string;
  readonly flagServiceUrl: string;
  /** By which the flag service knows this app. */
  readonly flagKey: string;
  /** Opens the encrypted values of configuration sections. */
  readonly sectionPassphrase: string;
  /** "{tenant}" in it stands for the one of the section "auth". */
  readonly authorizationServerUrl: string;
  /** Where the consent service has its texts. */
  readonly consentServiceUrl: string;
  /** Further hosts that may see the shopper's tokens. */
  readonly trustedHosts: readonly string[];
  /** Where the tiles of the app's own map come from; {look} is "light" or "dark", {map} the document's "cloudMapId". */
  readonly mapTileUrl: string;
  /** By which the monitoring service will know the app. */
  readonly monitoringToken: string;
  /** What a new app speaks, and where it is at home. */
  readonly defaultLocale: StoredLocale;
  /** "{appId}" in it stands for the app whose page the phone's store is to show. */
  readonly appStoreUrl: string;
}

/**
 * The only place that reads them, but for the app's name (`appInfo.ts`), the service worker, which shares no code with the
 * app, and the developers' tools: a build without them leaves out their code.
 */
export function buildSettings(): BuildSettings {
  const env = import.meta.env;
  return {
    configurationUrl: toAbsoluteUrl(env.VITE_CONFIGURATION_ADDRESS),
    flagServiceUrl: toAbsoluteUrl(env.VITE_FLAG_SERVICE),
    flagKey: env.VITE_FLAG_KEY,
    sectionPassphrase: env.VITE_SECTION_PASSPHRASE,
    authorizationServerUrl: toAbsoluteUrl(env.VITE_AUTHORIZATION_SERVER),
    consentServiceUrl: toAbsoluteUrl(env.VITE_CONSENT_SERVICE),
    defaultLocale: { language: env.VITE_LANGUAGE, country: env.VITE_COUNTRY },
    appStoreUrl: env.VITE_STORE_ADDRESS,
    trustedHosts: env.VITE_TRUSTED_HOSTS.split(',').flatMap((host: string) => host.trim() || []),
    mapTileUrl: env.VITE_MAP_TILES,
    monitoringToken: env.VITE_MONITORING_TOKEN,
  };
}

/** The sample backend is where the app comes from, whichever port that is. */
function toAbsoluteUrl(address: string): string {
  return address.startsWith('/') ? location.origin + address : address;
}
