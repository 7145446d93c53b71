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
import { errorPage, notFoundPage, offlinePage } from '../pages/builtInPages';
import { addTabBar } from '../pages/tabBar';
import { clearSession, signOut } from '../session/signOut';
import { replaceFirstPageIfWrong } from '../start/startRoute';
import type { ActionRequest } from './actionHandler';
import { runPageChecks } from './pageChecks';
import { latestLoadResult, refreshRoutesIfOld } from './resources';

/** Asks the backend at the address that the action names. */
export async function callBackend(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const { url = '', type: method = 'get', preferNew: preferFresh, opensPage, role } = request;
  // Only a body is read by nobody on the way.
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

/** What the backend gets of an action's parameters. What a control without a `formId` holds has no name. */
export function omitAppParameters({ forceUpdate, '': nameless, ...own }: Texts): Texts {
  return Object.fromEntries(Object.entries(own).filter(([key]) => !key.toLowerCase().startsWith('galvor:')));
}

/** Loads the page of a route. */
export async function loadPage(path: string, parameters: Texts, app: AppServices): Promise<ActionResult> {
  if (path === '') return emptyResult;
  const answer = await requestPage(path, parameters, app).catch((error) => {
    app.report(error);
    return failedResult;
  });
  const result = await withNotFoundPage(answer, app);
  return hasNothingToShow(result) ? withErrorPage(app, path, result) : result;
}

/** Loads the page that asks for it again, past the cache. One that asks while it closes means the page below. */
export async function reloadPageOrPageBelow(id: string | undefined, app: AppServices): Promise<ActionResult> {
  const { navigation, device } = app;
  const page = navigation.find(id) ?? navigation.current;
  if (id && page && page.id !== id) {
    reloadCurrentPage(app);
    return emptyResult;
  }
  const routes = await device.documents.routes.getAll();
  // Whoever came with a link still wants its page.
  if (routes.length < 2) return keepPostponedLinkDuring(app, () => signOut(app));
  if (page) navigation.update(page.id, { valid: true });
  const route = await findRouteOrRefresh(page?.path ?? '/', app);
  const parameters = { ...page?.parameters, forceUpdate: 'true', reload: 'true' };
  const result = route?.url
    ? await callBackend({ url: route.url, parameters, from: page?.path }, app)
    : await resultForMissingRoute(route, app);
  // It comes when the network is back.
  if (page && isUnansweredOrUnreadable(result)) navigation.update(page.id, { valid: false });
  return withNotFoundPage(result, app);
}

/** The page that the shopper sees loads again. */
export function reloadCurrentPage({ runOnPage }: Pick<AppServices, 'runOnPage'>, parameters: Texts = {}): void {
  runOnPage({ action: 'action:reload_page', type: 'get', parameters });
}

/** Calls the backend at "url", or loads the page again when there is none. */
export async function fetchOrReload(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const { parameters = {}, inList, page } = request;
  const { url, type, ...own } = parameters;
  if (url === undefined) return reloadPageOrPageBelow(page, app);
  const sent = inList ? { agregated: JSON.stringify([own]) } : own;
  return callBackend({ ...request, url, type, parameters: sent }, app);
}

/** The page that asks for it gets new parameters, and is fetched with them. */
export async function updatePageParameters(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const { navigation } = app;
  const asking = navigation.find(request.page);
  // A filter may have waited in the queue until the shopper had left its page. It means no other page.
  const isLate = request.role === 'filter' && request.page !== undefined && !asking;
  const page = asking ?? navigation.current;
  if (!page || isLate || request.isFollowed) return emptyResult;
  const { url, type, contextId, ...own } = omitSecrets(request);
  navigation.update(page.id, { parameters: own });
  const result = await fetchOrReload({ ...request, page: request.page ?? page.id }, app);
  // It is still the page of before.
  const isLatest = navigation.find(page.id)?.parameters === own;
  if (isRefused(result) && !result.render && isLatest) navigation.update(page.id, { parameters: page.parameters });
  return result;
}

async function requestPage(path: string, parameters: Texts, app: AppServices): Promise<ActionResult> {
  if (path === licensesPath) return (await import('../pages/licencesPage')).licencesPage(app.navigation.current?.theme);
  await app.lifecycle.configurationReady;
  const route = await findRouteOrRefresh(path, app);
  if (!route) return resultForMissingRoute(route, app);
  // What the cache has is from the last start, when prices and cart were others.
  const preferFresh = app.navigation.previousPath === undefined;
  const request = { url: route.url, parameters, fromPath: path, preferFresh, opensPage: true };
  const result = route.url ? await callBackend(request, app) : await resultForMissingRoute(route, app);
  const wasStartPage = isStartPage(path, app.device.store);
  if (preferFresh && result.outcome === 'missing' && hasNothingToShow(result) && (await refreshRoutesIfOld(app))) {
    // It has moved since the last start.
    const newer = await findRoute(app.device.documents.routes, path);
    if (newer && newer.url !== route.url) return requestPage(path, parameters, app);
    // The shop may begin with another one by now.
    if (wasStartPage && !(await replaceFirstPageIfWrong(app, path))) return emptyResult;
  }
  runPageChecks(path, app, result.outcome !== 'done');
  return result;
}

/** A route that nobody knows may be newer than the app's resources. Null when the shop says that it has no such page. */
export async function findRouteOrRefresh(path: string, app: AppServices): Promise<Route | null | undefined> {
  const { routes } = app.device.documents;
  const known = await findRoute(routes, path);
  if (known) return known;
  const areNewest = await refreshRoutesIfOld(app);
  return (await findRoute(routes, path)) ?? (areNewest ? null : undefined);
}

/**
 * The shop has no such page, or could not say which pages it has. A route without an address is the app's own page for
 * such times.
 */
async function resultForMissingRoute(route: Route | null | undefined, app: AppServices): Promise<ActionResult> {
  if (route === null) return missingResult;
  return isUnreached(await latestLoadResult(app)) ? unreachedResult : unansweredResult;
}

/** Nobody is to look for a fault in their network when the shop has no such page. */
async function withNotFoundPage(result: ActionResult, { session, device }: AppServices): Promise<ActionResult> {
  if (result.outcome !== 'missing' || !hasNothingToShow(result)) return result;
  const { home, entrance } = readSpecialRoutes(device.store);
  const render = notFoundPage(result, (await session.isSignedIn()) ? home : entrance);
  return { ...result, message: undefined, render };
}

/** The backend has its own pages for failures, or leads elsewhere; only without either the app steps in. */
export function hasNothingToShow({ outcome, render, goTo, closePage, refreshPreviousPage }: ActionResult): boolean {
  return outcome !== 'done' && !render && !goTo && !closePage && !refreshPreviousPage;
}

/** The page of a route while there is nothing else to show. What the answer wants done besides still holds. */
export function withErrorPage(
  { device: { isOnline, store }, navigation }: AppServices,
  path: string,
  answer: ActionResult,
): ActionResult {
  const { render = {}, ...rest } = isOnline()
    ? { ...answer, message: undefined, render: errorPage(answer) }
    : offlinePage(store);
  return { ...rest, offline: true, render: addTabBar(render, path, navigation) };
}
