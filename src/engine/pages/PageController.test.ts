import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Input } from '../../components/input';
import type { JsonMap } from '../../records/codecs';
import { type ActionCall, createCallAndExtendLaterRequests } from '../actions/actionCall';
import type { ActionEvent } from '../actions/actionEvent';
import type { CallQueue } from '../actions/callQueue';
import { ActionDefinition, type ActionType, ExpressionBinding } from '../actions/records';
import {
  type ActionResult,
  emptyResult,
  failedResult,
  logoutResult,
  TimedAction,
  unansweredResult,
} from '../actions/response';
import type { Origin } from '../actions/roles';
import { NodeContext } from '../nodes/node';
import type { ShownPage } from '../nodes/nodeScope';
import { StoredTemplate } from '../nodes/templates';
import { standaloneLayer } from '../overlays/testing';
import { ContextDataStore } from '../state/contextDataStore';
import type { ContextState } from '../state/contextState';
import { Edit, RoundTrip } from '../state/timeline';
import type { PageController, PageOptions } from './PageController';
import { openPage } from './testing';

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('document', new EventTarget());
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const reload = { action: 'action:reload_page', type: 'get', parameters: {} };

test('loads the page with its path and parameters, and shows it', async () => {
  const { page, sent, answer } = openPage({ path: '/home', parameters: { from: 'push' } });
  expect(sent()).toEqual([['action:load_page', { path: '/home', from: 'push' }]]);
  await answer('action:load_page', { render: document('home') });
  expect(keys(page)).toEqual(['home']);
});

test('shows no placeholder over a reloading page while the shopper is typing', async () => {
  const { page, answer } = openPage({ loadPlaceholder: async () => document('skeleton') });
  await answer('action:load_page', { render: document('home') });
  const covers = async (isTyping: boolean) => {
    Object.assign(globalThis.document, { activeElement: { matches: () => isTyping } });
    page.sendChangesAndReloadWhenVisible();
    await vi.advanceTimersByTimeAsync(200);
    const { placeholder } = page.content.current();
    await answer('action:reload_page', { render: document('home') });
    return placeholder !== undefined;
  };
  expect([await covers(true), await covers(false)]).toEqual([false, true]);
});

test('reloads the page when two queues answer in another order than their changes were sent', async () => {
  const { page, answer, sent } = await opened(document('cart'));
  for (const url of ['/code', '/amount']) void page.runCallInQueue({ ...call(url, 'post'), queue: url });
  await answer('/amount', { partialUpdates: [update('cart', '$10')] });
  expect(sent()).toEqual([['/code', {}]]);
  await answer('/code', {});
  expect(sent()).toEqual([['action:reload_page', {}]]);
});

test('keeps a page that has opened from a part of another page when that page reloads below it', async () => {
  let opened: ShownPage | undefined;
  const view = (page: ShownPage) => {
    opened = page;
    return null;
  };
  const { page, answer } = openPage({
    showOverlay(overlay) {
      overlay.view(standaloneLayer);
      return standaloneLayer;
    },
  });
  await answer('action:load_page', { render: document('offers') });
  page.scope.openPage(document('offer'), { id: 'offer', view });
  opened?.scope.run(ActionDefinition.read({ type: 'post', url: '/order' }), {});
  await answer('/order', { outcome: 'givenUp' });
  await answer('action:reload_page', { render: document('other offers') });
  expect([keys(page), opened && keys(opened)]).toEqual([['other offers'], ['offer']]);
});

test('doesn’t reload the page when a response that overtakes another one changes nothing on it', async () => {
  const { page, sent, answer } = await opened(document('cart'));
  for (const url of ['/cart', '/log']) void page.runCallInQueue({ ...call(url, 'post'), queue: url });
  await answer('/log', {});
  await answer('/cart', { partialUpdates: [update('cart', '$10')] });
  expect(sent()).toEqual([]);
});

test('doesn’t reload the page after changes that were sent in one request', async () => {
  const { page, sent, answer } = await opened(document('cart'));
  for (const delta of ['1', '2'])
    void page.runCallInQueue({ ...call('/api/cart', 'post'), queue: 'cart', parameters: { delta } });
  await answer('/api/cart', {});
  await answer('/api/cart', {});
  expect(sent()).toEqual([]);
});

test('counts a cached page as outdated until the backend has confirmed it', async () => {
  const { page, answer } = openPage();
  await answer('action:load_page', { render: document('home'), outdated: true });
  expect([keys(page), page.needsNoReload]).toEqual([['home'], false]);
  page.sendChangesAndReloadWhenVisible('quietly');
  await answer('action:reload_page', { render: document('home') });
  expect(page.needsNoReload).toBe(true);
});

test('shows a placeholder while a response is slow, and never for just a moment', async () => {
  const arrivals: (() => void)[] = [];
  const applyResultBeyondPage = ({ goTo }: ActionResult) =>
    new Promise<void>((resolve) => void (goTo ? arrivals.push(resolve) : resolve()));
  const { page, answer } = openPage({ loadPlaceholder: async () => document('skeleton'), applyResultBeyondPage });
  const placeholderKey = () => page.content.current().placeholder?.body[0]?.key;
  await vi.advanceTimersByTimeAsync(100);
  expect(placeholderKey()).toBeUndefined();
  await vi.advanceTimersByTimeAsync(100);
  expect(placeholderKey()).toBe('skeleton');
  await answer('action:load_page', { render: document('home') });
  expect(placeholderKey()).toBeUndefined();

  const before = page.content.current().page;
  page.runCallInQueue(call('/api/slow'));
  await vi.advanceTimersByTimeAsync(200);
  expect(placeholderKey()).toBe('skeleton');
  await answer('/api/slow', {});
  await vi.advanceTimersByTimeAsync(200);
  expect(placeholderKey()).toBe('skeleton');
  await vi.advanceTimersByTimeAsync(100);
  expect([placeholderKey(), page.content.current().page]).toEqual([undefined, before]);

  // A response that opens another page keeps the placeholder until that page is there. Otherwise the old page would
  // flash.
  page.runCallInQueue(call('/api/order'));
  await vi.advanceTimersByTimeAsync(200);
  await answer('/api/order', { goTo: '/thanks' });
  expect(placeholderKey()).toBe('skeleton');
  page.pauseAndSendChanges();
  arrivals[0]?.();
  await vi.advanceTimersByTimeAsync(1000);
  expect(placeholderKey()).toBe('skeleton');
  page.resumeAndReloadIfNeeded();
  expect(placeholderKey()).toBeUndefined();
});

