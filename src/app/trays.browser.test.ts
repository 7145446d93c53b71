import { expect, test } from 'vitest';
import { startApp } from './testing';

const text = (words: string) => ({ type: 'text', parameters: { text: words } });
const order = { type: 'button', parameters: { text: 'Order', onTap: { type: 'post', url: '/api/cart' } } };
const container = {
  closedChild: text('Offer'),
  openChild: { type: 'page', parameters: { body: [order] } },
};

test.each([
  ['tray', { child: text('Offer'), content: order }],
  ['openContainer', container],
])('an order from "%s" closes that, and the page below loads again', async (type, parameters) => {
  const page = () => Response.json({ render: [{ type: 'page', body: [{ type, parameters }] }] });
  const { element, navigation, requests, close } = await startApp('/product', {
    '/product?mediaSource=deepLink': page,
    '/cart': () => Response.json({ action: { refreshPreviousPage: true } }),
  });
  const press = async (words: string) => {
    const find = () => [...element.querySelectorAll('span')].find(({ textContent }) => textContent === words);
    await expect.poll(find).toBeDefined();
    find()?.click();
  };
  await press('Offer');
  await press('Order');
  await expect.poll(() => requests.at(-1)?.url).toContain('/product?mediaSource=deepLink&reload=true');
  expect(navigation.entries).toMatchObject([{ path: '/home' }, { path: '/product' }]);
  close();
});
