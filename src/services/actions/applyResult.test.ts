/*
 * Puts answers to calls through applyResult in a test app and checks what becomes of the page
 * stack, the overlays, the theme and the messages. The helper follow stacks pages, applies one
 * answer and hands back the app, so that a test can look at the result or send more answers into
 * the same app. Tests in which something must happen between the call and its answer, such as a
 * tray that opens, build the call and its round trip themselves. Partial results are laid over a
 * complete one, so a row names just the fields that matter to it. Effects that end after
 * applyResult are polled for.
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
import { applyResult } from './applyResult';

/**
 * Fields of the call that a test sets directly. They are spread over the call that is built from
 * the item, so a given role or control replaces the one that was derived.
 */
interface Options extends Partial<Omit<ActionCall, 'page'>> {
  /**
   * A position in the stack in place of the id that a call has: 0 is the first page and -1 the one
   * on top. With three pages, 9 finds none, and the call then comes from a page that has been
   * closed.
   */
  readonly page?: number;
  readonly action?: string;
}

/** Opens these pages and follows an answer that the last of them, or another one, has got. */
async function follow(
  pages: readonly string[],
  result: Partial<ActionResult>,
  { page = -1, parameters = {}, action = 'like', type = 'post', ...more }: Options = {},
) {
  const app = await testApp();
  // A busy machine takes its time to load what dialogs are made of.
  await import('../messages/MessageDialog');
  // The last path ends up on top. The address equals the path because a page that loads skips a
  // redirect to its own address.
  for (const path of pages) app.navigation.push({ path, address: path, parameters: {} });
  const call = { ...createActionCallFromItem({ action, type, parameters }, app.engine.states), ...more };
  applyResult({ result: { ...emptyResult, ...result }, call, page: app.navigation.pages.at(page)?.id ?? 'gone' }, app);
  // applyResult isn't awaited above. A timer fires after all promise callbacks that are already
  // due, so quick steps are done here. A test of something slower has to poll.
  await new Promise((resolve) => setTimeout(resolve));
  // applyResult catches what a step throws and passes it to report. Without this check, a step
  // that fails would go unnoticed wherever the expected outcome is that nothing changes.
  expect(app.report).not.toHaveBeenCalled();
  return app;
}

/**
 * With this stack, page -1 is "/b" on screen, page 1 is "/a" covered by it, and page 9 is one that
 * has gone.
 */
const abc = ['/home', '/a', '/b'];

// The last column is the whole stack afterwards, bottom first. New pages open before the old one
// closes: with closePage and goTo, "/offer" first lies on "/b", then "/b" is taken out by its id,
// which leaves "/home", "/a", "/offer". The order of opening is goTo, then the page for success or
// failure, then openPageFinish. A garbled answer counts as neither success nor failure, so
// openPageFail stays shut.
test.each<[name: string, result: Partial<ActionResult>, more: object, pages: readonly string[]]>([
  ['another page', { goTo: '/offer' }, {}, [...abc, '/offer']],
  ['blanks', { goTo: '  ' }, {}, abc],
  ['its end', { closePage: true }, {}, ['/home', '/a']],
  ['its end and another page', { closePage: true, goTo: '/offer' }, {}, ['/home', '/a', '/offer']],
  ['its end when it is covered', { closePage: true }, { page: 1 }, ['/home', '/b']],
  ['its end when it has gone', { closePage: true }, { page: 9 }, abc],
  ['no pages between', { cleanStack: true }, {}, ['/home', '/b']],
  ['the page below again', { refreshPreviousPage: true }, {}, ['/home', '/a']],
  [
    'pages after a success',
    { goTo: '/cart' },
    { parameters: { openPageSuccess: '/offer', openPageFail: '/a', openPageFinish: '/product' } },
    [...abc, '/cart', '/offer', '/product'],
  ],
  [
    'a page after a failure',
    { outcome: 'refused' },
    { parameters: { openPageSuccess: '/offer', openPageFail: '/c' } },
    [...abc, '/c'],
  ],
  [
    'no page for failures when it may have gone well',
    { outcome: 'garbled' },
    { parameters: { openPageFail: '/c' } },
    abc,
  ],
  ['another page after an order on a covered page', { goTo: '/offer' }, { page: 1 }, [...abc, '/offer']],
  [
    'another page where only something was looked for on a covered one',
    { goTo: '/offer' },
    { page: 1, type: 'get' },
    abc,
  ],
  ['an action in place of a page', { goTo: 'action:logout' }, {}, abc],
  [
    'another page than the one that loads',
    { goTo: '/offer' },
    { action: 'action:load_page' },
    ['/home', '/a', '/offer'],
  ],
])('an answer that wants %s', async (_, result, more, pages) => {
  expect((await follow(abc, result, more)).paths()).toEqual(pages);
});

