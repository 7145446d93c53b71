import type { BrowserContext, Page } from 'playwright';
import { afterAll, afterEach, beforeAll, beforeEach, test } from 'vitest';
import { startShop } from './shop';

/** Days on which the phone, the shop's services or the shopper's luck are at their worst. */
let shop: Awaited<ReturnType<typeof startShop>>;
let phone: BrowserContext;
let page: Page;

beforeAll(async () => {
  shop = await startShop();
});
afterAll(() => shop?.close());
beforeEach(async () => {
  phone = await shop.newPhone();
  page = await phone.newPage();
});
afterEach(() => phone.close());

async function signIn(email = 'alex@zuvo.example') {
  await page.goto(`${shop.address}/account`);
  await page.getByRole('button', { name: 'Sign in' }).tap();
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Password').fill('delivery');
  await page.getByRole('button', { name: 'Sign in' }).tap();
}

test('on a phone without any room the shop opens, and whoever signs in is signed in', async () => {
  const tools = await phone.newCDPSession(page);
  await tools.send('Storage.overrideQuotaForOrigin', { origin: shop.address, quotaSize: 1 });
  await page.goto(`${shop.address}/app_icon_192.png`);
  await page.evaluate(() => {
    for (let size = 8_000_000; size >= 1; size /= 2) {
      try {
        localStorage.setItem(`persistent:${size}`, 'x'.repeat(size));
      } catch {
        // Half of it may fit.
      }
    }
  });
  await page.goto(shop.address);
  await page.getByText('12 Harbour Street').waitFor();
  await signIn();
  await page.getByText('Hello, Alex').waitFor();
});
