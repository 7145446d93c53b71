/*
 * Follows push messages from their link to its result: a page in the app, a website outside it, or
 * a banner without a button. The table test passes an untapped message to `handlePushMessage`,
 * presses each button of the banner and compares the calls of two mocks with the lists in the row.
 * The second test covers the wait for the first page and the tapped message.
 */
import { expect, test } from 'vitest';
import { testApp } from '../testing';
import { handlePushMessage } from './pushMessages';

const product = '/product?id=cola';

test.each<[link: string | undefined, opens: readonly string[], outside: readonly string[]]>([
  [product, [`${product}&mediaSource=pushNotification`], []],
  [`https://shop.example${product}`, [`${product}&mediaSource=pushNotification`], []],
  ['/product#offer', ['/product?mediaSource=pushNotification'], []],
  ['https://elsewhere.example/cart', [], ['https://elsewhere.example/cart']],
  ['//elsewhere.example/cart', [], []],
  [undefined, [], []],
  ['action:logout', [], []],
  ['Galvor:popScreen', [], []],
  ['javascript:alert(1)', [], []],
  ['http://', [], []],
  ['https://campaign.example/?x', [], []],
])('the button of a push message with the link %s opens %j in the app and %j outside', async (link, opens, outside) => {
  const app = await testApp();
  // Without this, `handlePushMessage` would wait for the first page and the test would hang.
  app.lifecycle.markFirstPageShown();
  // Matters for the last row: its link starts with https, but it is on this list, so it gets no
  // button.
  app.sections.readNowAndRefreshIfOutdated.mockReturnValue({ deferredDeepLinkList: ['https://campaign.example/'] });
  const message = { title: 'Look', body: 'It is on its way', link };
  await handlePushMessage({ message, isTapped: false }, app);
  expect(app.messages.current()).toMatchObject({ status: 'info', message: 'It is on its way' });

  const buttons = app.messages.current()?.buttons ?? [];
  expect(buttons).toHaveLength(opens.length + outside.length);
  for (const { press } of buttons) press();
  const followed = () => [app.runOnPage, app.device.openExternally].flatMap(({ mock }) => mock.calls);
  // `press` returns before the link is opened, so the calls are polled.
  await expect.poll(followed).toHaveLength(buttons.length);
  expect(app.runOnPage.mock.calls.map(([{ action }]) => action)).toEqual(opens);
  expect(app.device.openExternally.mock.calls.flat()).toEqual(outside);
  expect(app.navigation.mediaSource).toBe('pushNotification');
});

test('a push message without a text shows its title, and a tapped one opens its page', async () => {
  const app = await testApp();
  const message = { title: 'Look', link: product };
  const handling = handlePushMessage({ message, isTapped: false }, app);
  // The message waits for the first page. Before, it would disappear when that page opens.
  await new Promise((resolve) => setTimeout(resolve));
  expect(app.messages.current()).toBeUndefined();
  app.lifecycle.markFirstPageShown();
  await handling;
  expect(app.messages.current()?.message).toBe('Look');
  await handlePushMessage({ message, isTapped: true }, app);
  // The untapped message only showed a banner, so this call comes from the tapped one.
  expect(app.runOnPage).toHaveBeenCalledOnce();
});