// One boolean for each page that is left, bottom first. Without goTo the top page stays valid.
// With goTo all three are outdated first, and "/offer" is opened afterwards, so it is the one
// valid page. cleanStack drops "/a" and outdates "/home".
test.each<[result: Partial<ActionResult>, valid: readonly boolean[]]>([
  [{ invalidateStack: true }, [false, false, true]],
  [{ invalidateStack: true, goTo: '/offer' }, [false, false, false, true]],
  [{ cleanStack: true }, [false, true]],
  [{ refreshPreviousPage: true }, [true, false]],
])('after %j these pages are still valid', async (result, valid) => {
  const { navigation } = await follow(abc, result);
  expect(navigation.pages.map((page) => page.valid)).toEqual(valid);
});

// The number is how often the page on screen is run again. A page without one below it can't hand
// the refresh down, so it reloads itself. With page 9 the sender is gone, and the shopper looks at
// an outdated page that must load at once.
test.each<[what: string, pages: readonly string[], result: Partial<ActionResult>, page: number, times: number]>([
  ['the only page is refreshed', ['/home'], { refreshPreviousPage: true }, -1, 1],
  ['all pages are outdated by one that the shopper has left', abc, { invalidateStack: true }, 9, 1],
  ['all others are outdated', abc, { invalidateStack: true }, -1, 0],
])('what is on screen loads again when %s', async (_, pages, result, page, times) => {
  expect((await follow(pages, result, { page })).runOnPage).toHaveBeenCalledTimes(times);
});

test('a page that loads is not loaded again by its own answer, and pages that lead to each other come to rest', async () => {
  const app = await follow(['/home'], { refreshPreviousPage: true }, { action: 'action:load_page' });
  expect(app.runOnPage).not.toHaveBeenCalled();
  const call = createActionCallFromItem({ action: 'action:load_page', type: 'get', parameters: {} }, app.engine.states);
  // Answers the load of the current page with a redirect: "/home" leads to "/a", "/a" to "/b", and
  // "/b" back to "/a". The empty render matters, because a page that redirects without one is
  // closed as a detour. The return value tells whether the shopper was moved to another page.
  const lead = async () => {
    const { path, id = '' } = app.navigation.current ?? {};
    const result = { ...emptyResult, render: {}, goTo: path === '/a' ? '/b' : '/a' };
    await applyResult({ result, call, page: id }, app);
    return app.navigation.current?.id !== id;
  };
  const led = [];
  for (let answers = 0; answers < 30; answers++) led.push(await lead());
  // The first redirect must work and the thirtieth must not. Where exactly the circle stops in
  // between is left open.
  expect([led[0], led.at(-1)]).toEqual([true, false]);
});

test('a covered page that loads again by itself, and leads elsewhere, does so when the shopper is back', async () => {
  // "as const" keeps the role a literal type, since a plain string would not fit the roles that a
  // call can have.
  const reload = { page: 1, type: 'navigation', action: 'action:reload_page', role: 'refresh' } as const;
  const { navigation, paths } = await follow(abc, { goTo: '/offer' }, reload);
  // "/offer" is not opened over "/b". Instead "/a" is marked as outdated, so the redirect is asked
  // for again when the shopper returns to it.
  expect([paths(), navigation.pages.map(({ valid }) => valid)]).toEqual([abc, [true, false, true]]);
});

test('a reload runs on the page, or waits until a covered page is seen again', async () => {
  const top = await follow(abc, { reload: true });
  expect(top.runOnPage).toHaveBeenCalledWith({
    action: 'action:reload_page',
    type: 'get',
    parameters: {},
  });
  // For a covered page the step ends once the pages are marked as outdated, so nothing runs while
  // the shopper is elsewhere.
  const covered = await follow(abc, { reload: true }, { page: 1 });
  expect(covered.runOnPage).not.toHaveBeenCalled();
  expect(covered.navigation.pages[1]?.valid).toBe(false);
});