test('signs the shopper out when the session has ended while the cached copy of the page is still shown', async () => {
  const { sent, answer } = openPage({ cachedCopy: document('home') });
  await answer('action:load_page', logoutResult);
  await vi.advanceTimersByTimeAsync(100);
  expect(sent().map(([url]) => url)).toContain('action:logout');
});

test('applies partial updates, messages and pages from responses, and rolls back a failed update', async () => {
  const { page, answer, followed } = await opened(document('a', 'b'));
  page.runCallInQueue({ ...call('/api/fail'), replacementsOnFailure: [replacement('a', 'undone')] });
  await answer('/api/fail', failedResult);
  expect(keys(page)).toEqual(['undone', 'b']);

  page.runCallInQueue(call('/api/change'));
  await answer('/api/change', { partialUpdates: [replacement('b', 'changed')], message: 'Done' });
  expect(keys(page)).toEqual(['undone', 'changed']);
  expect(followed.at(-1)?.[0].message).toBe('Done');

  page.runCallInQueue(call('/api/filter'));
  await answer('/api/filter', { render: document('filtered') });
  expect(keys(page)).toEqual(['filtered']);
});

test('changes the state of the page that sent the request, even if another page has opened above it', async () => {
  const states = new ContextDataStore();
  const context = NodeContext.read({ id: 'row', contextData: [{ path: 'count', value: 0 }] });
  const pages = [openPage({ states }), openPage({ states })] as const;
  const rows = pages.map(({ page: { scope } }) => scope.states.takeOverOrCreateStateForNode(context));
  const leave = pages.map(({ page: { scope } }, index) =>
    scope.states.keepStateWhileMounted(rows[index] as ContextState),
  );
  const counts = () => rows.map((row) => row.get('count'));
  const set = (value: number) =>
    ExpressionBinding.read({ targetId: 'row', path: 'count', expression: { operation: 'set', value } });
  const [below, above] = pages;
  below.page.runCallInQueue({ ...call('/add'), reactionsOnFailure: [set(1)] });
  await below.answer('/add', failedResult);
  above.page.runCallInQueue(call('/add'));
  await above.answer('/add', { reactions: [set(2)] });
  expect(counts()).toEqual([1, 2]);

  above.page.runCallInQueue(call('/add'));
  above.page.sendChangesAndClose();
  leave[1]?.();
  await above.answer('/add', { reactions: [set(3)] });
  expect(counts()).toEqual([1, 2]);
});

test('ignores a page that was requested before the current one, unless the current one is an offline page', async () => {
  const { page, answer } = openPage();
  page.sendChangesAndReloadWhenVisible();
  await answer('action:reload_page', { render: document('no network'), offline: true });
  await answer('action:load_page', { render: document('home') });
  expect(keys(page)).toEqual(['home']);

  page.runCallInQueue(call('/first', 'navigation'));
  page.runCallInQueue(call('/second', 'navigation'));
  await answer('/second', { render: document('second') });
  await answer('/first', { render: document('first') });
  expect(keys(page)).toEqual(['second']);
});

test('lets an older response replace only nodes that nothing newer has replaced', async () => {
  const { page, answer } = await opened({ body: [{ ...box('list'), parameters: { child: box('a') } }, box('b')] });
  const texts = () => page.content.current().page?.body.map(({ parameters: { text, child } }) => child ?? text);
  for (const url of ['/old', '/new']) page.runCallInQueue(call(url, 'get', 'part'));
  await answer('/new', { partialUpdates: [update('a', 'new')] });
  const list = { ...box('list'), parameters: { nodeId: 'list', child: box('a', 'old') } };
  await answer('/old', {
    partialUpdates: [update('a', 'old'), update('b', 'old'), { targetNodeId: 'list', widget: list }],
  });
  expect(texts()).toEqual([box('a', 'new'), 'old']);

  // What the shopper sets is newer than both pending responses, and so is another page, which requests its parts again.
  const part = ActionDefinition.read({ type: 'get', url: '/part', parameters: { page_load_interaction: 'true' } });
  page.scope.run(part, {});
  page.scope.run(ActionDefinition.read({ type: 'internal', partialUpdates: [update('b', 'mine')] }), {});
  page.sendChangesAndReloadWhenVisible();
  page.scope.run(ActionDefinition.read({ type: 'internal', partialUpdates: [update('a', 'mine')] }), {});
  await answer('action:reload_page', { render: { body: [box('a', 'new'), box('b', 'new')] } });
  page.scope.run(part, {});
  await answer('/part', { partialUpdates: [update('b', 'old')] });
  expect(texts()).toEqual(['mine', 'new']);
  await answer('/part', { partialUpdates: [update('b', 'newest')] });
  expect(texts()).toEqual(['mine', 'newest']);

  // If the same document arrives again, the response to an earlier request can still update the page.
  page.scope.run(part, {});
  page.sendChangesAndReloadWhenVisible();
  await answer('action:reload_page', { render: { body: [box('a', 'new'), box('b', 'new')] } });
  await answer('/part', { partialUpdates: [update('b', 'last')] });
  expect(texts()).toEqual(['mine', 'last']);
});

test('keeps the newest version of a node when two older responses arrive after it', async () => {
  const listWith = (text: string) => ({ ...box('list'), parameters: { nodeId: 'list', child: box('a', text) } });
  const { page, answer } = await opened({ body: [listWith('first'), box('b')] });
  for (const url of ['/oldest', '/old', '/new']) page.runCallInQueue(call(url, 'get', 'part'));
  await answer('/new', { partialUpdates: [{ targetNodeId: 'list', widget: listWith('new') }] });
  await answer('/old', { partialUpdates: [update('a', 'old')] });
  await answer('/oldest', { partialUpdates: [update('b', 'oldest')] });
  expect(page.content.latestPage?.body.map(({ parameters: { child, text } }) => child ?? text)).toEqual([
    box('a', 'new'),
    'oldest',
  ]);
});

test('shows the total from a change, not from a request that was sent while the change was pending', async () => {
  const { page, answer } = await opened({ body: [box('total')] });
  void page.runCallInQueue(call('/add', 'post'));
  void page.runCallInQueue(call('/total', 'get', 'part'));
  await vi.advanceTimersByTimeAsync(1000);
  await answer('/total', { partialUpdates: [update('total', '$2')] });
  await answer('/add', { partialUpdates: [update('total', '$4')] });
  expect(page.content.latestPage?.body[0]?.parameters.text).toBe('$4');
});

