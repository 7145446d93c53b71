/*
 * Runs the shop's main journeys and two drawing checks in the browser that OLDEST_CHROME names.
 * One shop starts for all the tests, and each test opens its own page on a phone with a service
 * worker. Without the variable no shop starts and the tests are skipped. The last two tests judge
 * what is drawn by the brightness of one pixel of a screenshot.
 */
import type { Locator } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { fillInAddress, signIn, startShop } from './shop';

/** `npm test` sets OLDEST_CHROME if that browser can be installed. */
const oldestChrome = process.env.OLDEST_CHROME;
let shop: Awaited<ReturnType<typeof startShop>>;

beforeAll(async () => {
  if (oldestChrome) shop = await startShop(oldestChrome);
});
// Without OLDEST_CHROME, `shop` was never assigned, so closing has to tolerate undefined.
afterAll(() => shop?.close());

test.skipIf(!oldestChrome)('the oldest supported Chrome can sign in, order, download the invoice and pay', async () => {
  const page = await (await shop.phoneWithServiceWorker()).newPage();
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await signIn(page, shop.address);
  await page.getByText('Hello, Alex').waitFor();

  // From the second load on, style sheets come from the browser's cache.
  for (let load = 0; load < 3; load++) await page.goto(`${shop.address}/product?id=red_wine`);
  await button('Add to cart: Red wine').tap();
  await page.getByRole('button', { name: 'Open the cart' }).tap();
  await button('Checkout').waitFor();
  await page.goBack();
  await button('Share').waitFor();
  await page.goForward();
  await button('Checkout').tap();
  await fillInAddress(page);
  await page.getByRole('button', { name: 'Place order' }).tap();
  await page.getByText('Thank you!').waitFor();
  // The wait starts before the tap, because a download that began earlier would go unnoticed.
  const invoice = page.waitForEvent('download');
  await page.getByText('Download the invoice').tap();
  expect((await invoice).suggestedFilename()).toMatch(/^invoice-\d+\.pdf$/);

  await page.goto(`${shop.address}/payment`);
  await page.getByText('It is there').waitFor();
  await page.frameLocator('iframe').frameLocator('iframe').getByText('Confirm').tap();
  await page.getByText('Your cart is empty').waitFor();
});

test.skipIf(!oldestChrome)('the oldest supported Chrome darkens the page behind a tray', async () => {
  const page = await (await shop.phoneWithServiceWorker()).newPage();
  await page.goto(`${shop.address}/trays`);
  const opener = page.getByTestId('list');
  const before = await measureBrightness(opener);
  await opener.tap();
  // The limit is relative to the brightness before the tap: a pixel of 250 has to fall below 150.
  // Polling gives the page time to finish drawing.
  await expect.poll(() => measureBrightness(opener)).toBeLessThan(0.6 * before);
});

test.skipIf(!oldestChrome)(
  'the oldest supported Chrome highlights the selected tab, also from right to left',
  async () => {
    const page = await (await shop.phoneWithServiceWorker()).newPage();
    await page.goto(`${shop.address}/tabs`);
    await page.locator('html').evaluate((html) => html.setAttribute('dir', 'rtl'));
    for (const name of ['Drinks', 'Fruit']) {
      const tab = page.getByRole('tab', { name });
      await tab.tap();
      await expect.poll(() => measureBrightness(tab)).toBeLessThan(200);
    }
  },
);

/**
 * Returns the brightness of the pixel in the middle of an element's lower edge, from 0 to 255. A screenshot shows what
 * is really drawn, while the computed styles can differ from it.
 */
async function measureBrightness(element: Locator): Promise<number> {
  const { x, y, width, height } = (await element.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  // Takes the last row of pixels inside the element. With y 20 and height 40 that is row 59, as
  // row 60 lies just below.
  const clip = { x: Math.round(x + width / 2), y: Math.round(y + height) - 1, width: 1, height: 1 };
  const png = await element.page().screenshot({ clip });
  return element.evaluate(
    async (_, bytes) => {
      const canvas = new OffscreenCanvas(1, 1).getContext('2d');
      canvas?.drawImage(await createImageBitmap(new Blob([new Uint8Array(bytes)])), 0, 0);
      // The data holds red, green, blue and opacity. The opacity is ignored, and 255, 128 and 1
      // give a brightness of 128.
      const [red = 0, green = 0, blue = 0] = canvas?.getImageData(0, 0, 1, 1).data ?? [];
      return (red + green + blue) / 3;
    },
    [...png],
  );
}
