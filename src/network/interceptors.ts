import type { ActionResponse } from '../engine/actions/response';
import { StoredTemplate } from '../engine/nodes/templates';
import type { DocumentStore } from '../platform/documentStores';
import { isMap, type JsonMap } from '../records/codecs';
import { AppConfiguration, StoredTheme } from './configuration';
import type { NetworkDependencies } from './dependencies';
import { putRoutes, Route, replaceRoutes } from './routes';
import { requiredRouteKeys, storeSpecialRoutes } from './specialRoutes';

/** A response that comes from the backend, and not from the cache. */
interface FreshResponse {
  /** The response as JSON, for the cache. */
  readonly document: JsonMap;
  /** The response, after its properties were read and checked. */
  readonly response: ActionResponse;
  /** The key under which the response is cached. */
  readonly cacheKey: string;
  /**
   * If this response clears the cache, only responses that were stored before this time (in milliseconds since 1970)
   * are deleted. Undefined if the request may have changed data on the backend: then all responses are deleted.
   */
  readonly cacheValidSince: number | undefined;
  /** The resource versions that the app already knows from earlier responses. New versions are added to this set. */
  readonly knownVersions: Set<string>;
}

interface Interception extends FreshResponse, NetworkDependencies {
  /** The new configuration of the app. It is empty if the response contains none. */
  readonly configuration: AppConfiguration;
}

/**
 * The functions that apply a response, in the order in which they run. The cache is cleared before the new response is
 * added to it.
 */
const interceptors: readonly ((interception: Interception) => unknown)[] = [
  clearCacheOnNewVersion,
  clearCacheIfRequested,
  cacheResponse,
  saveRoutes,
  saveOfflinePage,
  savePlaceholderPages,
  saveSupportedLocales,
  trackEvents,
  savePreferences,
  saveThemes,
  saveTemplates,
];

/**
 * Applies everything in a response except its page, such as new routes, settings and themes. If one part fails, the
 * error is reported and the other parts are still applied.
 */
export async function runResponseInterceptors(
  freshResponse: FreshResponse,
  dependencies: NetworkDependencies,
): Promise<void> {
  const configuration = AppConfiguration.read(freshResponse.response.action?.save ?? {}, dependencies.report);
  const interception = { ...dependencies, ...freshResponse, configuration };
  for (const interceptor of interceptors) {
    try {
      await interceptor(interception);
    } catch (error) {
      dependencies.report(error);
    }
  }
}

/**
 * Clears the cache when a response contains a new version number for the app's resources. A slow response can still
 * contain an older version number, so a version only counts as new if no earlier response contained it.
 *
 * The version is stored for the next start of the app. If it comes from a slow response and is too old, the cache is
 * only cleared once more than necessary.
 */
async function clearCacheOnNewVersion(interception: Interception): Promise<void> {
  const { response, knownVersions, device, onNewVersion } = interception;
  const { version } = response;
  if (version === '') return;
  device.store.write('resource_version', version);
  // On the first visit, no version is known yet. The cache then only contains responses of this visit, so it is kept.
  const isFirstVersion = knownVersions.size === 0;
  const isNew = !isFirstVersion && !knownVersions.has(version);
  knownVersions.add(version);
  if (!isNew) return;
  await clearCache(interception);
  onNewVersion();
}

async function clearCacheIfRequested(interception: Interception): Promise<void> {
  if (interception.response.action?.cleanAllCache) await clearCache(interception);
}

async function clearCache({ device, cacheValidSince = Date.now() }: Interception): Promise<void> {
  await device.fileCache.deleteAndRefuseOlderThan(cacheValidSince);
}

function cacheResponse({ document, response, cacheKey, cacheValidSince, device, report }: Interception): void {
  const { responseCode, lifeTime } = response;
  const hasSucceeded = responseCode >= 200 && responseCode < 300;
  if (!hasSucceeded || lifeTime <= 0) return;
  // Not awaited, so that the page appears before the response is stored.
  device.fileCache.write(cacheKey, JSON.stringify(document), lifeTime, cacheValidSince).catch(report);
}