test.each<[what: string, outcome: ActionResult['outcome'], set: ActionEvent | undefined, sends: string[]]>([
  ['a refused tap that has set nothing on the page', 'refused', undefined, ['/next']],
  // "/next" isn't sent yet, because it waits for the reload.
  ['a choice without a response', 'lost', { input: 'S' }, [reload.action]],
  ['a choice that could not be sent', 'unreached', { input: 'S' }, ['/set']],
  ['typed text without a response', 'lost', { input: 'S', isTyped: true }, ['/set']],
])('after %s the page sends what makes it agree with the backend again', async (_, outcome, set, sends) => {
  const { page, answer, sent } = await opened(document('cart'));
  const run = (url: string, event: ActionEvent = {}) =>
    page.scope.run(ActionDefinition.read({ type: 'post', url }), event);
  run('/set', set);
  if (!set) run('/next');
  await answer('/set', { outcome, message: 'Sorry' });
  if (set) run('/next');
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent().map(([url]) => url)).toEqual(sends);
});

test('ignores a search after a later one, but rolls back its partial update, and never ignores an order', async () => {
  const { page, answer, followed } = await opened(document('a', 'b'));
  const fragment = call('/api/fragment', 'get', 'part');
  const search = { ...call('/api/search'), replacementsOnFailure: [replacement('a', 'undone')] };
  const order = call('/api/order', 'post');
  // Requests of the same tap don't replace each other.
  const edit = new Edit();
  const newer = ['/api/newer', '/api/newest'].map((url) => ({ ...call(url), edit }));
  followed.length = 0;
  for (const sent of [fragment, search, order, { ...fragment, url: '/api/other' }, ...newer]) page.runCallInQueue(sent);
  await vi.advanceTimersByTimeAsync(1000);
  await answer('/api/search', failedResult);
  const all = ['/api/newest', '/api/newer', '/api/other', '/api/order', '/api/fragment'];
  for (const url of all) await answer(url, {});
  expect(followed.map(([, { url }]) => url)).toEqual(all);
  expect(keys(page)).toEqual(['undone', 'b']);
});

test.each<[ending: string, result: Partial<ActionResult>]>([
  ['failed', { outcome: 'givenUp' }],
  ['succeeded', { message: 'We have your order' }],
])('ignores a second tap on a button whose order has just %s', async (_, result) => {
  const { page, sent, answer } = openPage();
  await answer('action:load_page', { render: document('home') });
  const order = () => page.scope.run(ActionDefinition.read({ type: 'post', url: '/api/order' }), {});
  const orders = () => sent().filter(([url]) => url === '/api/order').length;
  order();
  await answer('/api/order', result);
  order();
  expect(orders()).toBe(0);
  await vi.advanceTimersByTimeAsync(1000);
  // If it is unknown whether the order has reached the shop, the page reloads.
  if (result.outcome) await answer('action:reload_page', { render: document('home') });
  order();
  expect(orders()).toBe(1);
});

test('sends a choice again when the shopper repeats it right after it was refused', async () => {
  const { page, sent, answer } = openPage();
  await answer('action:load_page', { render: document('home') });
  const choose = () => page.scope.run(ActionDefinition.read({ type: 'post', url: '/api/size' }), { input: 'S' });
  choose();
  await answer('/api/size', { message: 'Sold out' });
  choose();
  expect(sent().map(([url]) => url)).toEqual(['/api/size']);
});

test('sends a location once for a double tap on “Confirm”, and again when the first request was lost', async () => {
  const { page, sent, answer } = await opened(document('map'));
  const place = { latitude: '4.6', longitude: '-74.1' };
  const event = { control: { changedAt: 0 }, input: JSON.stringify(place), values: place, isChoice: true };
  const confirm = () => page.scope.run(ActionDefinition.read({ type: 'post', url: '/place' }), event);
  confirm();
  confirm();
  await answer('/place', unansweredResult);
  expect(sent()).toEqual([]);
  confirm();
  expect(sent()).toMatchObject([['/place', place]]);
});

const cartWith = (total: string, key: string | number, inBar = total) => {
  const onTap = {
    type: 'post',
    url: '/api/order',
    parameters: { key, openPageSuccess: `/payment?key=${key}&by=card&back=/cart?key=${key}` },
  };
  return {
    body: [
      { type: 'button', parameters: { text: `Order ${total}`, onTap } },
      { type: 'button', parameters: { text: inBar, onTap: { type: 'navigation', url: '/cart' } } },
    ],
  };
};

test.each([
  ['the same total', cartWith('$2', 'a'), cartWith('$2', 'b'), 'done'],
  ['another total', cartWith('$2', 'a'), cartWith('$6', 'b'), 'outdated'],
  ['a key that begins like another parameter', cartWith('$2', 'c'), cartWith('$2', 'b'), 'done'],
  ['a key that is a number', cartWith('$2', 1), cartWith('$2', 2), 'done'],
  ['another sum in the bar', cartWith('$2', 'a', '$2'), cartWith('$2', 'b', '$6'), 'done'],
])('holds back an order from an outdated page until the page has reloaded with %s', async (...row) => {
  const [, before, now, outcome] = row;
  const { page, sent, answer, followed } = await opened(before);
  void page.runCallInQueue(call('/api/amount', 'post', 'amount'));
  page.sendChangesAndReloadWhenVisible();
  await vi.advanceTimersByTimeAsync(5000);
  await answer('action:reload_page', { render: { ...before, key: 'late' } });
  const [button] = before.body;
  const order = ActionDefinition.read(button?.parameters.onTap);
  // An automatic request isn't an order, so it doesn't wait for the page.
  page.scope.run(ActionDefinition.read({ type: 'post', url: '/api/seen' }), { isAutomatic: true });
  page.scope.run(order, { control: { changedAt: 0, document: button?.parameters } });
  // The order waits for the amount, however long that takes.
  await vi.advanceTimersByTimeAsync(20_000);
  await answer('/api/amount', {});
  await answer('/api/seen', {});
  expect(sent().map(([url]) => url)).toEqual(['action:reload_page']);
  await answer('action:reload_page', { render: now });
  await vi.advanceTimersByTimeAsync(0);
  if (outcome === 'done') await answer('/api/order', {});
  expect(followed.at(-1)).toMatchObject([{ outcome }, { url: '/api/order' }]);
  expect(sent()).toEqual([]);
});

