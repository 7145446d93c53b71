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
import { isHomeOrEntrancePage, readHomeAndSpecialPagePaths } from '../../network/specialRoutes';
import type { AppServices } from '../appServices';
import { keepPostponedLinkDuring } from '../links/links';
import type { Navigation, OpenPage } from '../navigation/navigation';
import {
  createErrorPageWithReloadButton,
  createNotFoundPage,
  readStoredOrCreateOfflinePage,
} from '../pages/builtInPages';
import { addTabBar } from '../pages/tabBar';
import { deleteShopperData, deleteShopperDataAndRestart } from '../session/signOut';
import { replaceOnlyPageIfWrong } from '../start/startRoute';
import type { ActionRequest } from './actionHandler';
import { refreshOldRoutes, waitForRoutes } from './resources';
import { runTasksAfterPageLoad } from './tasksAfterPageLoad';

/**
 * Sends a request to the URL of the action. If the document has set the parameter `silentLogout`, signs the shopper out
 * afterwards. The page stays open.
 */
export async function callBackend(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  // URLs appear in the logs of proxies and servers, so secrets are only sent in a body.
  const parameters = methodHasBody(request.type ?? 'get') ? (request.parameters ?? {}) : omitSecrets(request);
  const { forceUpdate: skipCache, silentLogout } = RequestParameters.read(parameters, app.report);
  const result = await sendRequest({ ...request, parameters: omitAppParameters(parameters) }, skipCache, app);
  // Without a network, the request hasn't reached the backend, so the shopper stays signed in.
  if (silentLogout && app.device.isOnline()) await deleteShopperData(app, { keepConfiguration: true });
  return result;
}

function sendRequest(request: ActionRequest, skipCache: boolean, { network }: AppServices): Promise<ActionResult> {
  const { url = '', type: method = 'get', parameters = {}, secretKeys, preferFresh, opensPage } = request;
  return network.request({
    url,
    method,
    parameters,
    secretKeys,
    skipCache,
    preferFresh,
    opensPage,
    fromPath: request.from,
    // A page sends a "notice" by itself, for example when the shopper has seen the page. Nobody waits for the response.
    inBackground: request.role === 'notice' || undefined,
  });
}

/**
 * Removes the parameters that the backend doesn't need: those that are meant for the app, and the one with an empty
 * name, which comes from inputs without a `formId`.
 */
export function omitAppParameters({ forceUpdate, '': nameless, ...others }: Texts): Texts {
  return Object.fromEntries(Object.entries(others).filter(([key]) => !key.toLowerCase().startsWith('galvor:')));
}

/** Loads the page of a route. If there is nothing to show, the result is an error page. */
export async function loadPageOrErrorPage(path: string, parameters: Texts, app: AppServices): Promise<ActionResult> {
  if (path === '') return emptyResult;
  const loading = path === licensesPath ? loadLicencesPage(app) : requestPage(path, parameters, app);
  const response = (await loading.catch(app.report)) ?? failedResult;
  const result = isPageMissing(response) ? await withNotFoundPage(response, app) : response;
  return hasNothingToShow(result) ? withErrorOrOfflinePage(app, path, result) : result;
}

/** Creates the page with the licences of the app's libraries, which needs no backend. */
async function loadLicencesPage({ navigation }: AppServices): Promise<ActionResult> {
  const { createLicencesPage } = await import('../pages/licencesPage');
  return createLicencesPage(navigation.currentPage?.theme);
}

/**
 * Reloads the page with this id, without using the cache. If the page has just been closed, the page that is now on top
 * is reloaded instead. If the phone has lost the shop's routes, signs the shopper out and restarts the app, which loads
 * the routes again.
 */
export async function reloadPage(pageId: string | undefined, app: AppServices): Promise<ActionResult> {
  const { navigation, device } = app;
  const page = navigation.findPage(pageId) ?? navigation.currentPage;
  const wasClosed = pageId && page && page.id !== pageId;
  if (wasClosed) {
    // The result of this function belongs to the closed page. So the page on top starts a reload of its own, and gets
    // the result of that.
    reloadCurrentPage(app);
    return emptyResult;
  }
  const areRoutesLost = hasOnlyOfflineRoute(await device.documents.routes.getAll());
  // If the shopper has followed a link, the linked page opens after the restart.
  if (areRoutesLost) return keepPostponedLinkDuring(app, () => deleteShopperDataAndRestart(app));
  return page ? requestPageAgain(page, app) : emptyResult;
}

