import type { ActionResponse } from '../engine/actions/response';
import { StoredTemplate } from '../engine/nodes/templates';
import { isMap, type JsonMap } from '../records/codecs';
import { AppConfiguration, StoredTheme } from './configuration';
import type { NetworkParts } from './parts';
import { Route, storeRoutes } from './routes';
import { neededRoutes, storeSpecialRoutes } from './specialRoutes';

/** An answer fresh from the backend. */
interface Received {
  readonly document: JsonMap;
  readonly response: ActionResponse;
  /** Where the cache keeps the answer to this request. */
  readonly cacheKey: string;
  /** Answers that the cache has since then are as new as this one, in milliseconds since 1970; none are after a change. */
  readonly askedAt: number | undefined;
  /** Those of the app's resources that answers have named before. */
  readonly versions: Set<string>;
}

interface Interception extends Received, NetworkParts {
  /** The new configuration of the app; an empty one when the answer has none. */
  readonly configuration: AppConfiguration;
}

/** They run one after the other: the cache is emptied before anything new comes into it. */
const interceptors: readonly ((interception: Interception) => unknown)[] = [
  followVersion,
  cacheResponse,
  saveRoutes,
  saveOfflinePage,
  saveSupportedLocales,
  trackEvents,
  savePreferences,
  saveThemes,
  saveTemplates,
];

/** Takes in what an answer carries besides its page. What can't be read or stored is reported and costs nothing else. */
export async function intercept(received: Received, parts: NetworkParts): Promise<void> {
  const configuration = AppConfiguration.read(received.response.action?.save ?? {}, parts.report);
  const interception = { ...parts, ...received, configuration };
  for (const interceptor of interceptors) {
    try {
      await interceptor(interception);
    } catch (error) {
      parts.report(error);
    }
  }
}

/** The first answer that names a new version counts, whatever has asked for it. What it says later is no news. */
async function followVersion({ response: { version }, askedAt, versions, device, onNewVersion }: Interception) {
  if (version === '') return;
  device.store.write('resource_version', version);
  const isNew = versions.size > 0 && !versions.has(version);
  versions.add(version);
  if (!isNew) return;
  await device.cache.clear(askedAt);
  onNewVersion();
}

async function cacheResponse({ document, response, cacheKey, askedAt, device, report }: Interception): Promise<void> {
  const { cache } = device;
  if (response.action?.cleanAllCache) await cache.clear(askedAt);
  const succeeded = response.responseCode >= 200 && response.responseCode < 300;
  if (!succeeded || response.lifeTime <= 0) return;
  // The page is drawn meanwhile.
  cache.write(cacheKey, JSON.stringify(document), response.lifeTime, askedAt).catch(report);
}

async function saveRoutes({ configuration, response, device, report }: Interception): Promise<void> {
  const missing = neededRoutes.filter((key) => configuration[key] === undefined);
  if (missing.length > 0) {
    // Most answers have none of them, and no routes either.
    if (missing.length < neededRoutes.length)
      report(
        new Error(
          `The "routes" are ignored, because these properties next to them are missing: ${missing.join(', ')}.`,
        ),
      );
    return;
  }
  const routes = configuration.routes.map(({ processedUrl, private: isPrivate, path, skeleton, introAnimation }) =>
    Route.read({ url: processedUrl, isPrivate, path, skeleton, introAnimation }),
  );
  const given = response.action?.save?.routes;
  const areAll = Array.isArray(given) && given.length === routes.length;
  const { initialPrivate = '', initialPublic = '' } = configuration;
  await storeRoutes(device.documents.routes, routes, areAll, [initialPrivate, initialPublic]);
  await storeSpecialRoutes(device, configuration, report);
}

async function saveOfflinePage({ configuration, device }: Interception): Promise<void> {
  const { documents, store } = device;
  const { pageOffline } = configuration;
  if (pageOffline) {
    const [page] = pageOffline.render;
    store.write('no_network_page', page && JSON.stringify(page));
    store.write('no_network_theme_mode', undefined);
    store.write('no_network_theme_type', undefined);
  }
  await documents.skeletons.put(
    byName(configuration.skeletons, ({ name, render }) => ({
      name,
      content: JSON.stringify(render[0] ?? {}),
      themeMode: null,
      themeType: null,
    })),
  );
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
  const lasting = templates.filter(({ persistent }) => persistent);
  await device.documents.templates.put(
    new Map(lasting.map((template) => [template.identity.name, StoredTemplate.write(template) as JsonMap])),
  );
}

function byName<T extends { readonly name: string }>(
  records: readonly T[],
  toDocument: (record: T) => JsonMap,
): ReadonlyMap<string, JsonMap> {
  return new Map(records.map((record) => [record.name, toDocument(record)]));
}
