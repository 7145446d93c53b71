// Prepares everything for one shopper: a shop, a bad network in front of it, and a phone with the app.
import { setTimeout as wait } from 'node:timers/promises';
import { startBadNetwork } from './network.mjs';
import { createPhoneContext, openSlowPage } from './phone.mjs';
import { readScreen } from './screen.mjs';
import { startShop } from './shop.mjs';

/** `isSecond` tells whether the shopper has used the app before, so that the service worker serves its files. */
export async function openShopOnPhone({ browser, app, tokens, isSecond, cpuSlowdown, note = () => {} }) {
  const shop = await startShop({ app, tokens });
  const network = await startBadNetwork(shop.url, note);
  const context = await createPhoneContext(browser);
  const readMessages = [];
  await context.exposeFunction('reportMessage', (text) => {
    note(`"${text}"`);
    readMessages.push({ at: Date.now(), text });
  });
  if (isSecond) await installServiceWorker(context, network.url);

  const phone = await openSlowPage(context, cpuSlowdown);
  const { page, tap } = phone;
  const visit = {
    ...phone,
    readMessages,
    network,
    customer: () => shop.customers.get('alex'),
    screen: () => readScreen(page),
    findText: (text) => page.getByText(text).locator('visible=true'),
    tapText: (text, timeoutMs) => tap(visit.findText(text), timeoutMs),
    /** Closes the tray, unless a response has already closed it. */
    async closeTray() {
      const closeButton = page.getByRole('button', { name: 'Dismiss' });
      if (await closeButton.count()) await tap(closeButton, 10_000);
    },
    async waitUntil(isTrue, timeoutMs = 3000) {
      const end = Date.now() + timeoutMs;
      while (Date.now() < end) {
        if (await isTrue()) return true;
        await wait(150);
      }
      return false;
    },
    async setOffline(isOffline) {
      await context.setOffline(isOffline);
      network.isDown = isOffline;
    },
    async stop() {
      await context.close();
      network.stop();
      shop.stop();
    },
  };
  page.on('console', (message) => {
    const text = message.text();
    const isBrowserHint = text.includes('subtree hidden');
    if (!isBrowserHint) note(`console: ${text.slice(0, 300)}`);
  });
  await page.goto(`${network.url}/paint`);
  return visit;
}

/** Opens the app once, so that the next page is served by the service worker. */
async function installServiceWorker(context, url) {
  const page = await context.newPage();
  await page.goto(`${url}/paint`);
  await page.getByText('Total in $').waitFor({ timeout: 60_000 });
  await page.evaluate(() => navigator.serviceWorker.ready);
  await wait(2000);
  await page.close();
}
