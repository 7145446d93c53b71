import { hasStoredAllStartRoutes, readSpecialRoutes } from '../../network/specialRoutes';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { isTrue, parseJsonArrayOrEmpty, storedLocale } from '../../platform/settings';
import type { AppServices } from '../appServices';
import { hasAddressOrMaySkipIt } from './onboarding';

/** Returns the path of the first page. Shoppers whose country or language isn't supported choose these first. */
export async function findStartRoute(app: AppServices): Promise<string> {
  const { store } = app.device;
  const paths = readSpecialRoutes(store);
  if (!isLocaleSupported(store)) return paths.config;
  if (isTrue(store.read('bypass_onboarding'))) return paths.home;
  if (isTrue(store.read('bypass_login'))) return paths.onboarding;
  if (!(await app.session.isSignedIn())) return paths.entrance;
  return (await hasAddressOrMaySkipIt(app)) ? paths.home : paths.onboarding;
}

function isLocaleSupported(store: KeyValueStore): boolean {
  const { language, country } = storedLocale(store);
  return (
    parseJsonArrayOrEmpty(store.read('supported_languages')).includes(language) &&
    parseJsonArrayOrEmpty(store.read('supported_countries')).includes(country)
  );
}

/**
 * Replaces the first page if it is no longer the right one, for example because the routes have changed. Does nothing
 * if the shopper is on another page. Returns whether another page takes its place. `startPath` is the path with which
 * the app has started, because the new configuration may no longer contain it.
 */
export async function replaceFirstPageIfWrong(app: AppServices, startPath?: string): Promise<boolean> {
  const { navigation, device, runOnPage } = app;
  const [page, ...pagesAbove] = navigation.pagesInStack;
  // After a sign-out, the phone has no routes until the configuration is loaded again.
  if (!page || pagesAbove.length > 0 || !hasStoredAllStartRoutes(device.store)) return false;
  const paths = readSpecialRoutes(device.store);
  const rightPath = await findStartRoute(app);
  const hasOpenedOtherPage = navigation.current !== page;
  if (hasOpenedOtherPage || !mustBeReplaced(page.path, rightPath, { ...paths, startPath })) return false;
  // If an earlier call has already opened the right page, this one doesn't open it again.
  if (replacedPageId !== page.id) {
    replacedPageId = page.id;
    runOnPage({ action: rightPath, type: 'navigation', parameters: { clearStack: 'true' } });
  }
  return true;
}

/** The id of the page that is being replaced, so that simultaneous calls replace it only once. */
let replacedPageId: string | undefined;

interface FirstPaths
  extends Pick<ReturnType<typeof readSpecialRoutes>, 'home' | 'entrance' | 'onboarding' | 'offline'> {
  readonly startPath: string | undefined;
}

/** Whether the page at `rightPath` must replace the open page at `path`. */
function mustBeReplaced(path: string, rightPath: string, paths: FirstPaths): boolean {
  const { home, entrance, onboarding, offline, startPath } = paths;
  if (path === rightPath) return false;
  // The shopper has opened any other page on purpose.
  if (![entrance, onboarding, offline, startPath].includes(path)) return false;
  // Shoppers are not interrupted to ask for their address. But a shop without an address page sets `onboarding` to its
  // `home` or `entrance` page, and that page has to open.
  return rightPath !== onboarding || rightPath === home || rightPath === entrance;
}
