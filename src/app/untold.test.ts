import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { itemCall } from '../engine/actions/call';
import { ActionQueues, type Execute } from '../engine/actions/queue';
import { emptyResult } from '../engine/actions/response';
import type { Origin } from '../engine/actions/roles';
import { shopperIn, shopperKey } from '../platform/settings';
import { testApp } from '../services/testing';
import { keepUntold, tellUntold } from './untold';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** The shopper sets an amount, a choice and words, orders, and leaves before there is an answer. */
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
  before.hurry(true);
  set('/amount', 'amount');
  set('/day', 'choice');
  set('/note', 'typing');
  set('/pin', 'typing', { secretKeys: ['to'] });
  set('/order', 'press');
  keepUntold(app.device, before);
  const told: string[] = [];
  const queues = start(async (calls) => {
    for (const { url, parameters } of calls) told.push(`${url} ${parameters.to}`);
    return calls.map(() => emptyResult);
  });
  return { app, told, tell: () => tellUntold(app, queues) };
}

test('an app that begins anew tells in turn what had no answer, but no order and no hidden text, and only once', async () => {
  const { told, tell } = await leave();
  expect([await tell(), await tell()]).toEqual([true, false]);
  expect(told).toEqual(['/amount /amount', '/day /day', '/note /note']);
});

test.each([
  ['comes back later than a minute after', () => void vi.advanceTimersByTime(61_000)],
  ['is somebody else by then', (app: Awaited<ReturnType<typeof testApp>>) => app.device.store.write(shopperKey, 'ben')],
])('nothing is told for whoever %s', async (_, happens) => {
  const { app, told, tell } = await leave();
  happens(app);
  expect([await tell(), told]).toEqual([false, []]);
});
