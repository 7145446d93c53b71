import { type ActionResult, emptyResult } from '../../engine/actions/response';
import { readAddress } from '../navigation/address';
import type { ActionRequest, AppParts } from './handler';
import { callBackend, hasNothingToShow, resolveRoute, standIn } from './loading';
import { openPage } from './opening';

/** Loads a part of a page, or the page of a tab. */
export async function loadFragment(request: ActionRequest, app: AppParts): Promise<ActionResult> {
  const result = await askForFragment(request, app);
  return hasNothingToShow(result) ? standIn(app) : result;
}

async function askForFragment({ target = '', method, parameters = {} }: ActionRequest, app: AppParts) {
  if (target === '') return emptyResult;
  const { navigation, messages } = app;
  messages.hide();
  if (!target.startsWith('/')) return callBackend({ target, method, parameters }, app);
  const { path, query } = readAddress(target);
  if (navigation.pages.length > 1 && navigation.bottomBarRoutes.includes(path)) {
    return openPage({ target, parameters }, app);
  }
  const route = await resolveRoute(path, app);
  const own = { ...parameters, ...query, replaceRoute: 'true', introAnimation: 'fade' };
  return route ? openPage({ target: path, parameters: own }, app) : emptyResult;
}