test.each([
  ['$2', 'done'],
  ['$6', 'outdated'],
])('compares the state that an order sends: after a reload with the total %s it is %s', async (total, outcome) => {
  const order = { type: 'post', url: '/api/order', parameters: { fromContext: 'cart' } };
  const cart = { body: [{ type: 'button', parameters: { text: 'Order', onTap: order } }] };
  const { page, answer, followed } = await opened(cart);
  const { states } = page.scope;
  const context = NodeContext.read({ id: 'cart', contextData: [{ path: 'total', value: '$2' }] });
  states.keepStateWhileMounted(states.takeOverOrCreateStateForNode(context) as ContextState);
  const setTotal = (value: string) => ({
    reactions: [ExpressionBinding.read({ targetId: 'cart', path: 'total', expression: { operation: 'set', value } })],
  });
  page.sendChangesAndReloadWhenVisible('quietly');
  page.scope.run(ActionDefinition.read(order), { control: { changedAt: 0, document: cart.body[0]?.parameters } });
  await answer('action:reload_page', { render: { ...cart, key: 'new' }, ...setTotal(total) });
  await vi.advanceTimersByTimeAsync(0);
  if (outcome === 'done') await answer('/api/order', {});
  expect(followed.at(-1)).toMatchObject([{ outcome }, { url: '/api/order' }]);
});

test.each([
  ['$2', 'done'],
  ['$6', 'outdated'],
])('compares an order button from a template: after a reload with the total %s the order is %s', async (...row) => {
  const [total, outcome] = row;
  const identity = { name: 'order button', version: '1' };
  const onTap = { type: 'post', url: '/api/order' };
  const text = { templateVariableName: 'total', value: '' };
  const template = StoredTemplate.read({ identity, value: { type: 'button', parameters: { text, onTap } } });
  const { page, answer, followed } = openPage({ templates: [template] });
  const cart = (total: string) => ({ body: [{ template: { identity, parameters: [{ total }] } }] });
  await answer('action:load_page', { render: cart('$2') });
  page.sendChangesAndReloadWhenVisible('quietly');
  page.scope.run(ActionDefinition.read(onTap), { control: { changedAt: 0, document: { text: '$2', onTap } } });
  await answer('action:reload_page', { render: cart(total) });
  await vi.advanceTimersByTimeAsync(0);
  if (outcome === 'done') await answer('/api/order', {});
  expect(followed.at(-1)).toMatchObject([{ outcome }, { url: '/api/order' }]);
});

test.each([
  ['the same total', cartWith('$2', 'b'), 'done'],
  ['another total', cartWith('$6', 'b'), 'outdated'],
])('decides about a waiting order when its page closes after reloading with %s', async (_, now, outcome) => {
  const before = cartWith('$2', 'a');
  const { page, sent, answer, followed } = await opened(before);
  page.markForLaterReload('quietly');
  void page.runCallInQueue(call('/api/wrap', 'post', 'choice'));
  const [button] = before.body;
  const order = ActionDefinition.read(button?.parameters.onTap);
  page.scope.run(order, { control: { changedAt: 0, document: button?.parameters } });
  page.sendChangesAndReloadWhenVisible('quietly');
  await vi.advanceTimersByTimeAsync(5000);
  await answer('action:reload_page', { render: now });
  page.sendChangesAndClose();
  await answer('/api/wrap', {});
  await vi.advanceTimersByTimeAsync(0);
  if (outcome === 'done') await answer('/api/order', {});
  expect(followed.at(-1)).toMatchObject([{ outcome }, { url: '/api/order' }]);
  expect(sent()).toEqual([]);
});

test('reports a refused address as such, and not as the failure of the order after it', async () => {
  const { page, answer, followed } = await opened(document('checkout'));
  const run = (url: string, event: ActionEvent) => page.scope.run(ActionDefinition.read({ type: 'post', url }), event);
  const street = '8 Mill Lane';
  run('/address', { input: street, values: { street }, isTyped: true });
  run('/order', {});
  await answer('/address', failedResult);
  await answer('/order', failedResult);
  expect(followed.slice(-2).map(([, { role }]) => role)).toEqual(['typing', 'order']);
});

test('doesn’t send a lost amount after a newer one, even if the latest amount is the same again', async () => {
  const { page, sent, answer } = await opened(document('cart'));
  const control = { changedAt: 0 };
  let latest = '';
  const set = (value: string) => {
    latest = value;
    page.scope.run(ActionDefinition.read({ type: 'post', url: '/amount' }), {
      ...{ control, input: value, values: { value } },
      callbacks: { edits: [new Edit()], isReplaced: () => latest !== value },
    });
  };
  const order = (url: string) => page.scope.run(ActionDefinition.read({ type: 'post', url }), {});
  set('1');
  order('/order');
  set('2');
  order('/pay');
  set('1');
  for (let time = 0; time < 2; time++) await answer('/amount', unansweredResult);
  expect(await answer('/amount', {})).toMatchObject({ value: '2' });
  page.scope.outbox.sendPendingChanges();
  expect(sent().map(([url]) => url)).toEqual(['/pay']);
});

test('sends one order for two taps when a response has replaced the button in between', async () => {
  const { page, sent, answer } = await opened(document('cart'));
  const order = { changedAt: 0 };
  const press = (total: string, by = order, cause = new RoundTrip(true)) => {
    by.changedAt = cause.createdAt;
    page.scope.run(ActionDefinition.read({ type: 'post', url: '/api/order', parameters: { total } }), {
      control: by,
      cause,
    });
  };
  void page.runCallInQueue(call('/api/amount', 'post', 'amount'));
  press('27');
  press('31');
  await answer('/api/amount', {});
  expect(sent()).toEqual([['/api/order', { total: '27' }]]);
  press('31');
  press('5', { changedAt: 0 });
  page.scope.inputValues.rememberUserInput({ quantity: '2' });
  press('40');
  const totals = [];
  while (sent().length > 0) totals.push((await answer('/api/order', {})).total);
  expect(totals).toEqual(['27', '5', '40']);
});

test('sends each tap on “+” when the response to the one before it has arrived', async () => {
  const { page, sent, answer } = await opened(document('home'));
  const add = () => page.scope.run(ActionDefinition.read({ type: 'post', url: '/api/plus' }), {});
  add();
  await answer('/api/plus', {});
  add();
  expect(sent()).toEqual([['/api/plus', {}]]);
});

function again(timeInMilliseconds: number) {
  return TimedAction.read({ action: 'action:reload_page', timeInMilliseconds });
}

