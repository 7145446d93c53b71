import { hasStoredRoutes } from '../../network/specialRoutes';
import { loadRoutesAndTexts, loadTemplates, refreshRoutesIfOlderThan } from '../actions/resources';
import type { AppServices } from '../appServices';
import { findStartRoute, replaceFirstPageIfWrong } from './startRoute';

/**
 * Loads what the first page depends on, such as the routes, and returns the path of that page. Everything else starts
 * after the first page. This runs at the start and after each sign-out. `loading` are resources that are already being
 * loaded.
 */
export async function prepareFirstPage(app: AppServices, loading?: Promise<unknown>): Promise<string> {
  const { lifecycle, device, sections, report } = app;
  const isKnown = hasStoredRoutes(device.store);
  // Routes that were loaded since the app was opened are up to date.
  const begunAt = lifecycle.isFirstPageShown ? Date.now() : performance.timeOrigin;
  const later = () => lifecycle.firstPageShown.then(() => refreshRoutesIfOlderThan(app, begunAt, false));
  const resources = loading ?? (isKnown ? later() : loadRoutesAndTexts(app));
  const settings = sections.waitForAny();
  loadTemplates(app).catch(report);
  // Without routes, the app could only show an error page. So it waits for them.
  lifecycle.configurationReady = isKnown ? settings : Promise.all([resources, settings]);
  if (!isKnown) await lifecycle.configurationReady;
  const route = await findStartRoute(app);
  resources.then(() => replaceFirstPageIfWrong(app, route)).catch(report);
  return route;
}
