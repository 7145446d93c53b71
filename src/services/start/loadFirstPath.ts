import { hasStoredAllStartPagePaths } from '../../network/specialRoutes';
import { loadResources, refreshRoutes } from '../actions/resources';
import type { AppServices } from '../appServices';
import { chooseFirstPagePathForShopper, replaceOnlyPageIfWrong } from './startRoute';

/**
 * Returns the path of the first page. If the routes and texts of the shop are already being loaded, `resources` resolves
 * when they have arrived. This function also sets `configurationReady`, for which every request for a page waits.
 */
export function loadFirstPath(app: AppServices, resources?: Promise<unknown>): Promise<string> {
  const hasRoutes = hasStoredAllStartPagePaths(app.device.store);
  return hasRoutes ? chooseFromStoredRoutes(app, resources) : chooseAfterLoadingRoutes(app, resources);
}

/**
 * Loads the shop's routes, and then chooses the first page. This is needed on the first visit and after a sign-out:
 * without routes, the app could only show an error page.
 */
async function chooseAfterLoadingRoutes(
  app: AppServices,
  resources: Promise<unknown> = loadResources(app),
): Promise<string> {
  const { lifecycle, sections } = app;
  lifecycle.configurationReady = Promise.all([resources, sections.loadAnySectionsOrTimeOut()]);
  await lifecycle.configurationReady;
  return chooseFirstPagePathForShopper(app);
}

/** Chooses the first page from the stored routes. When new routes have arrived, replaces the page if necessary. */
async function chooseFromStoredRoutes(
  app: AppServices,
  newRoutes: Promise<unknown> = refreshRoutesAfterFirstPage(app),
): Promise<string> {
  const { lifecycle, sections, report } = app;
  lifecycle.configurationReady = sections.loadAnySectionsOrTimeOut();
  const path = await chooseFirstPagePathForShopper(app);
  // The new routes may name another first page.
  newRoutes.then(() => replaceOnlyPageIfWrong(app, path)).catch(report);
  return path;
}

/** Loads the routes again, but only after the first page has appeared, so that the request doesn't delay the page. */
function refreshRoutesAfterFirstPage(app: AppServices): Promise<unknown> {
  const { lifecycle } = app;
  // While the app is starting, routes that were loaded since the launch are new enough. After that, this function only
  // runs when the shopper has signed out, and then the routes must always be loaded again.
  const since = lifecycle.isFirstPageShown ? Date.now() : performance.timeOrigin;
  return lifecycle.firstPageShown.then(() => refreshRoutes(app, since, { skipCache: false }));
}
