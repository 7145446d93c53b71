import type { Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { startShop } from './shop';
import { createRelease, type Release, startStaticHost } from './staticHost';

/** Tests how phones that have the app get a new release, even if the release is broken or incomplete. */
let shop: Awaited<ReturnType<typeof startShop>>;
let host: Awaited<ReturnType<typeof startStaticHost>>;

beforeAll(async () => {
  shop = await startShop();
  host = await startStaticHost(shop.address);
});
afterAll(async () => {
  host?.close();
  await shop?.close();
});
beforeEach(() => {
  host.files = firstRelease;
});

const [firstRelease, secondRelease] = [createRelease('first'), createRelease('second')];
const brokenRelease = createRelease('broken', (path, content) =>
  path.includes('/start-') ? 'throw new Error();' : content,
);
/** A maintenance page that the host sends for every URL, with status 200. */
const maintenancePage: Release = { get: () => '<h1>Back at 6:00</h1>' };

async function newPhone() {
  const page = await (await shop.phoneWithoutApp()).newPage();
  return { page, start: () => page.goto(host.address) };
}

type Phone = Awaited<ReturnType<typeof newPhone>>;

/** Returns a phone that has installed the first release and has a product in the cart. */
async function phoneWithFirstRelease() {
  const phone = await newPhone();
  await phone.page.clock.install();
  await phone.start();
  await phone.page.getByRole('button', { name: 'Add Cola', exact: true }).tap();
  await waitForFilledCart(phone.page, 'first');
  await waitUntilStored(phone.page, firstRelease);
  return phone;
}

/** Waits until the home page of a release shows a filled cart. */
async function waitForFilledCart(page: Page, version: string): Promise<void> {
  await page.locator(`html.${version}`).getByRole('button', { name: 'Open the cart' }).getByText('$').waitFor();
}

function cacheNameOf(files: Release): string {
  return `app ${/"(.*?)"/.exec(files.get('/service-worker.js') ?? '')?.[1]}`;
}

/** Waits until the service worker has stored a release, so that the next start uses it. */
async function waitUntilStored(page: Page, files: Release): Promise<void> {
  const tools = await page.context().newCDPSession(page);
  await tools.send('ServiceWorker.enable');
  const isKept = async () => {
    const [isWaiting, isThere] = await page.evaluate(async (cacheName) => {
      const { installing, waiting } = (await navigator.serviceWorker.getRegistration()) ?? {};
      const shell = await caches.match('/', { cacheName });
      return [Boolean(waiting), !installing && !waiting && shell !== undefined];
    }, cacheNameOf(files));
    // A phone stops an idle service worker, and the next one can take over. The test has to stop it, because developer
    // tools keep it running.
    if (isWaiting) await tools.send('ServiceWorker.stopAllWorkers');
    return isThere;
  };
  await expect.poll(isKept, { timeout: 60_000 }).toBe(true);
}

/** Publishes the second release. A new phone gets it at once, and a phone with the first release at its next start. */
async function checkSecondReleaseOn(knownPhone: Phone, newVisitor: Phone): Promise<void> {
  host.files = secondRelease;
  await newVisitor.start();
  await newVisitor.page.locator('html.second').getByRole('button', { name: 'Add Cola', exact: true }).waitFor();
  await knownPhone.start();
  await waitUntilStored(knownPhone.page, secondRelease);
  await knownPhone.start();
  await waitForFilledCart(knownPhone.page, 'second');
}

test('a phone uses a new release from the second start on, can return to an earlier one, and recovers from a broken one', async () => {
  const { page, start } = await phoneWithFirstRelease();
  host.files = secondRelease;
  await start();
  await waitForFilledCart(page, 'first');
  await waitUntilStored(page, secondRelease);
  await page.context().setOffline(true);
  await start();
  await waitForFilledCart(page, 'second');
  // The font is the same in both releases, so it is still in the cache.
  expect(await page.evaluate(async () => (await document.fonts.load('1em WorkSans')).length)).toBeGreaterThan(0);
  await page.context().setOffline(false);

  host.files = brokenRelease;
  await start();
  await waitForFilledCart(page, 'second');
  await waitUntilStored(page, brokenRelease);
  host.files = secondRelease;
  await start();
  await waitForFilledCart(page, 'second');
  // The cache of a release that was never used is deleted.
  expect(await page.evaluate(() => caches.keys())).not.toContain(cacheNameOf(brokenRelease));

  host.files = firstRelease;
  await start();
  await waitForFilledCart(page, 'second');
  await waitUntilStored(page, firstRelease);
});

test('an incomplete release breaks neither new nor known phones, and both get the complete one', async () => {
  const [knownPhone, newVisitor] = [await phoneWithFirstRelease(), await newPhone()];
  // An incomplete upload: one script is cut off, and for a missing one the host sends the HTML page. Browsers cache
  // both files for a year.
  const incompleteRelease = createRelease('second');
  for (const [path, content] of incompleteRelease) {
    if (path.includes('/start-')) incompleteRelease.set(path, content.slice(0, content.length / 2));
    if (path.includes('/opening-')) incompleteRelease.set(path, incompleteRelease.get('/') ?? '');
  }
  host.files = incompleteRelease;
  await newVisitor.start();
  await knownPhone.start();
  await waitForFilledCart(knownPhone.page, 'first');

  await checkSecondReleaseOn(knownPhone, newVisitor);
});

test('a maintenance page isn’t stored on the phone', async () => {
  const [knownPhone, newVisitor] = [await phoneWithFirstRelease(), await newPhone()];
  host.files = maintenancePage;
  await knownPhone.start();
  await waitForFilledCart(knownPhone.page, 'first');
  await newVisitor.start();
  await newVisitor.page.getByText('Back at 6:00').waitFor();
  await checkSecondReleaseOn(knownPhone, newVisitor);
});

test('an app that stays open for a week updates when the shopper returns to the first page', async () => {
  const { page, start } = await phoneWithFirstRelease();
  await start();
  await waitForFilledCart(page, 'first');
  host.files = secondRelease;
  const comeBack = () => page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await page.clock.fastForward(7 * 24 * 60 * 60 * 1000);
  await comeBack();
  await waitUntilStored(page, secondRelease);

  await page.getByRole('button', { name: 'Open the cart' }).tap();
  await page.getByText('Cola').last().waitFor();
  await comeBack();
  await page.goBack();
  // The app updates at once, or as soon as the page has sent all its requests.
  const versionNow = () => comeBack().then(() => page.locator('html').getAttribute('class'));
  await expect.poll(versionNow).toBe('second');
  await waitForFilledCart(page, 'second');
});

test('a component whose code was deleted by a new release offers to reload the app', async () => {
  const { page, start } = await newPhone();
  // Without a service worker, the phone doesn't store the app's files.
  host.files = new Map([...firstRelease, ['/service-worker.js', '']]);
  await start();
  await page.getByRole('button', { name: 'Add Cola', exact: true }).tap();
  await waitForFilledCart(page, 'first');
  // The amount buttons appear, which need code that is loaded separately.
  await page.getByRole('spinbutton', { name: 'Cola' }).waitFor();
  host.files = secondRelease;
  await page.getByRole('button', { name: 'Open the cart' }).tap();
  await page.getByRole('button', { name: 'Try again' }).first().tap();
  await page.locator('html.second').getByRole('spinbutton', { name: 'Cola' }).waitFor();
});
