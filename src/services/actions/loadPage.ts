import { RequestParameters } from '../../engine/actions/callParameters';
import {
  type ActionResult,
  emptyResult,
  failedResult,
  isRefused,
  isUnansweredOrUnreadable,
  isUnreached,
  missingResult,
  unansweredResult,
  unreachedResult,
} from '../../engine/actions/response';
import type { Texts } from '../../network/dependencies';
import { methodHasBody } from '../../network/network';
import { omitSecrets } from '../../network/parameters';
import { findRoute, licensesPath, type Route } from '../../network/routes';
import { isStartPage, readSpecialRoutes } from '../../network/specialRoutes';
import type { AppServices } from '../appServices';
import { keepPostponedLinkDuring } from '../links/links';
import type { OpenPage } from '../navigation/navigation';
import { createErrorPage, createNotFoundPage, readOrCreateOfflinePage } from '../pages/builtInPages';
import { addTabBar } from '../pages/tabBar';
import { clearSession, signOut } from '../session/signOut';
import { replaceFirstPageIfWrong } from '../start/startRoute';
import type { ActionRequest } from './actionHandler';
import { loadRoutesUnlessRecent, waitForLatestRoutesResult } from './resources';
import { runTasksAfterPageLoad } from './tasksAfterPageLoad';

/** Sends a request to the URL of the action. With the parameter `silentLogout`, it also signs the shopper out. */
export async function callBackendAndSignOutIfAsked(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const { url = '', type: method = 'get', preferFresh, opensPage, role } = request;
  // URLs appear in the logs of proxies and servers, so secrets are only sent in a body.
  const parameters = methodHasBody(method) ? (request.parameters ?? {}) : omitSecrets(request);
  const { forceUpdate: skipCache, silentLogout } = RequestParameters.read(parameters, app.report);
  const result = await app.network.request({
    url,
    method,
    parameters: omitAppParameters(parameters),
    skipCache,
    preferFresh,
    opensPage,
    inBackground: role === 'notice' || undefined,
    secretKeys: request.secretKeys,
    fromPath: request.from,
  });
  if (silentLogout && app.device.isOnline()) await clearSession(app, { keepConfiguration: true });
  return result;
}

/** Removes the parameters that the backend doesn't need. Inputs without a `formId` have an empty name. */
export function omitAppParameters({ forceUpdate, '': nameless, ...others }: Texts): Texts {
  return Object.fromEntries(Object.entries(others).filter(([key]) => !key.toLowerCase().startsWith('galvor:')));
}

/** Loads the page of a route. If there is nothing to show, the result is an error page. */
export async function loadPageOrErrorPage(path: string, parameters: Texts, app: AppServices): Promise<ActionResult> {
  if (path === '') return emptyResult;
  const response = await requestPage(path, parameters, app).catch((error) => {
    app.report(error);
    return failedResult;
  });
  const result = await withNotFoundPage(response, app);
  return hasNothingToShow(result) ? withErrorPage(app, path, result) : result;
}

/**
 * Reloads the page with this id, without using the cache. If the page has just been closed, the page that is now on top
 * is reloaded instead. If the app has lost its routes, it starts again.
 */
export async function reloadPageOrRestartIfRoutesLost(id: string | undefined, app: AppServices): Promise<ActionResult> {
  const { navigation } = app;
  const page = navigation.findPage(id) ?? navigation.current;
  const wasClosed = id && page && page.id !== id;
  if (wasClosed) {
    reloadCurrentPage(app);
    return emptyResult;
  }
  const routes = await app.device.documents.routes.getAll();
  const hasLostRoutes = routes.length < 2;
  // The offline page is always stored. If it has the only route, the other routes were lost, and the app starts again.
  // If the shopper has followed a link, the linked page still opens afterwards.
  if (hasLostRoutes) return keepPostponedLinkDuring(app, () => signOut(app));

  if (page) navigation.updatePage(page.id, { valid: true });
  const result = await requestPageAgain(page, app);
  // An outdated page is reloaded when the network is back.
  if (page && isUnansweredOrUnreadable(result)) navigation.updatePage(page.id, { valid: false });
  return withNotFoundPage(result, app);
}

async function requestPageAgain(page: OpenPage | undefined, app: AppServices): Promise<ActionResult> {
  const route = await findRouteOrReloadRoutes(page?.path ?? '/', app);
  if (!route?.url) return resultForMissingRoute(route, app);
  const parameters = { ...page?.parameters, forceUpdate: 'true', reload: 'true' };
  return callBackendAndSignOutIfAsked({ url: route.url, parameters, from: page?.path }, app);
}

/** Reloads the page that the shopper sees. */
export function reloadCurrentPage({ runOnPage }: Pick<AppServices, 'runOnPage'>, parameters: Texts = {}): void {
  runOnPage({ action: 'action:reload_page', type: 'get', parameters });
}

/** Sends a request to the URL in the parameter `url`. Without this parameter, reloads the page. */
export async function fetchUrlOrReloadPage(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const { parameters = {}, inList, page } = request;
  const { url, type, ...others } = parameters;
  if (url === undefined) return reloadPageOrRestartIfRoutesLost(page, app);
  const sent = inList ? { agregated: JSON.stringify([others]) } : others;
  return callBackendAndSignOutIfAsked({ ...request, url, type, parameters: sent }, app);
}

