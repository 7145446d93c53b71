import { RequestParameters } from '../../engine/actions/callParameters';
import {
  type ActionResult,
  emptyResult,
  failedResult,
  isRefused,
  isUnanswered,
  isUnreached,
  missingResult,
  unansweredResult,
  unreachedResult,
} from '../../engine/actions/response';
import type { Texts } from '../../network/dependencies';
import { methodHasBody } from '../../network/network';
import { omitSecrets } from '../../network/parameters';
import { findRoute, licensesPath, type Route } from '../../network/routes';
import { isStartPage, readSpecialRoutes } from '../../network/specialRoutes';
import { keepingLink } from '../links/links';
import { errorPage, missingPage, noNetworkPage } from '../pages/builtInPages';
import { withTabBar } from '../pages/tabBar';
import type { AppParts } from '../parts';
import { clearSession, signOut } from '../session/signOut';
import { isStillRight } from '../start/startRoute';
import type { ActionRequest } from './handler';
import { runPageChecks } from './pageChecks';
import { latestAnswer, lookForNewer } from './resources';

/** Asks the backend at the address that the action names. */
export async function callBackend(request: ActionRequest, app: AppParts): Promise<ActionResult> {
  const { url = '', type: method = 'get', preferNew: preferFresh, opensPage, role } = request;
  // Only a body is read by nobody on the way.
  const parameters = methodHasBody(method) ? (request.parameters ?? {}) : omitSecrets(request);
  const { forceUpdate: skipCache, silentLogout } = RequestParameters.read(parameters, app.report);
  const result = await app.network.request({
    url,
    method,
    parameters: sentParameters(parameters),
    skipCache,
    preferFresh,
    opensPage,
    inBackground: role === 'notice' || undefined,
    secretKeys: request.secretKeys,
    fromPath: request.from,
  });
  if (silentLogout && app.device.isOnline()) await clearSession(app, { keepConfiguration: true });
  return result;
}

/** What the backend gets of an action's parameters. What a control without a `formId` holds has no name. */
export function sentParameters({ forceUpdate, '': nameless, ...own }: Texts): Texts {
  return Object.fromEntries(Object.entries(own).filter(([key]) => !key.toLowerCase().startsWith('galvor:')));
}

/** Loads the page of a route. */
export async function loadPage(path: string, parameters: Texts, app: AppParts): Promise<ActionResult> {
  if (path === '') return emptyResult;
  const answer = await askForPage(path, parameters, app).catch((error) => {
    app.report(error);
    return failedResult;
  });
  const result = await orMissingPage(answer, app);
  return hasNothingToShow(result) ? standIn(app, path, result) : result;
}

/** Loads the page that asks for it again, past the cache. One that asks while it closes means the page below. */
export async function reloadPage(id: string | undefined, app: AppParts): Promise<ActionResult> {
  const { navigation, device } = app;
  const page = navigation.find(id) ?? navigation.current;
  if (id && page && page.id !== id) {
    reloadTop(app);
    return emptyResult;
  }
  const routes = await device.documents.routes.getAll();
  // Whoever came with a link still wants its page.
  if (routes.length < 2) return keepingLink(app, () => signOut(app));
  if (page) navigation.update(page.id, { valid: true });
  const route = await resolveRoute(page?.path ?? '/', app);
  const parameters = { ...page?.parameters, forceUpdate: 'true', reload: 'true' };
  const result = route?.url
    ? await callBackend({ url: route.url, parameters, from: page?.path }, app)
    : await withoutAddress(route, app);
  // It comes when the network is back.
  if (page && isUnanswered(result)) navigation.update(page.id, { valid: false });
  return orMissingPage(result, app);
}

/** The page that the shopper sees loads again. */
export function reloadTop({ runOnPage }: Pick<AppParts, 'runOnPage'>, parameters: Texts = {}): void {
  runOnPage({ action: 'action:reload_page', type: 'get', parameters });
}

/** Calls the backend at "url", or loads the page again when there is none. */
export async function fetchOrReload(request: ActionRequest, app: AppParts): Promise<ActionResult> {
  const { parameters = {}, inList, page } = request;
  const { url, type, ...own } = parameters;
  if (url === undefined) return reloadPage(page, app);
  const sent = inList ? { agregated: JSON.stringify([own]) } : own;
  return callBackend({ ...request, url, type, parameters: sent }, app);
}

