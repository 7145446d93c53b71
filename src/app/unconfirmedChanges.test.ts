import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createActionCallFromItem } from '../engine/actions/actionCall';
import { CallQueue, type Execute } from '../engine/actions/callQueue';
import { emptyResult, failedResult } from '../engine/actions/response';
import type { Origin } from '../engine/actions/roles';
import { sessionIdentity, shopperKey } from '../platform/settings';
import { withLock } from '../platform/withLock';
import { Messages } from '../services/messages/messages';
import { testApp } from '../services/testing';
import { resendChangesAndShowMissedMessages, storeUnconfirmedWhileAway } from './unconfirmedChanges';

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('document', new EventTarget());
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

type App = Awaited<ReturnType<typeof testApp>>;

/** The shopper sets an amount, orders, sets a choice and words, and leaves before there is an answer. */
async function leave(prepare = (_: App) => {}) {
  const app = await testApp();
  const { store } = app.device;
  prepare(app);
  store.write(shopperKey, 'ana');
  const start = (execute: Execute) => new CallQueue(execute, app.report, () => sessionIdentity(store));
  const before = start(() => new Promise(() => {}));
  const page = { handleAnswer: async () => {}, retry() {}, refetchIfStale() {}, findObstacleToOrder: () => undefined };
  const set = (action: string, origin: Origin, more = {}) => {
    const call = {
      ...createActionCallFromItem({ action, type: 'post', parameters: { to: action } }, app.engine.states, origin),
      ...more,
    };
    void before.sendWhenReady(before.add(call, page));
  };
  set('/amount', 'amount');
  set('/order', 'press');
  set('/day', 'choice');
  set('/note', 'typing');
  set('/pin', 'typing', { secretKeys: ['to'] });
  const messages = new Messages({ navigation: app.navigation, run: () => {} });
  const comeBack = storeUnconfirmedWhileAway({ ...app, messages }, before);
  const told: string[] = [];
  const queue = start(async (calls) => {
    for (const { url, parameters } of calls) told.push(`${url} ${parameters.to}`);
    return calls.map(({ url }) => (url === '/day' ? { ...failedResult, message: 'It is full' } : emptyResult));
  });
  /** What the shopper reads once there is a page. */
  const read = async () => {
    app.lifecycle.markFirstPageShown();
    await vi.advanceTimersByTimeAsync(1000);
    const words: string[] = [];
    for (let notice = app.messages.current(); notice; notice = app.messages.current()) {
      words.push(notice.message);
      app.messages.hide(notice);
    }
    return words;
  };
  return {
    ...app,
    told,
    read,
    comeBack,
    say: messages.show.bind(messages),
    begin: () => resendChangesAndShowMissedMessages(app, queue, () => {}),
  };
}

const unsure = 'This may have reached us. Please check before you try again.';

test('an app that begins anew tells in turn what had no answer, but no order and no hidden text, and only once', async () => {
  const { told, read, begin } = await leave();
  begin();
  await vi.advanceTimersByTimeAsync(1000);
  begin();
  expect((await read()).toSorted()).toEqual(['It is full', unsure]);
  begin();
  expect([told, await read()]).toEqual([['/amount /amount', '/day /day', '/note /note'], []]);
});

test.each<[when: string, words: readonly string[], happens: (app: App) => void]>([
  ['comes back later than a minute after hears only of the order', [unsure], () => void vi.advanceTimersByTime(61_000)],
  ['is somebody else by then hears nothing', [], ({ device }) => device.store.write(shopperKey, 'ben')],
])('whoever %s', async (_, words, happens) => {
  const { told, read, begin, ...app } = await leave();
  happens(app);
  begin();
  expect([await read(), told]).toEqual([words, []]);
});

test('what is said while nobody sees the app is read in the next one', async () => {
  const { say, read, begin } = await leave();
  say({ message: 'Sold out', style: 'error' });
  begin();
  expect(await read()).toContain('Sold out');
});

test('a tab that still lives tells all that itself', async () => {
  const { told, read, begin, comeBack } = await leave(({ device }) => Object.assign(device, { withLock }));
  begin();
  expect([await read(), told]).toEqual([[], []]);
  comeBack();
  expect([await read(), told]).toEqual([[], []]);
});
