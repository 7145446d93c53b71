import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { chromium } from 'playwright';
import { expect, inject, onTestFinished, test } from 'vitest';

test('the shop that the manual shows sells a pizza, and nothing is wrong in its documents', async () => {
  const file = join(import.meta.dirname, '../gallery/smallestShop.mjs');
  const shop = spawn('node', [file], { env: { ...process.env, APP: inject('app'), PORT: '0' } });
  onTestFinished(() => void shop.kill());
  const [address] = await once(shop.stdout, 'data');
  const browser = await chromium.launch({ executablePath: process.env.CHROMIUM || '/usr/bin/chromium' });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  const complaints: string[] = [];
  page.on('console', (message) => {
    if (['error', 'warning'].includes(message.type())) complaints.push(message.text());
  });
  await page.goto(String(address).trim());
  await page.getByText('Funghi').click();
  await page.getByText('Add to the cart').click();
  await page.getByText('Funghi is in your cart').waitFor();
  await page.getByRole('button', { name: 'Your cart' }).click();
  const order = page.getByRole('button', { name: 'Order for $10.50' });
  await expect
    .poll(() => order.evaluate((button) => getComputedStyle(button).backgroundColor))
    .toBe('rgb(179, 38, 30)');
  await order.click();
  await page.getByText('It is empty').waitFor();
  expect(complaints).toEqual([]);
});
