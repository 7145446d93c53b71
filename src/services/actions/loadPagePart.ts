import { type ActionResult, emptyResult } from '../../engine/actions/response';
import { roles } from '../../engine/actions/roles';
import { findRoute, type Route } from '../../network/routes';
import type { AppServices } from '../appServices';
import { parseAppAddress } from '../navigation/appAddress';
import type { ActionRequest } from './actionHandler';
import { callBackend, hasNothingToShow, searchRoute, withErrorPage } from './loadPage';
import { openUrl } from './openPage';

/**
 * Loads a part of a page, such as the next products of a list. If the URL is the path of another page, opens that page
 * instead. If the request fails, the result is an error page. Only a call that changes something, such as an order,
 * keeps the current page after a failure.
 */
export async function loadPagePart(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  app.messages.hideReadNotice();
  const result = await openOrRequestTarget(request, app);
  const isChange = request.role !== undefined && roles[request.role].changeBy !== undefined;
  if (isChange || !hasNothingToShow(result)) return result;
  return withErrorPage(app, app.navigation.findPage(request.page)?.path ?? '', result);
}

/** If the URL of the request is the path of a page, opens that page. Otherwise requests a part of the current page. */
async function openOrRequestTarget(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const { url = '', type } = request;
  if (!url.startsWith('/')) return callBackend(request, app);
  const { path } = parseAppAddress(url);
  const { pagesInStack, bottomBarRoutes } = app.navigation;
  const isOtherTab = pagesInStack.length > 1 && bottomBarRoutes.includes(path);
  // A tab replaces the whole navigation stack, so there is no older copy to close.
  if (isOtherTab) return openUrl(request, app);
  const route = await findRouteOrReloadOldRoutesForNavigation(path, type, app);
  if (route) return openPageAndCloseOlderCopy(request, app);
  return type === 'navigation' ? emptyResult : callBackend(request, app);
}

/**
 * Finds the route of a path, if it is the path of a page. For example, "/orders" can be the path of a page or a
 * relative URL of the backend.
 */
async function findRouteOrReloadOldRoutesForNavigation(
  path: string,
  actionType: string | undefined,
  app: AppServices,
): Promise<Route | undefined> {
  // An action of the type "navigation" always leads to a page. If the page is unknown, it may be new, so the routes are
  // loaded again.
  if (actionType === 'navigation') return (await searchRoute(path, app)).route;
  // Actions of other types, such as "get", usually request a relative URL of the backend. They don't wait for new
  // routes.
  return findRoute(app.device.documents.routes, path);
}

/** Opens a page. If it is already open, the new one replaces it, so that the shopper doesn't go back to the same page. */
function openPageAndCloseOlderCopy(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const parameters = { ...request.parameters, replaceRoute: 'true', introAnimation: 'fade' };
  return openUrl({ ...request, parameters }, app);
}