/** Saves new routes, if the configuration also names the pages that the app opens by itself. */
async function saveRoutes({ configuration, device, report }: Interception): Promise<void> {
  const missingKeys = requiredRouteKeys.filter((key) => configuration[key] === undefined);
  // Most responses have none of the required properties, because they have no configuration at all.
  if (missingKeys.length === requiredRouteKeys.length) return;
  if (missingKeys.length > 0) {
    report(createIgnoredRoutesError(missingKeys));
    return;
  }
  await storeRoutes(device.documents.routes, configuration);
  await storeSpecialRoutes(device, configuration, report);
}

async function storeRoutes(
  store: DocumentStore,
  { routes: newRoutes, initialPrivate = '', initialPublic = '' }: AppConfiguration,
): Promise<void> {
  const validRoutes = newRoutes.filter((route) => route !== undefined);
  const routes = validRoutes.map(({ processedUrl, private: isPrivate, path, skeleton, introAnimation }) =>
    Route.read({ url: processedUrl, isPrivate, path, skeleton, introAnimation }),
  );
  const areAllValid = routes.length > 0 && routes.length === newRoutes.length;
  if (areAllValid) await replaceRoutes(store, routes, [initialPrivate, initialPublic]);
  // If a new route is invalid, the stored route for its path stays, because it may still work.
  else await putRoutes(store, routes);
}

function createIgnoredRoutesError(missingKeys: readonly string[]): Error {
  return new Error(`The app ignores the "routes". The same object must also contain: ${missingKeys.join(', ')}.`);
}

function saveOfflinePage({ configuration: { pageOffline }, device: { store } }: Interception): void {
  if (!pageOffline) return;
  const [page] = pageOffline.render;
  store.write('no_network_page', page && JSON.stringify(page));
  // Deletes the theme of the previous offline page. Otherwise the new offline page would be shown in that theme.
  store.write('no_network_theme_mode', undefined);
  store.write('no_network_theme_type', undefined);
}

async function savePlaceholderPages({ configuration, device }: Interception): Promise<void> {
  const toDocument = ({ name, render }: AppConfiguration['skeletons'][number]) => ({
    name,
    content: JSON.stringify(render[0] ?? {}),
    themeMode: null,
    themeType: null,
  });
  await device.documents.skeletons.put(byName(configuration.skeletons, toDocument));
}

function saveSupportedLocales({ configuration, device: { store } }: Interception): void {
  const { availableCountries, availableLanguages } = configuration;
  if (availableCountries.length === 0 || availableLanguages.length === 0) return;
  store.write('supported_countries', JSON.stringify(availableCountries));
  store.write('supported_languages', JSON.stringify(availableLanguages));
}

function trackEvents({ response, track }: Interception): void {
  for (const { eventName, parameters } of response.action?.trackDataList ?? []) {
    const { properties } = parameters;
    track(eventName, isMap(properties) && Object.keys(properties).length > 0 ? properties : parameters);
  }
}

function savePreferences({ configuration, device: { store } }: Interception): void {
  for (const [key, value] of Object.entries({ ...configuration.preference, ...configuration.preferences })) {
    if (value === null) store.remove(key);
    else store.write(key, value);
  }
}

async function saveThemes({ configuration: { themes }, device }: Interception): Promise<void> {
  await device.documents.themes.put(byName(themes, (theme) => StoredTheme.write(theme) as JsonMap));
}

async function saveTemplates({ configuration, device, addTemplates }: Interception): Promise<void> {
  const { payloadTemplates: templates } = configuration;
  if (templates.length === 0) return;
  addTemplates(templates);
  const persistent = templates.filter((template) => template.persistent);
  await device.documents.templates.put(
    new Map(persistent.map((template) => [template.identity.name, StoredTemplate.write(template) as JsonMap])),
  );
}

function byName<T extends { readonly name: string }>(
  records: readonly T[],
  toDocument: (record: T) => JsonMap,
): ReadonlyMap<string, JsonMap> {
  return new Map(records.map((record) => [record.name, toDocument(record)]));
}
