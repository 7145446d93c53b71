import type { ActionCall } from '../../engine/actions/actionCall';
import {
  type ActionResult,
  ButtonItem,
  failedResult,
  isUnansweredOrUnreadable,
  isUnreached,
  mayHaveSucceeded,
} from '../../engine/actions/response';
import { roles } from '../../engine/actions/roles';
import { findRoute } from '../../network/routes';
import { appText } from '../../platform/texts/appText';
import { isMap, type JsonMap } from '../../records/codecs';
import { deepEqual } from '../../records/values';
import type { AppServices } from '../appServices';
import type { MessageContent } from '../messages/messages';
import { parseAppAddress } from '../navigation/appAddress';
import type { Navigation } from '../navigation/navigation';
import { storeStartPage } from '../start/storedFirstPage';
import { findRouteOrReloadOldRoutes, reloadCurrentPage } from './loadPage';
import { openPageOrSite } from './openPage';

interface CallResult {
  readonly result: ActionResult;
  readonly call: ActionCall;
  /** The id of the page that has sent the call. The page may be covered or closed by now. */
  readonly page: string;
}

type Step = (callResult: CallResult, app: AppServices) => Promise<void>;

/**
 * The effects of a response beyond the content of its page, such as a new theme. Each step checks whether the response
 * asks for it. The steps start in this order, and don't wait for each other.
 */
const steps: readonly Step[] = [updateBottomBar, updateTheme, closeMiddlePages, markPagesOutdated, storeFirstPage];
/** The steps that can open or close a page. Messages wait for them. */
const navigationSteps: readonly Step[] = [reloadPage, changePages, closeOverlays];

/** Updates the app with the result of a call. Resolves when the next page is open, or when the reload has begun. */
export async function applyCallResult(callResult: CallResult, app: AppServices): Promise<void> {
  const run = (step: Step) => step(callResult, app).catch(app.report);
  for (const step of steps) void run(step);
  await Promise.all(navigationSteps.map(run));
  // Messages come last, so that a dialog opens over the new page, and not over the page that the shopper leaves.
  await run(showMessages);
  void run(confirmOrder);
}

/** Stores the bottom bar of the page. The first bottom bar also defines the tabs of the app. */
async function updateBottomBar({ result, page }: CallResult, { navigation }: AppServices): Promise<void> {
  const bar = result.render?.bottomBar;
  const routes = isMap(bar) ? tabRoutes(bar) : [];
  if (isMap(bar) && routes.length > 0) navigation.bottomBar = bar;
  if (navigation.bottomBarRoutes.length === 0) navigation.setTabsAndClosePagesBelowTab(routes, page);
}

function tabRoutes(bar: JsonMap): readonly string[] {
  if (!['navBottomBar', 'bottomBar'].includes(String(bar.type)) || !isMap(bar.parameters)) return [];
  const { actions } = bar.parameters;
  const urls = Array.isArray(actions) ? (actions as JsonMap[]).map((action) => action?.url) : [];
  return urls.filter((url) => typeof url === 'string');
}

/**
 * Applies the theme of the response. A new page without a theme removes the theme of the page before it, but an error
 * page keeps that theme.
 */
async function updateTheme({ result, call, page }: CallResult, { navigation }: AppServices): Promise<void> {
  const { themeName, themeMode, render, outcome, offline } = result;
  const hasTheme = themeName !== undefined || themeMode !== undefined;
  const isNewPage = render && !call.loadMore && outcome === 'done' && !offline;
  if (!hasTheme && !isNewPage) return;
  const theme = hasTheme ? { name: themeName, mode: themeMode } : undefined;
  if (!deepEqual(theme, navigation.findPage(page)?.theme)) navigation.updatePage(page, { theme });
}

async function closeMiddlePages({ result }: CallResult, { navigation }: AppServices): Promise<void> {
  if (!result.cleanStack || navigation.pagesInStack.length < 2) return;
  navigation.closeMiddlePages();
  navigation.markPagesOutdated({ keepTop: true });
}

