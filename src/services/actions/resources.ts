import { type ActionResult, emptyResult, failedResult } from '../../engine/actions/response';
import { addOrReplaceTemplatesAndNotify, StoredTemplate } from '../../engine/nodes/templates';
import type { BackendCall } from '../../network/network';
import { findRoute, getReplacementTimeInThisRun, offlinePath, Route } from '../../network/routes';
import { readHomeAndSpecialPagePaths } from '../../network/specialRoutes';
import type { Device } from '../../platform/device';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { parseJsonArray, readLocaleIfStored, storeLocale } from '../../platform/settings';
import { switchToStoredLanguageOrEnglish } from '../../platform/texts/appText';
import { delay } from '../../platform/timeLimits';
import { type JsonMap, listOf } from '../../records/codecs';
import type { AppServices } from '../appServices';

/** How long to wait before the offline page is loaded, so that it doesn't slow down the first page. */
const offlinePageDelayMs = 5000;

/** The services that are needed to load resources. At the start, the other services don't exist yet. */
type Dependencies = Pick<AppServices, 'network' | 'device' | 'sections' | 'templates' | 'configurationUrl' | 'report'>;

type CacheOptions = Pick<BackendCall, 'skipCache' | 'cacheValidSince'>;

/**
 * For each device, the latest request for the shop's routes and the app's texts. The request may be running or
 * finished.
 */
const latestLoads = new WeakMap<Device, Promise<ActionResult>>();

/**
 * Loads the shop's routes and the app's texts, which are needed to show pages. If something can't be loaded, the stored
 * version stays in use. Returns the result of the request for the routes. With `skipCache`, cached responses are
 * ignored.
 */
export function loadResources(app: Dependencies, cache: CacheOptions = { skipCache: false }): Promise<ActionResult> {
  const loading = loadRoutesThenTexts(app, cache);
  latestLoads.set(app.device, loading);
  loadOfflinePageLater(loading, app, cache).catch(app.report);
  return loading;
}

/** Loads the shop's own offline page in advance, so that it is already stored when the network fails. */
async function loadOfflinePageLater(
  loading: Promise<ActionResult>,
  app: Dependencies,
  { skipCache }: CacheOptions,
): Promise<void> {
  await loading;
  await delay(offlinePageDelayMs);
  // If a newer request for the resources has started, stop here, because the newer request also loads the offline page.
  // Without this check, a shop that announces new resources in every response would cause more and more requests.
  if (latestLoads.get(app.device) !== loading) return;
  const { store, documents } = app.device;
  const route = await findRoute(documents.routes, readHomeAndSpecialPagePaths(store).offlineData);
  if (route?.url) await app.network.request({ url: route.url, method: 'get', parameters: {}, skipCache });
}

/** Returns the result of the latest request for the routes. */
export async function waitForRoutes({ device }: Pick<Dependencies, 'device'>): Promise<ActionResult> {
  return (await latestLoads.get(device)) ?? emptyResult;
}

/** Loads the routes, and then the app's texts in the shopper's language. */
async function loadRoutesThenTexts(app: Dependencies, cache: CacheOptions): Promise<ActionResult> {
  const { device, report } = app;
  // The request for the routes contains a language and a country. On the first visit, none are stored yet, so use those
  // of the phone.
  chooseInitialLocale(device.store);
  const loadingRoutes = loadRoutes(app, cache).catch(report);
  // Store the route of the offline page without waiting for the response, because this page is needed most when no
  // response comes.
  await storeOfflineRoute(device).catch(report);
  const result = await loadingRoutes;
  // The response also lists the shop's languages and countries. If there is only one language and one country, they
  // replace the phone's language and country, and the shopper doesn't have to choose.
  chooseOnlyLocale(device.store);
  // The app's own texts can only be loaded now, because their language wasn't known before.
  await switchToStoredLanguageOrEnglish(device).catch(report);
  return result ?? failedResult;
}

/**
 * Loads the routes again unless they are newer than `since` (in milliseconds since 1970). Simultaneous calls share one
 * request, including the request made when the app starts.
 */
export async function refreshRoutes(
  app: Dependencies,
  since = Date.now(),
  { skipCache = true } = {},
): Promise<{ readonly areUpToDate: boolean }> {
  const { device } = app;
  const runningLoad = latestLoads.get(device);
  await runningLoad;
  const replacedAt = getReplacementTimeInThisRun(device.documents.routes);
  // If `replacedAt` is in the future, the phone's clock was changed. The age of the routes is then unknown, so they are
  // loaded again.
  if (replacedAt >= since && replacedAt <= Date.now()) return { areUpToDate: true };

  // While this call was waiting, another one may have started the next request.
  const latestLoad = latestLoads.get(device);
  const nextLoad = latestLoad === runningLoad ? undefined : latestLoad;
  const { outcome } = await (nextLoad ?? loadResources(app, { skipCache, cacheValidSince: since }));
  return { areUpToDate: outcome === 'done' };
}

/** Routes that were loaded within this time count as up to date. */
const recentMs = 30_000;

/**
 * Loads the routes again unless they are up to date. Called when no route matches a path, because the shop may have
 * added the route recently.
 */
export function refreshOldRoutes(app: Dependencies): Promise<{ readonly areUpToDate: boolean }> {
  return refreshRoutes(app, Date.now() - recentMs);
}

/**
 * Requests the configuration, which contains the routes. `network.request` stores the routes when the response arrives.
 */
async function loadRoutes(app: Dependencies, cache: CacheOptions): Promise<ActionResult> {
  const { network, sections } = app;
  // The stored settings can name another URL for the configuration than the build does.
  await sections.startDueRefreshAndWaitForRestore();
  const url = app.configurationUrl();
  const result = await network.request({ url, method: 'get', parameters: {}, ...cache });
  // On the first visit, no settings are stored. They arrive while the configuration is loading. If they name another
  // URL, load the configuration again from there.
  await sections.loadAnySectionsOrTimeOut();
  return url === app.configurationUrl() ? result : loadRoutes(app, cache);
}

/** Stores a route for the app's own offline page, which needs no URL. */
async function storeOfflineRoute({ store, documents }: Device): Promise<void> {
  store.write('offline_route', offlinePath);
  const route = Route.read({ url: '', path: offlinePath, isPrivate: false });
  await documents.routes.put(new Map([[offlinePath, Route.write(route) as JsonMap]]));
}

/** Stores the locale of the phone if no locale is stored. */
function chooseInitialLocale(store: KeyValueStore): void {
  const { language, country } = readLocaleIfStored(store);
  if (language && country) return;
  const { baseName, region = 'US' } = new Intl.Locale(navigator.language);
  storeLocale(store, { language: baseName, country: region });
}

/** Reads the stored templates into memory. Responses can add newer ones. */
export async function loadStoredTemplates({ device, templates, report }: Dependencies): Promise<void> {
  const stored = await device.documents.templates.getAll();
  addOrReplaceTemplatesAndNotify(templates, listOf(StoredTemplate).read(stored, report));
}

/** Stores the locale if the shop has only one language and one country. */
function chooseOnlyLocale(store: KeyValueStore): void {
  const [country, ...otherCountries] = parseJsonArray(store.read('supported_countries')).map(String);
  const [language, ...otherLanguages] = parseJsonArray(store.read('supported_languages')).map(String);
  if (!country || !language || otherCountries.length > 0 || otherLanguages.length > 0) return;
  storeLocale(store, { language, country });
}
