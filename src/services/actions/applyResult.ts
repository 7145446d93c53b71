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
import { storeFirstPage } from '../start/storedFirstPage';
import { findRouteOrRefresh, reloadCurrentPage } from './loadPage';
import { openPageOrSite } from './openPage';

interface CallResult {
  readonly result: ActionResult;
  readonly call: ActionCall;
  /** The id of the page that has sent the call. The page may be covered or closed by now. */
  readonly page: string;
}

type Step = (callResult: CallResult, app: AppServices) => Promise<void>;

/**
 * The effects that a response has outside its own page. The steps start in this order, and don't wait for each other.
 */
const steps: readonly Step[] = [rememberBottomBar, applyTheme, cleanStack, invalidateStack, rememberFirstPage];
const lastSteps: readonly Step[] = [reload, openNextPages, closeModal];

/** Applies the result of a call to the app. Resolves when the next page is open, or when the reload has begun. */
export async function applyResult(callResult: CallResult, app: AppServices): Promise<void> {
  const take = (step: Step) => step(callResult, app).catch(app.report);
  for (const step of steps) void take(step);
  await Promise.all(lastSteps.map(take));
  // Messages come after the navigation, so that a dialog opens over the new page. Over the old page nobody would see
  // it.
  await take(showMessages);
  void take(confirmArrival);
}

/** Stores the bottom bar of the page. The first bottom bar also defines the tabs of the app. */
async function rememberBottomBar({ result, page }: CallResult, { navigation }: AppServices): Promise<void> {
  const bar = result.render?.bottomBar;
  const routes = isMap(bar) ? tabRoutes(bar) : [];
  if (isMap(bar) && routes.length > 0) navigation.bottomBar = bar;
  if (navigation.bottomBarRoutes.length === 0) navigation.setTabs(routes, page);
}

function tabRoutes(bar: JsonMap): readonly string[] {
  if (!['navBottomBar', 'bottomBar'].includes(String(bar.type)) || !isMap(bar.parameters)) return [];
  const { actions } = bar.parameters;
  const addresses = Array.isArray(actions) ? (actions as JsonMap[]).map((action) => action?.url) : [];
  return addresses.filter((url) => typeof url === 'string');
}

/**
 * Applies the theme of the response. A new page without a theme removes the theme of the page before it, but an error
 * page keeps that theme.
 */
async function applyTheme({ result, call, page }: CallResult, { navigation }: AppServices): Promise<void> {
  const { themeName, themeMode, render, outcome, offline } = result;
  const asked = themeName !== undefined || themeMode !== undefined;
  const theme = asked ? { name: themeName, mode: themeMode } : undefined;
  const isNewPage = render && !call.loadMore && outcome === 'done' && !offline;
  if ((asked || isNewPage) && !deepEqual(theme, navigation.find(page)?.theme)) navigation.update(page, { theme });
}

async function cleanStack({ result }: CallResult, { navigation }: AppServices): Promise<void> {
  if (!result.cleanStack || navigation.pages.length < 2) return;
  navigation.keepFirstAndTop();
  navigation.invalidate({ keepTop: true });
}

async function invalidateStack({ result, page }: CallResult, app: AppServices): Promise<void> {
  const { navigation } = app;
  if (!result.invalidateStack) return;
  navigation.invalidate({ keepTop: result.goTo === undefined });
  // The shopper has gone back before the response came, so the page that they see now must reload.
  const isBack = page !== '' && !navigation.find(page);
  if (isBack && result.goTo === undefined && !result.refreshPreviousPage) reloadCurrentPage(app);
}

async function closeModal({ result, call, page }: CallResult, { navigation }: AppServices): Promise<void> {
  if (result.closeModal && navigation.current?.id === page) navigation.closeOverlays(call.roundTrip?.chain);
}

