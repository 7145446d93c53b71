/*
 * Checks what a response does to the app beyond its page content: which pages open, close or
 * become outdated, which theme and tabs apply, and which message the shopper reads. The helper
 * `applyToPages` opens the pages, builds a call, applies the result and returns the app, whose
 * page stack, spies and messages the tests then compare with their tables. Tests that need several
 * responses in a row, or overlays opened at a certain moment, build the app themselves and call
 * `applyCallResult` directly. In those tests the order of the steps is part of the scenario.
 */
import { expect, test, vi } from 'vitest';
import { type ActionCall, createActionCallFromItem } from '../../engine/actions/actionCall';
import {
  type ActionResult,
  emptyResult,
  failedResult,
  missingResult,
  OverlayMessage,
  unansweredResult,
  unreachedResult,
} from '../../engine/actions/response';
import { CauseChain } from '../../engine/state/causeChain';
import { Edit, RoundTrip } from '../../engine/state/timeline';
import { delay } from '../../platform/timeLimits';
import { isPage } from '../navigation/navigation';
import { testApp } from '../testing';
import { applyCallResult } from './applyCallResult';

/**
 * Everything besides `page`, `action`, `type` and `parameters` is copied onto the finished call,
 * so a test can set a `role`, `control` or `roundTrip` directly.
 */
interface Options extends Partial<Omit<ActionCall, 'page'>> {
  /**
   * An index into the open pages, not an id. It is read with `at()`, so -1 is the page on top. An
   * index without a page, such as 9, yields the id "gone", which stands for a page that was closed
   * before the response arrived.
   */
  readonly page?: number;
  readonly action?: string;
}

/** Opens these pages and applies a result to the last one, or to `page`. */
async function applyToPages(
  pages: readonly string[],
  result: Partial<ActionResult>,
  { page = -1, parameters = {}, action = 'like', type = 'post', ...more }: Options = {},
) {
  const app = await testApp();
  // Loaded first, because this can take long on a busy computer.
  await import('../messages/MessageDialog');
  for (const path of pages) app.navigation.openPageUnlessJustOpened({ path, address: path, parameters: {} });
  // `more` is spread last, so a `role` from the test replaces the one that
  // `createActionCallFromItem` has derived from the action and type.
  const call = { ...createActionCallFromItem({ action, type, parameters }, app.engine.states), ...more };
  // The promise isn't awaited here. The timer below gives the steps that are still waiting a
  // chance to finish.
  applyCallResult(
    { result: { ...emptyResult, ...result }, call, page: app.navigation.pagesInStack.at(page)?.id ?? 'gone' },
    app,
  );
  await new Promise((resolve) => setTimeout(resolve));
  // `applyCallResult` catches the error of each step and passes it to `app.report`, so its promise
  // doesn't reject. Without this check, a failing step would go unnoticed in tests that expect
  // nothing to change.
  expect(app.report).not.toHaveBeenCalled();
  return app;
}

/**
 * From bottom to top: index 0 is covered, index 1 is covered, and "/b" at index 2 is on top and
 * sends the call by default.
 */
const threePages = ['/home', '/a', '/b'];

