/*
 * Checks when an order leads to a push message, with fake timers and a mocked `sendNotification`.
 * The helper schedules each order twice and then moves the clock past the courier's departure.
 * Subscriptions and handled order numbers outlast a test, so each order gets a new number, and the
 * subscription is stored again before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sendNotification, WebPushError } from 'web-push';
import { availableDeliveryDays } from './deliveryTimes';
import { lastAccountByPhone, schedulePush, storePushSubscription } from './push';

let number = 0;
const order = {
  ...{ key: '', lines: [], total: 0, name: '', street: '', phone: '', note: '', payment: 'card' },
  time: 'As soon as possible',
};
const address = JSON.stringify({ endpoint: 'https://push.example/1', keys: { p256dh: 'key', auth: 'secret' } });

// Only the sending is replaced: push.ts needs the real `generateVAPIDKeys` when it loads and the
// real `WebPushError` for its `instanceof` check.
vi.mock('web-push', async (original) => ({ ...(await original<object>()), sendNotification: vi.fn() }));
const send = vi.mocked(sendNotification);
const logError = vi.spyOn(console, 'error');

beforeEach(() => {
  vi.useFakeTimers();
  send.mockReset().mockResolvedValue({ statusCode: 201, body: '', headers: {} });
  logError.mockReset().mockReturnValue();
  storePushSubscription('phone', address);
});
afterEach(() => void vi.useRealTimers());

async function placeOrderTwice(phoneId: string, more = {}, ownerId = phoneId) {
  const placed = { ...order, number: ++number, date: availableDeliveryDays()[0] ?? '', placed: Date.now(), ...more };
  // An order can arrive twice, but must cause only one message.
  for (const _ of [1, 2]) schedulePush(placed, { ownerId, phoneId, language: 'es-CO' });
  await vi.advanceTimersByTimeAsync(10 * 60_000);
}

test('sends one push message in the shopper’s language when the courier leaves', async () => {
  await placeOrderTwice('phone');
  // Neither this order nor the next adds a message: this phone has no subscription, and the next
  // order has a fixed delivery time.
  await placeOrderTwice('another phone');
  await placeOrderTwice('phone', { time: 'Today, 20:00 – 20:30' });
  expect(send).toHaveBeenCalledOnce();
  const [subscription, message] = send.mock.calls[0] ?? [];
  expect(subscription?.endpoint).toBe('https://push.example/1');
  expect(JSON.parse(String(message))).toEqual({
    t: 'Tu pedido va en camino',
    a: 'Llega en unos 24 minutos.',
    uri: '/thanks?number=1',
  });
});

test('sends no push message when another account has signed in on the phone since the order', async () => {
  lastAccountByPhone.set('phone', 'carla');
  await placeOrderTwice('phone', {}, 'alex');
  expect(send).not.toHaveBeenCalled();
  await placeOrderTwice('phone', {}, 'carla');
  expect(send).toHaveBeenCalledOnce();
});

test('deletes an expired push subscription, but keeps it when the push service can’t be reached', async () => {
  send.mockRejectedValueOnce(new Error('ECONNREFUSED'));
  send.mockRejectedValueOnce(new WebPushError('Gone', 410, {}, '', ''));
  // The first order meets a network error, which is logged, and the subscription stays. The second
  // gets 410, which deletes it, so the third finds no address: two calls, one logged error.
  for (const _ of [1, 2, 3]) await placeOrderTwice('phone');
  expect(send).toHaveBeenCalledTimes(2);
  expect(logError).toHaveBeenCalledOnce();
});
