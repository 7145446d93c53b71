import type { Page } from 'playwright';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { startShop } from './shop';
import { type Release, release, staticHost } from './staticHost';

/** What becomes of the phones that have the app when another one is released, whatever goes wrong with that. */
let shop: Awaited<ReturnType<typeof startShop>>;
let host: Awaited<ReturnType<typeof staticHost>>;

beforeAll(async () => {
  shop = await startShop();
  host = await staticHost(shop.address);
});
afterAll(async () => {
  host?.close();
  await shop?.close();
});
beforeEach(() => {
  host.files = first;
});

const [first, second] = [release('first'), release('second')];
const broken = release('broken', (path, content) => (path.includes('/connection-') ? 'throw new Error();' : content));
/** Every address answers with it, and says that all is well. */
const notice: Release = { get: () => '<h1>Back at 6:00</h1>' };

async function newPhone() {
  const context = await shop.newPhone();
  const page = await context.newPage();
  return { context, page, start: () => page.goto(host.address) };
}

/** Something is in the cart, and the page takes taps. */
async function isAtHome(page: Page, version: string): Promise<void> {
  await page.locator(`html.${version}`).getByRole('button', { name: 'Open the cart' }).getByText('$').waitFor();
}

/** The browser has found this release, and the next start is its own. */
async function keeps(page: Page, files: Release): Promise<void> {
  const tools = await page.context().newCDPSession(page);
  await tools.send('ServiceWorker.enable');
  const [, build] = /"(.*?)"/.exec(files.get('/service-worker.js') ?? '') ?? [];
  const isKept = async () => {
    const [isWaiting, isThere] = await page.evaluate(async (cacheName) => {
      const { installing, waiting } = (await navigator.serviceWorker.getRegistration()) ?? {};
      const shell = await caches.match('/', { cacheName });
      return [Boolean(waiting), !installing && !waiting && shell !== undefined];
    }, `app ${build}`);
    // Phones let workers rest, which makes room for the next one. The tools of this browser keep them awake.
    if (isWaiting) await tools.send('ServiceWorker.stopAllWorkers');
    return isThere;
  };
  await expect.poll(isKept, { timeout: 60_000 }).toBe(true);
}

test('a phone takes each release at the second start, and gets out of a broken one by itself', async () => {
  const { page, start } = await newPhone();
  await start();
  await page.getByRole('button', { name: 'Add Cola', exact: true }).tap();
  await keeps(page, first);

  host.files = second;
  await start();
  await isAtHome(page, 'first');
  await keeps(page, second);
  await start();
  await isAtHome(page, 'second');

  host.files = broken;
  await start();
  await isAtHome(page, 'second');
  await keeps(page, broken);
  host.files = second;
  await start();
  await isAtHome(page, 'second');
});

test('who comes in the middle of a release, or before it, has the new version once it is complete', async () => {
  const [known, stranger] = [await newPhone(), await newPhone()];
  await known.start();
  await known.page.getByRole('button', { name: 'Add Cola', exact: true }).tap();
  await keeps(known.page, first);

  // One script has come by half, and for one that is missing the host gives the page. Browsers keep both for a year.
  const partly = release('second');
  for (const [path, content] of partly) {
    if (path.includes('/connection-')) partly.set(path, content.slice(0, content.length / 2));
    if (path.includes('/opening-')) partly.set(path, partly.get('/') ?? '');
  }
  host.files = partly;
  await stranger.start();
  await known.start();
  await isAtHome(known.page, 'first');

  host.files = second;
  await stranger.start();
  await stranger.page.locator('html.second').getByRole('button', { name: 'Add Cola', exact: true }).waitFor();
  await known.start();
  await keeps(known.page, second);
  await known.start();
  await isAtHome(known.page, 'second');
});

test('a notice that everything is down goes with the notice', async () => {
  const [known, stranger] = [await newPhone(), await newPhone()];
  await known.start();
  await known.page.getByRole('button', { name: 'Add Cola', exact: true }).tap();
  await keeps(known.page, first);

  host.files = notice;
  await known.start();
  await isAtHome(known.page, 'first');
  await stranger.start();
  await stranger.page.getByText('Back at 6:00').waitFor();
  host.files = second;
  await stranger.start();
  await stranger.page.locator('html.second').getByRole('button', { name: 'Add Cola', exact: true }).waitFor();
  await known.start();
  await keeps(known.page, second);
  await known.start();
  await isAtHome(known.page, 'second');
});
