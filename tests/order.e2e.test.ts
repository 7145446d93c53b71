/*
 * Plays a shopper who fills a cart and orders on a slow phone, then reads the orders straight from
 * the backend's database file to compare them with the screen. The shop and its database live as
 * long as the whole file, while each test gets a new phone and page. Orders of earlier tests
 * therefore stay stored, and later tests look at the last order or at how many were added. Several
 * tests hold back requests with `delayRequests` to fix the order in which taps and responses
 * happen.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'libsql';
import type { Locator, Page } from 'playwright';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { fillInAddress, openSlowPhone, startShop } from './shop';

/** Tests orders by tapping and typing alone, and compares them with the backend's database. */
let shop: Awaited<ReturnType<typeof startShop>>;
let phone: Awaited<ReturnType<typeof openSlowPhone>>;
let page: Page;
/** Mistakes in the shop's documents that the app has reported. */
let faults: string[];
/**
 * Made while the module loads, so that the path is known before `beforeAll` hands it to the shop.
 */
const folder = mkdtempSync(join(tmpdir(), 'orders-'));
const file = join(folder, 'shop.db');

beforeAll(async () => {
  // Has to be set before the shop starts, so that the backend writes to the same file that
  // `loadOrders` reads.
  vi.stubEnv('SHOP_DATABASE', file);
  shop = await startShop();
});
// The shop closes first, since its backend uses the database in the folder that is then deleted.
afterAll(async () => {
  await shop?.close();
  rmSync(folder, { recursive: true });
});
beforeEach(async () => {
  phone = await openSlowPhone(shop);
  page = phone.page;
  faults = [];
  // Collects the messages during the test instead of throwing in the listener. `afterEach` then
  // fails the test and prints what was collected.
  page.on('console', (message) => message.text().includes('galvor:renderer') && faults.push(message.text()));
});
afterEach(async () => {
  // Closing comes before the check, so that the phone is closed even if the check fails.
  await phone.context.close();
  expect(faults).toEqual([]);
});

const button = (name: string) => page.getByRole('button', { name, exact: true });
/** The names of these buttons also contain a price. */
const cart = () => page.getByRole('button', { name: 'Open the cart' });
const placeOrder = () => page.getByRole('button', { name: 'Place order' });
const field = (name: string) => page.getByRole('textbox', { name });
/**
 * Looks up the point once and passes `times` on with it, so repeated taps land on the same spot
 * without a new search between them.
 */
const tap = async (target: Locator, times = 1) => phone.tap(await phone.findTapPoint(target), times);

/** Replaces the text of a field by typing. */
async function replaceText(name: string, text: string) {
  await tap(field(name));
  await page.keyboard.press('Control+A');
  await page.keyboard.type(text);
}

/**
 * The first piece comes from the "Add" button and the others from "+". A count of 5 means one tap
 * on "Add" and four on "+".
 */
async function searchAndAddToCart(words: string, product: string, count: number) {
  await tap(page.getByRole('searchbox'));
  await page.keyboard.press('Control+A');
  await page.keyboard.type(words);
  await tap(button(`Add ${product}`));
  await tap(button(`+ ${product}`), count - 1);
}

/**
 * Opens the file anew for each call and closes it again, so a result holds the orders stored at
 * that moment. Read-only access keeps the test from changing what the backend has written.
 */
function loadOrders() {
  const database = new Database(file, { readonly: true });
  const rows = database.prepare('select document from orders').all() as { document: string }[];
  database.close();
  return rows.map(({ document }) => JSON.parse(document));
}

test('the backend stores an order exactly as the screen showed it, and only once', async () => {
  await page.goto(shop.address);
  await tap(button('Search'));
  await searchAndAddToCart('milk', 'Whole milk', 5);
  await searchAndAddToCart('cola', 'Cola', 2);
  await tap(cart());
  await tap(button('− Whole milk'), 2);
  // Three cartons of milk cost more per piece than four.
  await page.getByRole('heading', { name: '$14.54' }).waitFor();
  await tap(button('Checkout'));

  await replaceText('Name', 'Zoë');
  await replaceText('Phone', '555 0100');
  await replaceText('Street and number', 'Mill Lane');
  await tap(placeOrder());
  await page.getByText('The number of the house is missing.').waitFor();
  // The refused attempt must leave nothing in the database. This is the first test of the file, so
  // the whole list has to be empty.
  expect(loadOrders()).toEqual([]);
  await page.getByText('Please look at your address again.').waitFor();
  // Nothing is tapped before typing: this works only if the app has moved the focus to the street
  // field after refusing the order. "Mill Lane" then becomes "Mill Lane 7".
  await page.keyboard.press('End');
  await page.keyboard.type(' 7');
  await replaceText('A note for the courier', 'Ring twice');
  await tap(page.getByText('20:00 – 20:30'));
  await tap(page.getByText('Cash at the door'));
  // The second tap must not create a second order, which the comparison with a list of one order
  // proves below.
  await tap(button('Place order · $14.54'), 2);

  await page.getByText('Thank you!').waitFor();
  // The lines add up to 2 × 449 + 3 × 119 = 1255, so the stored total of 1454 contains 199 beyond
  // the goods. It has to equal the $14.54 on the button.
  expect(loadOrders()).toEqual([
    {
      key: expect.any(String),
      lines: [
        { id: 'cola', count: 2, price: 449 },
        { id: 'milk', count: 3, price: 119 },
      ],
      total: 1454,
      name: 'Zoë',
      street: 'Mill Lane 7',
      phone: '555 0100',
      note: 'Ring twice',
      date: expect.stringMatching(/^\d{4}-\d\d-\d\d$/),
      time: '20:00 – 20:30',
      payment: 'cash',
      placed: expect.any(Number),
    },
  ]);
  const expectedTexts = ['Mill Lane 7', '20:00 – 20:30', 'Cash at the door', '2 × Cola', '3 × Whole milk', '$14.54'];
  const thanks = await page.getByRole('main').last().innerText();
  // Filtering for the missing texts makes a failure name them, where a plain true or false would
  // not.
  expect(expectedTexts.filter((words) => !thanks.includes(words))).toEqual([]);
});

