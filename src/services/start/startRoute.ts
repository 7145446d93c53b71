import { hasStoredRoutes, readSpecialRoutes } from '../../network/specialRoutes';
import { isTrue, parseList, storedLocale } from '../../platform/settings';
import type { AppServices } from '../appServices';
import { isOnboarded } from './onboarding';

/** The route that the app begins with. Whoever has to choose country and language does that before all else. */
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
 * The shopper comes back, or newer routes have. A first page that no longer fits gives way to the right one; whoever was
 * anywhere else stays there. False when the page has changed. `begun` is the route that the app has just begun with: the
 * newest configuration may no longer know it.
 */
export async function replaceFirstPageIfWrong(app: AppServices, begun?: string): Promise<boolean> {
  const { navigation, device, runOnPage } = app;
  const [page, ...above] = navigation.pages;
  // While somebody is signed out, the phone knows no pages until the configuration has come again.
  if (!page || above.length > 0 || !hasStoredRoutes(device.store)) return true;
  const { home, entrance, onboarding, offline } = readSpecialRoutes(device.store);
  const right = await findStartRoute(app);
  const isFirst = [entrance, onboarding, offline, begun].includes(page.path);
  // Nobody is taken away to tell where they live. A shop without a page for that names another one there.
  const canWait = right === onboarding && right !== home && right !== entrance;
  const isRight = !isFirst || right === page.path || canWait || navigation.current !== page;
  if (!isRight && replacedPageId !== page.id) {
    replacedPageId = page.id;
    runOnPage({ action: right, type: 'navigation', parameters: { clearStack: 'true' } });
  }
  return isRight;
}

/** The page that gives way just now. However many notice that it has to, it does so once. */
let replacedPageId: string | undefined;
