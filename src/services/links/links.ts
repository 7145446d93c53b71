import { findRoute } from '../../network/routes';
import { isAccountDeletedPage, readHomeAndSpecialPagePaths } from '../../network/specialRoutes';
import type { AppServices } from '../appServices';
import { type AppAddress, hasOrigin, parseLinkAndDropAppParameters } from '../navigation/appAddress';
import { fetchAddressOnceIfSignedIn, hasAddressOrSkippedOnboarding } from '../start/onboarding';
import { createCampaignPageLink } from './campaign';
import { listAppOrigins, startsWithListedCampaignLink } from './deepLinkSettings';

/*
 * Links from outside: the URL with which the app was started, and links that it receives while it runs. They can only
 * open pages.
 */

const postponedLinkKey = 'waiting_link';

/**
 * Opens a link. A page of the app opens now, or after the shopper has signed in. Any other website opens outside the
 * app.
 */
export async function openOrPostponeLink(link: string, app: AppServices): Promise<void> {
  await app.sections.readAfterDueRefresh('deep_link');
  const page = await getOpenablePageOrPostponeLink(link, app);
  if (page) return openAddress(page, app);
  const isOtherWebsite = /^https:/.test(link) && !startsWithListedCampaignLink(link, app) && !leadsToAppPage(link, app);
  if (isOtherWebsite) return app.device.openExternally(link);
  // Postponed links open together with the first page. If that page is already shown, the link has to be opened here.
  if (app.lifecycle.isFirstPageShown) await openPostponedLinkIfAllowed(app);
}

/** Whether the link leads to a page of the app. */
export function leadsToAppPage(link: string, app: AppServices): boolean {
  return parseAppLink(link, app) !== undefined;
}

/**
 * Returns the page that a link leads to. If the page can't be opened yet, stores the link until the first page has
 * loaded, and returns undefined. Also returns undefined if links may not open this page.
 */
export async function getOpenablePageOrPostponeLink(link: string, app: AppServices): Promise<AppAddress | undefined> {
  const { tabStore, store, documents } = app.device;
  const page = parseAppLink(link, app);
  // The page for deleted accounts ends the session, so only the app itself may open it.
  if (!page || isAccountDeletedPage(page.path, store)) return undefined;
  // Set this now, even if the page can only be opened later: analytics events name the link's campaign as the source of
  // this visit.
  app.navigation.mediaSource = page.query.mediaSource;
  const hasRoute = (await findRoute(documents.routes, page.path)) !== undefined;
  const canOpenNow = hasRoute && (await canShopperOpenNow(page, app));
  if (!canOpenNow) {
    tabStore.write(postponedLinkKey, link);
    return undefined;
  }
  // This link opens now. If it is also stored as the postponed link, remove it there, so that its page doesn't open
  // twice.
  if (tabStore.read(postponedLinkKey) === link) tabStore.remove(postponedLinkKey);
  return page;
}

/**
 * Opens the postponed link after the first page has loaded. If the path of the link is unknown, a "page not found" page
 * opens.
 */
export async function openPostponedLinkIfAllowed(app: AppServices): Promise<void> {
  const { tabStore } = app.device;
  const link = tabStore.read(postponedLinkKey);
  const page = link && parseAppLink(link, app);
  if (!page || !(await canShopperOpenNow(page, app))) return;
  tabStore.remove(postponedLinkKey);
  openAddress(page, app);
}

/**
 * Keeps the postponed link while `change` runs, because `change` signs the shopper out and clears the tab's storage.
 * For example, a shopper who opens a link may have to choose a country first, and should still get to the linked page
 * afterwards.
 */
export async function keepPostponedLinkDuring<T>(app: AppServices, change: () => Promise<T>): Promise<T> {
  const { tabStore } = app.device;
  const link = tabStore.read(postponedLinkKey);
  const result = await change();
  if (link) tabStore.write(postponedLinkKey, link);
  return result;
}

/**
 * Opens a page. The link's query stays in the URL and isn't passed as parameters of the action, because a parameter
 * such as "index" would make the app load only a part of the current page.
 */
function openAddress({ address, query }: AppAddress, { runOnPage }: AppServices): void {
  const { mediaSource = '' } = query;
  runOnPage({ action: address, type: 'navigation', parameters: { mediaSource, deeplink: 'true' } });
}

/**
 * Whether a page can be opened now. Private pages require a signed-in shopper with an address. If the home page is
 * already open, a signed-in shopper doesn't need an address.
 */
async function canShopperOpenNow({ path }: AppAddress, app: AppServices): Promise<boolean> {
  const { device, navigation, session } = app;
  const route = await findRoute(device.documents.routes, path);
  // A page is also private if its URL contains a setting of the shopper, such as "user:city".
  const isPrivate = route && (route.isPrivate || route.url.includes('user:'));
  if (!isPrivate) return true;
  await fetchAddressOnceIfSignedIn(app);
  if (hasAddressOrSkippedOnboarding(app)) return true;
  const { home } = readHomeAndSpecialPagePaths(device.store);
  return navigation.pagesInStack.some((page) => page.path === home) && session.isSignedIn();
}

/** Returns the page to which a link leads, or undefined if the link leads out of the app. */
function parseAppLink(link: string, app: AppServices): AppAddress | undefined {
  // Campaign links contain the page and the name of the campaign in their query.
  const target = startsWithListedCampaignLink(link, app)
    ? createCampaignPageLink(Object.fromEntries(new URL(link, 'https://app').searchParams))
    : link;
  if (!target || !isInsideApp(target, app)) return undefined;
  const page = parseLinkAndDropAppParameters(target);
  return { ...page, query: { ...page.query, mediaSource: page.query.mediaSource ?? 'deepLink' } };
}

function isInsideApp(link: string, app: AppServices): boolean {
  // "//other.example" also begins with a slash, but names another host.
  const isPath = link.startsWith('/') && !link.startsWith('//');
  return isPath || hasOrigin(link, listAppOrigins(app));
}
