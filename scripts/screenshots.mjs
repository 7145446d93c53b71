// npm run screenshots: recreates the pictures in README.md. They show the sample shop, and the page that the JSON
// example in README.md produces.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { findOrInstallChromiumOrExit, installPackagesIfOutdatedOrExit, root } from './setup.mjs';
import { startApp } from './start.mjs';

installPackagesIfOutdatedOrExit();
const { chromium } = await import('playwright');
const documents = `${root}/.cache/readme`;
const pictures = `${root}/screenshots`;

const [, pageDocument] = /```json\n(.*?)```/s.exec(readFileSync(`${root}/README.md`, 'utf8'));
mkdirSync(documents, { recursive: true });
writeFileSync(`${documents}/bread.json`, pageDocument);

Object.assign(process.env, {
  SAMPLE_PAGES: documents,
  SHOP_DATABASE: ':memory:',
  // Suppresses the consent dialog of a first visit.
  SHOP_QUIET: 'true',
  // Sets the shop's clock to noon, because the shop is closed at night.
  SHOP_CLOCK: new Date(new Date().setHours(12, 0)).toISOString(),
});
const app = await startApp({ port: 0 });
const browser = await chromium.launch({ executablePath: findOrInstallChromiumOrExit() });
const phone = { viewport: { width: 412, height: 915 }, hasTouch: true, isMobile: true, reducedMotion: 'reduce' };
const page = await browser.newPage(phone);

await openPage('/street');
await page.getByRole('textbox', { name: 'Street and number' }).fill('7 Mill Lane');
await tap('Deliver here');
for (const product of ['bread', 'cola', 'red_wine']) {
  await openPage(`/product?id=${product}`);
  await tap('Add to cart');
}

const shop = [];
for (const path of ['/home', '/product?id=red_wine', '/cart']) shop.push(await photograph(path));
await page.emulateMedia({ colorScheme: 'dark' });
shop.push(await photograph('/category?id=drinks'));
await saveSideBySide('shop', shop);

await page.emulateMedia({ colorScheme: 'light' });
await page.setViewportSize({ width: 390, height: 400 });
await saveSideBySide('page', [await photograph('/bread')]);

await browser.close();
await app.close();

async function openPage(path) {
  await page.goto(app.address + path, { waitUntil: 'networkidle' });
}

/** Taps a button, and waits until the backend has answered. */
async function tap(name) {
  const button = page.getByRole('button', { name });
  await button.waitFor();
  // The app ignores taps on a button that has only just appeared.
  await wait(1000);
  const response = page.waitForResponse(/\/api\/cart\//);
  await button.tap();
  await (await response).finished();
  await button.waitFor({ state: 'hidden' });
}

async function photograph(path) {
  await openPage(path);
  return page.screenshot({ animations: 'disabled' });
}

/** Writes screenshots side by side into one picture, with round corners on a transparent background. */
async function saveSideBySide(name, screenshots) {
  const sheet = await browser.newPage({ viewport: { width: 1800, height: 1000 } });
  const images = screenshots.map((png) => `<img src="data:image/png;base64,${png.toString('base64')}">`);
  await sheet.setContent(`
    <style>
      body { margin: 0; display: inline-flex; gap: 32px }
      img { border: 2px solid #8886; border-radius: 32px }
    </style>
    ${images.join('')}`);
  const { width, height } = await sheet.locator('body').boundingBox();
  const devTools = await sheet.context().newCDPSession(sheet);
  await devTools.send('Emulation.setDefaultBackgroundColorOverride', { color: { r: 0, g: 0, b: 0, a: 0 } });
  const clip = { x: 0, y: 0, width, height, scale: 1 };
  const { data } = await devTools.send('Page.captureScreenshot', { format: 'webp', quality: 85, clip });
  mkdirSync(pictures, { recursive: true });
  writeFileSync(`${pictures}/${name}.webp`, data, 'base64');
  await sheet.close();
}