async function markPagesOutdated({ result, page }: CallResult, app: AppServices): Promise<void> {
  const { navigation } = app;
  if (!result.invalidateStack) return;
  navigation.markPagesOutdated({ keepTop: result.goTo === undefined });
  // If the shopper went back before the response arrived, the page that they see now may be outdated, so it is
  // reloaded.
  const isBack = page !== '' && !navigation.findPage(page);
  if (isBack && result.goTo === undefined && !result.refreshPreviousPage) reloadCurrentPage(app);
}

async function closeOverlays({ result, call, page }: CallResult, { navigation }: AppServices): Promise<void> {
  if (result.closeModal && navigation.currentPage?.id === page) navigation.closeOverlays(call.roundTrip?.chain);
}

/**
 * Shows the messages of a response. If a call has failed and nothing explains the failure, shows the app's own error
 * message.
 */
async function showMessages(callResult: CallResult, app: AppServices): Promise<void> {
  removeObsoleteNotices(callResult, app);
  showMessagesOfResponse(callResult, app);
  if (callResult.result.outcome !== 'done') explainFailure(callResult, app);
}

function removeObsoleteNotices({ result, call }: CallResult, { messages }: AppServices): void {
  // The offline page already says the same as the offline notices.
  if (result.offline) messages.hideOfflineNoticesUnlessUnread();
  else if (result.outcome === 'done') messages.removeErrorsCorrectedBy(call);
}

function showMessagesOfResponse({ result, call }: CallResult, { messages }: AppServices): void {
  const { message, overlayMessage, outcome } = result;
  if (message) messages.showOrPostpone({ message, style: outcome === 'done' ? 'info' : 'error' }, { call });
  if (overlayMessage) messages.showOrPostpone(overlayMessage, { call });
}

function explainFailure({ result, call, page }: CallResult, app: AppServices): void {
  const { messages, device, navigation } = app;
  const isPageVisible = page === '' || navigation.currentPage?.id === page;
  // The result contains an error page. If the shopper sees this page, it already explains the failure.
  if (result.offline && isPageVisible) return;
  const failure = createFailureMessage(result, call, isPageVisible, device.isOnline());
  if (failure) messages.showOrPostpone(failure, { call });
}

/**
 * Confirms an order when the page that should open after it doesn't exist. Otherwise the shopper would only read "page
 * not found", and think that the order was lost.
 */
async function confirmOrder({ result, call }: CallResult, app: AppServices): Promise<void> {
  const { outcome, message, overlayMessage, goTo } = result;
  const isOrderWithoutMessage = outcome === 'done' && call.role === 'order' && !message && !overlayMessage;
  if (!isOrderWithoutMessage) return;
  const { openPageSuccess, openPageFinish } = call.parameters;
  const nextPaths = [goTo, openPageSuccess, openPageFinish].flatMap((url) =>
    url?.startsWith('/') ? parseAppAddress(url).path : [],
  );
  for (const path of nextPaths) {
    const { isPageUnknown } = await findRouteOrReloadOldRoutes(path, app);
    if (isPageUnknown) return app.messages.showOrPostpone({ type: 'dialog', message: appText('arrivedMessage') });
  }
}

/**
 * Returns the message about a failed call, or undefined if the shopper doesn't need one. After an order without a
 * response, the message says that the order may have arrived, so that the shopper doesn't place it twice.
 */
function createFailureMessage(
  result: ActionResult,
  call: ActionCall,
  isPageVisible: boolean,
  isOnline: boolean,
): MessageContent | undefined {
  const { isIdempotent, reportsFailure } = roles[call.role];
  if (reportsFailure === 'never') return undefined;
  if (result.outcome === 'outdated') return createBanner('warning', 'outdatedMessage');
  if (mustShopperCheckChange(result, call)) return createUncertainChangeMessage(call);
  // No message is needed: the page that opens after the failure explains it.
  if (call.parameters.openPageFail) return undefined;

  const hasNoResponse = isUnansweredOrUnreadable(result);
  if (hasNoResponse && (isUnreached(result) || !isOnline)) return networkMessage(call, isOnline);
  const isReported = hasNoResponse || reportsFailure === 'always';
  const needsMessage = isReported && explainsNothing(result, isPageVisible);
  return needsMessage ? createBanner('error', isIdempotent ? 'changeMessage' : 'refusedMessage') : undefined;
}