/** The app always stores a route for its own offline page. All other routes come from the shop. */
function hasOnlyOfflineRoute(routes: readonly unknown[]): boolean {
  return routes.length < 2;
}

/** Requests a page again. If there is no response, the page is marked as outdated, so that it is reloaded later. */
async function requestPageAgain({ id, path, parameters }: OpenPage, app: AppServices): Promise<ActionResult> {
  const { navigation } = app;
  // Every navigation reloads a page that is marked as outdated. Remove the mark before the request, so that the page
  // isn't reloaded twice.
  navigation.updatePage(id, { valid: true });
  const request = { parameters: { ...parameters, forceUpdate: 'true', reload: 'true' }, from: path };
  const result = await requestRoute(await findRouteOrReloadOldRoutes(path, app), request, app);
  // Mark the page as outdated, so that it is reloaded when the network is back.
  if (isUnansweredOrUnreadable(result)) navigation.updatePage(id, { valid: false });
  return isPageMissing(result) ? withNotFoundPage(result, app) : result;
}

/** Reloads the page that the shopper sees. */
export function reloadCurrentPage({ runOnPage }: Pick<AppServices, 'runOnPage'>, parameters: Texts = {}): void {
  runOnPage({ action: 'action:reload_page', type: 'get', parameters });
}

/** Sends a request to the URL in the parameter `url`. Without this parameter, reloads the page. */
export async function callUrlOrReloadPage(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const { parameters = {}, sendsParametersAsList, page } = request;
  const { url, type, ...others } = parameters;
  if (url === undefined) return reloadPage(page, app);
  // "agregated" is the backend's spelling.
  const sent = sendsParametersAsList ? { agregated: JSON.stringify([others]) } : others;
  return callBackend({ ...request, url, type, parameters: sent }, app);
}

/**
 * Changes the parameters of the page, for example a filter of a product list, and reloads the page with them. If the
 * backend refuses the new parameters, the page gets back the earlier ones.
 */
export async function reloadWithNewParametersOrUndo(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const { navigation } = app;
  const page = findRequestingPage(request, navigation);
  // If the shopper changes a filter twice while a request is running, both calls run right after each other. Only the
  // latest filter counts, so only the last call changes the page.
  if (!page || request.anotherCallFollows) return emptyResult;

  const { id, parameters: earlierParameters } = page;
  // `url`, `type` and `contextId` only belong to this request. All other parameters become those of the page.
  const { url, type, contextId, ...newParameters } = omitSecrets(request);
  navigation.updatePage(id, { parameters: newParameters });
  const result = await callUrlOrReloadPage({ ...request, page: request.page ?? id }, app);

  // Without new content, the page still shows the content for the earlier parameters.
  const showsOldContent = isRefused(result) && !result.render;
  // `newParameters` is an object that only this call has created. If the page has another one by now, the shopper has
  // chosen another filter in the meantime, which must stay.
  const hasNewerFilter = navigation.findPage(id)?.parameters !== newParameters;
  if (showsOldContent && !hasNewerFilter) navigation.updatePage(id, { parameters: earlierParameters });
  return result;
}

/** Returns the page that has sent a request. If that page is closed, returns the page on top. */
function findRequestingPage({ page: id, role }: ActionRequest, navigation: Navigation): OpenPage | undefined {
  const page = navigation.findPage(id);
  // A filter may still wait in the queue when the shopper leaves its page. It must not change the next page.
  const isLateFilter = role === 'filter' && id !== undefined && !page;
  return isLateFilter ? undefined : (page ?? navigation.currentPage);
}

/**
 * Requests the page at `path`, and then starts the tasks that wait for a loaded page, such as asking for consent. If
 * the shop has moved the app's first page, requests the page at its new URL.
 */
