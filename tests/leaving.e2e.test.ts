/*
 * Checks that what a shopper did just before leaving a page, or while the network was gone, still
 * reaches the shop. The tests act in the browser but read the result straight from the database
 * file, which every shop started here shares. Each test begins with a fresh phone, an emptied cart
 * and one bottle in it, so expected amounts count up from one. Results are polled, because a
 * change can arrive after its page is gone.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'libsql';
import type { Page, Request } from 'playwright';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import { Random } from './random';
import { signIn, startShop } from './shop';

/**
 * The newest and the oldest Chrome, because older versions can't bypass the service worker for single requests. `npm
 * test` sets OLDEST_CHROME if that browser can be installed.
 */
const browsers = [process.env.CHROMIUM, process.env.OLDEST_CHROME].filter(Boolean);
const folder = mkdtempSync(join(tmpdir(), 'leaving-'));
const file = join(folder, 'shop.db');
// Has to be set before a test starts a shop, so that the shop writes to the file that the tests
// read.
vi.stubEnv('SHOP_DATABASE', file);
afterAll(() => rmSync(folder, { recursive: true }));

/** Returns a value from the latest row of a table in the shop's database. */
function readLatest(what: string, table: string): unknown {
  // Opens a new connection for each read and closes it again, so polling sees the latest committed
  // state and keeps no lock on the file.
  const database = new Database(file, { readonly: true });
  // The highest rowid comes first and get() returns just that row, or undefined for an empty
  // table. Both arguments go into the SQL as they are, so they have to be valid expressions and
  // table names.
  const row = database.prepare(`select ${what} as found from ${table} order by rowid desc`).get();
  database.close();
  return (row as { found?: unknown } | undefined)?.found;
}

const waysToLeave: readonly (readonly [name: string, leave: (page: Page) => Promise<unknown>])[] = [
  ['reloads the page', (page) => page.reload()],
  ['closes the page', (page) => page.close({ runBeforeUnload: true })],
  ['follows a link', (page) => page.goto(page.url().replace(/localhost(:\d+).*/, '127.0.0.1$1/app_icon_192.png'))],
];

/** Returns a phone with one bottle in the cart, and a function that opens pages in new tabs. */
async function newShopper(browser?: string, isSignedIn = false) {
  const shop = await startShop(browser);
  onTestFinished(() => shop.close());
  // The cart of an account is the same in every browser, so the previous test may have filled it.
  const database = new Database(file);
  // Runs before the phone opens its first page, so no page has loaded the old cart.
  database.exec('delete from cart; delete from checkout');
  database.close();
  const phone = await shop.phoneWithServiceWorker();
  if (isSignedIn) {
    const account = await phone.newPage();
    await signIn(account, shop.address);
    await account.getByText('Hello, Alex').waitFor();
  }
  const open = async (path: string) => {
    const page = await phone.newPage();
    await page.goto(shop.address + path);
    return page;
  };
  // This tab stays open, because the browser quits when its last tab is closed.
  const product = await open('/product?id=cola');
  await product.getByRole('button', { name: 'Add to cart: Cola' }).tap();
  // The bottle has to be stored before a test continues, as the tests count from this amount.
  await expect.poll(() => readLatest('count', 'cart')).toBe(1);
  return { phone, open };
}

/**
 * Pairs every browser with both kinds of shopper, so two browsers give four cases. If neither
 * variable is set, the list is empty.
 */
const shoppers = browsers.flatMap((browser) => [
  ['a guest', browser, false] as const,
  ['a signed-in shopper', browser, true] as const,
]);

test.each(shoppers)('changes that %s makes just before leaving the page reach the shop, in %s', async (...shopper) => {
  const [, browser, isSignedIn] = shopper;
  const { open } = await newShopper(browser, isSignedIn);
  for (const [index, [name, leave]] of waysToLeave.entries()) {
    const cart = await open('/cart');
    await cart.getByRole('button', { name: '+ Cola', exact: true }).tap();
    await leave(cart);
    // The cart starts with one bottle and each way to leave adds one: the first round expects 2,
    // the second 3 and the third 4.
    await expect.poll(() => readLatest('count', 'cart'), { message: `an amount of who ${name}` }).toBe(index + 2);

    const checkout = await open('/checkout');
    await checkout.getByRole('textbox', { name: 'A note for the courier' }).waitFor();
    // On a busy phone, the shopper can leave before the stored tokens are read.
    await checkout.evaluate(() => {
      crypto.subtle.decrypt = () => new Promise(() => {});
    });
    // Alternates between cash, card and cash, so every round has to change the stored payment and
    // can't pass with the choice of the round before.
    const [payment, label] = index % 2 ? ['card', 'Card at the door'] : ['cash', 'Cash at the door'];
    await checkout.getByText(label).tap();
    await checkout.getByRole('textbox', { name: 'A note for the courier' }).fill(name);
    await leave(checkout);
    // In SQLite, || joins texts, so the first round expects "cashreloads the page". If either
    // value is missing, the result is null and polling goes on.
    const readCheckout = () => readLatest("(document ->> 'payment') || (document ->> 'note')", 'checkout');
    await expect.poll(readCheckout, { message: `choice and note of who ${name}` }).toBe(payment + name);
  }
});