/** Whether the shopper has to check if a change has reached the shop, because there was no response. */
function mustShopperCheckChange(result: ActionResult, { role, callbacks }: ActionCall): boolean {
  if (!roles[role].changeBy || !mayHaveSucceeded(result)) return false;
  // The app sends a changed amount again by itself if there is no response.
  const isSentAgain = role === 'amount' && isUnansweredOrUnreadable(result) && !callbacks?.neverRetry;
  return !isSentAgain;
}

function createUncertainChangeMessage(call: ActionCall): MessageContent {
  // The shopper can simply repeat a change that has the same effect when it is sent twice.
  const canRepeat = roles[call.role].isIdempotent && !call.parameters.openPageUnsure;
  return canRepeat ? createBanner('error', 'changeMessage') : createUnansweredOrderMessage(call);
}

/**
 * The message about a missing network. When the network is back, the app retries everything by itself, except for
 * orders. Shoppers must press "Order" again, so the message for an order is shown as an error.
 */
function networkMessage({ role }: ActionCall, isOnline: boolean): MessageContent {
  const style = role === 'order' ? 'error' : 'info';
  if (isOnline) return createBanner(style, 'offlineMessageDescription');
  if (role !== 'order') return createBanner(style, 'offlineMessageTitle');
  return createBanner(style, 'offlineMessageTitle', 'offlineMessageDescription');
}

function createBanner(style: string, ...texts: readonly Parameters<typeof appText>[0][]): MessageContent {
  return { type: 'banner', message: texts.map(appText).join('\n'), style };
}

/**
 * The message for an order that may have reached the shop although there was no response. If the document names a page
 * where the shopper can check this, the message is a dialog with a button that opens this page.
 */
export function createUnansweredOrderMessage({ parameters: { openPageUnsure } }: ActionCall): MessageContent {
  const banner = createBanner('warning', 'unsureMessage');
  if (!openPageUnsure) return banner;
  const check = { label: appText('unsureButton'), action: openPageUnsure, type: 'navigation' };
  const actions = [{ label: appText('dismiss') }, check].map((button) => ButtonItem.read(button));
  return { ...banner, type: 'dialog', actions, durationInSeconds: 30 };
}

function explainsNothing(result: ActionResult, isPageVisible: boolean): boolean {
  const fields = isPageVisible ? [...messageFields, ...pageFields] : messageFields;
  return fields.every((name) => deepEqual(result[name], failedResult[name]));
}

/**
 * The fields with which a response can explain a failure. `pageFields` only change the page that has sent the call, so
 * they explain nothing if the shopper is on another page.
 */
const messageFields = ['message', 'overlayMessage', 'goTo'] as const;
const pageFields = ['render', 'partialUpdates', 'reactions', 'customAppAlert'] as const;

async function storeFirstPage({ result, call, page }: CallResult, app: AppServices): Promise<void> {
  const { render, offline, outcome } = result;
  if (!render || offline || outcome !== 'done' || !loadsPage(call)) return;
  const [first] = app.navigation.pagesInStack;
  if (first?.id === page) storeStartPage(first, render, app);
}

/** Reloads the page. A covered page is reloaded when the shopper returns to it. */
async function reloadPage({ result, page }: CallResult, app: AppServices): Promise<void> {
  const { navigation, device } = app;
  if (!result.reload) return;
  const isOnTop = navigation.currentPage?.id === page;
  navigation.markPagesOutdated({ keepTop: isOnTop });
  if (!isOnTop) return;
  const route = await findRoute(device.documents.routes, navigation.currentPage?.path ?? '/');
  reloadCurrentPage(app, route ? { skeleton: route.skeleton ?? 'spinner' } : {});
}

/**
 * Opens the pages that are named in the response and in the call's parameters. Then closes the old page, or the dialog
 * that has sent the call. The new page already covers the old one, so nobody sees it close.
 */
async function changePages(callResult: CallResult, app: AppServices): Promise<void> {
  const { call, page } = callResult;
  const mustStayOnPage = roles[call.role].staysOnPage && hasShopperMovedOn(call, page, app.navigation);
  if (mustStayOnPage) postponeRedirect(callResult, app);
  else await openNamedPages(callResult, app);
  if (call.layer) closeOldOverlay(callResult, app);
  else closeOldPage(callResult, app);
}

