/*
 * Plays both sides of a restart in one process: changes are left without an answer, their state is
 * stored, and a second queue restores it. `leave` gives both queues the same device store, so they
 * share the stored state and the shopper's identity. The side that was left has its own
 * `Messages`, while `readMessages` collects what the restored side shows in `app.messages`. A
 * restart has to come before `readMessages` marks the first page as shown, because `resendChanges`
 * sends nothing after that.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createActionCallFromItem } from '../engine/actions/actionCall';
import { CallQueue, type Execute } from '../engine/actions/callQueue';
import { emptyResult, failedResult } from '../engine/actions/response';
import type { Origin } from '../engine/actions/roles';
import { readValuesIdentifyingShopperAndStore, shopperKey } from '../platform/settings';
import { withLock } from '../platform/withLock';
import { Messages } from '../services/messages/messages';
import { testApp } from '../services/testing';
import { resendStoredChangesAndShowStoredMessages, storeUnconfirmedState } from './unconfirmedChanges';

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('document', new EventTarget());
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

type App = Awaited<ReturnType<typeof testApp>>;

/**
 * Sets an amount, orders, chooses a day and types two texts. Then the shopper leaves the app before there is any
 * response.
 */
async function leave(prepare = (_: App) => {}) {
  const app = await testApp();
  const { store } = app.device;
  // Runs before anything is stored, so that a test can still replace `withLock`, which
  // `storeUnconfirmedState` reads from the device when it is called.
  prepare(app);
  store.write(shopperKey, 'ana');
  const start = (execute: Execute) =>
    new CallQueue(execute, app.report, () => readValuesIdentifyingShopperAndStore(store));
  // These requests never settle, so all five changes are still unfinished when the state is
  // stored.
  const before = start(() => new Promise(() => {}));
  const page = {
    applyAnswerAndWaitUntilSeen: async () => {},
    retry() {},
    refetchContentOf() {},
    findOrderObstacleAndRemedy: () => undefined,
  };
  const set = (action: string, origin: Origin, more = {}) => {
    const call = {
      ...createActionCallFromItem({ action, type: 'post', parameters: { to: action } }, app.engine.states, origin),
      ...more,
    };
    before.sendWhenReady(before.addAndCancelOrRetryEarlierCalls(call, page));
  };
  set('/amount', 'amount');
  set('/order', 'press');
  set('/day', 'choice');
  set('/note', 'typing');
  // One secret key is enough to keep a call out of the stored state, so `/pin` must not turn up in
  // `sentChanges`.
  set('/pin', 'typing', { secretKeys: ['to'] });
  const messages = new Messages({ navigation: app.navigation, run: () => {} });
  const comeBack = storeUnconfirmedState({ ...app, messages }, before);
  const sentChanges: string[] = [];
  const queue = start(async (calls) => {
    for (const { url, parameters } of calls) sentChanges.push(`${url} ${parameters.to}`);
    return calls.map(({ url }) => (url === '/day' ? { ...failedResult, message: 'It is full' } : emptyResult));
  });
  /** Shows the first page, and returns the messages that the shopper reads there. */
  const readMessages = async () => {
    app.lifecycle.markFirstPageShown();
    await vi.advanceTimersByTimeAsync(1000);
    const words: string[] = [];
    for (let notice = app.messages.current(); notice; notice = app.messages.current()) {
      words.push(notice.message);
      app.messages.removeNotice(notice);
    }
    return words;
  };
  return {
    ...app,
    sentChanges,
    readMessages,
    comeBack,
    showMessage: messages.showOrPostpone.bind(messages),
    restart: () => resendStoredChangesAndShowStoredMessages(app, queue, () => {}),
  };
}

const orderWarning = 'This may have reached us. Please check before you try again.';

test('after a restart, unconfirmed changes are sent again in order and only once, but no orders and no secrets', async () => {
  const { sentChanges, readMessages, restart } = await leave();
  restart();
  await vi.advanceTimersByTimeAsync(1000);
  // The first restart still waits for a page, so its key is still stored, but with empty
  // `settings`. This call must send nothing and add no second warning.
  restart();
  expect((await readMessages()).toSorted()).toEqual(['It is full', orderWarning]);
  restart();
  expect([sentChanges, await readMessages()]).toEqual([['/amount /amount', '/day /day', '/note /note'], []]);
});

// 61,000 ms exceed `maxResendAgeMs`, which stops the changes, but the warning in `news` has no age
// limit. Another shopper doesn't match the stored identity, so the whole state is dropped.
test.each<[when: string, words: readonly string[], happens: (app: App) => void]>([
  [
    'comes back after more than a minute only reads about the order',
    [orderWarning],
    () => void vi.advanceTimersByTime(61_000),
  ],
  ['has signed in with another account reads nothing', [], ({ device }) => device.store.write(shopperKey, 'ben')],
])('a shopper who %s', async (_, words, happens) => {
  const { sentChanges, readMessages, restart, ...app } = await leave();
  happens(app);
  restart();
  expect([await readMessages(), sentChanges]).toEqual([words, []]);
});

test('a message that appeared in the background is shown after a restart', async () => {
  const { showMessage, readMessages, restart } = await leave();
  // Reaches the `Messages` that was left, whose subscription stores the state again under the same
  // key, now with this message.
  showMessage({ message: 'Sold out', style: 'error' });
  restart();
  expect(await readMessages()).toContain('Sold out');
});

test('the changes of a tab that still exists are left to that tab', async () => {
  const { sentChanges, readMessages, restart, comeBack } = await leave(({ device }) =>
    Object.assign(device, { withLock }),
  );
  restart();
  expect([await readMessages(), sentChanges]).toEqual([[], []]);
  // Deletes the stored copy before it releases the lock, so whoever gets the lock next finds
  // nothing to restore.
  comeBack();
  expect([await readMessages(), sentChanges]).toEqual([[], []]);
});
