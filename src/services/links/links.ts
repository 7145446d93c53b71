import { findRoute } from '../../network/routes';
import { isAccountDeletedPage, readHomeAndSpecialPagePaths } from '../../network/specialRoutes';
import type { KeyValueStore } from '../../platform/keyValueStore';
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
 * Returns the page that a link leads to, if the page can be opened now. If it can only be opened later, for example
 * after the shopper has signed in, stores the link for `openPostponedLinkIfAllowed`, and returns undefined. Also returns
 * undefined if links may not open this page at all.
 */
export async function getOpenablePageOrPostponeLink(link: string, app: AppServices): Promise<AppAddress | undefined> {
  const { store, documents, tabStore } = app.device;
  const page = parseAppLink(link, app);
  // The page for deleted accounts ends the session, so only the app itself may open it.
  if (!page || isAccountDeletedPage(page.path, store)) return undefined;
  // Set this now, even if the page can only be opened later: analytics events name the link's campaign as the source of
  // this visit.
  app.navigation.mediaSource = page.query.mediaSource;
  const hasRoute = (await findRoute(documents.routes, page.path)) !== undefined;
  const canOpenNow = hasRoute && (await canShopperOpenNow(page, app));
  if (canOpenNow) forgetPostponedLink(link, tabStore);
  else tabStore.write(postponedLinkKey, link);
  return canOpenNow ? page : undefined;
}

/** Called when a link opens. If the same link was postponed earlier, its page would otherwise open twice. */
function forgetPostponedLink(link: string, tabStore: KeyValueStore): void {
  if (tabStore.read(postponedLinkKey) === link) tabStore.remove(postponedLinkKey);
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
 * Whether a page can be opened now. Before a private page opens, the shopper must have entered an address, or have been
 * allowed to skip that. If the home page is already open, it is enough that the shopper is signed in.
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