/** The page that asks for it gets new parameters, and is fetched with them. */
export async function updatePageParameters(request: ActionRequest, app: AppParts): Promise<ActionResult> {
  const { navigation } = app;
  const asking = navigation.find(request.page);
  // A filter may have waited in the queue until the shopper had left its page. It means no other page.
  const isLate = request.role === 'filter' && request.page !== undefined && !asking;
  const page = asking ?? navigation.current;
  if (!page || isLate || request.isFollowed) return emptyResult;
  const { url, type, contextId, ...own } = omitSecrets(request);
  navigation.update(page.id, { parameters: own });
  const result = await fetchOrReload({ ...request, page: request.page ?? page.id }, app);
  // It is still the page of before.
  const isLatest = navigation.find(page.id)?.parameters === own;
  if (isRefused(result) && !result.render && isLatest) navigation.update(page.id, { parameters: page.parameters });
  return result;
}

async function askForPage(path: string, parameters: Texts, app: AppParts): Promise<ActionResult> {
  if (path === licensesPath) return (await import('../pages/licencesPage')).licencesPage(app.navigation.current?.theme);
  await app.life.ready;
  const route = await resolveRoute(path, app);
  if (!route) return withoutAddress(route, app);
  // What the cache has is from the last start, when prices and cart were others.
  const preferFresh = app.navigation.previousPath === undefined;
  const request = { url: route.url, parameters, fromPath: path, preferFresh, opensPage: true };
  const result = route.url ? await callBackend(request, app) : await withoutAddress(route, app);
  const wasStartPage = isStartPage(path, app.device.store);
  if (preferFresh && result.outcome === 'missing' && hasNothingToShow(result) && (await lookForNewer(app))) {
    // It has moved since the last start.
    const newer = await findRoute(app.device.documents.routes, path);
    if (newer && newer.url !== route.url) return askForPage(path, parameters, app);
    // The shop may begin with another one by now.
    if (wasStartPage && !(await isStillRight(app, path))) return emptyResult;
  }
  runPageChecks(path, app, result.outcome !== 'done');
  return result;
}

/** A route that nobody knows may be newer than the app's resources. Null when the shop says that it has no such page. */
export async function resolveRoute(path: string, app: AppParts): Promise<Route | null | undefined> {
  const { routes } = app.device.documents;
  const known = await findRoute(routes, path);
  if (known) return known;
  const areNewest = await lookForNewer(app);
  return (await findRoute(routes, path)) ?? (areNewest ? null : undefined);
}

/**
 * The shop has no such page, or could not say which pages it has. A route without an address is the app's own page for
 * such times.
 */
async function withoutAddress(route: Route | null | undefined, app: AppParts): Promise<ActionResult> {
  if (route === null) return missingResult;
  return isUnreached(await latestAnswer(app)) ? unreachedResult : unansweredResult;
}

/** Nobody is to look for a fault in their network when the shop has no such page. */
async function orMissingPage(result: ActionResult, { session, device }: AppParts): Promise<ActionResult> {
  if (result.outcome !== 'missing' || !hasNothingToShow(result)) return result;
  const { home, entrance } = readSpecialRoutes(device.store);
  const render = missingPage(result, (await session.isSignedIn()) ? home : entrance);
  return { ...result, message: undefined, render };
}

/** The backend has its own pages for failures, or leads elsewhere; only without either the app steps in. */
export function hasNothingToShow({ outcome, render, goTo, closePage, refreshPreviousPage }: ActionResult): boolean {
  return outcome !== 'done' && !render && !goTo && !closePage && !refreshPreviousPage;
}

/** The page of a route while there is nothing else to show. What the answer wants done besides still holds. */
export function standIn(
  { device: { isOnline, store }, navigation }: AppParts,
  path: string,
  answer: ActionResult,
): ActionResult {
  const { render = {}, ...rest } = isOnline()
    ? { ...answer, message: undefined, render: errorPage(answer) }
    : noNetworkPage(store);
  return { ...rest, offline: true, render: withTabBar(render, path, navigation) };
}
