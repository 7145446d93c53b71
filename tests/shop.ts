import type { AddressInfo } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium, type Locator, type Page } from 'playwright';
import { inject } from 'vitest';
import { reactionTimeMs } from '../src/platform/timeLimits';

/** A browser in which people look before they tap or click. */
export async function openBrowser(executablePath = process.env.CHROMIUM) {
  const browser = await chromium.launch({ executablePath });
  browser.on('context', (phone) => phone.on('page', waitBeforeTaps));
  return browser;
}

/**
 * Playwright's finger comes down as soon as it can. What comes so soon after another tap, or after a message, is meant for
 * what was there before, and the app takes it so.
 */
function waitBeforeTaps(page: Page): void {
  const frame = page.mainFrame();
  for (const way of ['tap', 'click'] as const) {
    const press = frame[way].bind(frame);
    // Those of locators come here, too.
    frame[way] = async (target, options) => {
      if (!options?.trial) {
        await frame.waitForSelector(target, { strict: true });
        await wait(reactionTimeMs);
      }
      await press(target, options);
    };
  }
}

/** The whole app with a sample backend of its own, and a browser to open it in. */
export async function startShop(executablePath?: string) {
  // Whatever the time is, the shop is open.
  process.env.SHOP_CLOCK = new Date(new Date().setHours(12, 0)).toISOString();
  // It opens its database at once, so a test names the file before.
  const { serve } = await import('../sample-backend/server');
  const server = await serve({ port: 0, pages: `${import.meta.dirname}/pages`, app: inject('app') });
  const browser = await openBrowser(executablePath);
  const address = `http://localhost:${(server.address() as AddressInfo).port}`;
  /** A phone that has never been here. */
  async function strangersPhone() {
    const viewport = { width: 390, height: 844 };
    const phone = await browser.newContext({ viewport, hasTouch: true, isMobile: true });
    // On a busy machine one step alone may take more than the half minute that is usual.
    phone.setDefaultTimeout(100_000);
    return phone;
  }
  return {
    address,
    strangersPhone,
    /** A phone as nearly everybody has it: from the second visit on the app's service worker is in charge. */
    async newPhone() {
      const phone = await strangersPhone();
      const page = await phone.newPage();
      // A file of the host, so that nothing else of the app has begun.
      await page.goto(`${address}/app_icon_192.png`);
      await page.evaluate(async () => {
        await navigator.serviceWorker.register('/service-worker.js');
        await navigator.serviceWorker.ready;
      });
      await page.close();
      return phone;
    },
    async close() {
      await browser.close();
      server.closeAllConnections();
      server.close();
    },
  };
}

/** Goes to the account and signs in. What comes of it shows there. */
export async function signIn(page: Page, address: string, email?: string): Promise<void> {
  await openSignIn(page, address);
  await submitSignInForm(page, email);
}

export async function openSignIn(page: Page, address: string): Promise<void> {
  await page.goto(`${address}/account`);
  await page.getByRole('button', { name: 'Sign in' }).tap();
  await page.getByRole('heading', { name: 'Welcome back' }).waitFor();
}

/** Says who is there on the page that `openSignIn` ends on. */
export async function submitSignInForm(page: Page, email = 'alex@zuvo.example', password = 'delivery'): Promise<void> {
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Password').fill(password);
  await page.getByRole('button', { name: 'Sign in' }).tap();
}

/** Fills in where an order goes. */
export async function fillInAddress(page: Page): Promise<void> {
  const address = { Name: 'Zoë Bell', 'Street and number': '7 Mill Lane', Phone: '555 0100' };
  for (const [name, text] of Object.entries(address)) await page.getByRole('textbox', { name }).fill(text);
}

/** Buys a bottle of wine, and ends on the page that says thank you. */
export async function orderWine(page: Page, address: string): Promise<void> {
  await page.goto(`${address}/product?id=red_wine`);
  await page.getByRole('button', { name: 'Add to cart' }).tap();
  await page.getByRole('button', { name: 'Open the cart' }).getByText('$11.99').waitFor();
  await page.goto(`${address}/checkout`);
  await fillInAddress(page);
  await page.getByRole('button', { name: 'Place order' }).tap();
  await page.getByText('Thank you!').waitFor();
}

interface Spot {
  readonly x: number;
  readonly y: number;
}

/** A cheap phone with a poor network, and a finger on it. */
export async function openSlowPhone({ newPhone }: Awaited<ReturnType<typeof startShop>>) {
  const context = await newPhone();
  const page = await context.newPage();
  const tools = await context.newCDPSession(page);
  await tools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  await tools.send('Network.enable');
  const network = { offline: false, latency: 400, downloadThroughput: 400_000, uploadThroughput: 200_000 };
  await tools.send('Network.emulateNetworkConditions', network);
  const touchAll = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: Spot[], timestamp?: number) =>
    tools.send('Input.dispatchTouchEvent', { type, touchPoints, timestamp });
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', point?: Spot, timestamp?: number) =>
    touchAll(type, point ? [point] : [], timestamp);
  return {
    context,
    page,
    /** Where a finger would touch it. */
    async spot(target: Locator) {
      await target.waitFor();
      // What has just come up takes no tap yet, and Playwright would scroll its calendar to another month to reach the day.
      await page.waitForFunction(() => !document.querySelector('[data-calm]'));
      await target.click({ trial: true });
      const { x, y, width, height } = (await target.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
      return { x: x + width / 2, y: y + height / 2 };
    },
    /** Throws what lies there down, or up, within the last 100 ms. */
    async fling({ x, y }: { x: number; y: number }, way: number) {
      const end = Date.now() / 1000;
      await touch('touchStart', { x, y }, end - 0.1);
      for (const left of [5, 4, 3, 2, 1, 0]) {
        await touch('touchMove', { x, y: y + (way * (6 - left)) / 6 }, end - left / 60);
      }
      await touch('touchEnd', undefined, end);
    },
    /** Puts a finger down that stays until it is lifted. It moves so far from where it came down. */
    async hold({ x, y }: { x: number; y: number }) {
      await touch('touchStart', { x, y });
      return {
        move: (way: number) => touch('touchMove', { x, y: y + way }),
        /** A finger that has come to rest throws nothing. */
        async lift() {
          await wait(100);
          await touch('touchEnd');
        },
      };
    },
    /** Moves fingers over the screen, all at once, and rests them before they are lifted. */
    async move(...ways: readonly (readonly [fromX: number, fromY: number, toX: number, toY: number])[]) {
      const at = (part: number) =>
        ways.map(([x, y, toX, toY], id) => ({ x: x + (toX - x) * part, y: y + (toY - y) * part, id }));
      await touchAll('touchStart', at(0));
      for (let step = 1; step <= 8; step++) await touchAll('touchMove', at(step / 8));
      await wait(100);
      await touchAll('touchEnd', []);
    },
    /** Touches the same spot so many times, whatever happens there. A touch lasts 90 ms. */
    async tap(spot: { x: number; y: number }, times = 1) {
      for (let count = 0; count < times; count++) {
        await touch('touchStart', spot);
        await wait(90);
        await touch('touchEnd');
        await wait(60);
      }
    },
  };
}
