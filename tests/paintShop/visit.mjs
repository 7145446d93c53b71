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
  await context.exposeFunction('tell', (words) => {
    note(`"${words}"`);
    readMessages.push({ at: Date.now(), words });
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
    findText: (words) => page.getByText(words).locator('visible=true'),
    tapText: (words, ms) => tap(visit.findText(words), ms),
    /** Closes the tray, unless a response has already closed it. */
    async closeTray() {
      const cross = page.getByRole('button', { name: 'Dismiss' });
      if (await cross.count()) await tap(cross, 10_000);
    },
    async waitUntil(isTrue, ms = 3000) {
      for (const end = Date.now() + ms; Date.now() < end; await wait(150)) if (await isTrue()) return true;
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
  page.on(
    'console',
    (message) => /subtree hidden/.test(message.text()) || note(`console: ${message.text().slice(0, 300)}`),
  );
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
