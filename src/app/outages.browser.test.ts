/*
 * Starts the app with request handlers that fail until the test swaps them, and checks what the
 * shopper reads and which requests are repeated. The handlers look up `respond` at each request,
 * so assigning it another function brings the network back for the running app. A switch and an
 * order differ here: the switch's request is sent again later, the order's is not.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { appText } from '../platform/texts/appText';
import { startApp } from './testing';

/**
 * Rejects with a `TypeError`, as `fetch` does when it can't reach the network.
 */
const failToFetch = () => Promise.reject(new TypeError('Failed to fetch'));
const draw = (...body: readonly object[]) => Response.json({ render: [{ type: 'page', body }] });

test('without a network, each press shows a message, and that of an order stays when the network is back', async () => {
  const post = (name: string) => ({ type: 'post', url: `${location.origin}/api/${name}` });
  const gift = { type: 'toggle', key: 'gift', parameters: { onChanged: post('gift') } };
  const order = { type: 'button', key: 'order', parameters: { text: 'Order', onTap: post('order') } };
  let respond: () => Response | Promise<Response> = failToFetch;
  const { element, messages, requests, close } = await startApp('/home', {
    '/home': () => draw(gift, order),
    '/gift': () => respond(),
  });
  // On a slow machine, messages would otherwise count as read before the test has looked at them.
  vi.spyOn(messages, 'markReadAndShowNextIfAny').mockReturnValue();
  const tap = (control: string) => element.querySelector<HTMLElement>(`main ${control}`)?.click();
  const shownMessage = () => messages.current()?.message;
  const sent = (name: string) => requests.filter(({ url }) => url.endsWith(name)).length;
  // The code of the switch may arrive later than that of the button.
  await expect.poll(() => element.querySelector('main:has(button) [role=switch]')).not.toBeNull();
  const isOnline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  // Registered at once, so that the browser counts as online again for later tests even if an
  // expectation below fails.
  onTestFinished(() => isOnline.mockRestore());
  tap('[role=switch]');
  await expect.poll(shownMessage).toBe(appText('offlineMessageTitle'));
  tap('button');
  await expect.poll(shownMessage).toContain(appText('offlineMessageDescription'));
  // Counts the attempts made so far, so that the check below sees exactly one more request for the
  // switch.
  const before = sent('/gift');
  respond = () => Response.json({});
  isOnline.mockReturnValue(true);
  // Listeners run during `dispatchEvent`, so the handler and `onLine` must already have changed.
  // Otherwise a retry could still meet the failing handler.
  dispatchEvent(new Event('online'));
  await expect.poll(() => sent('/gift')).toBe(before + 1);
  expect(shownMessage()).toContain(appText('offlineMessageDescription'));
  // The order isn't sent late, when the shopper no longer expects it, so its message has to stay.
  expect(sent('/order')).toBe(0);
  await close();
});

test('the message about a missing network disappears when the network is back', async () => {
  const { messages, close } = await startApp('/home');
  messages.showOrPostpone({ type: 'banner', message: appText('offlineMessageTitle') });
  dispatchEvent(new Event('online'));
  // Needs no polling, because the event's listeners have finished when `dispatchEvent` returns.
  expect(messages.current()).toBeUndefined();
  await close();
});

test('a page that couldn’t be loaded is retried, even if the browser never noticed a missing network', async () => {
  let respond: () => Response | Promise<Response> = failToFetch;
  const link = '/product?mediaSource=deepLink';
  const { element, close } = await startApp('/product', {
    // The first load and a reload have different addresses. Both use `respond`, so the page
    // recovers whichever of them the retry requests.
    [link]: () => respond(),
    [`${link}&reload=true`]: () => respond(),
  });
  await expect.poll(() => element.textContent).toContain(appText('offlineMessageDescription'));
  // No `online` event is sent here, so the text can only appear if the app tries again by itself.
  respond = () => draw({ type: 'text', parameters: { text: 'Cola' } });
  await expect.poll(() => element.textContent).toContain('Cola');
  await close();
});
