import { hasStoredRoutes } from '../../network/specialRoutes';
import { loadResources, loadTemplates, renewResources } from '../actions/resources';
import type { AppParts } from '../parts';
import { isStillRight, startRoute } from './startRoute';

/**
 * Finds out what the first page depends on, and gives its route: locale, routes, and who is signed in. All else begins
 * behind that page, also the question for newer routes. It runs at the start and after each sign-out. `loading` are the
 * resources that are on their way already.
 */
export async function launch(app: AppParts, loading?: Promise<unknown>): Promise<string> {
  const { life, device, sections, report } = app;
  const isKnown = hasStoredRoutes(device.store);
  // What has come since the app was opened is as new as the routes will be.
  const begunAt = life.isCalm ? Date.now() : performance.timeOrigin;
  const later = () => life.calm.then(() => renewResources(app, begunAt, false));
  const resources = loading ?? (isKnown ? later() : loadResources(app));
  const settings = sections.known();
  loadTemplates(app).catch(report);
  // An app that knows no routes has no page to show but one of failure, and that would only frighten.
  life.ready = isKnown ? settings : Promise.all([resources, settings]);
  if (!isKnown) await life.ready;
  const route = await startRoute(app);
  resources.then(() => isStillRight(app, route)).catch(report);
  return route;
}
