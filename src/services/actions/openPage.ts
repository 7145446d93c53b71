import { OpeningParameters } from '../../engine/actions/callParameters';
import { type ActionResult, emptyResult, failedResult } from '../../engine/actions/response';
import { isAppActionUrl } from '../../engine/actions/roles';
import type { Texts } from '../../network/dependencies';
import { omitSecrets } from '../../network/parameters';
import { findRoute } from '../../network/routes';
import { isAccountDeletedPage, readHomeAndSpecialPagePaths } from '../../network/specialRoutes';
import type { AppServices } from '../appServices';
import { listAppOrigins } from '../links/deepLinkSettings';
import { type AppAddress, hasOrigin, parseAppAddress, parseLinkAndDropAppParameters } from '../navigation/appAddress';
import type { PageRequest } from '../navigation/navigation';
import type { ActionRequest } from './actionHandler';
import { reloadCurrentPage, reloadPage } from './loadPage';

/** Opens the page that an action names. The URL of another website opens outside the app. */
export async function openPageOrSite(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const { url = '' } = request;
  // An action without a target does nothing.
  if (url === '' || url === '/') return emptyResult;
  // App actions, such as "action:pay", can't be opened like a page or a website.
  if (isAppActionUrl(url)) return failedResult;
  if (!url.startsWith('/') && !hasOrigin(url, listAppOrigins(app))) {
    app.device.openExternally(url);
    return emptyResult;
  }
  if (app.navigation.isRedirectLoop) {
    app.report(new Error('The pages redirect to each other endlessly.'));
    return failedResult;
  }
  // The app sets this parameter when it opens a link from outside, such as one in an email. Anybody can write such a
  // link, so it can't open some pages that the shop's own buttons can open.
  const isLinkFromOutside = request.parameters?.deeplink !== undefined;
  return isLinkFromOutside ? openLinkedPage(url, request, app) : openPage(parseAppAddress(url), request, app);
}

/**
 * Opens the page of a link from outside the app. If the shopper already sees this page, it is reloaded with the
 * parameters of the link, and no second page opens.
 */
async function openLinkedPage(url: string, request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const page = parseLinkAndDropAppParameters(url);
  // The page for deleted accounts ends the session, so only the app itself may open it.
  if (isAccountDeletedPage(page.path, app.device.store)) return failedResult;
  const { currentPage } = app.navigation;
  if (currentPage?.path !== page.path) return openPage(page, request, app);
  const parameters = omitParametersForApp({ ...omitSecrets(request), ...page.query });
  app.navigation.updatePage(currentPage.id, { address: page.address, parameters });
  return reloadPage(currentPage.id, app);
}

/** Opens a page of the app. If the shopper has tapped the tab that they already see, its page is reloaded instead. */
async function openPage(
  { path, query, address }: AppAddress,
  request: ActionRequest,
  app: AppServices,
): Promise<ActionResult> {
  const route = await findRoute(app.device.documents.routes, path);
  const { currentPage } = app.navigation;
  const isAlreadyOpen = currentPage?.id === request.page && currentPage?.address === address;
  if (isAlreadyOpen && opensAsFirstPage(path, app)) {
    // A new page would show a placeholder, but during a reload the old content stays visible.
    reloadCurrentPage(app);
    return emptyResult;
  }
  const parameters = { ...omitSecrets(request), ...query };
  const opening = OpeningParameters.read(parameters, app.report);
  const introAnimation = opening.introAnimation ?? route?.introAnimation;
  addToStack({ path, address, parameters: omitParametersForApp(parameters), introAnimation }, opening, app);
  return emptyResult;
}

/** Removes the parameters that only the app uses, so that they are not sent to the backend. */
function omitParametersForApp(parameters: Texts): Texts {
  const { replaceRoute, routeToReplace, introAnimation, deeplink, contextId, ...others } = parameters;
  return others;
}

/**
 * Opens a page in the right place of the navigation stack. A tab or another main page, such as the home page, becomes
 * the first page. Any other page opens on top. With `replaceRoute`, it takes the place of its older copy, if there is
 * one.
 */
function addToStack(
  page: PageRequest,
  { replaceRoute, routeToReplace = page.path, clearStack }: ReturnType<typeof OpeningParameters.read>,
  app: AppServices,
): void {
  const { navigation } = app;
  const { path, introAnimation = 'fade' } = page;
  if (navigation.bottomBarRoutes.includes(path) && !clearStack) {
    navigation.switchToFirstPageOfTab({ ...page, introAnimation });
  } else if (clearStack || opensAsFirstPage(path, app)) {
    navigation.openAsOnlyPage({ ...page, introAnimation });
  } else if (replaceRoute && navigation.pagesInStack.some((open) => open.path === path)) {
    navigation.replacePagesFromButKeepFirst(routeToReplace, page);
  } else {
    navigation.openPageUnlessJustOpened(page);
  }
}

/**
 * Whether this is one of the app's main pages. A main page is always the first page in the navigation stack, so there
 * is no page to go back to.
 */
function opensAsFirstPage(path: string, { navigation, device }: AppServices): boolean {
  const { home, entrance, config, offline, onboarding, userDeleted } = readHomeAndSpecialPagePaths(device.store);
  return [home, entrance, config, offline, onboarding, userDeleted, ...navigation.bottomBarRoutes].includes(path);
}
