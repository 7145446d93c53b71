import { hasStoredAllStartPagePaths, readHomeAndSpecialPagePaths } from '../../network/specialRoutes';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { isTrueIgnoringCase, parseJsonArray, readLocaleIfStored } from '../../platform/settings';
import type { AppServices } from '../appServices';
import { fetchAddressOnceIfSignedIn, hasAddressOrSkippedOnboarding } from './onboarding';

/**
 * Returns the path of the first page: the home page, or the page on which the shopper must first choose a country, sign
 * in or enter an address. Asks the backend for the address of a signed-in shopper if it isn't stored yet.
 */
export async function chooseFirstPagePathForShopper(app: AppServices): Promise<string> {
  const { store } = app.device;
  const paths = readHomeAndSpecialPagePaths(store);
  if (!isLocaleSupported(store)) return paths.config;
  if (isTrueIgnoringCase(store.read('bypass_onboarding'))) return paths.home;
  if (isTrueIgnoringCase(store.read('bypass_login'))) return paths.onboarding;
  if (!(await app.session.isSignedIn())) return paths.entrance;
  await fetchAddressOnceIfSignedIn(app);
  return hasAddressOrSkippedOnboarding(app) ? paths.home : paths.onboarding;
}

function isLocaleSupported(store: KeyValueStore): boolean {
  const { language, country } = readLocaleIfStored(store);
  return (
    parseJsonArray(store.read('supported_languages')).includes(language) &&
    parseJsonArray(store.read('supported_countries')).includes(country)
  );
}

/**
 * Replaces the only open page if it is no longer the right first page, for example because new routes name another home
 * page. A page that the shopper has opened stays. Resolves to true if the page is being replaced.
 *
 * Pass the path with which the app has started as `formerFirstPath` when new routes have arrived. They may name another
 * home page, and the app would then no longer know that it has opened the old home page by itself.
 */
export async function replaceOnlyPageIfWrong(app: AppServices, formerFirstPath?: string): Promise<boolean> {
  const { navigation } = app;
  const [page, ...pagesAbove] = navigation.pagesInStack;
  if (!page || pagesAbove.length > 0) return false;
  const newPath = await findNewFirstPath(page.path, formerFirstPath, app);
  const hasOpenedOtherPage = navigation.currentPage !== page;
  if (newPath === undefined || hasOpenedOtherPage) return false;
  replaceFirstPageOnce(page.id, newPath, app);
  return true;
}

/**
 * Replaces the first page, but only once. The app checks this page when new routes arrive, and again if the page turns
 * out to be missing. The second check may run before the new page has opened, and must not replace the old page again.
 */
function replaceFirstPageOnce(pageId: string, newPath: string, { lifecycle, runOnPage }: AppServices): void {
  if (lifecycle.replacedFirstPageId === pageId) return;
  lifecycle.replacedFirstPageId = pageId;
  runOnPage({ action: newPath, type: 'navigation', parameters: { clearStack: 'true' } });
}

/**
 * Checks whether the app's first page, at `path`, must be replaced. Returns the path of the new page, or undefined if
 * the first page can stay.
 */
async function findNewFirstPath(
  path: string,
  formerFirstPath: string | undefined,
  app: AppServices,
): Promise<string | undefined> {
  const { store } = app.device;
  // After a sign-out, the phone has no routes until the configuration is loaded again.
  if (!hasStoredAllStartPagePaths(store)) return undefined;
  const { home, entrance, onboarding, offline } = readHomeAndSpecialPagePaths(store);
  const rightPath = await chooseFirstPagePathForShopper(app);
  // Only replace pages that the app has opened by itself. The shopper has opened any other page on purpose.
  const wasOpenedByApp = [entrance, onboarding, offline, formerFirstPath].includes(path);
  // Don't interrupt shoppers to ask for their address. If a shop never asks for addresses, its `onboarding` path is the
  // same as `home` or `entrance`.
  const asksForAddress = rightPath === onboarding && ![home, entrance].includes(onboarding);
  return path === rightPath || !wasOpenedByApp || asksForAddress ? undefined : rightPath;
}
