import { type ActionResult, emptyResult, failedResult } from '../../engine/actions/response';
import { addOrReplaceTemplates, StoredTemplate } from '../../engine/nodes/templates';
import { findRoute, offlinePath, Route, routesReplacedAt } from '../../network/routes';
import { readSpecialRoutes } from '../../network/specialRoutes';
import type { Device } from '../../platform/device';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { parseList, storedLocale, storeLocale } from '../../platform/settings';
import { applyLocale } from '../../platform/texts/appText';
import { delay } from '../../platform/timeLimits';
import { type JsonMap, listOf } from '../../records/codecs';
import type { AppServices } from '../appServices';

/** The first page comes first; after so many milliseconds the phone has time for the offline page. */
const offlinePageDelayMs = 5000;

/** What it takes to load them. The start does it before there is an app. */
type Parts = Pick<AppServices, 'network' | 'device' | 'sections' | 'templates' | 'configurationUrl' | 'report'>;

/** The latest of each phone, also when it has ended. */
const latestLoads = new WeakMap<Device, Promise<ActionResult>>();

/**
 * Puts on the phone what the app needs before it can show pages. What can't be had stays as it was. `skipCache` asks the
 * backend even when the cache has an answer. The result is that of the question which pages there are.
 */
export function loadRoutesAndTexts(app: Parts, skipCache = false, cacheValidSince?: number): Promise<ActionResult> {
  const loading = load(app, skipCache, cacheValidSince);
  latestLoads.set(app.device, loading);
  const loadPage = async () => {
    await loading;
    await delay(offlinePageDelayMs);
    // Newer resources bring it themselves. A shop that names another version each time would be asked more and more often.
    if (latestLoads.get(app.device) === loading) await loadOfflinePage(app, skipCache);
  };
  loadPage().catch(app.report);
  return loading;
}

/** How the latest question which pages there are has ended. */
export async function latestLoadResult({ device }: Pick<Parts, 'device'>): Promise<ActionResult> {
  return (await latestLoads.get(device)) ?? emptyResult;
}

async function load(app: Parts, force: boolean, since?: number): Promise<ActionResult> {
  storePhoneLocale(app.device.store);
  const answer = await loadRoutes(app, force, since).catch(app.report);
  storeOnlySupportedLocale(app.device.store);
  await applyLocale(app.device).catch(app.report);
  return answer ?? failedResult;
}

/**
 * The backend may have newer resources than it told before `cacheValidSince`. However many notice it at once, they are loaded once;
 * the start, for one, may be loading them just now. True when the backend has told which pages there are.
 */
export async function refreshRoutesIfOlderThan(app: Parts, since = Date.now(), force = true): Promise<boolean> {
  const { device } = app;
  const running = latestLoads.get(device);
  await running;
  const toldAt = routesReplacedAt(device.documents.routes);
  if (toldAt >= since && toldAt <= Date.now()) return true;
  const latest = latestLoads.get(device);
  const { outcome } = await (latest && latest !== running ? latest : loadRoutesAndTexts(app, force, since));
  return outcome === 'done';
}

/** What the shop has told so many milliseconds ago is as new as what it would tell now. */
const recentMs = 30_000;

/** For what nobody knows: it may be newer than the phone's resources. */
export function refreshRoutesIfOld(app: Parts): Promise<boolean> {
  return refreshRoutesIfOlderThan(app, Date.now() - recentMs);
}

async function loadRoutes(app: Parts, skipCache: boolean, cacheValidSince?: number): Promise<ActionResult> {
  const { network, device, sections } = app;
  const { store, documents } = device;
  await sections.waitForStored();
  const url = app.configurationUrl();
  const asking = network.request({ url, method: 'get', parameters: {}, skipCache, cacheValidSince });
  // The page for times without a network is needed most while no answer comes.
  store.write('offline_route', offlinePath);
  const offline = Route.read({ url: '', path: offlinePath, isPrivate: false });
  await documents.routes.put(new Map([[offlinePath, Route.write(offline) as JsonMap]])).catch(app.report);
  const answer = await asking;
  // On a first visit the sections come meanwhile, and may name another address.
  await sections.waitForAny();
  return url === app.configurationUrl() ? answer : loadRoutes(app, skipCache, cacheValidSince);
}

async function loadOfflinePage({ network, device }: Parts, skipCache: boolean): Promise<void> {
  const { store, documents } = device;
  const route = await findRoute(documents.routes, readSpecialRoutes(store).offlineData);
  if (route?.url) await network.request({ url: route.url, method: 'get', parameters: {}, skipCache });
}

/** Stores the phone's locale when none is stored. */
function storePhoneLocale(store: KeyValueStore): void {
  const { language, country } = storedLocale(store);
  if (language && country) return;
  const { baseName, region = 'US' } = new Intl.Locale(navigator.language);
  storeLocale(store, { language: baseName, country: region });
}

/** Those that the phone has kept. Newer ones come with answers. */
export async function loadTemplates({ device, templates, report }: Parts): Promise<void> {
  const stored = await device.documents.templates.getAll();
  addOrReplaceTemplates(templates, listOf(StoredTemplate).read(stored, report));
}

/** A shop with one language in one country leaves no choice. */
function storeOnlySupportedLocale(store: KeyValueStore): void {
  const [country, ...otherCountries] = parseList(store.read('supported_countries')).map(String);
  const [language, ...otherLanguages] = parseList(store.read('supported_languages')).map(String);
  if (!country || !language || otherCountries.length > 0 || otherLanguages.length > 0) return;
  storeLocale(store, { language, country });
}