// The third column holds the options for `applyToPages`, the last one the expected stack from
// bottom to top. Pages open in a fixed order: `goTo`, the page for the outcome, then
// `openPageFinish`. So "/cart", "/offer" and "/product" land on the stack in this order, and "/a"
// for a failure is skipped. In the last row "/b" disappears because a loading page that only
// redirects is closed once "/offer" covers it.
test.each<[name: string, result: Partial<ActionResult>, more: object, pages: readonly string[]]>([
  ['opens another page', { goTo: '/offer' }, {}, [...threePages, '/offer']],
  ['ignores a blank path', { goTo: '  ' }, {}, threePages],
  ['closes its page', { closePage: true }, {}, ['/home', '/a']],
  ['closes its page and opens another one', { closePage: true, goTo: '/offer' }, {}, ['/home', '/a', '/offer']],
  ['closes its page, which is covered', { closePage: true }, { page: 1 }, ['/home', '/b']],
  ['closes no page if its own is already closed', { closePage: true }, { page: 9 }, threePages],
  ['closes all pages between the first and the last', { cleanStack: true }, {}, ['/home', '/b']],
  ['returns to the page below', { refreshPreviousPage: true }, {}, ['/home', '/a']],
  [
    'opens the pages for a success',
    { goTo: '/cart' },
    { parameters: { openPageSuccess: '/offer', openPageFail: '/a', openPageFinish: '/product' } },
    [...threePages, '/cart', '/offer', '/product'],
  ],
  [
    'opens the page for a failure',
    { outcome: 'refused' },
    { parameters: { openPageSuccess: '/offer', openPageFail: '/c' } },
    [...threePages, '/c'],
  ],
  [
    'doesn’t open the page for failures if the outcome is unknown',
    { outcome: 'garbled' },
    { parameters: { openPageFail: '/c' } },
    threePages,
  ],
  ['opens another page after an order on a covered page', { goTo: '/offer' }, { page: 1 }, [...threePages, '/offer']],
  ['opens no page after a search on a covered page', { goTo: '/offer' }, { page: 1, type: 'get' }, threePages],
  ['ignores an action instead of a path', { goTo: 'action:logout' }, {}, threePages],
  [
    'redirects from a page that is loading',
    { goTo: '/offer' },
    { action: 'action:load_page' },
    ['/home', '/a', '/offer'],
  ],
])('a response %s', async (_, result, more, pages) => {
  expect((await applyToPages(threePages, result, more)).paths()).toEqual(pages);
});

// One flag for each page that is left, from bottom to top. With `goTo`, the page on top is marked
// as outdated too, because that happens before "/offer" opens; the new page is the fourth, valid
// one. With `cleanStack`, "/a" is gone, so two flags remain. With `refreshPreviousPage`, "/a"
// becomes outdated and "/b" is closed.
test.each<[result: Partial<ActionResult>, valid: readonly boolean[]]>([
  [{ invalidateStack: true }, [false, false, true]],
  [{ invalidateStack: true, goTo: '/offer' }, [false, false, false, true]],
  [{ cleanStack: true }, [false, true]],
  [{ refreshPreviousPage: true }, [true, false]],
])('after %j, only these pages are up to date', async (result, valid) => {
  const { navigation } = await applyToPages(threePages, result);
  expect(navigation.pagesInStack.map((page) => page.valid)).toEqual(valid);
});

// `times` counts the reloads that start at once. With a single page, the index of the page below
// is 0 - 1 = -1, which finds nothing, so the current page reloads instead. With index 9, the
// sender is gone, so the page that the shopper sees now may be outdated and reloads. If the sender
// is still open, marking the others is enough.
test.each<[what: string, pages: readonly string[], result: Partial<ActionResult>, page: number, times: number]>([
  ['the previous page is to be refreshed, but there is only one', ['/home'], { refreshPreviousPage: true }, -1, 1],
  ['a page that is already closed marks all pages as outdated', threePages, { invalidateStack: true }, 9, 1],
  ['the page itself marks all others as outdated', threePages, { invalidateStack: true }, -1, 0],
])('the number of reloads is right when %s', async (_, pages, result, page, times) => {
  expect((await applyToPages(pages, result, { page })).runOnPage).toHaveBeenCalledTimes(times);
});

test('a loading page doesn’t reload itself, and a redirect loop ends', async () => {
  // There is no page below "/home", so the current page would normally reload. It must not here,
  // because the same response would come back and ask for the next reload.
  const app = await applyToPages(['/home'], { refreshPreviousPage: true }, { action: 'action:load_page' });
  expect(app.runOnPage).not.toHaveBeenCalled();
  const call = createActionCallFromItem({ action: 'action:load_page', type: 'get', parameters: {} }, app.engine.states);
  // Answers the current page with a redirect to the other one of "/a" and "/b", and tells whether
  // a new page has opened. The empty `render` keeps the redirecting page open: without it, the
  // page would count as a mere redirect and be closed.
  const applyRedirect = async () => {
    const { path, id = '' } = app.navigation.currentPage ?? {};
    const result = { ...emptyResult, render: {}, goTo: path === '/a' ? '/b' : '/a' };
    await applyCallResult({ result, call, page: id }, app);
    return app.navigation.currentPage?.id !== id;
  };
  const redirects = [];
  // The answers are awaited one by one, because each must come from the page that the previous one
  // has opened.
  for (let answers = 0; answers < 30; answers++) redirects.push(await applyRedirect());
  // Only the first and the thirtieth answer are compared, so the test doesn't depend on the exact
  // number of redirects after which the loop ends.
  expect([redirects[0], redirects.at(-1)]).toEqual([true, false]);
});