test('a theme stays until a page comes that asks for none', async () => {
  const app = await follow(['/home'], { themeName: 'night', themeMode: 'dark' });
  expect(app.navigation.current?.theme).toEqual({ name: 'night', mode: 'dark' });
  // Can read the theme without waiting: applyTheme has no await, so it has finished by the time
  // applyResult returns its promise.
  const answer = (result: Partial<ActionResult>) => {
    const call = createActionCallFromItem({ action: 'like', type: 'get', parameters: {} }, app.engine.states);
    applyResult({ result: { ...emptyResult, ...result }, call, page: app.navigation.current?.id ?? '' }, app);
    return app.navigation.current?.theme;
  };
  expect(answer({})).toEqual({ name: 'night', mode: 'dark' });
  // An empty render is still a render. It makes the answer a new page, and one without a theme
  // removes "night". The answer before had no render and left the theme alone.
  expect(answer({ render: {} })).toBeUndefined();
});

test('the tabs of the first bottom bar stay', async () => {
  // The second action has no url and is filtered out, so this bar yields one tab.
  const bar = (url: string) => ({ bottomBar: { type: 'navBottomBar', parameters: { actions: [{ url }, {}] } } });
  const app = await follow(['/home'], { render: bar('/home') });
  const call = createActionCallFromItem({ action: 'like', type: 'get', parameters: {} }, app.engine.states);
  applyResult({ result: { ...emptyResult, render: bar('/other') }, call, page: '' }, app);
  // The second bar may replace the bar itself, but tabs are set only while there are none.
  expect(app.navigation.bottomBarRoutes).toEqual(['/home']);
});

/**
 * The order may or may not have been carried out, which is why these rows expect other words than
 * a refusal.
 */
const unsure = { ...emptyResult, outcome: 'lost' } as const;
const amount = { role: 'amount', amount: { ask: () => () => false } };
const isNotSaved = 'There was a problem with your last change. Please check it.';
const mayHaveArrived = 'This may have reached us. Please check before you try again.';

// Undefined means that the shopper reads nothing. A page for failures replaces the message when it
// opens. After a lost order it doesn't open, so the message must come all the same. A reload is
// not among the fields that explain a failure, so a refusal with nothing else still gets the
// general words.
test.each<[name: string, result: Partial<ActionResult>, more: object, told: string | undefined]>([
  ['A tap without a connection', unreachedResult, {}, 'Please check your data connection and try again.'],
  ['The same with a page for that', unreachedResult, { parameters: { openPageFail: '/a' } }, undefined],
  ['A polling', unreachedResult, { role: 'polling' }, undefined],
  ['An order whose answer is lost', unsure, {}, mayHaveArrived],
  ['The same with a page for failures', unsure, { parameters: { openPageFail: '/a' } }, mayHaveArrived],
  ['An amount without an answer', unsure, amount, 'Please check your data connection and try again.'],
  ['An amount that a gateway gave up on', { outcome: 'givenUp' }, amount, isNotSaved],
  ['A choice that is refused', failedResult, { role: 'choice' }, isNotSaved],
  ['A refusal without a word', failedResult, {}, 'This did not work. Please try again later.'],
  [
    'An answer that nobody can read',
    unansweredResult,
    { role: 'search' },
    'This did not work. Please try again later.',
  ],
  [
    'A page that is refused when it loads again',
    failedResult,
    { role: 'page' },
    'This did not work. Please try again later.',
  ],
  ['An order for which there is no place', missingResult, {}, 'This did not work. Please try again later.'],
  ['A look at what is not there', missingResult, { role: 'search' }, 'This did not work. Please try again later.'],
  ['A part of the page that is refused', failedResult, { role: 'part' }, undefined],
  ['The same without a connection', unsure, { role: 'part' }, 'Please check your data connection and try again.'],
  ['What the page tells by itself', unsure, { role: 'notice' }, undefined],
  [
    'A refusal that only loads the page again',
    { ...failedResult, reload: true },
    {},
    'This did not work. Please try again later.',
  ],
  ['A refusal with a word', { ...failedResult, message: 'Sold out' }, {}, 'Sold out'],
])('%s is told as what it is', async (_, result, more, told) => {
  const { messages } = await follow(['/home'], result, more);
  expect(messages.current()?.message).toBe(told);
});

