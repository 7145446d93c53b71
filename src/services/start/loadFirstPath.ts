import { hasStoredAllStartRoutes } from '../../network/specialRoutes';
import { loadResources, refreshRoutes } from '../actions/resources';
import type { AppServices } from '../appServices';
import { chooseFirstPagePathForShopper, replaceOnlyPageIfWrong } from './startRoute';

/**
 * Returns the path of the first page. On the first visit and after a sign-out, waits until the shop's routes are
 * loaded. Later visits begin with the stored routes, and load new ones after the first page has appeared. If the routes
 * and texts are already being loaded, `resources` resolves when they have arrived.
 */
export async function loadFirstPath(app: AppServices, resources?: Promise<unknown>): Promise<string> {
  const { lifecycle, device, sections, report } = app;
  if (!hasStoredAllStartRoutes(device.store)) {
    // Without routes, the app could only show an error page.
    const routes = resources ?? loadResources(app);
    lifecycle.configurationReady = Promise.all([routes, sections.loadAnySectionsOrTimeOut()]);
    await lifecycle.configurationReady;
    return chooseFirstPagePathForShopper(app);
  }
  const newRoutes = resources ?? refreshRoutesAfterFirstPage(app);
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
