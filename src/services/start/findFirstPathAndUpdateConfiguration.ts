import { hasStoredAllStartRoutes } from '../../network/specialRoutes';
import { loadRoutesAndTexts, loadRoutesUnlessNewerThan, loadTemplates } from '../actions/resources';
import type { AppServices } from '../appServices';
import { findStartRoute, replaceFirstPageIfWrong } from './startRoute';

/**
 * Loads what the first page depends on, such as the routes, and returns the path of that page. Everything else starts
 * after the first page. This runs at the start and after each sign-out. `resources` are the routes and texts, if they
 * are already being loaded.
 */
export async function findFirstPathAndUpdateConfiguration(
  app: AppServices,
  resources?: Promise<unknown>,
): Promise<string> {
  const { lifecycle, device, sections, report } = app;
  const hasRoutes = hasStoredAllStartRoutes(device.store);
  const routes = resources ?? (hasRoutes ? refreshRoutesAfterFirstPage(app) : loadRoutesAndTexts(app));
  const settings = sections.loadSectionsWithinTimeLimit();
  loadTemplates(app).catch(report);

  // With the routes of an earlier visit, the first page can be requested at once. Without any, the app could only show
  // an error page, so it waits until the routes are loaded.
  lifecycle.configurationReady = hasRoutes ? settings : Promise.all([routes, settings]);
  if (!hasRoutes) await lifecycle.configurationReady;

  const path = await findStartRoute(app);
  // New routes may name another first page.
  routes.then(() => replaceFirstPageIfWrong(app, path)).catch(report);
  return path;
}

/** Loads the routes again after the first page has appeared, so that this doesn't slow it down. */
function refreshRoutesAfterFirstPage(app: AppServices): Promise<unknown> {
  const { lifecycle } = app;
  // When the app has just been opened, routes that were loaded since then are up to date. After a sign-out, the routes
  // are always loaded again.
  const since = lifecycle.isFirstPageShown ? Date.now() : performance.timeOrigin;
  return lifecycle.firstPageShown.then(() => loadRoutesUnlessNewerThan(app, since, { skipCache: false }));
}