test.each(browsers)('a reloaded page shows a choice that the shop accepts after the reload, in %s', async (browser) => {
  const { phone, open } = await newShopper(browser);
  const checkout = await open('/checkout');
  const cash = checkout.getByRole('radio', { name: 'Cash at the door' });
  let acceptChoice = () => {};
  const isAccepted = new Promise<void>((resolve) => {
    acceptChoice = resolve;
  });
  const isChoice = (request: Request) => request.method() === 'POST' && request.postData()?.includes('cash') === true;
  // The route belongs to the phone and not to the page, so the held request can still be sent
  // after the reload.
  await phone.route('**/api/**', async (route) => {
    // Lets requests other than the choice continue, among them those that the reloaded page needs.
    if (!isChoice(route.request())) return route.fallback();
    await isAccepted;
    // Sends the request to the shop only now, after the reload.
    const response = await route.fetch();
    // The page that sent the request no longer exists.
    await route.fulfill({ response }).catch(() => {});
  });
  // Starts waiting before the tap, because a request sent in between would be missed.
  const requested = checkout.waitForRequest(isChoice);
  await checkout.getByText('Cash at the door').tap();
  await requested;
  await checkout.reload();
  await cash.waitFor();
  // Proves that the reloaded page was drawn before the shop knew the choice. Without this check,
  // the last line could pass on a value that was simply loaded.
  expect(await cash.isChecked()).toBe(false);
  acceptChoice();
  await expect.poll(() => cash.isChecked()).toBe(true);
});

test.each(browsers)(
  'the next start shows a message when the app was closed during an order, in %s',
  async (browser) => {
    const { phone, open } = await newShopper(browser);
    const product = await open('/product?id=beer');
    // A handler that does nothing leaves the request unanswered, so the app closes while the
    // outcome is still open.
    await phone.route('**/api/cart/add', () => {});
    const requested = product.waitForRequest('**/api/cart/add');
    await product.getByRole('button', { name: /^Add to cart/ }).tap();
    await requested;
    await product.close({ runBeforeUnload: true });
    const next = await open('/');
    await next.getByText('This may have reached us.').waitFor();
  },
);

test.each([1, 2])(
  'the cart contains the amount on the screen, although pages and the network come and go, seed %i',
  async (seed) => {
    // The same seed repeats the same taps and interruptions, so a failing round can be run again.
    const random = new Random(seed);
    const { phone, open } = await newShopper();
    let count = 1;
    for (let round = 0; round < 8; round++) {
      const cart = await open('/cart');
      // A new page must show the amount from the previous round before anything is tapped.
      await expect.poll(() => cart.getByRole('spinbutton', { name: 'Cola' }).inputValue()).toBe(String(count));
      const isOffline = random.chance(0.3);
      await phone.setOffline(isOffline);
      // Counts down to zero inclusive: a result of 2 means three taps, and 0 still means one.
      for (let taps = random.integerUpTo(3); taps >= 0; taps--) {
        // With one bottle left, the next tap is always a plus, so the count stays at 1 or more and
        // the item remains in the cart.
        const isMore = count === 1 || random.chance(0.7);
        // The label has a real minus sign, not a hyphen, and an exact match needs the same
        // character.
        await cart.getByRole('button', { name: `${isMore ? '+' : '−'} Cola`, exact: true }).tap();
        count += isMore ? 1 : -1;
      }
      // After an offline round the page stays open and the network returns. Otherwise the page is
      // left at once, perhaps before its last change is sent.
      if (isOffline) await phone.setOffline(false);
      else await random.of(waysToLeave)[1](cart);
      await expect.poll(() => readLatest('count', 'cart'), { message: `in round ${round}` }).toBe(count);
    }
  },
);