test('an unknown street moves the focus to its field, and the order button shows a spinner while the order is sent', async () => {
  await page.goto(`${shop.address}/search`);
  await searchAndAddToCart('cola', 'Cola', 3);
  await tap(cart());
  await tap(button('Checkout'));
  await fillInAddress(page);
  await replaceText('Street and number', '7 Mil Lane');
  // Takes the focus away from the street field. Otherwise the later check of the focus would pass
  // even if the app did nothing.
  await tap(field('Phone'));
  await page.getByText('Did you mean Mill Lane?').waitFor();
  await page.getByText('Terms of delivery').scrollIntoViewIfNeeded();
  await tap(placeOrder());
  await page.getByText('Please look at your address again.').waitFor();
  const busy = page.locator('button[aria-busy=true]');
  await expect.poll(() => busy.count()).toBe(0);
  await expect.poll(() => field('Street and number').evaluate((input) => input === document.activeElement)).toBe(true);
  await replaceText('Street and number', '7 Mill Lane');
  await page.getByText('Did you mean Mill Lane?').waitFor({ state: 'detached' });

  // While the request is held, the button has to stay busy, so the spinner can be checked without
  // racing the response.
  const order = await delayRequests(/\/api\/cart\/order$/);
  await tap(placeOrder());
  await order.requested;
  await expect.poll(() => busy.count()).toBe(1);
  order.release();
  await page.getByText('Thank you!').waitFor();
  expect(loadOrders().at(-1)).toMatchObject({ street: '7 Mill Lane' });
});

test('an order has the latest delivery day and time, even if the shop responds late to them', async () => {
  const today = new Date();
  // Counts the local calendar day as midnight UTC, which makes it divisible into whole days: 2
  // January 1970 is day 1. A day past the end of the month rolls over, so January 32 becomes
  // February 1.
  const tomorrow = Date.UTC(today.getFullYear(), today.getMonth(), today.getDate() + 1);
  await page.goto(`${shop.address}/search`);
  await searchAndAddToCart('cola', 'Cola', 3);
  await tap(cart());
  await tap(button('Checkout'));
  await fillInAddress(page);
  const day = await delayRequests(/\/api\/cart\/day$/);
  await page.getByRole('button', { name: 'Delivery day Today' }).waitFor();
  await tap(page.getByTestId('day'));
  await tap(page.locator(`[data-day="${tomorrow / 86_400_000}"]`).last());
  await day.requested;
  // The new day is visible before the shop responds.
  await page.getByRole('button', { name: /^Delivery day \w+day,/ }).waitFor();
  // Starts listening before the tap. The response to the time is awaited before ordering, so that
  // the order is placed after both choices have reached the shop.
  const time = page.waitForResponse('**/api/cart/delivery');
  await tap(page.getByText('20:00 – 20:30'));
  day.release();
  await time;
  await tap(placeOrder());
  await page.getByText('Thank you!').waitFor();
  // The value is midnight UTC, so the ISO text starts with the same calendar day in whatever time
  // zone the test runs.
  const date = new Date(tomorrow).toISOString().slice(0, 10);
  expect(loadOrders().at(-1)).toMatchObject({ date, time: '20:00 – 20:30' });
});

