import type { BrowserContext, Page } from 'playwright';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { startShop } from './shop';

/** How the app starts: with what the phone has kept, with links, and while its services are out of order. */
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

const place = () => page.url().slice(shop.address.length);
const addCola = () => page.getByRole('button', { name: 'Add Cola', exact: true });

test('the first page is there before the backend answers, but without a number, and nobody can press it', async () => {
  await page.goto(shop.address);
  await addCola().click({ trial: true });
  await expect.poll(() => page.evaluate(() => localStorage.last_first_page)).toBeDefined();

  let answer = () => {};
  // On a busy machine the app may have to ask once more.
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  await page.route('**/api/shop/home**', async (route) => {
    await answered;
    const text = await (await route.fetch()).text();
    await route.fulfill({ contentType: 'application/json', body: text.replaceAll('4.49', '3.99') });
  });
  // When the backend takes long, the answer of before would do.
  await page.evaluate(() => caches.delete('file_cache'));
  await page.reload();
  await page.locator('#splash').waitFor({ state: 'detached' });
  const price = page.getByText(/^\$\d\.\d\d$/).first();
  expect(await price.textContent()).toBe('$4.49');
  const isHidden = () => CSS.highlights.has('hidden-number');
  await expect.poll(() => page.evaluate(isHidden)).toBe(true);
  await expect(addCola().click({ trial: true, timeout: 1000 })).rejects.toThrow('Timeout');

  answer();
  await addCola().click({ trial: true });
  expect(await price.textContent()).toBe('$3.99');
  expect(await page.evaluate(isHidden)).toBe(false);
});

test('a link to a private page waits for the sign-in, one to any other opens over the first page', async () => {
  await phone.route('**/config/core', async (route) => {
    const document = await (await route.fetch()).json();
    for (const page of document.action.save.routes) page.private = page.path === '/orders';
    await route.fulfill({ json: document });
  });
  await page.goto(`${shop.address}/orders`);
  await addCola().click({ trial: true });
  expect(place()).toBe('/home');

  await page.goto(`${shop.address}/account`);
  await page.getByRole('button', { name: 'Sign in' }).tap();
  await page.getByLabel('Email').fill('alex@zuvo.example');
  await page.getByLabel('Password').fill('delivery');
  await page.getByRole('button', { name: 'Sign in' }).tap();
  await page.getByText('Hello, Alex').waitFor();
  await page.getByRole('button', { name: 'Home' }).last().tap();
  await expect.poll(place).toBe('/orders');
  await page.goBack();
  await page.getByText('How may we write to you?').waitFor();
  await page.goBack();
  await addCola().click({ trial: true });
});

test('an app whose code can’t be loaded says so, and starts with one tap', async () => {
  // It would mend that by itself.
  await page.addInitScript(() => {
    navigator.serviceWorker.register = () => new Promise(() => {});
  });
  await page.route('**/assets/screen-*.js', (route) => route.abort());
  await page.goto(shop.address);
  const retry = page.getByRole('button', { name: 'Try again' });
  await retry.click({ trial: true });
  await page.unroute('**/assets/screen-*.js');
  await retry.tap();
  await addCola().click({ trial: true });
});

test('icons that get lost on a poor network come soon after', async () => {
  await page.route('**/icons/**', (route) => route.abort());
  await page.goto(shop.address);
  await addCola().click({ trial: true });
  await page.unroute('**/icons/**');
  await page.waitForResponse('**/icons/PavoIcons/home.svg');
});
