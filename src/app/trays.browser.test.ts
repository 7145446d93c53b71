/*
 * Runs the whole app in a browser against canned responses, and checks which trays, dialogs and
 * pages stay open after a tap or an answer. Small builders make the nodes that the responses
 * contain, and startApp serves them by path. The tests then find elements by their text, tap them,
 * and read the result from the navigation stack, the recorded requests or the drawn page. Since
 * the app reacts later, steps poll for a state before they go on. Each test ends with close, so
 * that the next one starts without this app's element and fetch mock.
 */
import { expect, test } from 'vitest';
import { tap } from '../../tests/finger';
import { redirectTapsAfterLayoutShift } from './correctMisplacedTaps';
import { startApp } from './testing';

const text = (words: string) => ({ type: 'text', parameters: { text: words } });
const button = (words: string, onTap: object) => ({ type: 'button', parameters: { text: words, onTap } });
/**
 * startApp cuts the backend's address, which ends in "/api", off each URL. This order is therefore
 * answered by the response listed as "/cart".
 */
const order = button('Order', { type: 'post', url: '/api/cart' });
/**
 * The confirming button has the same label as the order button, so the same word taps either. The
 * tray that asks this question contains only "Ask", so "Order" can't be found before the dialog is
 * there.
 */
const question = {
  messageType: 'dialog',
  message: 'Sure?',
  confirmationLabel: 'Order',
  confirmationEvent: '/api/cart',
  confirmationType: 'post',
};
const ask = button('Ask', { url: 'action:action_confirmation', parameters: question });

const find = (words: string, element: HTMLElement) =>
  [...element.querySelectorAll('span')].find(({ textContent }) => textContent === words);

test.each<[what: string, type: string, parameters: object, taps: readonly string[]]>([
  ['a tray', 'tray', { child: text('Offer'), content: order }, ['Offer', 'Order']],
  ['a question over a tray', 'tray', { child: text('Offer'), content: ask }, ['Offer', 'Ask', 'Order']],
  [
    'a page over the page',
    'openContainer',
    { closedChild: text('Offer'), openChild: { type: 'page', parameters: { body: [order] } } },
    ['Offer', 'Order'],
  ],
])('an order from %s closes it and reloads the page below', async (_, type, parameters, taps) => {
  const page = () => Response.json({ render: [{ type: 'page', body: [{ type, parameters }] }] });
  // Responses are looked up by the exact path and query. The reload adds "&reload=true", so it no
  // longer matches this entry and gets the empty default page.
  const { element, navigation, requests, close } = await startApp('/product', {
    '/product?mediaSource=deepLink': page,
    '/cart': () => Response.json({ action: { refreshPreviousPage: true } }),
  });
  for (const words of taps) {
    const found = () => find(words, element);
    await expect.poll(found).toBeDefined();
    found()?.click();
  }
  await expect.poll(() => requests.at(-1)?.url).toContain('/product?mediaSource=deepLink&reload=true');
  // For arrays, toMatchObject also compares the length, so a tray, dialog or container page left
  // on the stack fails here.
  expect(navigation.stack).toMatchObject([{ path: '/home' }, { path: '/product' }]);
  await close();
});

test('a sheet that opens while its page closes appears above the page below', async () => {
  const sheet = JSON.stringify({ type: 'bottomSheet', data: { content: text('Thanks') } });
  const { element, navigation, close } = await startApp('/product', {
    '/home': () => Response.json({ render: [{ type: 'page', body: [text('Home')] }] }),
    '/product?mediaSource=deepLink': () => Response.json({ render: [{ type: 'page', body: [order] }] }),
    '/cart': () => Response.json({ action: { closePage: true, customAppAlert: sheet } }),
  });
  await expect.poll(() => find('Order', element)).toBeDefined();
  find('Order', element)?.click();
  // Both texts must be found in the same poll. The sheet alone, or the home page alone, is not
  // enough.
  await expect.poll(() => [find('Home', element), find('Thanks', element)]).not.toContain(undefined);
  expect(navigation.pagesInStack).toMatchObject([{ path: '/home' }]);
  await close();
});

test('choosing a day in a tray above another one closes only the calendar', async () => {
  const onDaySelected = { type: 'post', url: '/api/day' };
  const picker = { type: 'trayDatePicker', key: 'when', parameters: { child: text('When?'), onDaySelected } };
  const tray = { type: 'tray', parameters: { child: text('Delivery'), content: picker } };
  const { element, navigation, close } = await startApp('/product', {
    '/product?mediaSource=deepLink': () => Response.json({ render: [{ type: 'page', body: [tray] }] }),
    '/day': () => Response.json({ action: { closePage: true } }),
  });
  // The stack starts with the home and product pages. The tray makes it 3 and the calendar 4, so 3
  // after the choice means that only the calendar has closed.
  for (const [words, entries] of [
    ['Delivery', 3],
    ['When?', 4],
  ] as const) {
    await expect.poll(() => find(words, element)).toBeDefined();
    find(words, element)?.click();
    await expect.poll(() => navigation.stack.length).toBe(entries);
  }
  // Today is marked in the calendar whenever the test runs, so no fixed date is needed.
  const today = () => element.querySelector<HTMLElement>('[data-testid="when_calendar"] [aria-current="date"]');
  await expect.poll(today).not.toBeNull();
  today()?.click();
  await expect.poll(() => navigation.stack.length).toBe(3);
  await close();
});

test('a choice closes its tray, also when the tray has been opened again', async () => {
  const children = ['Noon', 'Six'].map((label) => ({ type: 'option', label, value: label }));
  const body = [{ type: 'singleSelectionDropdown', key: 'time', parameters: { formId: 'time', children } }];
  const { navigation, close } = await startApp('/', {
    '/home': () => Response.json({ render: [{ type: 'page', body }] }),
  });
  const press = async (selector: string) => {
    const button = () => document.querySelector<HTMLElement>(selector);
    await expect.poll(button).not.toBe(null);
    button()?.click();
  };
  // The second round uses the same app, so anything that the first choice leaves behind would
  // show.
  for (const _ of ['once', 'and again']) {
    await press('[data-testid^=time] button, button[data-testid^=time]');
    await expect.poll(() => navigation.stack).toHaveLength(2);
    await press('dialog [role=option], dialog button:last-of-type');
    await expect.poll(() => navigation.stack).toHaveLength(1);
  }
  await close();
});

test('repeated taps while a tray slides away soon press the button behind it', async () => {
  redirectTapsAfterLayoutShift();
  const tray = { type: 'tray', parameters: { trayType: 'pulldown', child: text('Sort'), content: text('By name') } };
  const space = { type: 'sizedBox', parameters: { height: 100 } };
  const { element, navigation, requests, close } = await startApp('/', {
    '/home': () => Response.json({ render: [{ type: 'page', body: [order, space, tray] }] }),
  });
  const touch = (words: string) => tap(find(words, element) as Element);
  await expect.poll(() => find('Sort', element)).toBeDefined();
  await touch('Sort');
  await expect.poll(() => element.querySelector('[data-overlay]:not([data-calm])')).not.toBeNull();
  await touch('Order');
  await expect.poll(() => navigation.stack).toHaveLength(1);
  // Each poll taps again until an order has been sent. A tap may be noticed only one poll later,
  // so this asks whether there is an order, not how many.
  const tapOn = async () => {
    await touch('Order');
    return requests.some(({ url }) => url.endsWith('/cart'));
  };
  await expect.poll(tapOn).toBe(true);
  await close();
});
