/*
 * Lets the app run against storage without room and against services that answer in part, from
 * elsewhere or not at all, and checks that signing in and the configuration still work. One server
 * is shared, but each test gets a new phone, so that nothing stored in one test helps the next.
 * The tests change answers by routes on the phone, mostly by fetching the real answer and altering
 * it on its way.
 */
import type { BrowserContext, Page } from 'playwright';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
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
// A handler may still be waiting for its answer when the test ends. Its errors are ignored, so
// that they don't fail a test that has passed.
afterEach(async () => {
  await phone.unrouteAll({ behavior: 'ignoreErrors' });
  await phone.close();
});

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
  // A picture has the same origin as the shop, so its storage can be filled before any code of the
  // app has run.
  await page.goto(`${shop.address}/app_icon_192.png`);
  await page.evaluate(() => {
    // Tries 8,000,000 characters, then 4,000,000, and so on down to 1. Each piece that fits stays,
    // so hardly a character of room is left at the end.
    for (let size = 8_000_000; size >= 1; size /= 2) {
      try {
        localStorage.setItem(`persistent:${size}`, 'x'.repeat(size));
      } catch {
        // Half of it may fit.
      }
    }
  });
  await page.goto(shop.address);
  await page.getByText('25 minutes').waitFor();
  await signIn();
  await page.getByText('Hello, Alex').waitFor();
});

/** What the flag service has said, once the phone has kept it. */
const keptSettings = () => expect.poll(() => page.evaluate(() => localStorage['persistent:sections'])).toBe('US');

test('half an answer of the flag service keeps nobody from signing in, who could before', async () => {
  await page.goto(shop.address);
  // The whole answer has to be kept before the next one lacks a part, or the app would have
  // nothing to fall back on.
  await keptSettings();
  await phone.route('**/api/flags', async (route) => {
    // Passes on everything but the part about signing in.
    const { auth, ...others } = await (await route.fetch()).json();
    await route.fulfill({ json: others });
  });
  await signIn();
  await page.getByText('Hello, Alex').waitFor();
});

test('a country with a configuration of its own is asked there: after the usual one on the first visit, then at once', async () => {
  const elsewhere = 'https://newer.example/config/core';
  await phone.route('**/api/flags', async (route) => {
    const config_url = { variables: { config_url: { config_url: elsewhere } } };
    await route.fulfill({ json: { ...(await (await route.fetch()).json()), config_url } });
  });
  // Collects the URLs in the order of the requests, which is what the test is about.
  const asked: string[] = [];
  await phone.route('**/config/core', async (route) => {
    const url = route.request().url();
    asked.push(url);
    // The other host doesn't exist, so its answer is fetched from the first URL that was asked,
    // which belongs to the sample shop.
    const answer = await route.fetch({ url: url === elsewhere ? asked[0] : url });
    // The page asks another origin here, and without these headers the browser would withhold the
    // answer from it.
    const headers = { 'access-control-allow-origin': '*', 'access-control-allow-headers': '*' };
    await route.fulfill({ json: await answer.json(), headers });
  });
  await page.goto(shop.address);
  await keptSettings();
  await expect.poll(() => asked).toEqual([expect.stringContaining(shop.address), elsewhere]);
  await page.reload();
  // The first two requests were made before the reload. After it, only the other host may be
  // asked.
  await expect.poll(() => asked.slice(2)).toEqual([elsewhere]);
});

test('a backend that never says whether it has an address moves nobody away who has signed in', async () => {
  const asked: string[] = [];
  await phone.route('**/config/core', async (route) => {
    const document = await (await route.fetch()).json();
    const { save } = document.action;
    const processedUrl = `${shop.address}/api/address`;
    save.onboardingValidationRoute = '/address';
    // The new route copies the first one and replaces its path and URL, so it has everything else
    // that a route needs.
    save.routes.push({ ...save.routes[0], path: '/address', processedUrl });
    await route.fulfill({ json: document });
  });
  // The request is noted but neither answered nor passed on, so it stays open until the page drops
  // it. That is the failure awaited below.
  await phone.route('**/api/address**', (route) => void asked.push(route.request().url()));
  await signIn();
  await phone.waitForEvent('requestfailed', (request) => request.url().includes('/api/address'));
  await page.getByText('Hello, Alex').waitFor();
  expect(page.url()).toBe(`${shop.address}/account`);
  expect(asked).toHaveLength(1);
});