/**
 * Called if the shopper has opened another page or dialog before the response arrived. If the response redirects the
 * covered page, marks that page as outdated. It then loads again, and redirects, when the shopper returns to it.
 */
function postponeRedirect({ result, call, page }: CallResult, { navigation }: AppServices): void {
  if (loadsPage(call) && result.goTo) navigation.updatePage(page, { valid: false });
}

/**
 * Opens the page that the response names, the page that the call's parameters name for this outcome (success or
 * failure), and the page in `openPageFinish`.
 */
async function openNamedPages({ result, call, page }: CallResult, app: AppServices): Promise<void> {
  const { goTo = '' } = result;
  const { openPageFinish = '' } = call.parameters;
  // If the response to a page request redirects to that same page, don't open the page again.
  const loadingAddress = loadsPage(call) ? app.navigation.findPage(page)?.address : undefined;
  for (const url of [goTo, pageAfterOutcome(result, call), openPageFinish]) {
    if (url.trim() !== '' && url !== loadingAddress) await openPageOrSite({ url }, app);
  }
}

function loadsPage({ url }: ActionCall): boolean {
  return url === 'action:load_page' || url === 'action:reload_page';
}

/** Whether the shopper has opened another page, dialog or tray since the call was sent. */
function hasShopperMovedOn({ roundTrip }: ActionCall, page: string, navigation: Navigation): boolean {
  const isCovered = roundTrip !== undefined && navigation.hasOpenOverlayFromUserSince(roundTrip.chain);
  return page !== '' && (navigation.currentPage?.id !== page || isCovered);
}

function pageAfterOutcome(result: ActionResult, { parameters }: ActionCall): string {
  const { openPageSuccess = '', openPageFail = '' } = parameters;
  if (result.outcome === 'done') return openPageSuccess;
  // If it is unknown whether the call has succeeded, neither the page for success nor the page for failure opens.
  return mayHaveSucceeded(result) ? '' : openPageFail;
}

function closeOldPage({ result, call, page }: CallResult, app: AppServices): void {
  const { navigation } = app;
  const { refreshPreviousPage, closePage, render } = result;
  // A page that only redirects would redirect again when the shopper goes back, so it is closed.
  const wasRedirect = call.url === 'action:load_page' && !render && navigation.currentPage?.id !== page;
  if (refreshPreviousPage) reloadPreviousPage(call, page, app);
  if (refreshPreviousPage || closePage || wasRedirect) navigation.closeOverlayOrPageUnlessLast(page);
}

/**
 * Marks the page below `page` as outdated, so that it reloads when the shopper goes back to it. If there is no page
 * below, reloads the current page instead.
 */
function reloadPreviousPage(call: ActionCall, page: string, app: AppServices): void {
  const { pagesInStack } = app.navigation;
  const previous = pagesInStack[pagesInStack.findIndex(({ id }) => id === page) - 1];
  if (previous) app.navigation.updatePage(previous.id, { valid: false });
  // Don't reload if this response has just loaded the page. The reload would get the same response, and the page would
  // reload forever.
  else if (!loadsPage(call)) reloadCurrentPage(app);
}

/**
 * Closes the dialog or tray that has sent the call, if the response asks for that. The page below it always stays open.
 * With `refreshPreviousPage`, this page is also reloaded.
 */
function closeOldOverlay({ result, call, page }: CallResult, app: AppServices): void {
  if (closesOverlay(result, call)) call.layer?.close();
  if (result.refreshPreviousPage) reloadNowOrWhenOnTop(page, app);
}

function closesOverlay({ refreshPreviousPage, closePage, reload }: ActionResult, { role }: ActionCall): boolean {
  if (refreshPreviousPage || closePage) return true;
  // Some responses only reload the page. The dialog then closes after a button such as "Save" (role "order"), but stays
  // open after a control that changes a single setting.
  return Boolean(reload) && role === 'order';
}

/** Reloads a page. If another page covers it, it is reloaded when the shopper returns to it. */
function reloadNowOrWhenOnTop(page: string, app: AppServices): void {
  const { navigation } = app;
  if (navigation.currentPage?.id === page) reloadCurrentPage(app);
  else navigation.updatePage(page, { valid: false });
}
