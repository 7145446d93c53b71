import { type ActionResult, emptyResult } from '../../engine/actions/response';
import { roles } from '../../engine/actions/roles';
import { findRoute } from '../../network/routes';
import type { AppServices } from '../appServices';
import { parseAppAddress } from '../navigation/appAddress';
import type { ActionRequest } from './actionHandler';
import { callBackend, findRouteOrReloadOldRoutes, hasNothingToShow, withErrorOrOfflinePage } from './loadPage';
import { openPageOrSite } from './openPage';

/**
 * Loads a part of a page, such as the next products of a list. If the URL is the path of another page, opens that page
 * instead. If the request fails, the result is an error page. Only a call that changes something, such as an order,
 * keeps the current page after a failure.
 */
export async function loadPagePart(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  app.messages.hideCurrentIfRead();
  const result = await openOrRequestTarget(request, app);
  const isChange = request.role !== undefined && roles[request.role].changeBy !== undefined;
  if (isChange || !hasNothingToShow(result)) return result;
  return withErrorOrOfflinePage(app, app.navigation.findPage(request.page)?.path ?? '', result);
}

/**
 * If the URL of the request is the path of a page, opens that page. Otherwise requests a part of the current page from
 * the backend.
 */
async function openOrRequestTarget(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const { url = '', type } = request;
  if (!url.startsWith('/')) return callBackend(request, app);
  const { path } = parseAppAddress(url);
  const { pagesInStack, bottomBarRoutes } = app.navigation;
  // A tab replaces the whole navigation stack, so there is no older copy of its page to close.
  if (pagesInStack.length > 1 && bottomBarRoutes.includes(path)) return openPageOrSite(request, app);

  if (type === 'navigation') {
    // This type always leads to a page. An unknown page may be new, so the routes are loaded again to find it.
    const { route } = await findRouteOrReloadOldRoutes(path, app);
    return route ? openPageInPlaceOfOlderCopy(request, app) : emptyResult;
  }
  // With other types, "/orders" is either the path of a page or a relative URL of the backend.
  const route = await findRoute(app.device.documents.routes, path);
  return route ? openPageInPlaceOfOlderCopy(request, app) : callBackend(request, app);
}

/** Opens a page. If it is already open, the new one replaces it, so that the shopper doesn't go back to the same page. */
function openPageInPlaceOfOlderCopy(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const parameters = { ...request.parameters, replaceRoute: 'true', introAnimation: 'fade' };
  return openPageOrSite({ ...request, parameters }, app);
}