test('a covered page that redirects after a refresh waits until the shopper returns to it', async () => {
  // The action is a reload, not "action:load_page": a covered page that redirects while it loads
  // for the first time would be closed, and "/a" has to stay in the stack here.
  const reload = { page: 1, type: 'navigation', action: 'action:reload_page', role: 'refresh' } as const;
  const { navigation, paths } = await applyToPages(threePages, { goTo: '/offer' }, reload);
  // "/offer" isn't opened. Instead "/a" is marked as outdated, so that it loads again, and can
  // redirect, once it is on top.
  expect([paths(), navigation.pagesInStack.map(({ valid }) => valid)]).toEqual([threePages, [true, false, true]]);
});

test('reloads the page on top at once, and a covered page when it is next on top', async () => {
  const top = await applyToPages(threePages, { reload: true });
  expect(top.runOnPage).toHaveBeenCalledWith({
    action: 'action:reload_page',
    type: 'get',
    parameters: {},
  });
  // The call comes from "/a", below "/b". `reloadPage` then marks the pages as outdated and
  // returns before it starts a reload.
  const covered = await applyToPages(threePages, { reload: true }, { page: 1 });
  expect(covered.runOnPage).not.toHaveBeenCalled();
  expect(covered.navigation.pagesInStack[1]?.valid).toBe(false);
});

test('keeps the theme until a page without a theme arrives', async () => {
  const app = await applyToPages(['/home'], { themeName: 'night', themeMode: 'dark' });
  expect(app.navigation.currentPage?.theme).toEqual({ name: 'night', mode: 'dark' });
  // Reads the theme right after the call, without awaiting it. This works only as long as
  // `updateTheme` contains no `await` before it updates the page.
  const answer = (result: Partial<ActionResult>) => {
    const call = createActionCallFromItem({ action: 'like', type: 'get', parameters: {} }, app.engine.states);
    applyCallResult({ result: { ...emptyResult, ...result }, call, page: app.navigation.currentPage?.id ?? '' }, app);
    return app.navigation.currentPage?.theme;
  };
  // A response with neither a theme nor a page leaves the theme alone. The next one has a
  // `render`, so it counts as a new page, and its missing theme removes the old one.
  expect(answer({})).toEqual({ name: 'night', mode: 'dark' });
  expect(answer({ render: {} })).toBeUndefined();
});

test('the first bottom bar defines the tabs', async () => {
  // The second action has no `url`. `tabRoutes` drops it, so one tab remains.
  const bar = (url: string) => ({ bottomBar: { type: 'navBottomBar', parameters: { actions: [{ url }, {}] } } });
  const app = await applyToPages(['/home'], { render: bar('/home') });
  const call = createActionCallFromItem({ action: 'like', type: 'get', parameters: {} }, app.engine.states);
  // The tabs are set only while there are none, so "/other" doesn't become a tab, although this
  // bar does replace the stored bottom bar.
  applyCallResult({ result: { ...emptyResult, render: bar('/other') }, call, page: '' }, app);
  expect(app.navigation.bottomBarRoutes).toEqual(['/home']);
});

/**
 * No response has arrived, but the order may have. This differs from `unreachedResult`, where the
 * shopper can simply try again.
 */
const lostResult = { ...emptyResult, outcome: 'lost' } as const;
/**
 * The role is what matters for the messages: an amount without a response is sent again by the
 * app, so the shopper needn't check it.
 */
const amount = { role: 'amount', amount: { ask: () => () => false } };
/**
 * The expected texts are written out instead of read with `appText`, so that a mixed-up text key
 * makes a test fail.
 */
