import { hasStoredRoutes } from '../../network/specialRoutes';
import { loadRoutesAndTexts, loadTemplates, refreshRoutesIfOlderThan } from '../actions/resources';
import type { AppServices } from '../appServices';
import { findStartRoute, replaceFirstPageIfWrong } from './startRoute';

/**
 * Finds out what the first page depends on, and gives its route: locale, routes, and who is signed in. All else begins
 * behind that page, also the question for newer routes. It runs at the start and after each sign-out. `loading` are the
 * resources that are on their way already.
 */
export async function prepareFirstPage(app: AppServices, loading?: Promise<unknown>): Promise<string> {
  const { lifecycle, device, sections, report } = app;
  const isKnown = hasStoredRoutes(device.store);
  // What has come since the app was opened is as new as the routes will be.
  const begunAt = lifecycle.isFirstPageShown ? Date.now() : performance.timeOrigin;
  const later = () => lifecycle.firstPageShown.then(() => refreshRoutesIfOlderThan(app, begunAt, false));
  const resources = loading ?? (isKnown ? later() : loadRoutesAndTexts(app));
  const settings = sections.waitForAny();
  loadTemplates(app).catch(report);
  // An app that knows no routes has no page to show but one of failure, and that would only frighten.
  lifecycle.configurationReady = isKnown ? settings : Promise.all([resources, settings]);
  if (!isKnown) await lifecycle.configurationReady;
  const route = await findStartRoute(app);
  resources.then(() => replaceFirstPageIfWrong(app, route)).catch(report);
  return route;
}
