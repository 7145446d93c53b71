import { type ActionResult, emptyResult, failedResult } from '../../engine/actions/response';
import { addOrReplaceTemplates, StoredTemplate } from '../../engine/nodes/templates';
import type { BackendCall } from '../../network/network';
import { findRoute, getLastRoutesReplacementTime, offlinePath, Route } from '../../network/routes';
import { readSpecialRoutes } from '../../network/specialRoutes';
import type { Device } from '../../platform/device';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { parseJsonArrayOrEmpty, storedLocale, storeLocale } from '../../platform/settings';
import { applyLocale } from '../../platform/texts/appText';
import { delay } from '../../platform/timeLimits';
import { type JsonMap, listOf } from '../../records/codecs';
import type { AppServices } from '../appServices';

/** How long to wait before the offline page is loaded, so that it doesn't slow down the first page. */
const offlinePageDelayMs = 5000;

/** The services that are needed to load resources. At the start, the other services don't exist yet. */
type Dependencies = Pick<AppServices, 'network' | 'device' | 'sections' | 'templates' | 'configurationUrl' | 'report'>;

type CacheOptions = Pick<BackendCall, 'skipCache' | 'cacheValidSince'>;

/** The latest request for the resources of each phone, whether or not it has ended. */
const latestLoads = new WeakMap<Device, Promise<ActionResult>>();

/**
 * Loads the shop's routes and the app's texts, which are needed to show pages. If something can't be loaded, the stored
 * version stays in use. Returns the result of the request for the routes. With `skipCache`, cached responses are
 * ignored.
 */
export function loadRoutesAndTexts(
  app: Dependencies,
  cache: CacheOptions = { skipCache: false },
): Promise<ActionResult> {
  const loading = loadResources(app, cache);
  latestLoads.set(app.device, loading);
  loadOfflinePageLater(loading, app, cache).catch(app.report);
  return loading;
}

async function loadOfflinePageLater(
  loading: Promise<ActionResult>,
  app: Dependencies,
  { skipCache }: CacheOptions,
): Promise<void> {
  await loading;
  await delay(offlinePageDelayMs);
  // If a newer request for the resources has started, it will also load the offline page, so this one stops. Otherwise
  // a shop that names a new version in every response would cause more and more requests.
  if (latestLoads.get(app.device) !== loading) return;
  const { store, documents } = app.device;
  const route = await findRoute(documents.routes, readSpecialRoutes(store).offlineData);
  if (route?.url) await app.network.request({ url: route.url, method: 'get', parameters: {}, skipCache });
}

/** Returns the result of the latest request for the routes. */
export async function waitForLatestRoutesResult({ device }: Pick<Dependencies, 'device'>): Promise<ActionResult> {
  return (await latestLoads.get(device)) ?? emptyResult;
}

async function loadResources(app: Dependencies, cache: CacheOptions): Promise<ActionResult> {
  storePhoneLocale(app.device.store);
  const result = await loadRoutes(app, cache).catch(app.report);
  storeOnlySupportedLocale(app.device.store);
  await applyLocale(app.device).catch(app.report);
  return result ?? failedResult;
}

/**
 * Loads the routes again if the stored ones are older than `since` (in milliseconds since 1970). Simultaneous calls
 * share one request, including the request made when the app starts. Returns whether the routes are up to date now.
 */
export async function loadRoutesUnlessNewerThan(
  app: Dependencies,
  since = Date.now(),
  { skipCache = true } = {},
): Promise<boolean> {
  const { device } = app;
  const runningLoad = latestLoads.get(device);
  await runningLoad;
  const replacedAt = getLastRoutesReplacementTime(device.documents.routes);
  // If this time lies in the future, the phone's clock was changed, and nobody knows how old the routes are.
  if (replacedAt >= since && replacedAt <= Date.now()) return true;
  const latestLoad = latestLoads.get(device);
  const isLoadingAgain = latestLoad !== undefined && latestLoad !== runningLoad;
  const { outcome } = await (isLoadingAgain
    ? latestLoad
    : loadRoutesAndTexts(app, { skipCache, cacheValidSince: since }));
  return outcome === 'done';
}

/** Routes that were loaded within this time count as up to date. */
const recentMs = 30_000;

/**
 * Loads the routes again unless they are up to date. Called when no route matches a path, because the shop may have
 * added the route recently.
 */
export function loadRoutesUnlessRecent(app: Dependencies): Promise<boolean> {
  return loadRoutesUnlessNewerThan(app, Date.now() - recentMs);
}

async function loadRoutes(app: Dependencies, cache: CacheOptions): Promise<ActionResult> {
  const { network, device, sections } = app;
  await sections.refreshAndWaitForStoredSections();
  const url = app.configurationUrl();
  const request = network.request({ url, method: 'get', parameters: {}, ...cache });
  // The offline page is stored before the response arrives, because it is needed most when there is no response.
  await storeOfflineRoute(device).catch(app.report);
  const result = await request;
  // On the first visit, the settings of the shop's services arrive during the request, and may name another URL for the
  // configuration.
  await sections.loadSectionsWithinTimeLimit();
  return url === app.configurationUrl() ? result : loadRoutes(app, cache);
}

async function storeOfflineRoute({ store, documents }: Device): Promise<void> {
  store.write('offline_route', offlinePath);
  const route = Route.read({ url: '', path: offlinePath, isPrivate: false });
  await documents.routes.put(new Map([[offlinePath, Route.write(route) as JsonMap]]));
}

/** Stores the locale of the phone if no locale is stored. */
function storePhoneLocale(store: KeyValueStore): void {
  const { language, country } = storedLocale(store);
  if (language && country) return;
  const { baseName, region = 'US' } = new Intl.Locale(navigator.language);
  storeLocale(store, { language: baseName, country: region });
}

/** Reads the stored templates into memory. Responses can add newer ones. */
export async function loadTemplates({ device, templates, report }: Dependencies): Promise<void> {
  const stored = await device.documents.templates.getAll();
  addOrReplaceTemplates(templates, listOf(StoredTemplate).read(stored, report));
}

/** Stores the locale if the shop has only one language and one country. */
function storeOnlySupportedLocale(store: KeyValueStore): void {
  const [country, ...otherCountries] = parseJsonArrayOrEmpty(store.read('supported_countries')).map(String);
  const [language, ...otherLanguages] = parseJsonArrayOrEmpty(store.read('supported_languages')).map(String);
  if (!country || !language || otherCountries.length > 0 || otherLanguages.length > 0) return;
  storeLocale(store, { language, country });
}