/** Changes the parameters of the page, and reloads the page with them. */
export async function changeParametersAndReloadPage(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const { navigation } = app;
  const ownPage = navigation.findPage(request.page);
  // A filter may still wait in the queue when the shopper leaves its page. It must not change another page then.
  const isLateFilter = request.role === 'filter' && request.page !== undefined && !ownPage;
  const page = ownPage ?? navigation.current;
  if (!page || isLateFilter || request.isFollowed) return emptyResult;

  // `url`, `type` and `contextId` only belong to this request. All other parameters become those of the page.
  const { url, type, contextId, ...parameters } = omitSecrets(request);
  navigation.updatePage(page.id, { parameters });
  const result = await fetchUrlOrReloadPage({ ...request, page: request.page ?? page.id }, app);
  // If the backend has refused the new parameters, the page gets back those that match its content.
  const showsOldContent = isRefused(result) && !result.render;
  const wasChangedAgain = navigation.findPage(page.id)?.parameters !== parameters;
  if (showsOldContent && !wasChangedAgain) navigation.updatePage(page.id, { parameters: page.parameters });
  return result;
}

async function requestPage(path: string, parameters: Texts, app: AppServices): Promise<ActionResult> {
  if (path === licensesPath) {
    const { createLicencesPage } = await import('../pages/licencesPage');
    return createLicencesPage(app.navigation.current?.theme);
  }
  await app.lifecycle.configurationReady;
  const route = await findRouteOrReloadRoutes(path, app);
  if (!route) return resultForMissingRoute(route, app);
  const isFirstPage = app.navigation.latestReferrerPath === undefined;
  // The first page may be cached from an earlier visit. The prices and the cart may have changed since.
  const request: ActionRequest = { url: route.url, parameters, from: path, preferFresh: isFirstPage, opensPage: true };
  const result = route.url ? await callBackendAndSignOutIfAsked(request, app) : await resultForMissingRoute(route, app);
  const isMissing = result.outcome === 'missing' && hasNothingToShow(result);
  const replacement = isFirstPage && isMissing && (await requestMovedFirstPage(path, route, parameters, app));
  if (replacement) return replacement;
  runTasksAfterPageLoad(path, app, { hasFailed: result.outcome !== 'done' });
  return result;
}

/**
 * Loads the routes again after the first page was missing at its URL. Returns the page from its new URL, or an empty
 * result if the app opens another first page instead. Returns undefined if neither is possible.
 */
async function requestMovedFirstPage(
  path: string,
  oldRoute: Route,
  parameters: Texts,
  app: AppServices,
): Promise<ActionResult | undefined> {
  const wasStartPage = isStartPage(path, app.device.store);
  if (!(await loadRoutesUnlessRecent(app))) return undefined;
  const route = await findRoute(app.device.documents.routes, path);
  if (route && route.url !== oldRoute.url) return requestPage(path, parameters, app);
  const isReplaced = wasStartPage && (await replaceFirstPageIfWrong(app, path));
  return isReplaced ? emptyResult : undefined;
}

/**
 * Finds the route of a path. An unknown path may be new, so the routes are loaded again if they are old. Returns null
 * if the shop has no such page, and undefined if the routes couldn't be loaded.
 */
export async function findRouteOrReloadRoutes(path: string, app: AppServices): Promise<Route | null | undefined> {
  const { routes } = app.device.documents;
  const storedRoute = await findRoute(routes, path);
  if (storedRoute) return storedRoute;
  const areUpToDate = await loadRoutesUnlessRecent(app);
  return (await findRoute(routes, path)) ?? (areUpToDate ? null : undefined);
}

/**
 * Returns the result for a page that has no URL to load. If the shop has no such page, the result says so. If the
 * routes couldn't be loaded, or if it is the app's built-in offline page, the result is that of a failed request.
 */
async function resultForMissingRoute(route: Route | null | undefined, app: AppServices): Promise<ActionResult> {
  if (route === null) return missingResult;
  return isUnreached(await waitForLatestRoutesResult(app)) ? unreachedResult : unansweredResult;
}

/**
 * Adds a "page not found" page if the shop has no such page. The usual error page would make shoppers look for a
 * problem with their network.
 */
async function withNotFoundPage(result: ActionResult, { session, device }: AppServices): Promise<ActionResult> {
  if (result.outcome !== 'missing' || !hasNothingToShow(result)) return result;
  const { home, entrance } = readSpecialRoutes(device.store);
  const render = createNotFoundPage(result, (await session.isSignedIn()) ? home : entrance);
  return { ...result, message: undefined, render };
}

/**
 * Whether a failed response contains no page and leads to no other page. Only then does the app show its own error
 * page.
 */
export function hasNothingToShow({ outcome, render, goTo, closePage, refreshPreviousPage }: ActionResult): boolean {
  return outcome !== 'done' && !render && !goTo && !closePage && !refreshPreviousPage;
}

/** Adds the app's error page or offline page to a failed result. All other effects of the result are kept. */
export function withErrorPage(
  { device: { isOnline, store }, navigation }: AppServices,
  path: string,
  failed: ActionResult,
): ActionResult {
  const { render = {}, ...others } = isOnline()
    ? { ...failed, message: undefined, render: createErrorPage(failed) }
    : readOrCreateOfflinePage(store);
  return { ...others, offline: true, render: addTabBar(render, path, navigation) };
}
