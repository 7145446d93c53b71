/*
 * Drives the app through a phone page and checks two things: the requests that taps cause and what
 * the page then shows. The tests share one shop, but each gets a new phone, so routes and
 * listeners set on a page don't reach the next test. Tests that depend on timing look up tap
 * points first and hold back or drop responses, so that taps land while requests are still open.
 * The last two functions are passed to `page.evaluate`, so they can use only their argument and
 * the browser's globals.
 */
import type { Page } from 'playwright';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { fillInAddress, openSlowPhone, startShop } from './shop';

/** Tests quick and repeated taps on a slow phone with a slow network. */
let shop: Awaited<ReturnType<typeof startShop>>;
let phone: Awaited<ReturnType<typeof openSlowPhone>>;
let page: Page;

beforeAll(async () => {
  shop = await startShop();
});
// `shop` is still undefined here if `startShop` failed, hence the `?.`.
afterAll(() => shop?.close());
beforeEach(async () => {
  phone = await openSlowPhone(shop);
  page = phone.page;
});
afterEach(() => phone.context.close());

test('quick taps change the cart once each, order once, and cause no flashing', async () => {
  const sent: string[] = [];
  // Keeps only what follows the last slash, so a POST to a URL ending in `/order` is recorded as
  // `order`.
  page.on('request', (request) => request.method() === 'POST' && sent.push(request.url().replace(/.*\//, '')));
  await page.goto(`${shop.address}/category?id=drinks`);
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await phone.tap(await phone.findTapPoint(button('Add Cola')));
  // The first tap put one cola in the cart, so four more make the 5 expected below.
  await phone.tap(await phone.findTapPoint(button('+ Cola')), 4);
  await expect.poll(() => page.getByRole('spinbutton', { name: 'Cola' }).inputValue()).toBe('5');

  await phone.tap(await phone.findTapPoint(page.getByRole('button', { name: 'Open the cart' })), 2);
  await phone.tap(await phone.findTapPoint(button('Checkout')), 2);
  await fillInAddress(page);
  const order = await phone.findTapPoint(page.getByRole('button', { name: 'Place order' }));
  // Not awaited yet, because the count has to run while the taps below happen. It ends once no
  // section contains "Place order".
  const flashes = page.evaluate(countFlashes, 'Place order');
  // Forgets the POST requests of the earlier steps, so that only those after this point are
  // counted.
  sent.length = 0;
  await phone.tap(order, 8);
  await page.getByText('Thank you!').waitFor();
  expect(sent.filter((action) => action === 'order')).toHaveLength(1);
  expect(await flashes).toBe(0);
  // The page from which the shopper came shows an empty cart.
  await page.goBack();
  await button('Add Cola').waitFor();
});

test('an amount that was changed just before leaving the app is sent at once, with a request that outlives the page', async () => {
  await page.goto(`${shop.address}/category?id=drinks`);
  await phone.tap(await phone.findTapPoint(page.getByRole('button', { name: 'Add Cola', exact: true })));
  await page.getByRole('button', { name: '+ Cola', exact: true }).waitFor();
  // The cart holds one cola, so one press makes 2. The list must have exactly one entry, so a
  // second request with `keepalive` would fail the test too.
  expect(await page.evaluate(pressAndLeaveApp, '+ Cola')).toEqual([expect.stringContaining('"quantity":"2"')]);
});

test('a sort order that is chosen before the response to a filter applies together with it', async () => {
  await page.goto(`${shop.address}/category?id=drinks`);
  const offers = await phone.findTapPoint(page.getByRole('button', { name: 'Offers' }));
  // Set only after the Offers button was found, so that the page's first load isn't held up.
  await page.route('**/api/shop/category**', async (route) => {
    // The request that only contains the filter never gets a response.
    if (route.request().url().includes('sort=dearest')) await route.fallback();
  });
  await phone.tap(offers);
  await phone.tap(await phone.findTapPoint(page.getByTestId('sort')));
  await phone.tap(await phone.findTapPoint(page.getByText('Dearest first')));
  const products = page.getByRole('button', { name: /^Add / });
  const names = () => products.evaluateAll((all) => all.map(({ ariaLabel }) => ariaLabel));
  // The names come in page order, so this checks the filter and the sort order together.
  await expect.poll(names).toEqual(['Add Ground coffee', 'Add Cola']);
});

test('a filter that is switched on and off before the shop responds is off', async () => {
  await page.goto(`${shop.address}/category?id=drinks`);
  const offers = await phone.findTapPoint(page.getByRole('button', { name: 'Offers' }));
  const requests: (string | null)[] = [];
  // The handler records the request but never answers it, so the second tap surely comes before a
  // response.
  await page.route('**/api/shop/category**', (route) => {
    requests.push(new URL(route.request().url()).searchParams.get('offers'));
  });
  await phone.tap(offers, 2);
  await expect.poll(() => requests).toEqual(['true', 'false']);
});

test('overlapping requests: each tap on plus counts, a double order is sent once, and every response is applied', async () => {
  const requests: string[] = [];
  // Already resolved, so the first three parts load without delay. The handler reads this variable
  // at each request, so a promise assigned later holds back the requests that follow.
  let responsesReleased = Promise.resolve();
  await page.route('https://backend.test/**', async (route) => {
    const name = new URL(route.request().url()).pathname.slice(1);
    requests.push(name);
    await responsesReleased;
    const partialUpdates = [{ targetNodeId: name, widget: { type: 'text', parameters: { text: `This is ${name}` } } }];
    const action = name === 'order' ? { message: 'It is on its way' } : { partialUpdates };
    await route.fulfill({ json: { action }, headers: { 'access-control-allow-origin': '*' } });
  });
  await page.goto(`${shop.address}/taps`);
  for (const part of ['1', '2', '3']) await page.getByText(`This is part-${part}`).waitFor();

  const button = (name: string) => page.getByRole('button', { name });
  const [plus, order, like] = [
    await phone.findTapPoint(button('One more')),
    await phone.findTapPoint(button('Order')),
    await phone.findTapPoint(button('Like')),
  ];
  // Drops the requests for the three parts, so that only those caused by taps remain.
  requests.length = 0;
  let releaseResponses = () => {};
  responsesReleased = new Promise((resolve) => {
    releaseResponses = resolve;
  });
  await phone.tap(plus, 4);
  await phone.tap(order);
  await phone.tap(like);
  await phone.tap(order);
  releaseResponses();
  await page.getByText('It is on its way').waitFor();
  expect(await page.getByTestId('count').textContent()).toBe('4');
  // Seven taps lead to six requests, as the second order is left out. Sorting makes the order of
  // arrival irrelevant.
  await expect.poll(() => requests.toSorted()).toEqual(['like', 'order', 'plus', 'plus', 'plus', 'plus']);
});

/** Runs in the page: presses a button and leaves the app at once. Returns the requests that are sent in that moment. */
async function pressAndLeaveApp(label: string): Promise<unknown[]> {
  const sent: unknown[] = [];
  const { fetch } = window;
  // Records only requests with `keepalive`, which the browser completes even if the page goes
  // away. All requests still go out as usual.
  window.fetch = (address, options) => {
    if (options?.keepalive) sent.push(new URLSearchParams(String(options.body)).get('agregated'));
    return fetch(address, options);
  };
  // A channel message arrives in a new task, after pending microtasks have run, and without
  // waiting for a timer.
  const nextTask = () =>
    new Promise((resolve) => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = resolve;
      port2.postMessage(undefined);
    });
  document.querySelector<HTMLElement>(`[aria-label="${label}"]`)?.click();
  await nextTask();
  // `hidden` is read-only on the prototype, so an own property on `document` covers it. It must be
  // set before the event, whose listeners may read it.
  Object.defineProperty(document, 'hidden', { value: true });
  document.dispatchEvent(new Event('visibilitychange'));
  await nextTask();
  return sent;
}

/** Runs in the page: counts how often a page becomes visible again before the next page replaces it. */
function countFlashes(text: string): Promise<number> {
  let [flashes, wasCovered] = [0, false];
  return new Promise((resolve) => {
    const checkFrame = () => {
      // Searches anew in every frame, so the count goes on even if the section's element is
      // replaced.
      const page = [...document.querySelectorAll('section')].find(({ textContent }) => textContent?.includes(text));
      if (!page) return resolve(flashes);
      const isCovered = page.querySelector('[aria-busy="true"]') !== null;
      // Covered, uncovered, covered, uncovered counts as 2 flashes. Covered until the section is
      // gone counts as 0.
      if (wasCovered && !isCovered) flashes++;
      wasCovered = isCovered;
      requestAnimationFrame(checkFrame);
    };
    checkFrame();
  });
}
