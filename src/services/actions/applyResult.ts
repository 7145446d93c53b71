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
  /** The id of the page that has the answer. The page may be covered by now, or closed. */
  readonly page: string;
}

type Step = (callResult: CallResult, app: AppServices) => Promise<void>;

/** What answers ask for beyond their own page. The steps start in this order, and none waits for another. */
const steps: readonly Step[] = [rememberBottomBar, applyTheme, cleanStack, invalidateStack, rememberFirstPage];
const lastSteps: readonly Step[] = [reload, openNextPages, closeModal];

/** It ends when the page that the answer leads to is open, or the reload has begun. */
export async function applyResult(callResult: CallResult, app: AppServices): Promise<void> {
  const take = (step: Step) => step(callResult, app).catch(app.report);
  for (const step of steps) void take(step);
  await Promise.all(lastSteps.map(take));
  // A dialog lies over the page that is on top by then. Over the one before it nobody would read it.
  await take(showMessages);
  void take(confirmArrival);
}

/** The tabs of the first page with a bottom bar are the app's tabs. */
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

/** A new page without a theme of its own takes off what the page before it wore. One that tells of a failure keeps it on. */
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
  // The shopper was back before the answer came.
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
  // A page that stands in says so itself.
  if (outcome !== 'done' && !(offline && isSeen)) showFailure(result, call, isSeen, { messages, device });
}

/** Who has ordered, and reads that there is no such page, would think that the order is lost. */
async function confirmArrival({ result, call }: CallResult, app: AppServices): Promise<void> {
  const { outcome, message, overlayMessage, goTo } = result;
  if (outcome !== 'done' || message || overlayMessage || call.role !== 'order') return;
  const { openPageSuccess, openPageFinish } = call.parameters;
  for (const url of [goTo, openPageSuccess, openPageFinish]) {
    const isMissing = url?.startsWith('/') && (await findRouteOrRefresh(parseAppAddress(url).path, app)) === null;
    if (isMissing) return app.messages.show({ type: 'dialog', message: appText('arrivedMessage') });
  }
}

/** Whoever has placed an order must know whether it is for them to place it again. */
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
  // An amount without an answer is told once more.
  const comesAgain = call.role === 'amount' && isUnansweredOrUnreadable(result) && !call.callbacks?.neverRetry;
  const isTold = mayHaveSucceeded(result) && changeBy && !comesAgain;
  if (result.outcome === 'outdated') {
    say('warning', 'outdatedMessage');
  } else if (isTold && isIdempotent && !openPageUnsure) {
    say('error', 'changeMessage');
  } else if (isTold) {
    app.messages.show(unsureMessage(call));
  } else if (isUnansweredOrUnreadable(result) && !openPageFail && (isUnreached(result) || !isOnline())) {
    // All else comes by itself when the network is back, but nobody presses "Order" for them.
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

/** It may have reached the shop. Where the document names a page on which that can be seen, a dialog leads there. */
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

/** By these an answer can say why something has failed: wherever the shopper is by then, or on the page that has asked. */
const messageFields = ['message', 'overlayMessage', 'goTo'] as const;
const pageFields = ['render', 'partialUpdates', 'reactions', 'customAppAlert'] as const;

async function rememberFirstPage({ result, call, page }: CallResult, app: AppServices): Promise<void> {
  const { render, offline, outcome } = result;
  if (!render || offline || outcome !== 'done' || !/^action:(re)?load_page$/.test(call.url)) return;
  const [first] = app.navigation.pages;
  if (first?.id === page) storeFirstPage(first, render, app);
}

/** A covered page loads again when the shopper comes back to it. */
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
 * Opens the pages that the answer and its call name, but never a page that leads to itself. The old page closes below the
 * new one, where nobody sees it.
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
  // It asks again where it leads when they are back.
  if (isLoad && goTo && !mayOpen) navigation.update(page, { valid: false });
  // What may have gone well has not failed yet.
  const next = outcome === 'done' ? openPageSuccess : mayHaveSucceeded(result) ? '' : openPageFail;
  for (const url of [goTo, next, openPageFinish]) {
    if (mayOpen && url.trim() !== '' && url !== loading?.address) await openPageOrSite({ url }, app);
  }
  // It may have closed by then, and takes no page along.
  if (call.layer) return closeOrReloadBelow({ result, call, page }, app);
  // A page without content that leads elsewhere would do so again on the way back.
  const wasDetour = call.url === 'action:load_page' && !result.render && navigation.current?.id !== page;
  const pages = navigation.pages;
  const below = pages[pages.findIndex(({ id }) => id === page) - 1];
  if (refreshPreviousPage && below) navigation.update(below.id, { valid: false });
  else if (refreshPreviousPage && !isLoad) reloadCurrentPage(app);
  if (refreshPreviousPage || closePage || wasDetour) navigation.close(page);
}

/** For a dialog or tray, which has asked by itself, the previous page is the one that it lies over. */
function closeOrReloadBelow({ result, call, page }: CallResult, app: AppServices): void {
  const { navigation } = app;
  const { refreshPreviousPage, closePage, reload } = result;
  // Who has pressed "Save" there is done with it. What they only set there leaves it open.
  if (refreshPreviousPage || closePage || (reload && call.role === 'order')) call.layer?.close();
  if (!refreshPreviousPage) return;
  if (navigation.current?.id === page) reloadCurrentPage(app);
  else navigation.update(page, { valid: false });
}
