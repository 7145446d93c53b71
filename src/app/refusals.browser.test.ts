import { expect, test, vi } from 'vitest';
import { createActionCallFromItem } from '../engine/actions/actionCall';
import { startApp } from './testing';

test.each<[answer: string, order: () => Response]>([
  ['an empty conflict', () => Response.json({}, { status: 409 })],
  ['a success that is none', () => Response.json({ responseCode: 400, action: {} })],
])('Whoever orders and gets %s is told that it did not work', async (_, order) => {
  const { pages, engine, messages, close } = await startApp('/', { '/cart': order });
  await expect.poll(() => pages.topPage?.content.latestPage).toBeDefined();
  const action = `${location.origin}/api/cart`;
  void pages.topPage?.sendCall(createActionCallFromItem({ action, type: 'post', parameters: {} }, engine.states));
  await expect.poll(() => messages.current()?.status).toBe('error');
  await close();
});

test('Whoever orders just after setting an amount that is refused reads why, and nothing is ordered', async () => {
  const post = (name: string) => ({ type: 'post', url: `${location.origin}/api/${name}` });
  const body = [
    { type: 'quantity', key: 'oil', parameters: { identifier: 'oil', onChanged: post('amount') } },
    { type: 'button', key: 'pay', parameters: { text: 'Pay', onTap: post('order') } },
  ];
  const { messages, requests, close } = await startApp('/', {
    '/home': () => Response.json({ render: [{ type: 'page', body }] }),
    '/amount': () => Response.json({ action: { message: 'No more oil' } }, { status: 409 }),
  });
  const show = vi.spyOn(messages, 'show');
  for (const key of ['oil_quantifier_plus', 'pay_button']) {
    const button = () => document.querySelector<HTMLElement>(`[data-testid="${key}"]`);
    await expect.poll(button).not.toBe(null);
    button()?.click();
  }
  // Once for the amount, and once for the order.
  await expect.poll(() => show.mock.calls.map(([{ message }]) => message)).toEqual(['No more oil', 'No more oil']);
  expect(requests.filter(({ url }) => url.endsWith('/order'))).toEqual([]);
  await close();
});

test.each<[type: string, when: string]>([
  ['contentFragment', 'event'],
  ['visibilityChanged', 'onAppear'],
])('When a %s is refused, nobody is told that what they did has not worked', async (type, when) => {
  const box = { type: 'sizedBox', parameters: { height: 40 } };
  const asks = { type: 'post', url: `${location.origin}/api/part`, parameters: { openPageFinish: '/cart' } };
  const parameters = { [when]: asks, child: box, ...(when === 'event' ? { skeleton: box } : {}) };
  const { navigation, pages, messages, close } = await startApp('/', {
    '/home': () => Response.json({ render: [{ type: 'page', body: [{ type, parameters }] }] }),
    '/part': () => Response.json({}, { status: 409 }),
  });
  await expect.poll(() => navigation.current?.path).toBe('/cart');
  await expect.poll(() => pages.topPage?.content.latestPage).toBeDefined();
  expect(messages.current()).toBeUndefined();
  await close();
});

test('An order about one part of a page that fails leaves the page, and says that it may have arrived', async () => {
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
