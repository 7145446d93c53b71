// A shop of its own for one shopper, a network in front of it, and their phone.
import { setTimeout as wait } from 'node:timers/promises';
import { startBadNetwork } from './network.mjs';
import { createPhoneContext, openSlowPage } from './phone.mjs';
import { readScreen } from './screen.mjs';
import { startShop } from './shop.mjs';

/** `isSecond`: with the service worker in charge. */
export async function openVisit({ browser, app, tokens, isSecond, slowness, note = () => {} }) {
  const shop = await startShop({ app, tokens });
  const network = await startBadNetwork(shop.url, note);
  const context = await createPhoneContext(browser);
  const told = [];
  await context.exposeFunction('tell', (words) => {
    note(`"${words}"`);
    told.push({ at: Date.now(), words });
  });
  if (isSecond) await visitBefore(context, network.url);

  const phone = await openSlowPage(context, slowness);
  const { page, tap } = phone;
  const visit = {
    ...phone,
    told,
    network,
    customer: () => shop.customers.get('alex'),
    screen: () => readScreen(page),
    words: (words) => page.getByText(words).locator('visible=true'),
    tapWords: (words, ms) => tap(visit.words(words), ms),
    /** An answer may have closed it already. */
    async closeTray() {
      const cross = page.getByRole('button', { name: 'Dismiss' });
      if (await cross.count()) await tap(cross, 10_000);
    },
    async until(ask, ms = 3000) {
      for (const end = Date.now() + ms; Date.now() < end; await wait(150)) if (await ask()) return true;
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

/** From the second visit on a service worker stands between page and shop. */
async function visitBefore(context, url) {
  const page = await context.newPage();
  await page.goto(`${url}/paint`);
  await page.getByText('Total in $').waitFor({ timeout: 60_000 });
  await page.evaluate(() => navigator.serviceWorker.ready);
  await wait(2000);
  await page.close();
}
