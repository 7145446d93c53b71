import { type ActionResult, emptyResult } from '../../engine/actions/response';
import { roles } from '../../engine/actions/roles';
import { findRoute } from '../../network/routes';
import type { AppServices } from '../appServices';
import { parseAppAddress } from '../navigation/appAddress';
import type { ActionRequest } from './actionHandler';
import { callBackend, findRouteOrRefresh, hasNothingToShow, withErrorPage } from './loadPage';
import { openPageOrSite } from './openPage';

/**
 * Loads a part of a page, or the page of a tab. If this fails, the result is an error page, except for a call that
 * changes something: then the page stays.
 */
export async function loadFragment(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const result = await requestFragment(request, app);
  const isAsked = request.role === undefined || roles[request.role].changeBy === undefined;
  return isAsked && hasNothingToShow(result)
    ? withErrorPage(app, app.navigation.find(request.page)?.path ?? '', result)
    : result;
}

async function requestFragment(request: ActionRequest, app: AppServices) {
  const { url = '', type, parameters = {} } = request;
  const { routes } = app.device.documents;
  if (url === '') return emptyResult;
  const { navigation, messages } = app;
  messages.hideIfRead();
  if (!url.startsWith('/')) return callBackend(request, app);
  const { path } = parseAppAddress(url);
  if (navigation.pages.length > 1 && navigation.bottomBarRoutes.includes(path)) return openPageOrSite(request, app);
  const own = { ...parameters, replaceRoute: 'true', introAnimation: 'fade' };
  const isPage = type === 'navigation';
  const route = await (isPage ? findRouteOrRefresh(path, app) : findRoute(routes, path));
  if (route) return openPageOrSite({ ...request, parameters: own }, app);
  return isPage ? emptyResult : callBackend(request, app);
}
