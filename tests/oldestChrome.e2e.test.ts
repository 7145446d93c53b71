import { expect, onTestFinished, test } from 'vitest';
import { signIn, startShop, writeAddress } from './shop';

/** `npm test` names it where it can be had. */
const chrome = process.env.OLDEST_CHROME;

test.skipIf(!chrome)('the oldest Chrome that the app runs in: from the sign-in to the invoice, and back', async () => {
  const shop = await startShop(chrome);
  onTestFinished(() => shop.close());
  const page = await (await shop.newPhone()).newPage();
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await signIn(page, shop.address);
  await page.getByText('Hello, Alex').waitFor();

  // From the second load on, style sheets come from the browser's cache.
  for (let load = 0; load < 3; load++) await page.goto(`${shop.address}/product?id=red_wine`);
  await button('Add Red wine').last().tap();
  await page.getByRole('button', { name: 'Open the cart' }).tap();
  await button('Checkout').waitFor();
  await page.goBack();
  await button('Share').waitFor();
  await page.goForward();
  await button('Checkout').tap();
  await writeAddress(page);
  await page.getByRole('button', { name: 'Place order' }).tap();
  await page.getByText('Thank you!').waitFor();
  const invoice = page.waitForEvent('download');
  await page.getByText('Download the invoice').tap();
  expect((await invoice).suggestedFilename()).toMatch(/^invoice-\d+\.pdf$/);

  await page.goto(`${shop.address}/payment`);
  await page.getByText('It is there').waitFor();
  await page.frameLocator('iframe').frameLocator('iframe').getByText('Confirm').tap();
  await page.getByText('Your cart is empty').waitFor();
});