// On "/cart", page -1, the shopper sees the changed part, and that explains the failure. Page 0 is
// covered and page 9 is gone, so there only message fields and goTo count, and the general words
// are shown.
test.each([
  [-1, undefined],
  [0, 'This did not work. Please try again later.'],
  [9, 'This did not work. Please try again later.'],
])('a refusal that stands in a part of the page %i is told to those who can’t see it: %s', async (page, told) => {
  const partialUpdates = [{ targetNodeId: 'fault', widget: { type: 'text' } }];
  const { messages } = await follow(['/home', '/cart'], { ...failedResult, partialUpdates }, { page });
  expect(messages.current()?.message).toBe(told);
});

test('a tap that fails without a connection is told of in a banner: notes are gone before they are read', async () => {
  // With "post" this would be an order, whose banner has the style of an error.
  const { messages } = await follow(['/home'], unreachedResult, { type: 'get' });
  expect(messages.current()?.status).toBe('info');
});

/**
 * Shared by the first call and some of the second ones. Controls are told apart by identity: the
 * row with another control has an object with equal contents.
 */
const control = { changedAt: 0 };
const wrongVoucher = { ...failedResult, message: 'We do not know this voucher' };

// An error goes only if the same control succeeds with a tap made after the error appeared. A
// warning that an order may have arrived stays, because a later success says nothing about that
// order.
test.each<[what: string, first: Partial<ActionResult>, isSeen: boolean, more: object, told: readonly string[]]>([
  ['the shopper has corrected it with the same control', wrongVoucher, true, { control }, ['$15 less']],
  [
    'another control has succeeded',
    wrongVoucher,
    true,
    { control: { changedAt: 0 } },
    ['$15 less', 'We do not know this voucher'],
  ],
  ['both taps came before the error', wrongVoucher, false, { control }, ['$15 less', 'We do not know this voucher']],
  ['the first order may have arrived', unsure, true, { control }, ['$15 less', mayHaveArrived]],
])('whether an error is shown again after a success, when %s', async (...row) => {
  const [, first, isSeen, more, told] = row;
  // Must be created before the error is shown. The two edits differ in nothing but when they were
  // made.
  const earlyTap = new Edit();
  const app = await follow(['/home'], first, { control });
  const edit = isSeen ? new Edit() : earlyTap;
  const call = {
    ...createActionCallFromItem({ action: 'use', type: 'post', parameters: {} }, app.engine.states),
    ...more,
    edit,
  };
  await applyResult({ result: { ...emptyResult, message: '$15 less' }, call, page: '' }, app);
  const read = [];
  // Only one message is current at a time, so each is hidden to bring up the next, until none is
  // left.
  for (let notice = app.messages.current(); notice; notice = app.messages.current()) {
    read.push(notice.message);
    app.messages.hide(notice);
  }
  expect(read).toEqual(told);
});

test('an order whose answer is lost leads to where it would be, not to the page for failures', async () => {
  const parameters = { openPageUnsure: '/orders', openPageFail: '/failed' };
  const { navigation, paths } = await follow(['/home'], unsure, { parameters });
  // The second entry is the dialog with the button to "/orders". It opens late, hence the poll.
  // The paths below show that neither page was opened by itself.
  await expect.poll(() => navigation.entries.length).toBe(2);
  expect(paths()).toEqual(['/home']);
});

test('whoever orders, and gets to a page that is not there, reads that the order has arrived', async () => {
  const app = await testApp();
  app.navigation.push({ path: '/home', address: '/home', parameters: {} });
  // Records each message in order, even when a later one takes its place on screen.
  const show = vi.spyOn(app.messages, 'show');
  const order = (openPageSuccess: string, result: Partial<ActionResult> = {}, type = 'post') => {
    const call = createActionCallFromItem(
      { action: 'order', type, parameters: { openPageSuccess } },
      app.engine.states,
    );
    return applyResult({ result: { ...emptyResult, ...result }, call, page: app.navigation.current?.id ?? '' }, app);
  };
  await order('/cart');
  await order('/thanks', { message: 'Thank you!' });
  await order('/thanks', {}, 'get');
  await order('/thanks?id=1');
  await order('', { goTo: '/thanks' });
  const arrived = 'This has reached us.';
  // "/cart" exists, the second order brings its own words, and the "get" is no order. That leaves
  // "/thanks?id=1", looked up without its query, and the goTo. The poll is needed because
  // applyResult doesn't wait for this confirmation.
  await expect.poll(() => show.mock.calls.map(([{ message }]) => message)).toEqual(['Thank you!', arrived, arrived]);
});