async function requestPage(path: string, parameters: Texts, app: AppServices): Promise<ActionResult> {
  await app.lifecycle.configurationReady;
  const search = await findRouteOrReloadOldRoutes(path, app);
  const isFirstPage = app.navigation.latestReferrerPath === undefined;
  // The first page may be cached from an earlier visit. The prices and the cart may have changed since.
  const request = { parameters, from: path, preferFresh: isFirstPage, opensPage: true };
  const result = await requestRoute(search, request, app);
  const { route } = search;
  if (!route) return result;
  const mayHaveMoved = isFirstPage && isPageMissing(result);
  const movedPage = mayHaveMoved ? await requestMovedPage(path, route, parameters, app) : undefined;
  // The tasks start only once: with the request for the new URL, or with the page that opens instead of this one.
  if (movedPage) return movedPage;
  runTasksAfterPageLoad(path, app, { hasFailed: result.outcome !== 'done' });
  return result;
}

/**
 * Loads the latest routes and looks for the first page in them, because the shop may have moved the page since the last
 * visit. If the page has a new URL, returns the page from there. If the app opens another first page instead, returns
 * an empty result. If nothing has changed, returns undefined.
 */
async function requestMovedPage(
  path: string,
  oldRoute: Route,
  parameters: Texts,
  app: AppServices,
): Promise<ActionResult | undefined> {
  const wasStartPage = isHomeOrEntrancePage(path, app.device.store);
  const { areUpToDate } = await refreshOldRoutes(app);
  if (!areUpToDate) return undefined;
  const route = await findRoute(app.device.documents.routes, path);
  if (route && route.url !== oldRoute.url) return requestPage(path, parameters, app);
  const isReplaced = wasStartPage && (await replaceOnlyPageIfWrong(app, path));
  return isReplaced ? emptyResult : undefined;
}

interface RouteSearch {
  readonly route?: Route | undefined;
  /**
   * Whether it is certain that the shop has no page with this path. While the routes are outdated and can't be loaded,
   * this isn't certain.
   */
  readonly isPageUnknown: boolean;
}

/** Finds the route of a path. An unknown path may be new, so the routes are loaded again if they are old. */
export async function findRouteOrReloadOldRoutes(path: string, app: AppServices): Promise<RouteSearch> {
  const { routes } = app.device.documents;
  const storedRoute = await findRoute(routes, path);
  if (storedRoute) return { route: storedRoute, isPageUnknown: false };
  const { areUpToDate } = await refreshOldRoutes(app);
  const route = await findRoute(routes, path);
  return { route, isPageUnknown: !route && areUpToDate };
}

/** Sends a request to the URL of a route. Without a route or a URL, the result says why the page can't be loaded. */
async function requestRoute(
  { route, isPageUnknown }: RouteSearch,
  request: ActionRequest,
  app: AppServices,
): Promise<ActionResult> {
  if (isPageUnknown) return missingResult;
  if (route?.url) return callBackend({ ...request, url: route.url }, app);
  // The shop's routes couldn't be loaded, so there is no URL to request for this path. Return whether the request for
  // the routes has reached the backend.
  return isUnreached(await waitForRoutes(app)) ? unreachedResult : unansweredResult;
}

/** Whether the requested page doesn't exist, and the backend sent nothing else to show. */
function isPageMissing(result: ActionResult): boolean {
  return result.outcome === 'missing' && hasNothingToShow(result);
}

/**
 * Adds a "page not found" page to a result. The usual error page would make shoppers look for a problem with their
 * network.
 */
async function withNotFoundPage(result: ActionResult, { session, device }: AppServices): Promise<ActionResult> {
  const { home, entrance } = readHomeAndSpecialPagePaths(device.store);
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

/**
 * Adds the app's error page to a failed result, and keeps all other effects of the result. If the phone is offline, the
 * offline page replaces the whole result.
 */
export function withErrorOrOfflinePage(app: AppServices, pathForTabBar: string, failed: ActionResult): ActionResult {
  const { device, navigation } = app;
  const result = device.isOnline()
    ? { ...failed, message: undefined, render: createErrorPageWithReloadButton(failed) }
    : readStoredOrCreateOfflinePage(device.store);
  return { ...result, offline: true, render: addTabBar(result.render ?? {}, pathForTabBar, navigation) };
}