async function showMessages(
  { result, call, page }: CallResult,
  { messages, device, navigation }: AppServices,
): Promise<void> {
  const { message, overlayMessage, offline, outcome } = result;
  if (offline) messages.hideOfflineNotices();
  else if (outcome === 'done') messages.removeErrorsCorrectedBy(call);
  if (message) messages.show({ message, style: outcome === 'done' ? 'info' : 'error' }, { call });
  if (overlayMessage) messages.show(overlayMessage, { call });
  const isSeen = page === '' || navigation.current?.id === page;
  // An error page explains the failure itself.
  if (outcome !== 'done' && !(offline && isSeen)) showFailure(result, call, isSeen, { messages, device });
}

/**
 * Confirms an order when the page that should open after it doesn't exist. Otherwise the shopper would only read "page
 * not found", and think that the order was lost.
 */
async function confirmArrival({ result, call }: CallResult, app: AppServices): Promise<void> {
  const { outcome, message, overlayMessage, goTo } = result;
  if (outcome !== 'done' || message || overlayMessage || call.role !== 'order') return;
  const { openPageSuccess, openPageFinish } = call.parameters;
  for (const url of [goTo, openPageSuccess, openPageFinish]) {
    const isMissing = url?.startsWith('/') && (await findRouteOrRefresh(parseAppAddress(url).path, app)) === null;
    if (isMissing) return app.messages.show({ type: 'dialog', message: appText('arrivedMessage') });
  }
}

/**
 * Tells the shopper that a call has failed. After an order without a response, the message says that the order may have
 * arrived, so that the shopper doesn't place it twice.
 */
function showFailure(
  result: ActionResult,
  call: ActionCall,
  isSeen: boolean,
  app: Pick<AppServices, 'messages' | 'device'>,
): void {
  const { isOnline } = app.device;
  const { openPageFail, openPageUnsure } = call.parameters;
  const { changeBy, isIdempotent, reportsFailure } = roles[call.role];
  if (reportsFailure === 'never') return;
  const say = (style: string, ...names: readonly Parameters<typeof appText>[0][]) =>
    app.messages.show({ type: 'banner', message: names.map(appText).join('\n'), style }, { call });
  // An amount without a response is sent again automatically.
  const comesAgain = call.role === 'amount' && isUnansweredOrUnreadable(result) && !call.callbacks?.neverRetry;
  const isTold = mayHaveSucceeded(result) && changeBy && !comesAgain;
  if (result.outcome === 'outdated') {
    say('warning', 'outdatedMessage');
  } else if (isTold && isIdempotent && !openPageUnsure) {
    say('error', 'changeMessage');
  } else if (isTold) {
    app.messages.show(unsureMessage(call));
  } else if (isUnansweredOrUnreadable(result) && !openPageFail && (isUnreached(result) || !isOnline())) {
    // When the network is back, the app retries everything except an order. The shopper must press "Order" again, so
    // this message is an error.
    const isPress = call.role === 'order';
    if (isOnline()) say(isPress ? 'error' : 'info', 'offlineMessageDescription');
    else if (isPress) say('error', 'offlineMessageTitle', 'offlineMessageDescription');
    else say('info', 'offlineMessageTitle');
  } else if (
    (isUnansweredOrUnreadable(result) || reportsFailure === 'always') &&
    !openPageFail &&
    explainsNothing(result, isSeen)
  ) {
    say('error', isIdempotent ? 'changeMessage' : 'refusedMessage');
  }
}

/**
 * The message for an order that may have reached the shop although there was no response. If the document names a page
 * where the shopper can check this, the message is a dialog with a button that opens this page.
 */
export function unsureMessage({ parameters: { openPageUnsure } }: ActionCall): MessageContent {
  const words = { type: 'banner', style: 'warning', message: appText('unsureMessage') };
  if (!openPageUnsure) return words;
  const look = { label: appText('unsureButton'), action: openPageUnsure, type: 'navigation' };
  const actions = [{ label: appText('dismiss') }, look].map((button) => ButtonItem.read(button));
  return { ...words, type: 'dialog', actions, durationInSeconds: 30 };
}

function explainsNothing(result: ActionResult, isSeen: boolean): boolean {
  const words = isSeen ? [...messageFields, ...pageFields] : messageFields;
  return words.every((name) => deepEqual(result[name], failedResult[name]));
}

