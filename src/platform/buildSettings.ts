import type { StoredLocale } from './settings';

/**
 * The settings of this build. The file `.env` has the values for the sample shop, and the manual explains each setting.
 */
export interface BuildSettings {
  readonly configurationUrl: string;
  readonly flagServiceUrl: string;
  /** Identifies this app at the flag service. */
  readonly flagKey: string;
  /** Decrypts the encrypted values of configuration sections. */
  readonly sectionPassphrase: string;
  /**
   * The URL of the sign-in server. `{tenant}` is replaced with the `tenant` in the section "auth" of the country
   * settings.
   */
  readonly authorizationServerUrl: string;
  /** The URL of the service that has the texts of the consent banner. */
  readonly consentServiceUrl: string;
  /** Hosts that may receive the shopper's tokens, in addition to the hosts of the routes. */
  readonly trustedHosts: readonly string[];
  /**
   * The URL template of map tiles. `{look}` is replaced with "light" or "dark", and `{map}` with the `cloudMapId` of
   * the map.
   */
  readonly mapTileUrl: string;
  /** Authenticates the app at the monitoring service. */
  readonly monitoringToken: string;
  /** The language and country of a newly installed app. */
  readonly defaultLocale: StoredLocale;
  /** The URL of an app's page in the phone's app store. `{appId}` is replaced with the package name. */
  readonly appStoreUrl: string;
}

/**
 * Reads the build settings. A few files don't use this function and read `import.meta.env` directly. One example is the
 * service worker, which shares no code with the app.
 */
export function readBuildSettings(): BuildSettings {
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

/** Completes a path such as "/api" with the origin of the app, because the sample shop is served from the same host. */
function toAbsoluteUrl(address: string): string {
  return address.startsWith('/') ? location.origin + address : address;
}