const isNotSaved = 'There was a problem with your last change. Please check it.';
const mayHaveArrived = 'This may have reached us. Please check before you try again.';

// `undefined` means that no message appears. The order of the checks in `createFailureMessage`
// decides several rows: an order that may have arrived is handled before `openPageFail`, so its
// warning appears even if there is a page for failures, while that page replaces the message about
// the network. A `reload` doesn't count as an explanation, but a message such as "Sold out" does,
// and then the app adds none of its own.
test.each<[name: string, result: Partial<ActionResult>, more: object, message: string | undefined]>([
  ['a tap without a network', unreachedResult, {}, 'Please check your data connection and try again.'],
  [
    'a tap without a network, if there is a page for failures',
    unreachedResult,
    { parameters: { openPageFail: '/a' } },
    undefined,
  ],
  ['a polling request without a network', unreachedResult, { role: 'polling' }, undefined],
  ['an order without a response', lostResult, {}, mayHaveArrived],
  [
    'an order without a response, if there is a page for failures',
    lostResult,
    { parameters: { openPageFail: '/a' } },
    mayHaveArrived,
  ],
  ['an amount without a response', lostResult, amount, 'Please check your data connection and try again.'],
  ['an amount after which a gateway timed out', { outcome: 'givenUp' }, amount, isNotSaved],
  ['a refused choice', failedResult, { role: 'choice' }, isNotSaved],
  ['a refused order without a message', failedResult, {}, 'This did not work. Please try again later.'],
  [
    'a search with an unreadable response',
    unansweredResult,
    { role: 'search' },
    'This did not work. Please try again later.',
  ],
  ['a refused reload of a page', failedResult, { role: 'page' }, 'This did not work. Please try again later.'],
  ['an order to an unknown URL', missingResult, {}, 'This did not work. Please try again later.'],
  ['a search at an unknown URL', missingResult, { role: 'search' }, 'This did not work. Please try again later.'],
  ['a refused part of the page', failedResult, { role: 'part' }, undefined],
  [
    'a part of the page without a network',
    lostResult,
    { role: 'part' },
    'Please check your data connection and try again.',
  ],
  ['a notice that the page sends by itself', lostResult, { role: 'notice' }, undefined],
  [
    'a refused order that only reloads the page',
    { ...failedResult, reload: true },
    {},
    'This did not work. Please try again later.',
  ],
  ['a refused order with a message', { ...failedResult, message: 'Sold out' }, {}, 'Sold out'],
])('shows the right message for %s', async (_, result, more, message) => {
  const { messages } = await applyToPages(['/home'], result, more);
  expect(messages.current()?.message).toBe(message);
});

// The page "/cart" is on top (-1), "/home" is covered (0), and 9 is already closed. An update of a
// part of the page explains the failure only if the shopper sees that page; otherwise the app's
// own message is needed.
test.each([
  [-1, undefined],
  [0, 'This did not work. Please try again later.'],
  [9, 'This did not work. Please try again later.'],
])('for an error in a part of the page %i, shows the message %s', async (page, message) => {
  const partialUpdates = [{ targetNodeId: 'fault', widget: { type: 'text' } }];
  const { messages } = await applyToPages(['/home', '/cart'], { ...failedResult, partialUpdates }, { page });
  expect(messages.current()?.message).toBe(message);
});

test('says in a banner that the network is missing', async () => {
  // The type is "get" because an order would show the same problem as an error, not as info: the
  // shopper has to press the button again.
  const { messages } = await applyToPages(['/home'], unreachedResult, { type: 'get' });
  expect(messages.current()?.status).toBe('info');
});

/**
 * Shared by the calls of the same control. The row for another control uses a new object with
 * equal content, so controls must be told apart by identity, not by value.
 */
const control = { changedAt: 0 };
const wrongVoucher = { ...failedResult, message: 'We do not know this voucher' };

