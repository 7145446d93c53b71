import { expect, test, vi } from 'vitest';
import { createActionCallFromItem } from '../engine/actions/actionCall';
import { startApp } from './testing';

test.each<[answer: string, order: () => Response]>([
  ['the status 409 without a message', () => Response.json({}, { status: 409 })],
  ['a successful response with an error code', () => Response.json({ responseCode: 400, action: {} })],
])('an order that gets %s shows an error', async (_, order) => {
  const { pages, engine, messages, close } = await startApp('/', { '/cart': order });
  await expect.poll(() => pages.topPage?.content.latestPage).toBeDefined();
  const action = `${location.origin}/api/cart`;
  void pages.topPage?.runCallInQueue(createActionCallFromItem({ action, type: 'post', parameters: {} }, engine.states));
  await expect.poll(() => messages.current()?.status).toBe('error');
  await close();
});

test('an order isn’t sent when the amount before it is refused, and the shopper reads why', async () => {
  const post = (name: string) => ({ type: 'post', url: `${location.origin}/api/${name}` });
  const body = [
    { type: 'quantity', key: 'oil', parameters: { identifier: 'oil', onChanged: post('amount') } },
    { type: 'button', key: 'pay', parameters: { text: 'Pay', onTap: post('order') } },
  ];
  const { messages, requests, close } = await startApp('/', {
    '/home': () => Response.json({ render: [{ type: 'page', body }] }),
    '/amount': () => Response.json({ action: { message: 'No more oil' } }, { status: 409 }),
  });
  const show = vi.spyOn(messages, 'showOrPostpone');
  for (const key of ['oil_quantifier_plus', 'pay_button']) {
    const button = () => document.querySelector<HTMLElement>(`[data-testid="${key}"]`);
    await expect.poll(button).not.toBe(null);
    button()?.click();
  }
  // One message for the amount, and one for the order.
  await expect.poll(() => show.mock.calls.map(([{ message }]) => message)).toEqual(['No more oil', 'No more oil']);
  expect(requests.filter(({ url }) => url.endsWith('/order'))).toEqual([]);
  await close();
});

test.each<[type: string, when: string]>([
  ['contentFragment', 'event'],
  ['visibilityChanged', 'onAppear'],
])('a refused request that a %s has sent by itself shows no error', async (type, when) => {
  const box = { type: 'sizedBox', parameters: { height: 40 } };
  const asks = { type: 'post', url: `${location.origin}/api/part`, parameters: { openPageFinish: '/cart' } };
  const parameters = { [when]: asks, child: box, ...(when === 'event' ? { skeleton: box } : {}) };
  const { navigation, pages, messages, close } = await startApp('/', {
    '/home': () => Response.json({ render: [{ type: 'page', body: [{ type, parameters }] }] }),
    '/part': () => Response.json({}, { status: 409 }),
  });
  await expect.poll(() => navigation.currentPage?.path).toBe('/cart');
  await expect.poll(() => pages.topPage?.content.latestPage).toBeDefined();
  expect(messages.current()).toBeUndefined();
  await close();
});

test('a failed order from one part of a page keeps the page, and shows that the order may have arrived', async () => {
  const onTap = { type: 'post', url: `${location.origin}/api/part`, parameters: { index: '2' } };
  const body = [{ type: 'button', key: 'third', parameters: { text: 'The third', onTap } }];
  const home = () => Response.json({ render: [{ type: 'page', body }] });
  const { messages, close } = await startApp('/', {
    '/home': home,
    '/home?reload=true': home,
    '/part': () => Response.json({}, { status: 500 }),
  });
  const button = () => document.querySelector<HTMLElement>('[data-testid=third_button]');
  await expect.poll(button).not.toBe(null);
  button()?.click();
  const told = 'Puede que nos haya llegado. Compruébalo antes de volver a intentarlo.';
  await expect.poll(() => messages.current()?.message).toBe(told);
  expect(button()).not.toBe(null);
  await close();
});