test.each<[name: string, answers: readonly Partial<ActionResult>[]]>([
  ['contains only a message', [{ message: 'Closed today' }]],
  ['can’t be read', [{ render: { body: 'none' } }]],
  ['always asks for a reload', [{ reload: true }, { reload: true }]],
  ['has another request sent first, whose response is empty', [{ pollings: [again(1000)] }, {}]],
  ['asks for a new request again and again', [1000, 1000, 1000, 9999].map((time) => ({ pollings: [again(time)] }))],
])('shows an error page when the first response %s', async (_, answers) => {
  const applyResultBeyondPage = async ({ reload }: ActionResult) =>
    reload ? page.sendChangesAndReloadWhenVisible() : undefined;
  const { page, answer, sent, problems } = openPage({ applyResultBeyondPage });
  for (const result of answers) {
    expect(keys(page)).toBeUndefined();
    await answer(sent()[0]?.[0] ?? '', result);
    await vi.advanceTimersByTimeAsync(1000);
  }
  expect([keys(page), sent(), problems.length]).toEqual([['sorry'], [], 1]);
});

test('repeats a lost polling request when the network may be back, unless it changes something', async () => {
  const { page, answer, sent } = openPage();
  const pollings = ['get', 'post'].map((type) => TimedAction.read({ action: `/api/${type}`, type }));
  await answer('action:load_page', { render: document('order'), pollings });
  await vi.advanceTimersByTimeAsync(1000);
  await answer('/api/get', unansweredResult);
  await answer('/api/post', unansweredResult);
  page.refetcher.repeatFailedSearchesAndParts();
  expect(sent()).toEqual([['/api/get', {}]]);
  // The next response schedules the timed actions again.
  await answer('/api/get', { pollings });
  await vi.advanceTimersByTimeAsync(1000);
  expect(sent()).toHaveLength(2);
});

test('sends the latest lost choice of each component before the next request', async () => {
  const { page, sent, answer, followed } = await opened(document('checkout'));
  const [time, payment] = [{ changedAt: 0 }, { changedAt: 0 }];
  const choose = (by: typeof time, value: string) => {
    const edit = new Edit();
    page.scope.run(ActionDefinition.read({ type: 'post', url: '/set' }), {
      control: by,
      edit,
      input: value,
      values: { value },
    });
    return edit;
  };
  choose(time, '18:00');
  await answer('/set', unansweredResult);
  const cash = choose(payment, 'cash');
  expect(await answer('/set', unansweredResult)).toMatchObject({ value: '18:00' });
  expect(await answer('/set', unansweredResult)).toMatchObject({ value: 'cash' });
  // The shopper reads about each failure once: the role "notice" isn't reported.
  expect(followed.slice(-3).map(([, { role }]) => role)).toEqual(['choice', 'notice', 'choice']);
  // A request that is made now can't reflect this choice, because it has yet to be sent again.
  expect([sent(), page.scope.timeline.createRoundTripForRead().reflects(cash)]).toEqual([[], false]);
  choose(time, '19:00');
  expect(await answer('/set', {})).toMatchObject({ value: 'cash' });
  page.sendChangesAndClose();
  expect(await answer('/set', unansweredResult)).toMatchObject({ value: '19:00' });
  page.scope.outbox.sendPendingChanges();
  expect(await answer('/set', {})).toMatchObject({ value: '19:00' });
  page.scope.outbox.sendPendingChanges();
  // The responses that arrived between the two attempts didn't reflect the choice, so the page reloads.
  expect(sent().map(([url]) => url)).toEqual([reload.action]);
});

test('repeats a lost search when the network may be back, if its field still has the same text', async () => {
  const { page, answer, sent } = await opened(document('results'));
  const search = async (words: string, result: ActionResult) => {
    const edit = new Edit();
    page.scope.inputValues.linkInput({ isShown: true, edit, sent: () => ({ words }) });
    void page.runCallInQueue({ ...call(`/search/${words}`), edit });
    await answer(`/search/${words}`, result);
  };
  await search('tea', unansweredResult);
  page.refetcher.repeatFailedSearchesAndParts();
  await answer('/search/tea', unansweredResult);
  await search('rice', emptyResult);
  page.refetcher.repeatFailedSearchesAndParts();
  expect(sent()).toEqual([]);
});

test('reloads the page with the network when its action for returning shoppers was lost', async () => {
  const show = TimedAction.read({ action: '/api/show', type: 'post' });
  const { page, answer, sent } = await opened(document('home'), { onPageResumed: [show] });
  for (let visit = 0; visit < 2; visit++) {
    page.pauseAndSendChanges();
    page.resumeAndReloadIfNeeded();
    await answer('/api/show', unansweredResult);
  }
  expect(sent()).toEqual([]);
  page.refetcher.repeatFailedSearchesAndParts();
  expect(sent()).toEqual([['action:reload_page', {}]]);
});

test.each<
  [
    name: string,
    loads: number,
    meanwhile: (page: PageController, queue: CallQueue) => void,
    more?: Partial<ActionResult>,
  ]
>([
  ['after nothing', 0, () => {}],
  ['after a search', 0, (page) => page.runCallInQueue(call('/api/search'))],
  ['after a change', 1, (_, queue) => queue.enqueueWithoutPage(call('/api/change', 'post'))],
  ['after an automatic request', 0, (page) => page.runCallInQueue(call('/api/seen', 'post', 'page'))],
  ['after a response that asks for a reload', 1, (page) => page.markForLaterReload('visibly')],
  [
    'after a change, if its own action reloads it',
    1,
    (_, queue) => queue.enqueueWithoutPage(call('/api/change', 'post')),
    { onPageResumed: [reload] },
  ],
])('when the shopper returns %s, the page reloads %i times', async (_, loads, meanwhile, more) => {
  const { page, queue, sent, answer } = await opened(document('home'), more);
  const visit = async () => {
    page.pauseAndSendChanges();
    void meanwhile(page, queue);
    page.resumeAndReloadIfNeeded();
    for (const [url] of sent()) if (url !== reload.action) await answer(url, {});
    return sent().length;
  };
  expect(await visit()).toBe(loads);
  if (loads > 0) await answer(reload.action, { render: document('home') });
  // The page is up to date now.
  page.pauseAndSendChanges();
  page.resumeAndReloadIfNeeded();
  expect(sent()).toHaveLength(more ? 1 : 0);
});

test('reloads a page that became outdated while another load of it was running', async () => {
  const { page, sent, answer } = await opened(document('home'));
  page.sendChangesAndReloadWhenVisible('quietly');
  page.pauseAndSendChanges();
  // A refused amount may mean that the price has changed. The running load was sent before that.
  page.sendChangesAndReloadWhenVisible('quietly');
  await answer(reload.action, { render: document('home') });
  expect(sent()).toEqual([]);
  page.resumeAndReloadIfNeeded();
  expect(sent().map(([url]) => url)).toEqual([reload.action]);
});

