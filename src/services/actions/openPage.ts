import { OpeningParameters } from '../../engine/actions/callParameters';
import { type ActionResult, emptyResult, failedResult } from '../../engine/actions/response';
import { isAppActionUrl } from '../../engine/actions/roles';
import type { Texts } from '../../network/dependencies';
import { omitSecrets } from '../../network/parameters';
import { findRoute } from '../../network/routes';
import { isUserDeletedPage, readSpecialRoutes } from '../../network/specialRoutes';
import type { AppServices } from '../appServices';
import { listOriginsInsideApp } from '../links/deepLinkSettings';
import { hasOrigin, parseAppAddress, parseUntrustedLink } from '../navigation/appAddress';
import type { PageRequest } from '../navigation/navigation';
import type { ActionRequest } from './actionHandler';
import { reloadCurrentPage, reloadPageOrSignOutIfRoutesLost } from './loadPage';

/** Opens the page or the external URL that an action names. */
export async function openPageOrSite(request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const { url = '' } = request;
  if (url === '' || url === '/') return emptyResult;
  if (isAppActionUrl(url)) return failedResult;
  if (!url.startsWith('/') && !hasOrigin(url, listOriginsInsideApp(app))) {
    app.device.openExternally(url);
    return emptyResult;
  }
  if (app.navigation.isRedirectLoop) {
    app.report(new Error('The pages redirect to each other endlessly.'));
    return failedResult;
  }
  return openPage(url, request, app);
}

/** Opens a page of the app. If the shopper already sees this page, it is reloaded instead. */
async function openPage(url: string, request: ActionRequest, app: AppServices): Promise<ActionResult> {
  const { navigation, device, report } = app;
  const ownParameters = omitSecrets(request);
  const isLink = ownParameters.deeplink !== undefined;
  const { path, query, address } = isLink ? parseUntrustedLink(url) : parseAppAddress(url);
  // The page for deleted accounts ends the session, so only the app itself may open it.
  if (isLink && isUserDeletedPage(path, device.store)) return failedResult;

  const route = await findRoute(device.documents.routes, path);
  const allParameters = { ...ownParameters, ...query };
  const parameters = omitParametersForApp(allParameters);
  const { current } = navigation;
  // A link to the page that is already open changes its parameters, and opens no second page.
  if (isLink && current?.path === path) {
    navigation.updatePage(current.id, { address, parameters });
    return reloadPageOrSignOutIfRoutesLost(current.id, app);
  }
  if (current?.id === request.page && current?.address === address && isMainPage(path, app)) {
    // The shopper has tapped the tab on which they are. During a reload, the page stays visible.
    reloadCurrentPage(app);
    return emptyResult;
  }
  const opening = OpeningParameters.read(allParameters, report);
  const introAnimation = opening.introAnimation ?? route?.introAnimation;
  addToNavigation({ path, address, parameters, introAnimation }, opening, app);
  return emptyResult;
}

/** Removes the parameters that only the app uses, so that they are not sent to the backend. */
function omitParametersForApp(parameters: Texts): Texts {
  return Object.fromEntries(Object.entries(parameters).filter(([key]) => !appParameterNames.has(key)));
}

/** Opens a page in the right place of the navigation stack. */
function addToNavigation(
  page: PageRequest,
  { replaceRoute, routeToReplace = page.path, clearStack }: ReturnType<typeof OpeningParameters.read>,
  app: AppServices,
): void {
  const { navigation } = app;
  const { path, introAnimation = 'fade' } = page;
  if (navigation.bottomBarRoutes.includes(path) && !clearStack) {
    navigation.switchToTab({ ...page, introAnimation });
  } else if (clearStack || isMainPage(path, app)) {
    navigation.replaceAll({ ...page, introAnimation });
  } else if (replaceRoute && navigation.pagesInStack.some((open) => open.path === path)) {
    navigation.replacePagesFromButKeepFirst(routeToReplace, page);
  } else {
    navigation.openPageUnlessJustOpened(page);
  }
}

/** Parameters that only the app uses. They are not sent to the backend. */
const appParameterNames: ReadonlySet<string> = new Set([
  'replaceRoute',
  'routeToReplace',
  'introAnimation',
  'deeplink',
  'contextId',
]);

/**
 * Whether this is one of the app's main pages. A main page is always the first page in the navigation stack, so there
 * is no page to go back to.
 */
function isMainPage(path: string, { navigation, device }: AppServices): boolean {
  const { home, entrance, config, offline, onboarding, userDeleted } = readSpecialRoutes(device.store);
  return [home, entrance, config, offline, onboarding, userDeleted, ...navigation.bottomBarRoutes].includes(path);
}
