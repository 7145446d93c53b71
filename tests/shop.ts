import type { AddressInfo } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { type CDPSession, chromium, type Locator, type Page } from 'playwright';
import { inject } from 'vitest';
import { reactionTimeMs } from '../src/platform/timeLimits';

/** Starts a browser that waits before each tap or click, as people do. */
export async function openBrowser(executablePath = process.env.CHROMIUM) {
  const browser = await chromium.launch({ executablePath });
  browser.on('context', (phone) => phone.on('page', waitBeforeTaps));
  return browser;
}

/**
 * Delays each tap and click by the time that people need to react. The app ignores taps that follow faster, because
 * they were meant for what was on the screen before.
 */
function waitBeforeTaps(page: Page): void {
  const frame = page.mainFrame();
  for (const method of ['tap', 'click'] as const) {
    const press = frame[method].bind(frame);
    // Taps and clicks on locators also call these functions.
    frame[method] = async (target, options) => {
      if (!options?.trial) {
        await frame.waitForSelector(target, { strict: true });
        await wait(reactionTimeMs);
      }
      await press(target, options);
    };
  }
}

/** Starts the whole app with its own sample backend, and a browser. */
export async function startShop(executablePath?: string) {
  // Sets the shop's clock to noon, so that the shop is open.
  process.env.SHOP_CLOCK = new Date(new Date().setHours(12, 0)).toISOString();
  // The backend opens its database when it is imported. Tests that use their own file have to set SHOP_DATABASE before.
  const { startServer } = await import('../sample-backend/server');
  const server = await startServer({ port: 0, pagesFolder: `${import.meta.dirname}/pages`, app: inject('app') });
  const browser = await openBrowser(executablePath);
  const address = `http://localhost:${(server.address() as AddressInfo).port}`;
  /** Returns a phone that has never opened the app. */
  async function phoneWithoutApp() {
    const viewport = { width: 390, height: 844 };
    const phone = await browser.newContext({ viewport, hasTouch: true, isMobile: true });
    // On a busy machine, a single step can take longer than the default of 30 seconds.
    phone.setDefaultTimeout(100_000);
    return phone;
  }
  return {
    address,
    phoneWithoutApp,
    /** Returns a phone whose service worker is already active, as from the second visit on. */
    async phoneWithServiceWorker() {
      const phone = await phoneWithoutApp();
      const page = await phone.newPage();
      // Opens an image, so that the service worker can be installed without starting the app.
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

/** Opens the account page and signs in. The account page then shows the result. */
export async function signIn(page: Page, address: string, email?: string): Promise<void> {
  await openSignIn(page, address);
  await submitSignInForm(page, email);
}

export async function openSignIn(page: Page, address: string): Promise<void> {
  await page.goto(`${address}/account`);
  await page.getByRole('button', { name: 'Sign in' }).tap();
  await page.getByRole('heading', { name: 'Welcome back' }).waitFor();
}

/** Fills in and submits the form that `openSignIn` has opened. */
export async function submitSignInForm(page: Page, email = 'alex@zuvo.example', password = 'delivery'): Promise<void> {
  await page.getByLabel('Email').fill(email);
  await page.getByLabel('Password').fill(password);
  await page.getByRole('button', { name: 'Sign in' }).tap();
}

/** Fills in the address fields of the checkout. */
export async function fillInAddress(page: Page): Promise<void> {
  const address = { Name: 'Zoë Bell', 'Street and number': '7 Mill Lane', Phone: '555 0100' };
  for (const [name, text] of Object.entries(address)) await page.getByRole('textbox', { name }).fill(text);
}

/** Orders a bottle of wine, and waits for the "Thank you" page. */
export async function orderWine(page: Page, address: string): Promise<void> {
  await page.goto(`${address}/product?id=red_wine`);
  await page.getByRole('button', { name: 'Add to cart' }).tap();
  await page.getByRole('button', { name: 'Open the cart' }).getByText('$11.99').waitFor();
  await page.goto(`${address}/checkout`);
  await fillInAddress(page);
  await page.getByRole('button', { name: 'Place order' }).tap();
  await page.getByText('Thank you!').waitFor();
}

interface Point {
  readonly x: number;
  readonly y: number;
}

/**
 * Opens a page on a simulated phone with a slow processor and a slow network. The result has functions for touch
 * gestures.
 */
export async function openSlowPhone({ phoneWithServiceWorker }: Awaited<ReturnType<typeof startShop>>) {
  const context = await phoneWithServiceWorker();
  const page = await context.newPage();
  const devTools = await context.newCDPSession(page);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  await devTools.send('Network.enable');
  const network = { offline: false, latency: 400, downloadThroughput: 400_000, uploadThroughput: 200_000 };
  await devTools.send('Network.emulateNetworkConditions', network);
  return {
    context,
    page,
    /** Returns the middle of an element as soon as it can be tapped. */
    async findTapPoint(target: Locator): Promise<Point> {
      await target.waitFor();
      // A new overlay ignores taps for a moment, and the trial click below would scroll a calendar to another month in
      // the meantime.
      await page.waitForFunction(() => !document.querySelector('[data-calm]'));
      await target.click({ trial: true });
      const { x, y, width, height } = (await target.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
      return { x: x + width / 2, y: y + height / 2 };
    },
    ...createTouchGestures(devTools),
  };
}

function createTouchGestures(devTools: CDPSession) {
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', touchPoints: Point[], timestamp?: number) =>
    devTools.send('Input.dispatchTouchEvent', { type, touchPoints, timestamp });
  return {
    /** Taps on a point several times, whatever appears there. Each tap lasts 90 ms. */
    async tap(point: Point, times = 1) {
      for (let count = 0; count < times; count++) {
        await touch('touchStart', [point]);
        await wait(90);
        await touch('touchEnd', []);
        await wait(60);
      }
    },
    /** Swipes down by `distance` pixels within 100 ms, or up if the distance is negative. */
    async swipe({ x, y }: Point, distance: number) {
      const end = Date.now() / 1000;
      const steps = 6;
      await touch('touchStart', [{ x, y }], end - 0.1);
      for (let step = 1; step <= steps; step++) {
        await touch('touchMove', [{ x, y: y + (distance * step) / steps }], end - (steps - step) / 60);
      }
      await touch('touchEnd', [], end);
    },
    /** Puts a finger on the screen and keeps it there. `move` takes the vertical distance from the starting point. */
    async holdFinger({ x, y }: Point) {
      await touch('touchStart', [{ x, y }]);
      return {
        move: (distance: number) => touch('touchMove', [{ x, y: y + distance }]),
        /** The finger rests before it is lifted, so that it doesn't count as a swipe. */
        async lift() {
          await wait(100);
          await touch('touchEnd', []);
        },
      };
    },
    /** Moves one or several fingers over the screen at the same time, and rests before lifting them. */
    async moveFingers(...fingers: readonly (readonly [fromX: number, fromY: number, toX: number, toY: number])[]) {
      const pointsAt = (part: number) =>
        fingers.map(([x, y, toX, toY], id) => ({ x: x + (toX - x) * part, y: y + (toY - y) * part, id }));
      await touch('touchStart', pointsAt(0));
      for (let step = 1; step <= 8; step++) await touch('touchMove', pointsAt(step / 8));
      await wait(100);
      await touch('touchEnd', []);
    },
  };
}
