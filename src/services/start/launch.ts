import { loadResources } from '../actions/resources';
import type { AppParts } from '../parts';
import { isStillRight, startRoute } from './startRoute';

/**
 * Finds out what the first page depends on, and gives its route: locale, routes, and who is signed in. All else begins
 * behind that page. It runs at the start and after each sign-out.
 */
export async function launch(app: AppParts, resources = loadResources(app)): Promise<string> {
  const { life, device, sections, report } = app;
  const { store } = device;
  const isKnown = store.read('public_route') !== undefined;
  const settings = sections.known();
  // An app that knows no routes has no page to show but one of failure, and that would only frighten.
  life.ready = isKnown ? settings : Promise.all([resources, settings]);
  if (!isKnown) await life.ready;
  const route = await startRoute(app);
  resources.then(() => isStillRight(app, route)).catch(report);
  return route;
}