test('doesn’t reload a list with several parts when the shopper returns after a change', async () => {
  const { page, queue, answer, sent } = await opened({ ...document('a'), loadMore: true, updatePageUrl: '/api/2' });
  void page.loadNextPart(() => {});
  await answer('/api/2', { render: document('b') });
  page.pauseAndSendChanges();
  void queue.enqueueWithoutPage(call('/api/change', 'post'));
  await answer('/api/change', {});
  page.resumeAndReloadIfNeeded();
  expect(sent()).toEqual([]);
});

const found: Partial<ActionResult> = { partialUpdates: [replacement('results', 'cola')] };

test.each<
  [
    how: Parameters<PageController['sendChangesAndReloadWhenVisible']>[0],
    by: 'field' | 'button',
    answered: typeof found | undefined,
    again: boolean,
  ]
>([
  ['quietly', 'button', found, true],
  ['quietly', 'button', undefined, true],
  ['quietly', 'button', { ...found, message: 'One is left' }, false],
  ['visibly', 'button', found, false],
  ['visibly', 'field', found, true],
])(
  'when the page reloads %s after a search by a %s with the response %j, it repeats the search: %s',
  async (...row) => {
    const [how, by, answered, again] = row;
    const { page, sent, answer } = await opened(document('results'));
    const searches = () => sent().filter(([url]) => url === '/search');
    const edit = new Edit();
    if (by === 'field') page.scope.inputValues.linkInput({ isShown: true, edit, sent: () => ({ words: 'cola' }) });
    void page.runCallInQueue({ ...call('/search'), edit });
    if (answered) await answer('/search', answered);
    page.sendChangesAndReloadWhenVisible(how);
    await vi.advanceTimersByTimeAsync(5000);
    await answer('action:reload_page', { render: document('results', 'sum') });
    expect(searches()).toHaveLength(Number(again) + Number(!answered));
    if (!again) return;
    if (!answered) await answer('/search', { partialUpdates: [replacement('results', 'late')] });
    await answer('/search', { partialUpdates: [replacement('results', 'cola')] });
    expect([keys(page), sent()]).toEqual([['cola', 'sum'], []]);
  },
);

test('repeats a search when the response to a slow change has replaced its result', async () => {
  const { page, sent, answer } = await opened(document('results'));
  const results = (key: string) => ({ partialUpdates: [replacement('results', key)] });
  void page.runCallInQueue(call('/wrap', 'post'));
  void page.runCallInQueue(call('/search'));
  await vi.advanceTimersByTimeAsync(5000);
  await answer('/search', results('cola'));
  await answer('/wrap', results('as before the search'));
  await answer('/search', results('cola'));
  expect([keys(page), sent()]).toEqual([['cola'], []]);
});

test('repeats a search when the second reload changes the page, after one that changed nothing', async () => {
  const { page, sent, answer } = await opened(document('results'));
  void page.runCallInQueue(call('/search'));
  await answer('/search', { partialUpdates: [replacement('results', 'cola')] });
  page.sendChangesAndReloadWhenVisible();
  await answer('action:reload_page', { render: document('results') });
  page.sendChangesAndReloadWhenVisible('quietly');
  await answer('action:reload_page', { render: document('results', 'sum') });
  expect(sent()).toEqual([['/search', expect.anything()]]);
  await answer('/search', { partialUpdates: [replacement('results', 'cola')] });
  // The shopper has loaded another page instead, so the search isn't repeated.
  page.sendChangesAndReloadWhenVisible();
  await answer('action:reload_page', { render: document('results') });
  page.sendChangesAndReloadWhenVisible('quietly');
  await answer('action:reload_page', { render: document('results', 'sum') });
  expect(sent()).toEqual([]);
});

test('repeats a search when the response to a later change arrives first', async () => {
  const { page, sent, answer } = await opened(document('results'));
  void page.runCallInQueue(call('/search'));
  void page.runCallInQueue(call('/heart', 'post'));
  await answer('/heart', { partialUpdates: [replacement('results', 'results')] });
  await answer('/search', { partialUpdates: [replacement('results', 'without the heart')] });
  expect([keys(page), sent()]).toEqual([['results'], [['/search', {}]]]);
  await answer('/search', { partialUpdates: [replacement('results', 'cola')] });
  expect([keys(page), sent()]).toEqual([['cola'], []]);
});

test('repeats a search if the backend has answered a change while the search was running', async () => {
  const { page, sent, answer } = await opened(document('results'));
  void page.runCallInQueue(call('/search'));
  void page.runCallInQueue(call('/heart', 'post'));
  await answer('/heart', {});
  await answer('/search', { partialUpdates: [replacement('results', 'without the heart')] });
  await answer('/search', { partialUpdates: [replacement('results', 'with the heart')] });
  expect([keys(page), sent()]).toEqual([['with the heart'], []]);
});

test('repeats the latest search of each control after the page has reloaded', async () => {
  const { page, sent, answer, followed } = await opened(document('list', 'others'));
  const search = (url: string, by: object) =>
    void page.runCallInQueue({ ...call(url), control: by as ActionCall['control'] });
  const found = (place: string, key: string) => ({ partialUpdates: [replacement(place, key)] });
  const [field, price, name] = [{}, {}, {}];
  // The last two searches replace the same list, and their responses arrive in the wrong order.
  search('/others?words=tea', field);
  search('/list?by=price', price);
  search('/list?by=name', name);
  await answer('/list?by=name', found('list', 'by name'));
  await answer('/list?by=price', { ...found('list', 'by price'), message: 'Late' });
  await answer('/others?words=tea', found('others', 'tea'));
  expect(keys(page)).toEqual(['by name', 'tea']);
  expect(followed.map(([{ message }]) => message)).not.toContain('Late');
  page.sendChangesAndReloadWhenVisible('quietly');
  await answer('action:reload_page', { render: document('list', 'others', 'sum') });
  expect(sent().map(([url]) => url)).toEqual(['/others?words=tea', '/list?by=name']);
});

