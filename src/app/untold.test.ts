/*
 * Checks what becomes of unanswered calls when the app ends: `keepUntold` writes them to the tab's
 * storage, and `tellUntold` reads them back and runs them through a second queue on the same
 * device. `leave` prepares both halves and records the calls that arrive in `told` and the
 * messages that appear in `heard`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { itemCall } from '../engine/actions/call';
import { ActionQueues, type Execute } from '../engine/actions/queue';
import { emptyResult, failedResult } from '../engine/actions/response';
import type { Origin } from '../engine/actions/roles';
import { shopperIn, shopperKey } from '../platform/settings';
import { testApp } from '../services/testing';
import { keepUntold, tellUntold } from './untold';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** The shopper orders, sets an amount, a choice and words, and leaves before there is an answer. */
async function leave() {
  const app = await testApp();
  const { store } = app.device;
  store.write(shopperKey, 'ana');
  const start = (execute: Execute) => new ActionQueues(execute, app.report, () => shopperIn(store));
  const before = start(() => new Promise(() => {}));
  const page = { take: async () => {}, tellAgain() {}, lookAgain() {}, holdBack: () => undefined };
  const set = (action: string, origin: Origin, more = {}) => {
    const call = {
      ...itemCall({ action, type: 'post', parameters: { to: action } }, app.engine.states, origin),
      ...more,
    };
    void before.send(before.enter(call, page));
  };
  // `keepUntold` skips an order that is still unsent, so the warning expected later depends on
  // this order having gone out before the shopper leaves.
  set('/order', 'press');
  before.hurry(true);
  set('/amount', 'amount');
  set('/day', 'choice');
  set('/note', 'typing');
  set('/pin', 'typing', { secretKeys: ['to'] });
  keepUntold(app.device, before);
  const told: string[] = [];
  const queues = start(async (calls) => {
    for (const { url, parameters } of calls) told.push(`${url} ${parameters.to}`);
    return calls.map(({ url }) => (url === '/day' ? { ...failedResult, message: 'It is full' } : emptyResult));
  });
  const heard: (string | undefined)[] = [];
  app.messages.subscribe(() => heard.push(app.messages.current()?.message));
  return { app, told, heard, tell: () => tellUntold(app, queues) };
}

test('an app that begins anew tells in turn what had no answer, but no order and no hidden text, and only once', async () => {
  const { app, told, heard, tell } = await leave();
  // The first call removes the stored entry before it does anything else, so the second finds
  // nothing and returns false.
  expect([await tell(), await tell()]).toEqual([true, false]);
  expect(told).toEqual(['/amount /amount', '/day /day', '/note /note']);
  // The shopper hears what has become of it once there is a page.
  expect(heard).toEqual([]);
  // Failures are held back until `life.calm` resolves, which is why `heard` is still empty before
  // this.
  app.life.calmDown();
  await vi.advanceTimersByTimeAsync(60_000);
  // The order was entered first, so its warning comes first. The filter drops the entries recorded
  // while no message was current.
  expect(heard.filter(Boolean)).toEqual(['This may have reached us. Please check before you try again.', 'It is full']);
});

// Either condition ends `tellUntold` before a call runs, so not even the warning about the order
// appears.
test.each([
  ['comes back later than a minute after', () => void vi.advanceTimersByTime(61_000)],
  ['is somebody else by then', (app: Awaited<ReturnType<typeof testApp>>) => app.device.store.write(shopperKey, 'ben')],
])('nothing is told for whoever %s', async (_, happens) => {
  const { app, told, tell } = await leave();
  happens(app);
  expect([await tell(), told]).toEqual([false, []]);
});
