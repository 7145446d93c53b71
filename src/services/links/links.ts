import { findRoute } from '../../network/routes';
import { canLinkOpen, readSpecialRoutes } from '../../network/specialRoutes';
import type { AppServices } from '../appServices';
import { type AppAddress, hasOrigin, parseUntrustedLink } from '../navigation/appAddress';
import { isOnboarded } from '../start/onboarding';
import { campaignTarget } from './campaign';
import { isCampaignLink, originsInsideApp } from './deepLinkSettings';

/*
 * Links from outside: the address that the app is started with, and those that reach it while it runs. They open pages
 * and do nothing else.
 */

const pendingLinkKey = 'waiting_link';

/** Opens the page that the link names: now, or once the shopper has signed in. Those of others open outside the app. */
export async function openLink(link: string, app: AppServices): Promise<void> {
  await app.sections.readFresh('deep_link');
  const page = await pageOrPostpone(link, app);
  if (page) openAddress(page, app);
  else if (/^https:/.test(link) && !isCampaignLink(link, app) && !leadsToAppPage(link, app))
    app.device.openExternally(link);
  // No first page will come that it could wait for.
  else if (app.lifecycle.isFirstPageShown) await openPostponedLink(app);
}

/** Whether the link leads to a page of the app. */
export function leadsToAppPage(link: string, app: AppServices): boolean {
  return parseAppLink(link, app) !== undefined;
}

/** The page that the link names, if it can be opened now. Otherwise the link waits for the first page. */
export async function pageOrPostpone(link: string, app: AppServices): Promise<AppAddress | undefined> {
  const { navigation, device } = app;
  const page = parseAppLink(link, app);
  if (!page || !canLinkOpen(page.path, device.store)) return undefined;
  navigation.mediaSource = page.query.mediaSource;
  const route = await findRoute(device.documents.routes, page.path);
  const isNow = route && (await mayOpenNow(page, app));
  if (!isNow) device.tabStore.write(pendingLinkKey, link);
  // Whoever has followed it once more since they signed in has seen its page.
  else if (device.tabStore.read(pendingLinkKey) === link) device.tabStore.remove(pendingLinkKey);
  return isNow ? page : undefined;
}

/** The first page has come. A link that nobody knows opens, too: it says that there is no such page. */
export async function openPostponedLink(app: AppServices): Promise<void> {
  const { tabStore } = app.device;
  const link = tabStore.read(pendingLinkKey);
  const page = link && parseAppLink(link, app);
  if (!page || !(await mayOpenNow(page, app))) return;
  tabStore.remove(pendingLinkKey);
  openAddress(page, app);
}

/** A change of country signs out, but whoever came with a link still wants its page. */
export async function keepPostponedLinkDuring<T>(app: AppServices, change: () => Promise<T>): Promise<T> {
  const { tabStore } = app.device;
  const link = tabStore.read(pendingLinkKey);
  const result = await change();
  if (link) tabStore.write(pendingLinkKey, link);
  return result;
}

/** The address holds all else that the link asks for. As a parameter "index" would ask for a part of the page on top. */
function openAddress({ address, query }: AppAddress, { runOnPage }: AppServices): void {
  const { mediaSource = '' } = query;
  runOnPage({ action: address, type: 'navigation', parameters: { mediaSource, deeplink: 'true' } });
}

/** Some pages are only for those who are signed in, and have told where they live or come to the home page without. */
async function mayOpenNow({ path }: AppAddress, app: AppServices): Promise<boolean> {
  const { device, navigation, session } = app;
  const route = await findRoute(device.documents.routes, path);
  if (!route || !(route.isPrivate || route.url.includes('user:')) || (await isOnboarded(app))) return true;
  const { home } = readSpecialRoutes(device.store);
  return navigation.pages.some((page) => page.path === home) && session.isSignedIn();
}

function parseAppLink(link: string, app: AppServices): AppAddress | undefined {
  // Links of campaigns name the page and the campaign in their query.
  const target = isCampaignLink(link, app)
    ? campaignTarget(Object.fromEntries(new URL(link, 'https://app').searchParams))
    : link;
  // "//elsewhere.example" is no route.
  if (!target || !(/^\/(?!\/)/.test(target) || hasOrigin(target, originsInsideApp(app)))) return undefined;
  const { query, ...place } = parseUntrustedLink(target);
  return { ...place, query: { ...query, mediaSource: query.mediaSource ?? 'deepLink' } };
}
