import { hasStoredRoutes, readSpecialRoutes } from '../../network/specialRoutes';
import { isTrue, parseList, storedLocale } from '../../platform/settings';
import type { AppServices } from '../appServices';
import { isOnboarded } from './onboarding';

/** Returns the path of the first page. Shoppers whose country or language isn't supported choose these first. */
export async function findStartRoute(app: AppServices): Promise<string> {
  const { session, device } = app;
  const { store } = device;
  const routes = readSpecialRoutes(store);
  const { language, country } = storedLocale(store);
  const isSupported = (value: string | undefined, list: string) => parseList(store.read(list)).includes(value);
  if (!isSupported(language, 'supported_languages') || !isSupported(country, 'supported_countries'))
    return routes.config;
  if (isTrue(store.read('bypass_onboarding'))) return routes.home;
  if (isTrue(store.read('bypass_login'))) return routes.onboarding;
  if (!(await session.isSignedIn())) return routes.entrance;
  return (await isOnboarded(app)) ? routes.home : routes.onboarding;
}

/**
 * Replaces the first page if another one is right by now, for example because the routes have changed. If the shopper
 * is on any other page, nothing changes. Returns false if the page is replaced. `begun` is the path with which the app
 * has started. The new configuration may no longer contain it.
 */
export async function replaceFirstPageIfWrong(app: AppServices, begun?: string): Promise<boolean> {
  const { navigation, device, runOnPage } = app;
  const [page, ...above] = navigation.pages;
  // After a sign-out, the phone has no routes until the configuration is loaded again.
  if (!page || above.length > 0 || !hasStoredRoutes(device.store)) return true;
  const { home, entrance, onboarding, offline } = readSpecialRoutes(device.store);
  const right = await findStartRoute(app);
  const isFirst = [entrance, onboarding, offline, begun].includes(page.path);
  // Shoppers are not interrupted to enter their address. A shop without a page for addresses names another first page
  // there, which has to open.
  const canWait = right === onboarding && right !== home && right !== entrance;
  const isRight = !isFirst || right === page.path || canWait || navigation.current !== page;
  if (!isRight && replacedPageId !== page.id) {
    replacedPageId = page.id;
    runOnPage({ action: right, type: 'navigation', parameters: { clearStack: 'true' } });
  }
  return isRight;
}

/** The id of the page that is being replaced, so that simultaneous calls replace it only once. */
let replacedPageId: string | undefined;
