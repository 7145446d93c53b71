import { randomUuid } from '../platform/randomUuid';
import { signInResponseKey } from '../platform/settings';
import { loadStoredTemplates } from '../services/actions/resources';
import { bannerPausedKey } from '../services/consent/permissions';
import { getOpenablePageOrPostponeLink } from '../services/links/links';
import { type AppAddress, parseLinkAndDropAppParameters } from '../services/navigation/appAddress';
import type { OpenPage } from '../services/navigation/navigation';
import { returnPath } from '../services/session/dependencies';
import { loadFirstPath } from '../services/start/loadFirstPath';
import { readStoredFirstTheme } from '../services/start/storedFirstPage';
import { BrowserHistory } from './browserHistory';
import type { App } from './createApp';
import { resendStoredChangesAndShowStoredMessages } from './unconfirmedChanges';

/**
 * Opens the app's pages. If the shopper comes back from the sign-in server, finishes the sign-in first. `resources`
 * resolves when the routes and texts have loaded. It is undefined if nobody is loading them yet.
 */
export async function finishAnySignInAndOpenPages(app: App, resources?: Promise<unknown>): Promise<void> {
  const { store } = app.device;
  // After a sign-out, the entrance page doesn't ask for consent until the next start of the app, which is now.
  store.write(bannerPausedKey, 'false');
  if (location.pathname === returnPath) await storeSignInResponse(app);
  // The response was stored either by the line above, or before a reload that interrupted the sign-in.
  const hasSignInResponse = store.read(signInResponseKey) !== undefined;
  if (!hasSignInResponse) return loadStoredDataAndOpenPages(app, resources);
  const { finishSignIn } = await import('./finishSignIn');
  await finishSignIn(app, () => loadStoredDataAndOpenPages(app, resources));
}

/** Opens the pages. Also sends the changes of the last visit again that the backend hasn't confirmed. */
async function loadStoredDataAndOpenPages(app: App, resources: Promise<unknown> | undefined): Promise<void> {
  loadStoredTemplates(app).catch(app.report);
  const firstPath = await loadFirstPath(app, resources);
  resendStoredChangesAndShowStoredMessages(app, app.queues, () =>
    app.pages.topPage?.sendChangesAndReloadWhenVisible('quietly'),
  );
  return restoreOrOpenPages(firstPath, app);
}

/**
 * Opens the pages that were open before a reload. If there were none, opens the first page, and above it the page that
 * the browser's URL names.
 */
async function restoreOrOpenPages(firstPath: string, app: App): Promise<void> {
  const history = new BrowserHistory(app.navigation, window);
  if (!history.restorePages()) await openPagesOfUrl(firstPath, app);
  history.startSyncing();
}

/**
 * Opens the first page. If the browser's URL points to a different page, opens that page on top of it, so that the back
 * button leads from a linked product to the home page.
 */
async function openPagesOfUrl(firstPath: string, app: App): Promise<void> {
  const { href, pathname, search } = location;
  const isLinkToFirstPage = pathname === '/' || pathname === firstPath;
  if (isLinkToFirstPage) {
    const firstPage = parseFirstPath(firstPath, search);
    // Analytics events name the campaign from the link.
    app.navigation.mediaSource = firstPage.query.mediaSource;
    openPagesBelowOverlays([firstPage], app);
    return;
  }
  const linkedPage = await getOpenablePageOrPostponeLink(href, app);
  // The query of the URL is meant for the linked page, so the first page gets none.
  const firstPage = parseFirstPath(firstPath);
  openPagesBelowOverlays(linkedPage ? [firstPage, linkedPage] : [firstPage], app);
}

function openPagesBelowOverlays(addresses: readonly AppAddress[], { navigation, device }: App): void {
  // The pages are shown in the theme of the last visit until their responses arrive.
  const theme = readStoredFirstTheme(device.store);
  const pages = addresses.map((address) => createOpenPage(address, theme));
  // Anything that opened during the start, such as the dialog that asks for the shopper's address, stays on top.
  navigation.restoreEntriesUnlessGuarded([...pages, ...navigation.stack]);
}

/**
 * Parses the configured path of the first page. If the configured value isn't a path, the app still starts, and shows
 * an error on its first page.
 */
function parseFirstPath(firstPath: string, query = ''): AppAddress {
  return firstPath.startsWith('/')
    ? parseLinkAndDropAppParameters(firstPath + query)
    : { path: firstPath, address: '/', query: {} };
}

/** Stores the response of the sign-in server, which is part of the browser's URL. */
async function storeSignInResponse(app: App): Promise<void> {
  const { storeJourneyResponse } = await import('../services/session/storedJourney');
  const address = new URL(location.href);
  // Removes the authorization code from the URL, so that it doesn't stay in the address bar or the browser's history,
  // where others could read it.
  history.replaceState(null, '', '/');
  await storeJourneyResponse(address, app);
}

function createOpenPage({ path, address, query }: AppAddress, theme: OpenPage['theme']): OpenPage {
  return { id: randomUuid(), path, address, parameters: query, valid: true, theme };
}