test('repeats a search with the current values of all controls', async () => {
  const { page, sent, answer } = await opened(document('list', 'others'));
  const [order, size] = [{}, {}];
  const set = { price: 'low', size: 'small' };
  const search = (name: keyof typeof set, by: object, value: string) => {
    set[name] = value;
    const edit = new Edit();
    page.scope.inputValues.linkInput({ isShown: true, edit, sent: () => ({ [name]: set[name] }) });
    const action = { type: 'get', url: `/${name}` } as const;
    const made = createCallAndExtendLaterRequests(
      action,
      { [name]: value },
      new ContextDataStore(),
      'choice',
      page.scope.inputValues,
    );
    void page.runCallInQueue({ ...made, edit, control: by as ActionCall['control'] });
  };
  const heart = async (target: string) => {
    void page.runCallInQueue(call('/heart', 'post'));
    await answer('/heart', { partialUpdates: [replacement(target, 'list')] });
  };
  search('price', order, 'high');
  await answer('/price', { partialUpdates: [replacement('list', 'list')] });
  search('size', size, 'large');
  await answer('/size', { partialUpdates: [replacement('others', 'others')] });
  await heart('list');
  expect(sent()).toEqual([['/price', { price: 'high', size: 'large' }]]);
  // The shopper changes the price back before the response arrives.
  search('price', order, 'low');
  await heart('list');
  expect(sent().at(-1)).toEqual(['/price', { price: 'low', size: 'large' }]);
});

test('doesn’t replace the result of a later search when a lost one is repeated', async () => {
  const { page, answer, followed } = await opened(document('list', 'others'));
  const search = async (url: string, result: Partial<ActionResult>) => {
    const edit = new Edit();
    page.scope.inputValues.linkInput({ isShown: true, edit, sent: () => ({ [url]: '' }) });
    void page.runCallInQueue({ ...call(url), edit, control: {} as ActionCall['control'] });
    await answer(url, result);
  };
  const found = (key: string) => ({ partialUpdates: ['list', 'others'].map((place) => replacement(place, key)) });
  await search('/search', unansweredResult);
  await search('/price', { partialUpdates: [replacement('list', 'by price')], message: 'Cheapest first' });
  expect(followed.at(-1)?.[0].message).toBe('Cheapest first');
  page.refetcher.repeatFailedSearchesAndParts();
  await answer('/search', found('tea'));
  expect(keys(page)).toEqual(['by price', 'tea']);
});

test('doesn’t repeat a lost filter after the page was loaded with a later one', async () => {
  const { page, sent, answer } = await opened(document('list'));
  const filter = (size: string) => {
    const edit = new Edit();
    page.scope.inputValues.linkInput({ isShown: true, edit, sent: () => ({ [size]: 'true' }) });
    const control = {} as ActionCall['control'];
    void page.runCallInQueue({
      ...call('action:update_page_parameters'),
      edit,
      control,
      parameters: { size },
    });
  };
  filter('small');
  filter('large');
  page.sendChangesAndReloadWhenVisible();
  await answer('action:reload_page', { render: document('large') });
  await answer('action:update_page_parameters', unansweredResult);
  await answer('action:update_page_parameters', { render: document('large') });
  page.refetcher.repeatFailedSearchesAndParts();
  await vi.advanceTimersByTimeAsync(0);
  expect(sent()).toEqual([]);
});

test('appends the next part of the page once, whatever else the page requests', async () => {
  const { page, sent, answer } = await opened({ ...document('a'), loadMore: true, updatePageUrl: '/api/2' });
  const results = Promise.all([page.loadNextPart(() => {}), page.loadNextPart(() => {})]);
  page.runCallInQueue(call('/api/tap'));
  expect(sent()).toEqual([
    ['/api/2', {}],
    ['/api/tap', {}],
  ]);
  await answer('/api/tap', {});
  await answer('/api/2', { render: { ...document('b'), loadMore: true, updatePageUrl: '/api/3' } });
  expect(keys(page)).toEqual(['a', 'b']);
  expect(await results).toEqual([{ willBeRetried: false }, { willBeRetried: false }]);

  page.loadNextPart(() => {});
  page.runCallInQueue(call('/api/filter'));
  await answer('/api/filter', { render: { ...document('c'), loadMore: true, updatePageUrl: '/api/c2' } });
  await answer('/api/3', { render: document('late') });
  expect(keys(page)).toEqual(['c']);
  page.loadNextPart(() => {});
  expect(sent()).toEqual([['/api/c2', {}]]);
});

test('keeps input values when the same document arrives again, and drops them with another one', async () => {
  const { page, answer } = await opened(document('a'));
  const drawn = page.content.current().page;
  page.scope.run(ActionDefinition.read({ type: 'internal' }), { values: { name: 'Ana' }, isChoice: true });
  page.sendChangesAndReloadWhenVisible();
  await answer('action:reload_page', { render: document('a') });
  expect([page.content.current().page, page.scope.inputValues.getActionValueOrElseInputValue('name')]).toEqual([
    drawn,
    'Ana',
  ]);

  // The cart has changed since the page was loaded, so the same document is drawn again, with new values.
  page.scope.run(ActionDefinition.read({ type: 'post', url: '/api/cart', parameters: { identifier: 'cola' } }), {});
  await answer('/api/cart', {});
  expect(page.scope.inputValues.toRecord()).toEqual({ name: 'Ana', identifier: 'cola' });
  page.sendChangesAndReloadWhenVisible();
  await answer('action:reload_page', { render: document('a') });
  expect(page.scope.inputValues.toRecord()).toEqual({ name: 'Ana' });
  page.sendChangesAndReloadWhenVisible();
  await answer('action:reload_page', { render: document('b') });
  expect(page.scope.inputValues.getActionValueOrElseInputValue('name')).toBeUndefined();
});

test('reports a document that can’t be read, and keeps the page', async () => {
  const { page, answer, problems } = await opened(document('a'));
  page.sendChangesAndReloadWhenVisible();
  await answer('action:reload_page', { render: { body: 'none' } });
  expect(keys(page)).toEqual(['a']);
  expect(problems).toHaveLength(1);
});

test('runs the actions for leaving, returning and closing once for each event', async () => {
  const item = (action: string) => [{ action, type: 'post', parameters: {} }];
  const { page, sent, answer } = await opened(document('a'), {
    onPagePaused: item('/paused'),
    onPageResumed: item('/resumed'),
    onPageClosed: item('/closed'),
    onAppPaused: item('/background'),
  });
  page.resumeAndReloadIfNeeded();
  page.pauseAndSendChanges();
  page.pauseAndSendChanges();
  page.resumeAndReloadIfNeeded();
  page.sendChangesAndRunLifecycleActions('onAppPaused');
  page.sendChangesAndClose();
  expect(sent().map(([url]) => url)).toEqual(['/paused', '/resumed', '/background', '/closed']);
  await answer('/closed', {});

  const redirected = openPage({ applyResultBeyondPage: async () => redirected.page.pauseAndSendChanges() });
  await redirected.answer('action:load_page', { goTo: '/login' });
  redirected.page.resumeAndReloadIfNeeded();
  expect(redirected.sent()).toHaveLength(1);
});