test('a tap on a day shows its delivery times before the shop responds', async () => {
  const today = new Date();
  const date = Date.UTC(today.getFullYear(), today.getMonth(), today.getDate()) / 86_400_000;
  await page.goto(`${shop.address}/search`);
  await searchAndAddToCart('cola', 'Cola', 3);
  await tap(cart());
  await tap(button('Checkout'));
  await page.getByText('As soon as possible').waitFor();
  const day = await delayRequests(/\/api\/cart\/day$/);
  // Picks the day that lies `ahead` days after today and returns which of the two possible first
  // times is on the screen. Waiting for the dialog to go keeps the next tap from hitting the
  // closing tray.
  const choose = async (ahead: number) => {
    await tap(page.getByTestId('day'));
    await tap(page.locator(`[data-day="${date + ahead}"]`).last());
    await page.getByRole('dialog').waitFor({ state: 'detached' });
    return page.getByText(/^(As soon as possible|10:00 – 10:30)$/).allInnerTexts();
  };
  // The two calls run one after the other while the responses are still held, so the times shown
  // can't come from them.
  expect([await choose(0), await choose(1)]).toEqual([['As soon as possible'], ['10:00 – 10:30']]);
  day.release();
});

test('a refused delivery day is removed from the screen and from the order', async () => {
  const today = new Date();
  const date = new Date(Date.UTC(today.getFullYear(), today.getMonth(), today.getDate()));
  await page.goto(`${shop.address}/search`);
  await searchAndAddToCart('cola', 'Cola', 3);
  await tap(cart());
  await tap(button('Checkout'));
  await fillInAddress(page);
  // The request waits and then fails with status 500, without reaching the backend. The test can
  // thus see the new day first and its removal afterwards.
  const day = await delayRequests(/\/api\/cart\/day$/, 500);
  await tap(page.getByTestId('day'));
  await tap(page.locator(`[data-day="${date.getTime() / 86_400_000 + 1}"]`).last());
  await day.requested;
  await page.getByRole('button', { name: /^Delivery day \w+day,/ }).waitFor();
  day.release();
  await page.getByRole('button', { name: 'Delivery day Today' }).waitFor();
  await tap(placeOrder());
  await page.getByText('Thank you!').waitFor();
  expect(loadOrders().at(-1)).toMatchObject({ date: date.toISOString().slice(0, 10) });
});

test('when the response to an order is lost, the shopper can check whether the order was placed', async () => {
  const before = loadOrders().length;
  // The order does reach the backend, and then the page is told that the connection failed.
  // Aborting without fetching would test an order that was never placed.
  await page.route('**/api/cart/order', async (route) => {
    await route.fetch();
    await route.abort();
  });
  await page.goto(`${shop.address}/search`);
  await searchAndAddToCart('cola', 'Cola', 3);
  await tap(cart());
  await tap(button('Checkout'));
  await fillInAddress(page);
  await tap(placeOrder());
  await page.getByText('This may have reached us.').waitFor();
  expect(loadOrders()).toHaveLength(before + 1);
  await tap(button('Check'));
  await page.getByRole('heading', { name: 'Your orders' }).waitFor();
  await page.getByText('3 × Cola').waitFor();
  // The cart button no longer shows a price, although the response to the order got lost.
  await button('Open the cart').waitFor();
});

test('an order works in a page that was reloaded while the app was starting', async () => {
  // Disables the service worker, because it would respond instead of the network.
  await page.addInitScript(() => Reflect.deleteProperty(Navigator.prototype, 'serviceWorker'));
  const product = `${shop.address}/product?id=red_wine`;
  const addresses: string[] = [];
  page.on('framenavigated', (frame) => addresses.push(frame.url()));
  await page.goto(`${shop.address}/account`);
  await button('Sign in').waitFor();

  const code = await delayRequests(/\/opening-.*\.js$/);
  // The page's load event would wait for the script that is being held, so this continues as soon
  // as the navigation is committed.
  await page.goto(product, { waitUntil: 'commit' });
  await code.requested;
  // Holding the document of the reload keeps the old page alive, so that the app starts in a page
  // that is about to be replaced.
  const document = await delayRequests(product);
  const load = page.reload();
  await document.requested;
  code.release();
  // The starting app puts the home page into the history before the product. Seeing both addresses
  // proves that it got this far before the reload goes on.
  await expect.poll(() => addresses.slice(-2)).toEqual([`${shop.address}/home`, product]);
  document.release();
  await load;
  await page.reload();

  await tap(button('Add to cart: Red wine'));
  await tap(cart());
  await tap(button('Checkout'));
  await fillInAddress(page);
  await tap(placeOrder());
  await page.getByText('Thank you!').waitFor();
});

/**
 * Delays all requests to a URL until `release` is called. If `status` is set, the requests never reach the backend and
 * fail with that status.
 */
async function delayRequests(address: string | RegExp, status?: number) {
  // The promise runs its function at once, so `release` is the real one by the time it is
  // returned.
  let release = () => {};
  const end = new Promise<void>((resolve) => {
    release = resolve;
  });
  await page.route(address, async (route) => {
    await end;
    // Once released, the promise stays resolved, so later requests to the address pass without
    // delay.
    await (status ? route.fulfill({ status }) : route.fallback());
  });
  // The route is in place when this function resolves, so callers await it before the action that
  // sends the request. `requested` is wrapped in an object, because returning the bare promise
  // would make callers wait for the request itself.
  return { requested: page.waitForRequest(address), release };
}