// `isSeen` tells whether the second tap came after the first error was shown. Only then can a
// success of the same control remove the error. The warning about an order that may have arrived
// stays even so. The messages are listed in the order in which they are shown, here the latest
// first.
test.each<[what: string, first: Partial<ActionResult>, isSeen: boolean, more: object, message: readonly string[]]>([
  ['the same control has succeeded later', wrongVoucher, true, { control }, ['$15 less']],
  [
    'another control has succeeded',
    wrongVoucher,
    true,
    { control: { changedAt: 0 } },
    ['$15 less', 'We do not know this voucher'],
  ],
  ['both taps came before the error', wrongVoucher, false, { control }, ['$15 less', 'We do not know this voucher']],
  ['the first order may have arrived', lostResult, true, { control }, ['$15 less', mayHaveArrived]],
])('shows the right messages after an error and a success, when %s', async (...row) => {
  const [, first, isSeen, more, message] = row;
  // Created before the first result is applied, so it stands for a tap by a shopper who hadn't
  // seen the error yet.
  const earlyTap = new Edit();
  const app = await applyToPages(['/home'], first, { control });
  const edit = isSeen ? new Edit() : earlyTap;
  const call = {
    ...createActionCallFromItem({ action: 'use', type: 'post', parameters: {} }, app.engine.states),
    ...more,
    edit,
  };
  await applyCallResult({ result: { ...emptyResult, message: '$15 less' }, call, page: '' }, app);
  const read = [];
  // Each notice has to be removed to bring up the next one. Without this, the loop would never
  // end.
  for (let notice = app.messages.current(); notice; notice = app.messages.current()) {
    read.push(notice.message);
    app.messages.removeNotice(notice);
  }
  expect(read).toEqual(message);
});

test('an order without a response shows a dialog instead of the page for failures', async () => {
  // Neither page may open by itself, since it is unknown whether the order has failed.
  // `openPageUnsure` turns the warning into a dialog with a button that leads to "/orders".
  const parameters = { openPageUnsure: '/orders', openPageFail: '/failed' };
  const { navigation, paths } = await applyToPages(['/home'], lostResult, { parameters });
  // The stack holds pages and overlays, so 2 means "/home" and the dialog. `paths()` lists just
  // the pages.
  await expect.poll(() => navigation.stack.length).toBe(2);
  expect(paths()).toEqual(['/home']);
});

test('confirms an order when the page after it doesn’t exist', async () => {
  const app = await testApp();
  app.navigation.openPageUnlessJustOpened({ path: '/home', address: '/home', parameters: {} });
  // The spy still calls the real method. It records each message, even one that is postponed or
  // hidden behind another.
  const show = vi.spyOn(app.messages, 'showOrPostpone');
  const order = (openPageSuccess: string, result: Partial<ActionResult> = {}, type = 'post') => {
    const call = createActionCallFromItem(
      { action: 'order', type, parameters: { openPageSuccess } },
      app.engine.states,
    );
    return applyCallResult(
      { result: { ...emptyResult, ...result }, call, page: app.navigation.currentPage?.id ?? '' },
      app,
    );
  };
  // Of these five calls, only the last two need the confirmation. "/cart" exists, the second order
  // brings its own message, and the third call is no order. The last one shows that `goTo` is
  // checked like `openPageSuccess`.
  await order('/cart');
  await order('/thanks', { message: 'Thank you!' });
  await order('/thanks', {}, 'get');
  await order('/thanks?id=1');
  await order('', { goTo: '/thanks' });
  const arrived = 'This has reached us.';
  // Polled, because `applyCallResult` doesn't wait for `confirmOrder`, which first has to look up
  // the routes.
  await expect.poll(() => show.mock.calls.map(([{ message }]) => message)).toEqual(['Thank you!', arrived, arrived]);
});

test('a response doesn’t close the dialog of another page', async () => {
  const app = await testApp();
  for (const path of ['/home', '/a']) app.navigation.openPageUnlessJustOpened({ path, address: path, parameters: {} });
  app.navigation.openOverlay({ view: () => null });
  const call = createActionCallFromItem({ action: 'like', type: 'post', parameters: {} }, app.engine.states);
  const result = { ...emptyResult, closeModal: true };
  // The sender "/home" is covered by "/a", so its `closeModal` is ignored and two pages plus the
  // overlay remain. The same result from "/a", the page right below the overlay, closes it.
  applyCallResult({ result, call, page: app.navigation.pagesInStack[0]?.id ?? '' }, app);
  expect(app.navigation.stack).toHaveLength(3);
  applyCallResult({ result, call, page: app.navigation.currentPage?.id ?? '' }, app);
  expect(app.navigation.stack).toHaveLength(2);
});

