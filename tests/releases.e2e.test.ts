import type { Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { startShop } from './shop';
import { createRelease, type Release, startStaticHost } from './staticHost';

/** What becomes of the phones that have the app when another one is released, whatever goes wrong with that. */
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
/** Every address answers with it, and says that all is well. */
const notice: Release = { get: () => '<h1>Back at 6:00</h1>' };

async function newPhone() {
  const page = await (await shop.strangersPhone()).newPage();
  return { page, start: () => page.goto(host.address) };
}

type Phone = Awaited<ReturnType<typeof newPhone>>;

/** One that has the first release, and something in the cart. */
async function knownPhone() {
  const phone = await newPhone();
  await phone.page.clock.install();
  await phone.start();
  await phone.page.getByRole('button', { name: 'Add Cola', exact: true }).tap();
  await isAtHome(phone.page, 'first');
  await keeps(phone.page, first);
  return phone;
}

/** Something is in the cart, and the page takes taps. */
async function isAtHome(page: Page, version: string): Promise<void> {
  await page.locator(`html.${version}`).getByRole('button', { name: 'Open the cart' }).getByText('$').waitFor();
}

function cacheOf(files: Release): string {
  return `app ${/"(.*?)"/.exec(files.get('/service-worker.js') ?? '')?.[1]}`;
}

/** The browser has found this release, and the next start is its own. */
async function keeps(page: Page, files: Release): Promise<void> {
  const tools = await page.context().newCDPSession(page);
  await tools.send('ServiceWorker.enable');
  const isKept = async () => {
    const [isWaiting, isThere] = await page.evaluate(async (cacheName) => {
      const { installing, waiting } = (await navigator.serviceWorker.getRegistration()) ?? {};
      const shell = await caches.match('/', { cacheName });
      return [Boolean(waiting), !installing && !waiting && shell !== undefined];
    }, cacheOf(files));
    // Phones let workers rest, which makes room for the next one. The tools of this browser keep them awake.
    if (isWaiting) await tools.send('ServiceWorker.stopAllWorkers');
    return isThere;
  };
  await expect.poll(isKept, { timeout: 60_000 }).toBe(true);
}

/** Whoever comes anew has the complete release at once, and whoever knew the first one with the next start. */
async function secondReaches(known: Phone, stranger: Phone): Promise<void> {
  host.files = second;
  await stranger.start();
  await stranger.page.locator('html.second').getByRole('button', { name: 'Add Cola', exact: true }).waitFor();
  await known.start();
  await keeps(known.page, second);
  await known.start();
  await isAtHome(known.page, 'second');
}

test('a phone takes each release at the second start, also an earlier one, and gets out of a broken one by itself', async () => {
  const { page, start } = await knownPhone();
  host.files = second;
  await start();
  await isAtHome(page, 'first');
  await keeps(page, second);
  await page.context().setOffline(true);
  await start();
  await isAtHome(page, 'second');
  // What looks the same in both has stayed.
  expect(await page.evaluate(async () => (await document.fonts.load('1em WorkSans')).length)).toBeGreaterThan(0);
  await page.context().setOffline(false);

  host.files = broken;
  await start();
  await isAtHome(page, 'second');
  await keeps(page, broken);
  host.files = second;
  await start();
  await isAtHome(page, 'second');
  // Nobody has used it.
  expect(await page.evaluate(() => caches.keys())).not.toContain(cacheOf(broken));

  host.files = first;
  await start();
  await isAtHome(page, 'second');
  await keeps(page, first);
});

test('who comes in the middle of a release, or before it, has the new version once it is complete', async () => {
  const [known, stranger] = [await knownPhone(), await newPhone()];
  // One script has come by half, and for one that is missing the host gives the page. Browsers keep both for a year.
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

test('a notice that everything is down goes with the notice', async () => {
  const [known, stranger] = [await knownPhone(), await newPhone()];
  host.files = notice;
  await known.start();
  await isAtHome(known.page, 'first');
  await stranger.start();
  await stranger.page.getByText('Back at 6:00').waitFor();
  await secondReaches(known, stranger);
});

test('an app that stays open for a week changes when nobody would notice', async () => {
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
  // A page that has just come back on top may still be asking for something.
  const versionNow = () => comeBack().then(() => page.locator('html').getAttribute('class'));
  await expect.poll(versionNow).toBe('second');
  await isAtHome(page, 'second');
});

test('a part of a page whose code has gone with a release says so, and comes with the newest app', async () => {
  const { page, start } = await newPhone();
  // The phone has no time to keep the app.
  host.files = new Map([...first, ['/service-worker.js', '']]);
  await start();
  await page.getByRole('button', { name: 'Add Cola', exact: true }).tap();
  await isAtHome(page, 'first');
  // What the answer shows needs code of its own.
  await page.getByRole('spinbutton', { name: 'Cola' }).waitFor();
  host.files = second;
  await page.getByRole('button', { name: 'Open the cart' }).tap();
  await page.getByRole('button', { name: 'Try again' }).first().tap();
  await page.locator('html.second').getByRole('spinbutton', { name: 'Cola' }).waitFor();
});
