import { hasStoredAllStartRoutes, readSpecialRoutes } from '../../network/specialRoutes';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { isTrueIgnoringCase, parseJsonArray, readStoredLocale } from '../../platform/settings';
import type { AppServices } from '../appServices';
import { fetchDeliveryAddressOnce, isOnboarded } from './onboarding';

/**
 * Returns the path of the first page. If the shop doesn't support the stored locale, this is the page on which shoppers
 * choose their country and language.
 */
export async function chooseFirstPath(app: AppServices): Promise<string> {
  const { store } = app.device;
  const paths = readSpecialRoutes(store);
  if (!isLocaleSupported(store)) return paths.config;
  if (isTrueIgnoringCase(store.read('bypass_onboarding'))) return paths.home;
  if (isTrueIgnoringCase(store.read('bypass_login'))) return paths.onboarding;
  if (!(await app.session.isSignedIn())) return paths.entrance;
  await fetchDeliveryAddressOnce(app);
  return isOnboarded(app) ? paths.home : paths.onboarding;
}

function isLocaleSupported(store: KeyValueStore): boolean {
  const { language, country } = readStoredLocale(store);
  return (
    parseJsonArray(store.read('supported_languages')).includes(language) &&
    parseJsonArray(store.read('supported_countries')).includes(country)
  );
}

/**
 * Replaces the first page if it is no longer the right one, for example when new routes name another home page. Pages
 * that the shopper has opened stay. Resolves to whether the page is replaced, by this call or by an earlier one.
 *
 * `formerFirstPath` is the path with which the app has started. New routes may lack this path, and without it, the app
 * would take its own first page for one that the shopper has opened.
 */
export async function correctFirstPage(app: AppServices, formerFirstPath?: string): Promise<boolean> {
  const { navigation } = app;
  const [page, ...pagesAbove] = navigation.pagesInStack;
  if (!page || pagesAbove.length > 0) return false;
  const newPath = await findNewFirstPath(page.path, formerFirstPath, app);
  const hasOpenedOtherPage = navigation.current !== page;
  if (newPath === undefined || hasOpenedOtherPage) return false;
  replaceFirstPageOnce(page.id, newPath, app);
  return true;
}

/**
 * Replaces a page, unless this was already done. The new page opens a moment later, so a second check may still find
 * the old page: the app checks it after new routes have arrived, and after the page has turned out to be missing.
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
  if (!hasStoredAllStartRoutes(store)) return undefined;
  const { home, entrance, onboarding, offline } = readSpecialRoutes(store);
  const rightPath = await chooseFirstPath(app);
  // Only replace pages that the app has opened by itself. The shopper has opened any other page on purpose.
  const wasOpenedByApp = [entrance, onboarding, offline, formerFirstPath].includes(path);
  // Don't interrupt shoppers to ask for their address. If a shop never asks for addresses, its `onboarding` path is the
  // same as `home` or `entrance`.
  const asksForAddress = rightPath === onboarding && ![home, entrance].includes(onboarding);
  return path === rightPath || !wasOpenedByApp || asksForAddress ? undefined : rightPath;
}
