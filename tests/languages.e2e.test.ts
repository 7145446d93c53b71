/*
 * Drives a browser through the language page of one shop that both tests share. The first test
 * picks a right-to-left and then a left-to-right language and looks for translated texts, also
 * after a reload. The second stores a language before the app starts, records which translation
 * files are requested, and then cuts the network to see a translated message without a connection.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startShop } from './shop';

let shop: Awaited<ReturnType<typeof startShop>>;

beforeAll(async () => {
  shop = await startShop();
});
// The shop is still undefined if its start failed, and the optional call keeps that first error
// the only one.
afterAll(() => shop?.close());

test('the shop uses the chosen language and its direction, also after a reload', async () => {
  const page = await (await shop.phoneWithServiceWorker()).newPage();
  await page.goto(`${shop.address}/languages`);
  await page.getByText('العربية').tap();
  await page.getByText('ابدأ التسوق').tap();
  await page.getByText('عروض اليوم').waitFor();
  expect(await page.locator('html').getAttribute('dir')).toBe('rtl');
  // Matches whole texts only, because a longer text that contains one of these names would make
  // the locator ambiguous.
  const [first, second] = await Promise.all(
    ['مشروبات', 'تسالي'].map((name) => page.getByText(name, { exact: true }).boundingBox()),
  );
  // In a right-to-left row the first item stands on the right, so its x is the larger one. A
  // missing first item gives undefined and fails too.
  expect(first?.x).toBeGreaterThan(second?.x ?? 0);

  await page.reload();
  await page.getByText('عروض اليوم').waitFor();
  await page.goto(`${shop.address}/search`);
  await page.getByRole('searchbox').fill('زجاجة');
  await page.getByText('عصير برتقال').waitFor();

  await page.goto(`${shop.address}/languages`);
  await page.getByText('Español').tap();
  await page.getByText('Empezar a comprar').tap();
  await page.getByText('$ 4,49').waitFor();
});

test('a phone only loads the texts of its own language, and has them offline from the second visit on', async () => {
  const phone = await shop.phoneWithServiceWorker();
  // Init scripts run before the scripts of the page, so the app finds the language at its very
  // first start.
  await phone.addInitScript(() => {
    localStorage['persistent:language'] = 'es-CO';
    localStorage['persistent:country'] = 'CO';
  });
  const page = await phone.newPage();
  const files: string[] = [];
  // Keeps the last path segment of a translation URL: "/translations/es.json" adds "es.json", and
  // a URL without "translations" adds nothing. It listens to the whole phone rather than to the
  // page.
  phone.on('request', (request) => files.push(...(/translations.*/.exec(request.url())?.[0].match(/[^/]+$/) ?? [])));
  await page.goto(shop.address);
  await page.getByRole('button', { name: 'Cola' }).first().waitFor();
  // Going offline before a service worker is active would leave nobody to answer the next
  // navigation.
  await page.evaluate(() => navigator.serviceWorker.ready);
  expect(files).toEqual(['es.json']);
  await phone.setOffline(true);
  await page.goto(`${shop.address}/orders`);
  await page.getByText('No hay conexión a Internet').first().waitFor();
});
