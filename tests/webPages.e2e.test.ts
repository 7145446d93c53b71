/*
 * Opens a payment page and then a product film in the same browser page, and gets through only if
 * content in nested frames reacts to taps and the film really plays.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startShop } from './shop';

let shop: Awaited<ReturnType<typeof startShop>>;
beforeAll(async () => {
  shop = await startShop();
});
afterAll(() => shop?.close());

test('the content security policy of the built app allows web pages in frames and videos', async () => {
  const phone = await shop.phoneWithServiceWorker();
  const page = await phone.newPage();
  await page.goto(`${shop.address}/payment`);
  await page.getByText('It is there').waitFor();
  await page.frameLocator('iframe').frameLocator('iframe').getByText('Confirm').tap();
  await page.getByText('Your cart is empty').waitFor();

  await page.goto(`${shop.address}/product?id=orange_juice`);
  await page.getByTestId('film_play').tap();
  // A time above zero shows that the film is running, not just that its element exists.
  await expect
    .poll(() => page.locator('video').evaluate((film: HTMLVideoElement) => film.currentTime))
    .toBeGreaterThan(0);
  // The video stops when the shopper opens another page.
  await page.getByLabel('Open the cart').tap();
  await page.getByText('Your cart is empty').waitFor();
  // `every` is also true for an empty list, so this passes whether the video is paused or removed.
  await expect
    .poll(() => page.locator('video').evaluateAll((films: HTMLVideoElement[]) => films.every((film) => film.paused)))
    .toBe(true);
});
