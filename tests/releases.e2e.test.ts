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
  host.files = first;
});

const [first, second] = [createRelease('first'), createRelease('second')];
const broken = createRelease('broken', (path, content) => (path.includes('/start-') ? 'throw new Error();' : content));
/** A maintenance page that the host sends for every URL, with status 200. */
const notice: Release = { get: () => '<h1>Back at 6:00</h1>' };

async function newPhone() {
  const page = await (await shop.strangersPhone()).newPage();
  return { page, start: () => page.goto(host.address) };
}

type Phone = Awaited<ReturnType<typeof newPhone>>;

/** Returns a phone that has installed the first release and has a product in the cart. */
async function knownPhone() {
  const phone = await newPhone();
  await phone.page.clock.install();
  await phone.start();
  await phone.page.getByRole('button', { name: 'Add Cola', exact: true }).tap();
  await isAtHome(phone.page, 'first');
  await keeps(phone.page, first);
  return phone;
}

/** Waits until the home page of a release shows a filled cart. */
async function isAtHome(page: Page, version: string): Promise<void> {
  await page.locator(`html.${version}`).getByRole('button', { name: 'Open the cart' }).getByText('$').waitFor();
}

function cacheOf(files: Release): string {
  return `app ${/"(.*?)"/.exec(files.get('/service-worker.js') ?? '')?.[1]}`;
}

/** Waits until the service worker has stored a release, so that the next start uses it. */
async function keeps(page: Page, files: Release): Promise<void> {
  const tools = await page.context().newCDPSession(page);
  await tools.send('ServiceWorker.enable');
  const isKept = async () => {
    const [isWaiting, isThere] = await page.evaluate(async (cacheName) => {
      const { installing, waiting } = (await navigator.serviceWorker.getRegistration()) ?? {};
      const shell = await caches.match('/', { cacheName });
      return [Boolean(waiting), !installing && !waiting && shell !== undefined];
    }, cacheOf(files));
    // A phone stops an idle service worker, and the next one can take over. The test has to stop it, because developer
    // tools keep it running.
    if (isWaiting) await tools.send('ServiceWorker.stopAllWorkers');
    return isThere;
  };
  await expect.poll(isKept, { timeout: 60_000 }).toBe(true);
}

/** Publishes the second release. A new phone gets it at once, and a phone with the first release at its next start. */
async function secondReaches(known: Phone, stranger: Phone): Promise<void> {
  host.files = second;
  await stranger.start();
  await stranger.page.locator('html.second').getByRole('button', { name: 'Add Cola', exact: true }).waitFor();
  await known.start();
  await keeps(known.page, second);
  await known.start();
  await isAtHome(known.page, 'second');
}

test('a phone uses a new release from the second start on, can return to an earlier one, and recovers from a broken one', async () => {
  const { page, start } = await knownPhone();
  host.files = second;
  await start();
  await isAtHome(page, 'first');
  await keeps(page, second);
  await page.context().setOffline(true);
  await start();
  await isAtHome(page, 'second');
  // The font is the same in both releases, so it is still in the cache.
  expect(await page.evaluate(async () => (await document.fonts.load('1em WorkSans')).length)).toBeGreaterThan(0);
  await page.context().setOffline(false);

  host.files = broken;
  await start();
  await isAtHome(page, 'second');
  await keeps(page, broken);
  host.files = second;
  await start();
  await isAtHome(page, 'second');
  // The cache of a release that was never used is deleted.
  expect(await page.evaluate(() => caches.keys())).not.toContain(cacheOf(broken));

  host.files = first;
  await start();
  await isAtHome(page, 'second');
  await keeps(page, first);
});

test('an incomplete release breaks neither new nor known phones, and both get the complete one', async () => {
  const [known, stranger] = [await knownPhone(), await newPhone()];
  // An incomplete upload: one script is cut off, and for a missing one the host sends the HTML page. Browsers cache
  // both files for a year.
  const partly = createRelease('second');
  for (const [path, content] of partly) {
    if (path.includes('/start-')) partly.set(path, content.slice(0, content.length / 2));
    if (path.includes('/opening-')) partly.set(path, partly.get('/') ?? '');
  }
  host.files = partly;
  await stranger.start();
  await known.start();
  await isAtHome(known.page, 'first');

  await secondReaches(known, stranger);
});

test('a maintenance page isn’t stored on the phone', async () => {
  const [known, stranger] = [await knownPhone(), await newPhone()];
  host.files = notice;
  await known.start();
  await isAtHome(known.page, 'first');
  await stranger.start();
  await stranger.page.getByText('Back at 6:00').waitFor();
  await secondReaches(known, stranger);
});

test('an app that stays open for a week updates when the shopper returns to the first page', async () => {
  const { page, start } = await knownPhone();
  await start();
  await isAtHome(page, 'first');
  host.files = second;
  const comeBack = () => page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await page.clock.fastForward(7 * 24 * 60 * 60 * 1000);
  await comeBack();
  await keeps(page, second);

  await page.getByRole('button', { name: 'Open the cart' }).tap();
  await page.getByText('Cola').last().waitFor();
  await comeBack();
  await page.goBack();
  await isAtHome(page, 'first');
  // A page may still be sending requests after the shopper has returned to it. The app only updates when there are
  // none.
  const versionNow = () => comeBack().then(() => page.locator('html').getAttribute('class'));
  await expect.poll(versionNow).toBe('second');
  await isAtHome(page, 'second');
});

test('a component whose code was deleted by a new release offers to reload the app', async () => {
  const { page, start } = await newPhone();
  // Without a service worker, the phone doesn't store the app's files.
  host.files = new Map([...first, ['/service-worker.js', '']]);
  await start();
  await page.getByRole('button', { name: 'Add Cola', exact: true }).tap();
  await isAtHome(page, 'first');
  // The amount buttons appear, which need code that is loaded separately.
  await page.getByRole('spinbutton', { name: 'Cola' }).waitFor();
  host.files = second;
  await page.getByRole('button', { name: 'Open the cart' }).tap();
  await page.getByRole('button', { name: 'Try again' }).first().tap();
  await page.locator('html.second').getByRole('spinbutton', { name: 'Cola' }).waitFor();
});