test('a late answer closes no dialog of another page', async () => {
  const app = await testApp();
  for (const path of ['/home', '/a']) app.navigation.push({ path, address: path, parameters: {} });
  app.navigation.openOverlay({ view: () => null });
  const call = createActionCallFromItem({ action: 'like', type: 'post', parameters: {} }, app.engine.states);
  const result = { ...emptyResult, closeModal: true };
  applyResult({ result, call, page: app.navigation.pages[0]?.id ?? '' }, app);
  // Two pages and the dialog. The answer belongs to "/home", which "/a" covers, so the dialog over
  // "/a" is not its own.
  expect(app.navigation.entries).toHaveLength(3);
  applyResult({ result, call, page: app.navigation.current?.id ?? '' }, app);
  expect(app.navigation.entries).toHaveLength(2);
});

test('"closeModal" closes what was open when the shopper set off the call, and what came by itself since', async () => {
  const { navigation, ...app } = await testApp();
  navigation.push({ path: '/home', address: '/home', parameters: {} });
  const open = (id: string) => navigation.openOverlay({ id, view: () => null });
  open('cart');
  CauseChain.startAtUserInput();
  // Has to be made between the two inputs, since it ties the call to the chain of the first.
  // "Please wait" opens in that same chain and is closed with "cart", while "note" belongs to the
  // second input and stays.
  const roundTrip = new RoundTrip(true, new Edit());
  open('Please wait');
  CauseChain.startAtUserInput();
  open('note');
  const call = {
    ...createActionCallFromItem({ action: 'pay', type: 'post', parameters: {} }, app.engine.states),
    roundTrip,
  };
  const result = { ...emptyResult, closeModal: true };
  await applyResult({ result, call, page: navigation.current?.id ?? '' }, { ...app, navigation });
  expect(navigation.entries.slice(1).map(({ id }) => id)).toEqual(['note']);
});

test.each([
  ['get', '/home'],
  ['post', '/offer'],
])('a shopper who has opened a tray since is taken along by the answer to a "%s" to %s', async (type, path) => {
  const app = await testApp();
  const { navigation } = app;
  navigation.push({ path: '/home', address: '/home', parameters: {} });
  const roundTrip = new RoundTrip(false, new Edit());
  CauseChain.startAtUserInput();
  // The page is still the current one, but a tray opened after the call counts as being elsewhere.
  // A "get" then leaves the shopper where they are, whereas a "post" still leads on to "/offer".
  navigation.openOverlay({ view: () => null });
  const call = { ...createActionCallFromItem({ action: 'find', type, parameters: {} }, app.engine.states), roundTrip };
  await applyResult({ result: { ...emptyResult, goTo: '/offer' }, call, page: navigation.current?.id ?? '' }, app);
  expect(navigation.current?.path).toBe(path);
});

// In the first row the dialog must outlive closeModal, which is over before messages are shown. In
// the second it must come after "/offer" has opened and "/a" has closed, or it would lie beneath
// the new page.
test.each<[result: Partial<ActionResult>, open: readonly string[]]>([
  [{ closeModal: true }, ['/home', '/a', 'dialog']],
  [{ closePage: true, goTo: '/offer' }, ['/home', '/offer', 'dialog']],
])('a dialog that comes with %j lies over the page where the shopper is then', async (result, open) => {
  const app = await testApp();
  const { navigation, device } = app;
  for (const path of ['/home', '/a']) navigation.push({ path, address: path, parameters: {} });
  // The code of dialogs is there before the disk has told where the next page is.
  vi.spyOn(device.documents.routes, 'get').mockImplementation(() => delay(50));
  const call = createActionCallFromItem({ action: 'like', type: 'post', parameters: {} }, app.engine.states);
  const overlayMessage = OverlayMessage.read({ type: 'dialog', message: 'Sold out' });
  const page = navigation.current?.id ?? '';
  await applyResult({ result: { ...emptyResult, ...result, overlayMessage }, call, page }, app);
  const entries = () => navigation.entries.map((entry) => (isPage(entry) ? entry.path : 'dialog'));
  // The dialog opens some time after applyResult has resolved, so the entries are polled.
  await expect.poll(entries).toEqual(open);
});