test('"closeModal" closes all overlays except for those that the shopper has opened since the call', async () => {
  const { navigation, ...app } = await testApp();
  navigation.openPageUnlessJustOpened({ path: '/home', address: '/home', parameters: {} });
  const open = (id: string) => navigation.openOverlay({ id, view: () => null });
  open('cart');
  // The order of the next lines is the scenario. The round trip starts with this input, and
  // "Please wait" opens as a consequence of the same input, so it closes with the response. "note"
  // follows a later input and has to stay. "cart" was open before the call, and closes too.
  CauseChain.startAtUserInput();
  const roundTrip = new RoundTrip(true, new Edit());
  open('Please wait');
  CauseChain.startAtUserInput();
  open('note');
  const call = {
    ...createActionCallFromItem({ action: 'pay', type: 'post', parameters: {} }, app.engine.states),
    roundTrip,
  };
  const result = { ...emptyResult, closeModal: true };
  await applyCallResult({ result, call, page: navigation.currentPage?.id ?? '' }, { ...app, navigation });
  // Skips the page "/home" at the bottom, so that only overlays are compared.
  expect(navigation.stack.slice(1).map(({ id }) => id)).toEqual(['note']);
});

test.each([
  ['get', '/home'],
  ['post', '/offer'],
])('after the shopper has opened a tray, the redirect of a "%s" leads to %s', async (type, path) => {
  const app = await testApp();
  const { navigation } = app;
  navigation.openPageUnlessJustOpened({ path: '/home', address: '/home', parameters: {} });
  // Must be created before the next user input. Otherwise the tray would belong to the call
  // itself, and not count as something that the shopper has opened since.
  const roundTrip = new RoundTrip(false, new Edit());
  CauseChain.startAtUserInput();
  navigation.openOverlay({ view: () => null });
  const call = { ...createActionCallFromItem({ action: 'find', type, parameters: {} }, app.engine.states), roundTrip };
  await applyCallResult(
    { result: { ...emptyResult, goTo: '/offer' }, call, page: navigation.currentPage?.id ?? '' },
    app,
  );
  // The "get" gives way to the tray and its redirect is dropped, since it doesn't load the page. A
  // "post" redirects anyway.
  expect(navigation.currentPage?.path).toBe(path);
});

// Messages wait for the navigation. So `closeModal` can't close the dialog that comes with it, and
// with `closePage` the dialog opens over "/offer", after "/a" is closed.
test.each<[result: Partial<ActionResult>, open: readonly string[]]>([
  [{ closeModal: true }, ['/home', '/a', 'dialog']],
  [{ closePage: true, goTo: '/offer' }, ['/home', '/offer', 'dialog']],
])('a dialog that comes with %j opens over the page after the navigation', async (result, open) => {
  const app = await testApp();
  const { navigation, device } = app;
  for (const path of ['/home', '/a']) navigation.openPageUnlessJustOpened({ path, address: path, parameters: {} });
  // The storage is slow, so the dialog is ready before the next page is open.
  vi.spyOn(device.documents.routes, 'get').mockImplementation(() => delay(50));
  const call = createActionCallFromItem({ action: 'like', type: 'post', parameters: {} }, app.engine.states);
  const overlayMessage = OverlayMessage.read({ type: 'dialog', message: 'Sold out' });
  const page = navigation.currentPage?.id ?? '';
  await applyCallResult({ result: { ...emptyResult, ...result, overlayMessage }, call, page }, app);
  const entries = () => navigation.stack.map((entry) => (isPage(entry) ? entry.path : 'dialog'));
  // Polled, because the dialog may open a little later than `applyCallResult` resolves.
  await expect.poll(entries).toEqual(open);
});
