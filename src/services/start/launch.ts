import type { AppParts } from '../actions/handler';
import { loadResources } from '../actions/resources';
import { isStillRight, startRoute } from './startRoute';

/** So long the first page waits in all, in milliseconds. */
const patience = 5000;
/** An app that has been here before knows enough to go on after a moment. */
const moment = 1000;

/**
 * Finds out what the first page depends on, and gives its route: locale, routes, and who is signed in. All else begins
 * behind that page. It runs at the start and after each sign-out.
 */
export async function launch(app: AppParts): Promise<string> {
  const { life, device, sections, report } = app;
  const { store } = device;
  const late = wait(patience);
  const isKnown = store.read('public_route') !== undefined;
  const resources = loadResources(app);
  const settings = Promise.race([sections.known(), wait(moment)]);
  life.ready = Promise.race([Promise.all([resources, settings]), isKnown ? wait(moment) : late]);
  life.checkVersion(store);
  if (!isKnown) await life.ready;
  const route = await startRoute(app, late);
  resources.then(() => isStillRight(app)).catch(report);
  return route;
}

function wait(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}