/**
 * The fields with which a response can explain a failure. Messages can be read anywhere, the page fields only on the
 * page that has sent the call.
 */
const messageFields = ['message', 'overlayMessage', 'goTo'] as const;
const pageFields = ['render', 'partialUpdates', 'reactions', 'customAppAlert'] as const;

async function rememberFirstPage({ result, call, page }: CallResult, app: AppServices): Promise<void> {
  const { render, offline, outcome } = result;
  if (!render || offline || outcome !== 'done' || !/^action:(re)?load_page$/.test(call.url)) return;
  const [first] = app.navigation.pages;
  if (first?.id === page) storeFirstPage(first, render, app);
}

/** Reloads the page. A covered page is reloaded when the shopper returns to it. */
async function reload({ result, page }: CallResult, app: AppServices): Promise<void> {
  const { navigation, device } = app;
  if (!result.reload) return;
  const isOnTop = navigation.current?.id === page;
  navigation.invalidate({ keepTop: isOnTop });
  if (!isOnTop) return;
  const route = await findRoute(device.documents.routes, navigation.current?.path ?? '/');
  reloadCurrentPage(app, route ? { skeleton: route.skeleton ?? 'spinner' } : {});
}

/**
 * Opens the pages that the response and the call name, except for the page that is just loading. The old page is closed
 * after the new page has covered it, so that nobody sees it close.
 */
async function openNextPages({ result, call, page }: CallResult, app: AppServices): Promise<void> {
  const { goTo = '', outcome, closePage, refreshPreviousPage } = result;
  const { openPageSuccess = '', openPageFail = '', openPageFinish = '' } = call.parameters;
  const { navigation } = app;
  const isLoad = call.url === 'action:load_page' || call.url === 'action:reload_page';
  const loading = isLoad ? navigation.find(page) : undefined;
  const isCovered = call.roundTrip !== undefined && navigation.hasOverlaySince(call.roundTrip.chain);
  const isElsewhere = page !== '' && (navigation.current?.id !== page || isCovered);
  const mayOpen = !(roles[call.role].staysOnPage && isElsewhere);
  // The shopper is on another page, so the redirect has to wait. The page loads again, and redirects, when the shopper
  // returns to it.
  if (isLoad && goTo && !mayOpen) navigation.update(page, { valid: false });
  // If the outcome is unknown, the call has neither succeeded nor failed, so neither of these pages opens.
  const next = outcome === 'done' ? openPageSuccess : mayHaveSucceeded(result) ? '' : openPageFail;
  for (const url of [goTo, next, openPageFinish]) {
    if (mayOpen && url.trim() !== '' && url !== loading?.address) await openPageOrSite({ url }, app);
  }
  // The call came from a dialog or tray. It closes only that dialog or tray, and no page, even if the dialog is already
  // closed.
  if (call.layer) return closeOrReloadBelow({ result, call, page }, app);
  // A page that only redirects would redirect again when the shopper goes back, so it is closed.
  const wasDetour = call.url === 'action:load_page' && !result.render && navigation.current?.id !== page;
  const pages = navigation.pages;
  const below = pages[pages.findIndex(({ id }) => id === page) - 1];
  if (refreshPreviousPage && below) navigation.update(below.id, { valid: false });
  else if (refreshPreviousPage && !isLoad) reloadCurrentPage(app);
  if (refreshPreviousPage || closePage || wasDetour) navigation.close(page);
}

/**
 * Handles `closePage` and `refreshPreviousPage` for a call from a dialog or tray. The previous page is then the page
 * below the dialog.
 */
function closeOrReloadBelow({ result, call, page }: CallResult, app: AppServices): void {
  const { navigation } = app;
  const { refreshPreviousPage, closePage, reload } = result;
  // A button such as "Save" also closes the dialog. After a changed setting the dialog stays open.
  if (refreshPreviousPage || closePage || (reload && call.role === 'order')) call.layer?.close();
  if (!refreshPreviousPage) return;
  if (navigation.current?.id === page) reloadCurrentPage(app);
  else navigation.update(page, { valid: false });
}
