import { type ActionResult, emptyResult } from '../../engine/actions/response';
import { roles } from '../../engine/actions/roles';
import { findRoute } from '../../network/routes';
import type { AppServices } from '../appServices';
import { parseAppAddress } from '../navigation/appAddress';
import type { ActionRequest } from './actionHandler';
import { callBackendAndSignOutIfAsked, findRouteOrReloadRoutes, hasNothingToShow, withErrorPage } from './loadPage';
import { openPageOrSite } from './openPage';

/**
 * Loads a part of a page, or the page of a tab. If this fails, the result is an error page, except for a call that
 * changes something: then the page stays.
 */
export async function loadPagePartOrOpenPage(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const result = await requestPartOrOpenPage(request, app);
  const isChange = request.role !== undefined && roles[request.role].changeBy !== undefined;
  if (isChange || !hasNothingToShow(result)) return result;
  return withErrorPage(app, app.navigation.findPage(request.page)?.path ?? '', result);
}

async function requestPartOrOpenPage(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const { url = '', type } = request;
  const { navigation, messages, device } = app;
  messages.hideCurrentIfRead();
  if (!url.startsWith('/')) return callBackendAndSignOutIfAsked(request, app);

  const { path } = parseAppAddress(url);
  const isOtherTab = navigation.pagesInStack.length > 1 && navigation.bottomBarRoutes.includes(path);
  if (isOtherTab) return openPageOrSite(request, app);
  // With the type "navigation", the path must be a route. Otherwise it can also be a relative URL of the backend.
  const isRoute = type === 'navigation';
  const route = await (isRoute ? findRouteOrReloadRoutes(path, app) : findRoute(device.documents.routes, path));
  if (!route) return isRoute ? emptyResult : callBackendAndSignOutIfAsked(request, app);
  const parameters = { ...request.parameters, replaceRoute: 'true', introAnimation: 'fade' };
  return openPageOrSite({ ...request, parameters }, app);
}
