import { findRoute } from '../../network/routes';
import { canLinkOpen, readSpecialRoutes } from '../../network/specialRoutes';
import { type AppAddress, isOwnAddress, readLink } from '../navigation/address';
import type { AppParts } from '../parts';
import { isOnboarded } from '../start/onboarding';
import { campaignTarget } from './campaign';
import { inAppOrigins, isDeferred } from './deepLinkSettings';

/*
 * Links from outside: the address that the app is started with, and those that reach it while it runs. They open pages
 * and do nothing else.
 */

const waitingKey = 'waiting_link';

/** Opens the page that the link names: now, or once the shopper has signed in. Those of others open outside the app. */
export async function receiveLink(link: string, app: AppParts): Promise<void> {
  await app.sections.read('deep_link');
  const page = await pageToOpen(link, app);
  if (page) open(page, app);
  else if (/^https:/.test(link) && !isDeferred(link, app) && !isOwnLink(link, app)) app.device.openExternally(link);
  // No first page will come that it could wait for.
  else if (app.life.isCalm) await openWaitingLink(app);
}

/** Whether the link leads to a page of the app. */
export function isOwnLink(link: string, app: AppParts): boolean {
  return readOwn(link, app) !== undefined;
}

/** The page that the link names, if it can be opened now. Otherwise the link waits for the first page. */
export async function pageToOpen(link: string, app: AppParts): Promise<AppAddress | undefined> {
  const { navigation, device } = app;
  const page = readOwn(link, app);
  if (!page || !canLinkOpen(page.path, device.store)) return undefined;
  navigation.mediaSource = page.query.mediaSource;
  const route = await findRoute(device.documents.routes, page.path);
  const isNow = route && (await isOpenNow(page, app));
  if (!isNow) device.tabStore.write(waitingKey, link);
  // Whoever has followed it once more since they signed in has seen its page.
  else if (device.tabStore.read(waitingKey) === link) device.tabStore.remove(waitingKey);
  return isNow ? page : undefined;
}

/** The first page has come. A link that nobody knows opens, too: it says that there is no such page. */
export async function openWaitingLink(app: AppParts): Promise<void> {
  const { tabStore } = app.device;
  const link = tabStore.read(waitingKey);
  const page = link && readOwn(link, app);
  if (!page || !(await isOpenNow(page, app))) return;
  tabStore.remove(waitingKey);
  open(page, app);
}

/** A change of country signs out, but whoever came with a link still wants its page. */
export async function keepingLink<T>(app: AppParts, change: () => Promise<T>): Promise<T> {
  const { tabStore } = app.device;
  const link = tabStore.read(waitingKey);
  const result = await change();
  if (link) tabStore.write(waitingKey, link);
  return result;
}

/** The address holds all else that the link asks for. As a parameter "index" would ask for a part of the page on top. */
function open({ address, query }: AppAddress, { runOnPage }: AppParts): void {
  const { mediaSource = '' } = query;
  runOnPage({ action: address, type: 'navigation', parameters: { mediaSource, deeplink: 'true' } });
}

/** Some pages are only for those who are signed in, and have told where they live or come to the home page without. */
async function isOpenNow({ path }: AppAddress, app: AppParts): Promise<boolean> {
  const { device, navigation, session } = app;
  const route = await findRoute(device.documents.routes, path);
  if (!route || !(route.isPrivate || route.url.includes('user:')) || (await isOnboarded(app))) return true;
  const { home } = readSpecialRoutes(device.store);
  return navigation.pages.some((page) => page.path === home) && session.isSignedIn();
}

function readOwn(link: string, app: AppParts): AppAddress | undefined {
  // Links of campaigns name the page and the campaign in their query.
  const target = isDeferred(link, app)
    ? campaignTarget(Object.fromEntries(new URL(link, 'https://app').searchParams))
    : link;
  // "//elsewhere.example" is no route.
  if (!target || !(/^\/(?!\/)/.test(target) || isOwnAddress(target, inAppOrigins(app)))) return undefined;
  const { query, ...place } = readLink(target);
  return { ...place, query: { ...query, mediaSource: query.mediaSource ?? 'deepLink' } };
}
