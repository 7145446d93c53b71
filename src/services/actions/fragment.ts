import { type ActionResult, emptyResult } from '../../engine/actions/response';
import { roles } from '../../engine/actions/roles';
import { findRoute } from '../../network/routes';
import { readAppAddress } from '../navigation/address';
import type { AppParts } from '../parts';
import type { ActionRequest } from './handler';
import { callBackend, hasNothingToShow, resolveRoute, standIn } from './loading';
import { openPage } from './opening';

/** Loads a part of a page, or the page of a tab. Where something was to change, the page stays when that fails. */
export async function loadFragment(request: ActionRequest, app: AppParts): Promise<ActionResult> {
  const result = await askForFragment(request, app);
  const isAsked = request.role === undefined || roles[request.role].changeBy === undefined;
  return isAsked && hasNothingToShow(result)
    ? standIn(app, app.navigation.find(request.page)?.path ?? '', result)
    : result;
}

async function askForFragment(request: ActionRequest, app: AppParts) {
  const { url = '', type, parameters = {} } = request;
  const { routes } = app.device.documents;
  if (url === '') return emptyResult;
  const { navigation, messages } = app;
  messages.goOn();
  if (!url.startsWith('/')) return callBackend(request, app);
  const { path } = readAppAddress(url);
  if (navigation.pages.length > 1 && navigation.bottomBarRoutes.includes(path)) return openPage(request, app);
  const own = { ...parameters, replaceRoute: 'true', introAnimation: 'fade' };
  const isPage = type === 'navigation';
  const route = await (isPage ? resolveRoute(path, app) : findRoute(routes, path));
  if (route) return openPage({ ...request, parameters: own }, app);
  return isPage ? emptyResult : callBackend(request, app);
}