test('marks the cached response of a page as used when the shopper returns', async () => {
  const onCachedPageShownAgain = vi.fn();
  const { page, answer } = openPage({ onCachedPageShownAgain });
  await answer('action:load_page', { render: document('home'), cacheKey: '/api/home{}' });
  page.runCallInQueue(call('/api/part'));
  await answer('/api/part', { cacheKey: '/api/part{}' });
  page.pauseAndSendChanges();
  expect(onCachedPageShownAgain).not.toHaveBeenCalled();
  page.resumeAndReloadIfNeeded();
  expect(onCachedPageShownAgain).toHaveBeenCalledExactlyOnceWith('/api/home{}');
});

test('after the page was closed, applies the response to an order, but only the message of a search', async () => {
  const { page, answer, followed } = await opened(document('a'), {
    onPageClosed: [{ action: '/closed', type: 'post', parameters: {} }],
  });
  const parameters = { openPageSuccess: '/thanks' };
  const result = { ...emptyResult, message: 'Done', goTo: '/order/1', render: document('b') };
  page.runCallInQueue({ ...call('/api/find', 'navigation'), parameters });
  page.runCallInQueue({ ...call('/api/order', 'post'), parameters });
  page.sendChangesAndClose();
  followed.length = 0;
  for (const url of ['/api/find', '/api/order', '/closed']) await answer(url, result);
  const messageOnly = [{ ...emptyResult, message: 'Done' }, expect.objectContaining({ parameters: {} })];
  expect(followed).toEqual([messageOnly, [result, expect.objectContaining({ parameters })], messageOnly]);
  expect(keys(page)).toEqual(['a']);
});

test('after the page was closed, reports a failed order even if the session has ended', async () => {
  const { page, answer, followed } = await opened(document('a'));
  void page.runCallInQueue(call('/api/order', 'post'));
  page.sendChangesAndClose();
  await answer('/api/order', { ...logoutResult, outcome: 'refused' });
  expect(followed.at(-1)?.[0]).toEqual(failedResult);
});

test('stops each performance timer once: with its response, with a newer search, or when the page closes', async () => {
  const running: string[] = [];
  const measure = ({ url }: ActionCall) => {
    running.push(url);
    return () => void running.splice(running.indexOf(url), 1);
  };
  const { page, answer } = openPage({ path: '/home_page', measure });
  expect(running).toEqual(['action:load_page']);
  await answer('action:load_page', {});
  page.runCallInQueue(call('/search/a'));
  page.runCallInQueue(call('/search/ab'));
  await answer('/search/ab', {});
  expect(running).toEqual([]);
  page.runCallInQueue(call('/api/never'));
  page.sendChangesAndClose();
  expect(running).toEqual([]);
});

test('leaves no timers or states behind after 200 pages', async () => {
  const states = new ContextDataStore();
  for (let round = 0; round < 200; round++) {
    const pollings = [{ action: '/api/poll', type: 'get', parameters: {}, timeInMilliseconds: 60_000 }];
    const { page, answer } = openPage({ states, loadPlaceholder: async () => document('skeleton') });
    const leave = page.content.subscribe(() => {});
    await answer('action:load_page', { render: document('a'), pollings });
    page.runCallInQueue(call('/api/never'));
    page.sendChangesAndReloadWhenVisible();
    leave();
    page.sendChangesAndClose();
  }
  expect(vi.getTimerCount()).toBe(0);
  expect(states.listStatesCreatingMissing()).toEqual([]);
});

test.each(['an answer', 'a tap', 'a control'])(
  'allows garbage collection of a closed page after %s has set a global state',
  async (by) => {
    const states = new ContextDataStore();
    const cart = NodeContext.read({ id: 'cart', keepState: true, contextData: [{ path: 'day', value: '' }] });
    states.keepStateWhileMounted(states.takeOverOrCreateStateForNode(cart))();
    const reactions = [{ targetId: 'cart', path: 'day', expression: { operation: 'set', value: 'Monday' } }];
    const visit = async () => {
      const { page, answer } = await opened(document('delivery'), { states });
      const input = new Input(page.scope, {
        readGivenValue: () => '',
        toSentValues: (day) => ({ day }),
        document: undefined,
      });
      if (by === 'a control') input.set('Monday');
      const action = { type: 'post', url: '/day', reactions: by === 'an answer' ? [] : reactions };
      page.scope.run(ActionDefinition.read(action), { edit: input.edit });
      await answer(
        '/day',
        by === 'an answer' ? { reactions: reactions.map((one) => ExpressionBinding.read(one)) } : {},
      );
      page.sendChangesAndClose();
      return new WeakRef(page);
    };
    const page = await visit();
    expect(states.findOrCreateDeclaredState('cart')?.get('day')).toBe('Monday');
    await collectGarbage();
    expect(page.deref()).toBeUndefined();
  },
);

/** A `WeakRef` keeps its object alive until the end of the current task, so this waits for the next one. */
async function collectGarbage() {
  vi.useRealTimers();
  await new Promise((resolve) => setTimeout(resolve));
  setFlagsFromString('--expose-gc');
  runInNewContext('gc')();
}

function document(...names: string[]) {
  return { body: names.map((key) => ({ type: 'box', key, parameters: { nodeId: key } })) };
}

function box(key: string, text?: string) {
  return { type: 'box', key, parameters: { nodeId: key, text } };
}

function update(targetNodeId: string, text: string) {
  return { targetNodeId, widget: box(targetNodeId, text) };
}

function replacement(targetNodeId: string, key: string) {
  return { targetNodeId, widget: { type: 'box', key, parameters: { nodeId: targetNodeId } } };
}

function call(url: string, type: ActionType = 'get', origin?: Origin): ActionCall {
  return createCallAndExtendLaterRequests({ type, url }, {}, new ContextDataStore(), origin);
}

function keys(page: Pick<ShownPage, 'content'>) {
  return page.content.current().page?.body.map(({ key }) => key);
}

async function opened(render: JsonMap, { states, ...more }: Partial<ActionResult & Pick<PageOptions, 'states'>> = {}) {
  const all = openPage(states && { states });
  await all.answer('action:load_page', { render, ...more });
  return all;
}
