import { hasStoredSpecialRoutes, readSpecialRoutes } from '../../network/specialRoutes';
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
 * if the shopper is on another page. Returns whether the page was replaced. `startPath` is the path with which the app
 * has started, because the new configuration may no longer contain it.
 */
export async function replaceFirstPageIfWrong(app: AppServices, startPath?: string): Promise<boolean> {
  const { navigation, device, runOnPage } = app;
  const [page, ...pagesAbove] = navigation.pagesInStack;
  // After a sign-out, the phone has no routes until the configuration is loaded again.
  if (!page || pagesAbove.length > 0 || !hasStoredSpecialRoutes(device.store)) return false;
  const { home, entrance, onboarding, offline } = readSpecialRoutes(device.store);
  const rightPath = await findStartRoute(app);
  const isFirstPage = [entrance, onboarding, offline, startPath].includes(page.path);
  // The shopper may have opened another page in the meantime.
  if (!isFirstPage || rightPath === page.path || navigation.current !== page) return false;
  // Shoppers are not interrupted to ask for their address. But a shop without an address page sets `onboarding` to its
  // `home` or `entrance` page, and that page has to open.
  const asksForAddress = rightPath === onboarding && rightPath !== home && rightPath !== entrance;
  if (asksForAddress) return false;
  if (replacedPageId !== page.id) {
    replacedPageId = page.id;
    runOnPage({ action: rightPath, type: 'navigation', parameters: { clearStack: 'true' } });
  }
  return true;
}

/** The id of the page that is being replaced, so that simultaneous calls replace it only once. */
let replacedPageId: string | undefined;
